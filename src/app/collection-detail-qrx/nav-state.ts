import type { Content, CorrelationData, HierarchyInfo } from '@sdk';
import type { ScanOrigin } from '@src/services/scan/scan-telemetry';
import type { ContentLike } from '@src/util/content-util';

/** A book as another screen knows it: a content of the device, its metadata alone, or a hit of a search. */
export type BookRecord = ContentLike & { hierarchyInfo?: HierarchyInfo[] };

export interface CollectionDetailNavState extends ScanOrigin {
  content: BookRecord;
  /** Given for a collection inside another book, which can't be downloaded whole. */
  depth?: string;
  corRelation?: CorrelationData[];
  /** The book that holds this collection, and brings its updates. */
  parentContent?: BookRecord;
}

/** Open it with `inMemory: ['childrenData', 'latestParentNodes']`: a big book has megabytes of them. */
export interface TextbookTocNavState {
  childrenData?: Content[];
  parentId?: string;
  /** What the opener shows at the top of its list. Without it no unit is marked. */
  stckyUnitTitle?: string;
  /** Where its unit stands in `latestParentNodes`. */
  stckyindex?: number | string;
  latestParentNodes?: Content[];
}
