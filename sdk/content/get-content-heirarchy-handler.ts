import { appRequest, askForResult } from '../api/ask-platform';
import { type ApiService, HttpRequestType } from '../api/types';
import type { SdkConfig } from '../config';
import { readRecord } from './read-record';
import type { ContentData, ContentHierarchyNode } from './records';
import type { ContentDetailRequest } from './requests';

/** The collection as the server answers it: each child carries its whole metadata. */
type ServerNode = ContentData & { children?: ServerNode[] };

/** Reads the whole tree of a collection from the server. */
export class GetContentHeirarchyHandler {
  constructor(
    private readonly config: SdkConfig['contentServiceConfig'],
    private readonly api: ApiService,
  ) {}

  async handle({ contentId }: Pick<ContentDetailRequest, 'contentId'>): Promise<ContentHierarchyNode> {
    const request = appRequest(
      HttpRequestType.GET,
      `${this.config.contentHeirarchyAPIPath}/hierarchy/${encodeURIComponent(contentId)}`,
    ).build();
    return toNode((await askForResult<{ content: ServerNode }>(this.api, request)).content);
  }
}

/** A long book has more than a thousand nodes with forty fields each, so they are copied once, and natively. */
function toNode(served: ServerNode): ContentHierarchyNode {
  const contentData = readRecord(served);
  const { children } = contentData;
  return Object.assign({}, contentData, { contentData }, children && { children: children.map(toNode) });
}
