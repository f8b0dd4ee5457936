import { type Content, MimeType } from '@sdk';
import { streamingUrlOf } from '@src/util/content-util';

/** A lesson that a code leads to. */
export interface ScannedItem {
  content: Content;
  /** From the book down to the unit that holds it. */
  path: Content[];
}

/** The lessons anywhere below the first node with this id, in the order of reading. */
export function itemsBelow(identifier: string, root: Content): ScannedItem[] {
  const unit = findContentNode(identifier, root, []);
  return unit ? showAllChild(unit) : [];
}

function findContentNode(identifier: string, content: Content, path: Content[]): ScannedItem | undefined {
  if (content.identifier === identifier) return { content, path };
  for (const child of content.children ?? []) {
    const found = findContentNode(identifier, child, [...path, content]);
    if (found) return found;
  }
  return undefined;
}

function showAllChild({ content, path }: ScannedItem): ScannedItem[] {
  if (!content.children?.length) return content.mimeType === MimeType.COLLECTION ? [] : [{ content, path }];
  const below = [...path, content];
  return content.children.flatMap((child) => showAllChild({ content: child, path: below }));
}

/** A button at the foot of a lesson's card. All but "stream" lead to the lesson's page. */
export type ItemAction = 'DOWNLOAD' | 'UPDATE' | 'PLAY' | 'stream';

export function actionsOf(content: Content): ItemAction[] {
  if (!content.isAvailableLocally) return isStreamed(content) ? ['DOWNLOAD', 'stream'] : ['DOWNLOAD'];
  if (!content.isUpdateAvailable) return ['PLAY'];
  return content.contentData.streamingUrl ? ['UPDATE', 'PLAY'] : ['UPDATE'];
}

/** It plays from the server, without a download. */
export const isStreamed = (content: Content): boolean => !content.isAvailableLocally && !!streamingUrlOf(content);
