import type { Observable } from 'rxjs';

/** A user's rating of a content. */
export interface ContentFeedback {
  contentId: string;
  /** Number of stars. */
  rating: number;
  comments: string;
  /** The `pkgVersion` that was rated. */
  contentVersion: string;
}

/** A rating as it is kept; `stageId` and `contentVersion` are empty. */
export interface ContentFeedbackRecord extends ContentFeedback {
  /** Milliseconds. */
  createdAt: number;
  stageId: string;
}

export interface ContentFeedbackFilterCriteria {
  uid?: string;
  contentId?: string;
}

/** Keeps each user's latest rating of each content. */
export interface ContentFeedbackService {
  /** Fails with `NoActiveSessionError`. */
  sendFeedback(feedback: ContentFeedback): Observable<boolean>;
  getFeedback(criteria: ContentFeedbackFilterCriteria): Observable<ContentFeedbackRecord[]>;
}
