import type { CorrelationData } from '@sdk';
import type { ScanOrigin } from '@src/services/scan/scan-telemetry';
import type { BookRecord } from '../collection-detail-qrx/nav-state';

/** A course as another screen knows it: an enrolment, a content of the device, or a hit of a search. */
export type CourseCard = BookRecord & {
  batchId?: string;
  batch?: { identifier?: string };
  /** JSON text. */
  contentTypesCount?: string;
};

export interface EnrolledCourseDetailsNavState extends ScanOrigin {
  content: CourseCard;
  corRelation?: CorrelationData[];
  /** A link has led here before the first start was gone through. */
  isOnboardingSkipped?: boolean;
  isFromChannelDeeplink?: boolean;
}
