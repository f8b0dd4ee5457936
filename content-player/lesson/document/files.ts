import { pathInAddress } from '@platform/files/address';
import { decodeDocument, readLessonXml } from '@platform/player/lesson-xml';
import { isRecord } from '../../core/config';
import { listOf, textOf } from './attributes';
import type { DocumentRecord, ThemeRecord } from './types';

/** What follows a file's name in an address. In the name itself, "?" and "#" are signs like others. */
const AFTER_NAME = /(?<=\.\w+)[?#](?!.*\.[a-z]\w*$).*$/i;

/** A path as a part of an address. Whatever of it was escaped already is escaped once. */
export function addressOfPath(path: string): string {
  const [after = ''] = AFTER_NAME.exec(path) ?? [];
  const names = pathInAddress(path.slice(0, path.length - after.length));
  return names.replace(/[%?#]/g, encodeURIComponent) + after;
}

/** The address of a file in a lesson's folder; nothing for a path that leads out of it. */
export function lessonFile(folder: string, path: string): string | undefined {
  // The browser's own reading decides: it knows every spelling of "..".
  const root = `http://lesson/${Math.random()}/`;
  const { href } = new URL(`./${addressOfPath(path).replace(/^[/\\]+/, '')}`, root);
  return href.startsWith(root) ? `${folder.replace(/\/+$/, '')}/${href.slice(root.length)}` : undefined;
}

/** A file's text, in whichever encoding it was saved. */
export const textIn = async (file: Response | Blob): Promise<string> => decodeDocument(await file.arrayBuffer());

/** The theme of a document in either form: markup, JSON text or a record, with or without its `theme` member. */
export function themeOf(source: unknown): ThemeRecord {
  const document = typeof source === 'string' ? parse(source.trim()) : source;
  const theme = isRecord(document) ? (document['theme'] ?? document) : undefined;
  if (!isRecord(theme)) throw new Error('The lesson has no theme.');
  completeContent(theme);
  return theme;
}

const parse = (text: string): unknown => (text.startsWith('<') ? readLessonXml(text) : JSON.parse(text));

/** What one tool writes as CDATA, the next saves as escaped text. Elements and plugins read only one of the two fields. */
function completeContent(record: DocumentRecord): void {
  const { $t, __text, __cdata } = record;
  const text = textOf(__text).trim() ? __text : $t;
  if (textOf(text).trim()) record.__cdata ||= text;
  else if (typeof __cdata === 'string') record.__text = __cdata;
  for (const [field, member] of Object.entries(record)) {
    if (field !== '__cdata') listOf(member).filter(isRecord).forEach(completeContent);
  }
}
