import type { CorrelationData } from '@sdk';
import type { ScanOrigin } from '@src/services/scan/scan-telemetry';
import type { BookRecord } from '../collection-detail-qrx/nav-state';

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
