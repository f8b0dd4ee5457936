import type { Content, ContentHierarchyNode } from '@sdk';
import { MimeType } from '@src/app/constants';

export const isUnit = ({ contentData }: Content): boolean => contentData.mimeType === MimeType.COLLECTION;

/** These nodes and all below them, in the order of reading. */
export const allNodes = (nodes: readonly Content[]): Content[] =>
  nodes.flatMap((node) => [node, ...allNodes(node.children ?? [])]);

/** A tree of the server in the shape of the device's. It has no `hierarchyInfo`, and knows nothing of downloads. */
export function fromServerTree({
  identifier,
  mimeType,
  contentType,
  contentData,
  children,
}: ContentHierarchyNode): Content {
  return {
    identifier,
    mimeType,
    contentType: contentType ?? '',
    contentData,
    basePath: '',
    isAvailableLocally: false,
    isUpdateAvailable: false,
    referenceCount: 0,
    sizeOnDevice: 0,
    lastUsedTime: 0,
    lastUpdatedTime: 0,
    ...(children && { children: children.map(fromServerTree) }),
  };
}
