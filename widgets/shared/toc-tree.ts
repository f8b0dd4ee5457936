import { MimeTypeMasterData } from '../pipes/mime-type-master-data';
import type { Maybe, TocNode } from '../types';

/** The entry of a filter that stands for every type. */
export const ALL_TYPES = 'all';

export const isCollection = (node: TocNode) => node.mimeType === MimeTypeMasterData.COLLECTION;

export const isOfType = (node: TocNode, mimeTypes: readonly string[]) =>
  !!node.mimeType && mimeTypes.includes(node.mimeType);

/** The first node that passes, in reading order: each node before those below it. */
export function findDeep(nodes: Maybe<TocNode[]>, passes: (node: TocNode) => boolean): TocNode | undefined {
  for (const node of nodes ?? []) {
    const found = passes(node) ? node : findDeep(node.children, passes);
    if (found) return found;
  }
  return undefined;
}

export const firstNonCollectionContent = (nodes: Maybe<TocNode[]>) => findDeep(nodes, (node) => !isCollection(node));

/** A content shows when it is of a wanted type, a unit when such a content lies below it. */
export function isShown(node: TocNode, filter: readonly string[]): boolean {
  if (filter.includes(ALL_TYPES)) return !isCollection(node) || !!firstNonCollectionContent(node.children);
  if (isOfType(node, filter)) return true;
  if (!isCollection(node)) return false;
  const counted = countedTypes(node);
  if (counted) return filter.some((type) => counted.includes(type));
  return !!findDeep(node.children, (below) => isOfType(below, filter));
}

/** Nothing when the count is missing or unreadable. */
function countedTypes({ mimeTypesCount }: TocNode): string[] | undefined {
  if (!mimeTypesCount) return undefined;
  try {
    const counts: unknown = JSON.parse(mimeTypesCount);
    return counts && typeof counts === 'object' && !Array.isArray(counts) ? Object.keys(counts) : undefined;
  } catch {
    return undefined;
  }
}

export function createUniqueId(parent: TocNode, node: TocNode) {
  node.qvUniqueIdentifier = `${parent.identifier}_${node.identifier}`;
}

/** Gives every node below the root its unique id. */
export function createUniqueIds(parent: TocNode) {
  for (const node of parent.children ?? []) {
    createUniqueId(parent, node);
    createUniqueIds(node);
  }
}

/** The identifiers from the root down to the node with that unique id; none when it is not in the tree. */
export function getRollup(tree: TocNode, uniqueId: Maybe<string>): string[] {
  if (tree.qvUniqueIdentifier === uniqueId) return [tree.identifier];
  for (const child of tree.children ?? []) {
    const below = getRollup(child, uniqueId);
    if (below.length) return [tree.identifier, ...below];
  }
  return [];
}
