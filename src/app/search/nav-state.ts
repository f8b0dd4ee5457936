import type { CorrelationData } from '@sdk';
import type { PageId } from '@src/app/constants';
import type { ScanOrigin } from '@src/services/scan/scan-telemetry';

export interface SearchNavState extends ScanOrigin {
  /** With a code the page shows what that leads to, and offers no search. */
  zorvCode?: string;
  contentType?: readonly string[];
  corRelation?: CorrelationData[];
  /** The page that asks, or where the scan began. */
  source?: PageId;
}
