import { SdkContentUtil } from '../content/content-util';
import { MAX_TREE_DEPTH, MAX_TREE_NODES, OutlineTooLargeError } from '../content/tree-limits';
import { type ContentData, ContentErrorCode, MimeType, Visibility } from '../content/types';
import { makePlain } from './plain-metadata';
import { ContentPackageError, type VkarManifest } from './types';

/** A manifest is held in memory several times over. That of a book of a thousand lessons has some five megabytes. */
export const MAX_MANIFEST_SIZE = 24 * 1024 * 1024;

/** Where these are given, rows and folders are made of them. */
const TEXTS = ['contentType', 'visibility', 'artifactUrl', 'appIcon', 'itemSetPreviewUrl'];

export const refusal = (why: string) => new ContentPackageError(ContentErrorCode.INVALID_FILE, new Error(why));

/** Anybody may have written a manifest: this throws unless its items can be stored and walked. */
export const parseManifest = (text: string): VkarManifest => understandManifest(text).manifest;

/** The same, with the answer whether the text says just what was understood. */
export function understandManifest(text: string): { manifest: VkarManifest; isAsWritten: boolean } {
  const manifest: VkarManifest = JSON.parse(text);
  if (manifest.ver === 1) throw new ContentPackageError(ContentErrorCode.IMPORT_FAILED_UNSUPPORTED_MANIFEST);
  const { items } = manifest.archive;
  if (!items) throw new ContentPackageError(ContentErrorCode.IMPORT_FAILED_NO_CONTENT_METADATA);
  if (!isListOf(items, isSound)) throw refusal('The manifest describes a content in a way that can’t be read.');
  manifest.archive.items = withoutRepetitions(items);
  const changes = manifest.archive.items.map((item) => [dropRepeatedChildren(item), makePlain(item)]);
  changes.push([nameParts(manifest.archive.items)]);
  checkOutline(manifest.archive.items);
  return { manifest, isAsWritten: manifest.archive.items.length === items.length && !changes.flat().includes(true) };
}

/** Whether the item came inside another one of its package. */
export const isPart = (item: ContentData) => SdkContentUtil.readVisibility(item) !== Visibility.DEFAULT;

/** What is named twice counts once. A book that lists itself once more, as a chapter, would be in no list. */
function withoutRepetitions(items: ContentData[]): ContentData[] {
  const entries = new Map<string, ContentData>();
  for (const item of items) {
    const earlier = entries.get(item.identifier);
    if (!earlier || (isPart(earlier) && !isPart(item))) entries.set(item.identifier, item);
  }
  return [...entries.values()];
}

/** Answers whether there were any. */
function dropRepeatedChildren(item: ContentData): boolean {
  const count = item.children?.length;
  if (item.children) item.children = SdkContentUtil.deDupe(item.children, 'identifier');
  return item.children?.length !== count;
}

/** The package's own content, which stands before the others. Of several, the book has brought the rest. */
export const ownContentOf = (items: ContentData[]): ContentData | undefined =>
  items.find((item) => !isPart(item) && isCollection(item)) ?? items.find((item) => !isPart(item)) ?? items[0];

/** A book holds what it names, so it names all that comes with it. Answers whether there was more. */
function nameParts(items: ContentData[]): boolean {
  const book = ownContentOf(items);
  if (!book || !isCollection(book)) return false;
  const named = new Set(book.childNodes);
  const unnamed = items.filter((item) => item !== book && isPart(item) && !named.has(item.identifier));
  if (unnamed.length) book.childNodes = [...named, ...unnamed.map(({ identifier }) => identifier)];
  return unnamed.length > 0;
}

export const isCollection = ({ mimeType }: ContentData) => mimeType === MimeType.COLLECTION;
const isText = (value: unknown) => typeof value === 'string';
const isListOf = <T>(list: T[], test: (element: T) => boolean) => Array.isArray(list) && list.every(test);

function isSound(item: ContentData | null): boolean {
  return (
    !!item &&
    isText(item.identifier) &&
    SdkContentUtil.isPlainIdentifier(item.identifier) &&
    isText(item.mimeType) &&
    TEXTS.every((field) => isText(item[field] ?? '')) &&
    isListOf(item.childNodes ?? [], isText) &&
    isListOf(item.children ?? [], (child) => isText(child?.identifier))
  );
}

/** Chapters that share their children make a tree that doubles with each level. */
function checkOutline(items: ContentData[]): void {
  const childrenOf = new Map(items.map((item) => [item.identifier, SdkContentUtil.getChildContentsIdentifiers(item)]));
  const reached = new Set<string>();
  let nodes = 0;
  const walk = (identifier: string, ancestors: string[]) => {
    if (++nodes > MAX_TREE_NODES || ancestors.length > MAX_TREE_DEPTH) throw new OutlineTooLargeError();
    if (ancestors.includes(identifier)) return;
    reached.add(identifier);
    for (const child of childrenOf.get(identifier) ?? []) walk(child, [...ancestors, identifier]);
  };
  for (const { identifier } of items) if (!reached.has(identifier)) walk(identifier, []);
}
