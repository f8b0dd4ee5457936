import type { FaqDetails } from '@sdk';

export interface FaqReportIssueNavState {
  /** Holds the texts of the page. */
  data: FaqDetails;
}
