import { type Content, type ContentHierarchyNode, type HierarchyInfo, NOT_ON_DEVICE } from '@sdk';
import { MimeType } from '@src/app/constants';

export const isUnit = ({ contentData }: Content): boolean => contentData.mimeType === MimeType.COLLECTION;

/** These nodes and all below them, in the order of reading. */
export const allNodes = (nodes: readonly Content[]): Content[] =>
  nodes.flatMap((node) => [node, ...allNodes(node.children ?? [])]);

/** A tree of the server in the shape of the device's, below `ancestors`. It knows nothing of downloads. */
export function fromServerTree(node: ContentHierarchyNode, ancestors: HierarchyInfo[] = []): Content {
  const { identifier, mimeType, contentType = '', contentData, children } = node;
  // As on the device, a node with children ends its own path.
  const hierarchyInfo = children?.length
    ? [...ancestors, { identifier, contentType: contentType.toLowerCase() }]
    : ancestors;
  return {
    ...NOT_ON_DEVICE,
    identifier,
    mimeType,
    contentType,
    contentData,
    hierarchyInfo,
    ...(children && { children: children.map((child) => fromServerTree(child, hierarchyInfo)) }),
  };
}
