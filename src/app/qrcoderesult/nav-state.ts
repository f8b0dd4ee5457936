import type { CorrelationData } from '@sdk';
import type { PageId } from '@src/app/constants';
import type { BookRecord } from '../collection-detail-qrx/nav-state';

/** Given to a page that a code has opened by itself: the scan ends when that page is left. */
export interface ScanOrigin {
  /** Where the scan began. */
  source?: PageId;
  shouldGenerateEndTelemetry?: boolean;
}

export interface QrcoderesultNavState extends ScanOrigin {
  /** The unit, or the whole book, that the code points at. */
  content: BookRecord;
  /** The book that holds the unit. */
  parentContent?: BookRecord;
  corRelation?: CorrelationData[];
  /** The code has led to this collection alone. */
  isSingleContent?: boolean;
  /** The guest's board, medium and class were taken from the book. */
  isProfileUpdated?: boolean;
  /** The book is on the device: its contents are read from there. */
  isAvailableLocally?: boolean;
}
