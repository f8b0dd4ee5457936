import { Pipe, type PipeTransform } from '@angular/core';
import { MimeType } from '@src/app/constants';

/** The player opens a link outside, so the list of what it plays lacks it. */
const LINK = 'text/x-url';

interface ContentNode {
  mimeType?: string;
  children?: ContentNode[];
  contentData?: { mimeType?: string };
}

@Pipe({ name: 'hasMimeType' })
export class MimeTypePipe implements PipeTransform {
  /** Whether a content, or any content inside a collection, has one of the types; `all` stands for every playable type. */
  transform(item: ContentNode, mimeTypes: readonly string[] | null = ['all'], isTextbookTocPage = false): boolean {
    if (!mimeTypes) return true;
    const isAll = mimeTypes.includes('all');
    const isLeaf = item.mimeType !== MimeType.COLLECTION && !item.children;
    if (isAll && (isTextbookTocPage || isLeaf)) return true;
    return hasAny(isLeaf ? [item] : item.children, isAll ? [...MimeType.ALL, LINK] : mimeTypes);
  }
}

function hasAny(nodes: ContentNode[] | undefined, mimeTypes: readonly string[]): boolean {
  return !!nodes?.some(
    ({ contentData, children }) => mimeTypes.includes(contentData?.mimeType ?? '') || hasAny(children, mimeTypes),
  );
}
