import { type Answer, appRequest, tellPlatform } from '../api/ask-platform';
import { type ApiService, HttpRequestType, NetworkError, type Request, ResponseCode } from '../api/types';
import type { SdkConfig } from '../config';
import type { QuorvelTelemetry } from '../telemetry/types';
import { readBatch, readEnrolments } from './read-batch';
import {
  type ContentStateResponse,
  type CourseBatch,
  type CourseBatchesRequest,
  type EnrolledCourse,
  type Enrolment,
  type GenerateAttemptIdRequest,
  type GetContentStateRequest,
  type UpdateContentStateRequest,
} from './types';

const UPDATE_CONTENT_STATE_ENDPOINT = '/content/state/update';
const CERTIFICATE_SIGN_ENDPOINT = '/api/certreg/v1/certs/download';
const ENROLMENT_DETAILS =
  'orgdetails=orgName,email&fields=contentType,topic,name,channel,pkgVersion' +
  '&batchDetails=name,endDate,startDate,status,enrollmentType,createdBy,certificates';

/** What the platform says of each content. */
type Verdicts = Partial<Record<string, string>>;
/** Its verdict on one that it didn't take. */
export const FAILED = 'FAILED';

/** Some servers write null for an empty one. */
type List<Entry> = Entry[] | null;

/** The answers that a learner gave in one content of a course. */
export interface Assessment extends GenerateAttemptIdRequest {
  assessmentTs: number;
  attemptId: string;
  events: QuorvelTelemetry.Telemetry[];
}

/** The platform's services about courses. */
export class CourseRequests {
  constructor(
    private readonly config: SdkConfig['courseServiceConfig'],
    private readonly api: ApiService,
  ) {}

  async readBatch(batchId: string): Promise<CourseBatch> {
    const request = this.asUser(HttpRequestType.GET, `/batch/read/${encodeURIComponent(batchId)}`);
    return readBatch((await this.send<{ response: CourseBatch }>(request.build())).result.response);
  }

  /** Guests may ask, too. */
  async listBatches(request: CourseBatchesRequest): Promise<CourseBatch[]> {
    const post = this.asUser(HttpRequestType.POST, '/batch/list?creatorDetails').withSessionToken(false);
    const { result } = await this.send<{ response?: { content?: List<CourseBatch> } }>(
      post.withBody({ request }).build(),
    );
    return (result.response?.content ?? []).map(readBatch);
  }

  async listEnrolments(userId: string): Promise<Answer<{ courses: EnrolledCourse[] }>> {
    const path = `/user/enrollment/list/${encodeURIComponent(userId)}?${ENROLMENT_DETAILS}`;
    const body = await this.send<{ courses: List<EnrolledCourse> }>(this.asUser(HttpRequestType.GET, path).build());
    // Who takes part in no course may have no list.
    const courses = body.result && (body.result.courses ?? []);
    if (!Array.isArray(courses)) throw new Error('The answer holds no list of courses');
    return { ...body, result: { ...body.result, courses: readEnrolments(courses) } };
  }

  async enrol({ batchId, courseId, userId }: Enrolment): Promise<void> {
    await this.post('/enrol', { batchId, courseId, userId });
  }

  async unenrol({ userId, courseId, batchId }: Enrolment): Promise<void> {
    await this.post('/unenrol', { userId, courseId, batchId });
  }

  /** Nothing when the answer is empty. */
  readContentStates(request: GetContentStateRequest): Promise<Answer<ContentStateResponse> | undefined> {
    return this.post('/content/state/read', request);
  }

  /** Only what has a good verdict was taken. */
  updateContentStates(userId: string, updates: UpdateContentStateRequest[]): Promise<Verdicts> {
    const contents = updates.map(({ contentId, courseId, batchId, status, progress, result, grade, score }) => ({
      ...{ contentId, courseId, batchId, status, progress },
      ...{ result: result || undefined, grade: grade || undefined, score: score || undefined },
    }));
    return this.patchStates(userId, { userId, contents });
  }

  /** All was taken but what has a bad verdict: not every platform has one for answers. */
  uploadAssessments(userId: string, assessments: Assessment[]): Promise<Verdicts> {
    return this.patchStates(userId, { assessments });
  }

  /** Answers an address under which the certificate can be downloaded for a while. */
  async signCertificate(pdfUrl: string): Promise<string> {
    const post = this.asUser(HttpRequestType.POST, '').withPath(CERTIFICATE_SIGN_ENDPOINT);
    return (await this.send<{ signedUrl: string }>(post.withBody({ request: { pdfUrl } }).build())).result.signedUrl;
  }

  private async patchStates(userId: string, request: object): Promise<Verdicts> {
    const patch = this.asUser(HttpRequestType.PATCH, UPDATE_CONTENT_STATE_ENDPOINT).withOwner(userId);
    return (await this.send<Verdicts>(patch.withBody({ request }).build())).result ?? {};
  }

  private post<Result>(path: string, request: object): Promise<Answer<Result> | undefined> {
    return tellPlatform(this.api, this.asUser(HttpRequestType.POST, path).withBody({ request }).build());
  }

  private asUser(type: HttpRequestType, path: string) {
    return appRequest(type, this.config.apiPath + path).withSessionToken(true);
  }

  /** Fails on an empty answer: something on the way has given it, and what was done here would be lost. */
  private async send<Result>(request: Request): Promise<Answer<Result>> {
    const answer = await tellPlatform<Answer<Result>>(this.api, request);
    if (!answer) throw new NetworkError(`${request.path} was answered with nothing`, ResponseCode.HTTP_SUCCESS);
    return answer;
  }
}
