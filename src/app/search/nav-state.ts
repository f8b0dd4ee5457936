import type { CorrelationData } from '@sdk';
import type { PageId } from '@src/app/constants';

export interface SearchNavState {
  /** With a code the page shows what that leads to, and offers no search. */
  zorvCode?: string;
  contentType?: readonly string[];
  corRelation?: CorrelationData[];
  /** The page that asks, or where the scan began. */
  source?: PageId;
  /** A scan has led here: leaving ends it in telemetry. */
  shouldGenerateEndTelemetry?: boolean;
}
