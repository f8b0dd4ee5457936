import { readLessonXml } from '@platform/player/lesson-xml';
import { isRecord } from '../../core/config';
import type { ThemeRecord } from './types';

/** The address of a file in a lesson's folder; nothing for a path that leads out of it. */
export function lessonFile(folder: string, path: string): string | undefined {
  // The browser's own reading decides: it knows every spelling of "..".
  const root = `http://lesson/${Math.random()}/`;
  const { href } = new URL(`./${path.replace(/^[/\\]+/, '')}`, root);
  if (!href.startsWith(root) || /%2f|%5c/i.test(href.split('?')[0])) return undefined;
  return `${folder.replace(/\/+$/, '')}/${href.slice(root.length)}`;
}

/** The theme of a document in either form: markup, JSON text or a record, with or without its `theme` member. */
export function themeOf(source: unknown): ThemeRecord {
  const document = typeof source === 'string' ? parse(source.trim()) : source;
  const theme = isRecord(document) ? (document['theme'] ?? document) : undefined;
  if (!isRecord(theme)) throw new Error('The lesson has no theme.');
  return theme;
}

const parse = (text: string): unknown => (text.startsWith('<') ? readLessonXml(text) : JSON.parse(text));
