import { Pipe, type PipeTransform } from '@angular/core';
import { ALL_TYPES, findDeep, isCollection, isOfType } from '../shared/toc-tree';
import type { TocNode } from '../types';
import { MimeTypeMasterData } from './mime-type-master-data';

/** Whether a node, or a content below it, is of one of the types. */
@Pipe({ name: 'hasMimeType' })
export class MimeTypePipe implements PipeTransform {
  transform(item: TocNode, mimeTypes: readonly string[] = [ALL_TYPES], _isTextbookTocPage = false): boolean {
    const wantsAll = mimeTypes.includes(ALL_TYPES);
    if (item.children?.length) {
      return !!findDeep(item.children, (node) => isOfType(node, wantsAll ? MimeTypeMasterData.ALL : mimeTypes));
    }
    // A unit whose contents are not known yet may hold anything.
    if (isCollection(item)) return wantsAll && !item.children;
    return wantsAll || isOfType(item, mimeTypes);
  }
}
