import type { Observable } from 'rxjs';
import type { EventObserver } from '../events/types';
import type { QuorvelTelemetry } from '../telemetry/types';

export interface SummaryRequest {
  qId?: string;
  uids?: string[];
  contentId?: string;
  /** Accepted, but not read. */
  hierarchyData?: string | null;
}

/** One answer of a learner to a question. */
export interface LearnerAssessmentDetails {
  uid: string;
  contentId: string;
  qid: string;
  qindex: number;
  /** 1 or 0. */
  correct: number;
  score: number;
  /** Seconds. */
  timespent: number;
  /** The answer's values as JSON text. */
  res: string;
  timestamp: number;
  qdesc: string;
  qtitle: string;
  maxScore: number;
  hierarchyData: string;
  /** Seconds that the learner's latest play of the content took; only in reports. */
  total_ts?: number;
}

/** One play of a content by a learner. */
export interface LearnerContentSummaryDetails {
  uid: string;
  contentId: string;
  timespent: number;
  timestamp: number;
  hierarchyData: string;
}

export class ReportDetailPerUser {
  uid = '';
  reportDetailsList: LearnerAssessmentDetails[] = [];
  totalScore = 0;
  maxTotalScore = 0;
  totalTime = 0;
}

export interface LearnerAssessmentSummary {
  uid: string;
  contentId: string;
  noOfQuestions: number;
  correctAnswers: number;
  totalTimespent: number;
  hierarchyData: string;
  totalMaxScore: number;
  totalScore: number;
  /** The score that the content declares; 0 when it is unknown here. */
  totalQuestionsScore: number;
  /** The content's name, or its id when nothing on the device knows it. */
  name: string;
}

/** What the reports need to know of a content. */
export class ContentCache {
  identifier = '';
  name = '';
  totalScore = 0;
  lastUsedTime = 0;
}

export interface UserReport {
  totalTimespent: number;
  score: number;
  hData: string;
  contentId: string;
  uid: string;
  userName: string;
  timespent: number;
}

export interface QuestionReport extends Omit<LearnerAssessmentDetails, 'total_ts'> {
  marks: number;
  occurenceCount: number;
  sum_max_score: number;
  correct_users_count: number;
}

export interface QuestionDetail {
  uid: string;
  time: number;
  result: number;
  max_score: number;
}

/** What learners answered and how long they took, kept on the device from the player's telemetry. */
export interface SummarizerService extends EventObserver {
  /** Follows the stored telemetry events; emits once and stays open for as long as the SDK runs. */
  onInit(): Observable<undefined>;
  /** Whether the learner is in the middle of the content's questions. */
  isBeingAnswered(uid: string, contentId: string): boolean;
  getDetailsPerQuestion(request: SummaryRequest): Observable<QuestionDetail[]>;
  /** By user id; learners without an answer are missing. */
  getLearnerAssessmentDetails(request: SummaryRequest): Observable<Map<string, ReportDetailPerUser>>;
  getReportByQuestions(request: SummaryRequest): Observable<QuestionReport[]>;
  getReportsByUser(request: SummaryRequest): Observable<UserReport[]>;
  /** By content for the given users, or by user for the given content. */
  getSummary(request: SummaryRequest): Observable<LearnerAssessmentSummary[]>;
  /** Keeps one answer; false when nothing was written. */
  saveLearnerAssessmentDetails(event: QuorvelTelemetry.Telemetry): Observable<boolean>;
  /** Keeps one play, unless it brought no answer where earlier ones did; false when nothing was written. */
  saveLearnerContentSummaryDetails(event: QuorvelTelemetry.Telemetry): Observable<boolean>;
  deletePreviousAssessmentDetails(uid: string, contentId: string): Observable<undefined>;
}
