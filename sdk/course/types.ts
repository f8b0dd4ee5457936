import type { Observable } from 'rxjs';
import { SdkError } from '../errors';
import type { QuorvelTelemetry } from '../telemetry/types';

export enum CourseEnrollmentType {
  OPEN = 'open',
  INVITE_ONLY = 'invite-only',
}

/** For the filters of a batch list only: records carry the status as a number. */
export enum CourseBatchStatus {
  NOT_STARTED = '0',
  IN_PROGRESS = '1',
  COMPLETED = '2',
}

/** How far a content, a course or a batch is, as records carry it. */
export enum LearningStatus {
  NOT_STARTED = 0,
  IN_PROGRESS = 1,
  COMPLETED = 2,
}

/** A run of a course in which users enrol. The server sends more fields than are named in these records. */
export interface CourseBatch {
  id: string;
  identifier?: string;
  courseId: string;
  /** 0 not started, 1 in progress, 2 completed. */
  status: number;
  name: string;
  enrollmentType?: CourseEnrollmentType;
  /** Dates as "YYYY-MM-DD". */
  startDate: string;
  endDate?: string | null;
  enrollmentEndDate?: string | null;
  createdBy?: string;
  creatorDetails?: { firstName?: string; lastName?: string };
  /** Present when the batch issues certificates. */
  cert_templates?: Record<string, unknown>;
}

export interface CourseBatchDetailsRequest {
  batchId: string;
}
export interface CourseBatchesRequest {
  filters: { courseId: string; enrollmentType?: CourseEnrollmentType; status?: CourseBatchStatus[] };
  sort_by?: Record<string, 'asc' | 'desc'>;
  fields?: string[];
}
export interface FetchEnrolledCourseRequest {
  userId: string;
  returnFreshCourses?: boolean;
}
export interface EnrollCourseRequest {
  batchId: string;
  courseId: string;
  userId: string;
  /** Kept in the course context, not sent. */
  batchStatus?: number;
  /** What the list on the device tells of the course until the server's does. Not sent. */
  entry?: Partial<EnrolledCourse>;
}
/** A user's place in a batch of a course. */
export interface Enrolment {
  userId: string;
  courseId: string;
  batchId: string;
}
export type UnenrollCourseRequest = Enrolment;
export interface GetContentStateRequest {
  userId: string;
  batchId: string;
  /** Only the first course counts for what is kept on the device. */
  courseIds: string[];
  contentIds?: string[];
  returnRefreshedContentStates?: boolean;
}
export interface UpdateContentStateRequest {
  userId: string;
  contentId: string;
  courseId: string;
  batchId: string;
  /** 0 not started, 1 started, 2 completed. */
  status?: number;
  /** Percent. */
  progress?: number;
  result?: string;
  grade?: string;
  score?: string;
}
export interface CourseCertificateRequest {
  courseId: string;
  /** Names one of several; else it is the first. */
  certificateToken?: string;
}
export interface GenerateAttemptIdRequest {
  courseId: string;
  batchId: string;
  contentId: string;
  userId: string;
}

export interface CourseCertificate {
  url: string;
  token: string;
  id?: string;
  name?: string;
  lastIssuedOn?: string;
}

/** One entry of a user's course list. */
export interface EnrolledCourse {
  identifier?: string;
  courseId: string;
  batchId: string;
  /** The course's own content id. */
  contentId: string;
  userId: string;
  courseName?: string;
  description?: string;
  courseLogoUrl?: string;
  enrolledDate?: string;
  completedOn?: number | null;
  active?: boolean;
  /** 2: completed. */
  status?: number;
  /** How many lessons are done. This and the next two are worked out anew whenever the list is asked for. */
  progress?: number;
  leafNodesCount?: number;
  /** Whole percent. */
  completionPercentage?: number;
  /** The same, as some servers name it. */
  cProgress?: number;
  lastReadContentId?: string;
  lastReadContentStatus?: number;
  /** When the entry was last changed. */
  dateTime?: string;
  certificates?: CourseCertificate[];
  batch?: Omit<Partial<CourseBatch>, 'id'>;
  content?: Record<string, unknown>;
  /** The status of each content by its id, as JSON text. */
  contentStatus?: string;
  /** Ids of contents that a former version of the app has counted in what it stored. */
  contentsPlayedOffline?: string[];
}

/** A lesson in which the user has done something that the platform doesn't have. */
export interface UnsentLesson extends Enrolment {
  contentId: string;
  /** The platform has said no, such as after the end of the batch. It is asked again all the same. */
  isRefused: boolean;
}

export interface ContentState {
  id?: string;
  courseId?: string;
  contentId: string;
  batchId?: string;
  result?: string;
  grade?: string;
  score?: string;
  status: number;
  progress?: number;
}
export interface ContentStateResponse {
  contentList: ContentState[];
}

/** The course in which the user is at present; its text is kept in the preferences. */
export interface CourseContext {
  userId?: string;
  courseId?: string;
  batchId?: string;
  batchStatus?: number;
}

/** The preference that holds the id of the content that the user last opened in this batch. */
export const lastReadContentKey = ({ userId, courseId, batchId }: CourseContext): string =>
  ['lastReadContentId', userId, courseId, batchId].join('_');

export interface CourseService {
  /**
   * How many milliseconds the platform's clock is ahead of the phone's, and again when that turns out to be wrong: dates of
   * batches are the platform's, and a phone's clock can be wrong by weeks.
   */
  clockOffset(): Observable<number>;
  getBatchDetails(request: CourseBatchDetailsRequest): Observable<CourseBatch>;
  /** Emits once the update is stored and shown, also on a line that says nothing. It is sent until the server takes it. */
  updateContentState(request: UpdateContentStateRequest): Observable<boolean>;
  getCourseBatches(request: CourseBatchesRequest): Observable<CourseBatch[]>;
  /** The list kept on the device, without a word to the server; nothing when it was never read. */
  getKnownCourses(userId: string): Observable<EnrolledCourse[] | undefined>;
  /** The list kept on the device, unless a fresh one is asked for: that waits until what was done here has been sent. */
  getEnrolledCourses(request: FetchEnrolledCourseRequest): Observable<EnrolledCourse[]>;
  /** Emits soon after the server has taken it. The course list names it then, though it may still be read again. */
  enrollCourse(request: EnrollCourseRequest): Observable<boolean>;
  /** Whether something that was done in the course hasn't reached the server. */
  hasWaitingStates(course: Pick<Enrolment, 'userId' | 'courseId'>): Observable<boolean>;
  /** What the device knows, without a word to the server. */
  getKnownContentState(enrolment: Enrolment): Observable<ContentStateResponse>;
  /** Includes the updates that still wait for the server. Without a connection it answers what the device knows. */
  getContentState(request: GetContentStateRequest): Observable<ContentStateResponse | undefined>;
  /** Fails only when the server didn't take it. */
  unenrollCourse(request: UnenrollCourseRequest): Observable<boolean>;
  /** Downloads the active user's certificate of a completed course. Fails with `NoCertificateFound` or `CertificateDownloadError`. */
  downloadCurrentProfileCourseCertificate(request: CourseCertificateRequest): Observable<{ path: string }>;
  hasCapturedAssessmentEvent(request: { courseContext: CourseContext }): boolean;
  captureAssessmentEvent(capture: { event: QuorvelTelemetry.Telemetry; courseContext: CourseContext }): void;
  /** Stores the captured answers, and uploads all that is stored for the user who is signed in; or only does the latter. */
  syncAssessmentEvents(options?: { persistedOnly: boolean }): Observable<undefined>;
  /** Sends the stored updates of the user who is signed in; refused ones less and less often. */
  syncContentStates(): Observable<undefined>;
  /**
   * Sends at once, for some seconds at most, what the signed-in user has done in courses. Answers what this user has done and
   * still waits here.
   */
  sendUnsent(userId: string): Observable<UnsentLesson[]>;
  resetCapturedAssessmentEvents(): void;
  /** A new id at each call. */
  generateAssessmentAttemptId(request: GenerateAttemptIdRequest): string;
}

export class ProcessingError extends SdkError {
  constructor(message = 'Request processing failed') {
    super(message, 'PROCESSING_ERROR');
  }
}
export class CertificateDownloadError extends SdkError {
  constructor(message = 'The certificate could not be downloaded') {
    super(message, 'CERTIFICATE_DOWNLOAD_FAILED');
  }
}
export class NoCertificateFound extends SdkError {
  constructor(message: string) {
    super(message, 'NO_CERTIFICATE_FOUND');
  }
}
