import { askPlatform } from '../api/ask-platform';
import { type ApiService, HttpRequestType, Request } from '../api/types';
import type { SdkConfig } from '../config';
import type { QuorvelTelemetry } from '../telemetry/types';
import {
  type ContentStateResponse,
  type CourseBatch,
  type CourseBatchesRequest,
  type EnrolledCourse,
  type Enrolment,
  type GenerateAttemptIdRequest,
  type GetContentStateRequest,
  ProcessingError,
  type UpdateContentStateRequest,
} from './types';

const UPDATE_CONTENT_STATE_ENDPOINT = '/content/state/update';
const CERTIFICATE_SIGN_ENDPOINT = '/api/certreg/v1/certs/download';
const ENROLMENT_DETAILS =
  'orgdetails=orgName,email&fields=contentType,topic,name,channel,pkgVersion' +
  '&batchDetails=name,endDate,startDate,status,enrollmentType,createdBy,certificates';

/** The body of a server's answer. */
export interface Answer<Result> {
  result: Result;
}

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
    return (await this.send<{ response: CourseBatch }>(request.build())).result.response;
  }

  /** Guests may ask, too. */
  async listBatches(request: CourseBatchesRequest): Promise<CourseBatch[]> {
    const post = this.asUser(HttpRequestType.POST, '/batch/list?creatorDetails').withSessionToken(false);
    const { result } = await this.send<{ response: { content: List<CourseBatch> } }>(
      post.withBody({ request }).build(),
    );
    return result.response.content ?? [];
  }

  async listEnrolments(userId: string): Promise<Answer<{ courses: EnrolledCourse[] }>> {
    const path = `/user/enrollment/list/${encodeURIComponent(userId)}?${ENROLMENT_DETAILS}`;
    const body = await this.send<{ courses: List<EnrolledCourse> }>(this.asUser(HttpRequestType.GET, path).build());
    const courses = body?.result?.courses === null ? [] : body?.result?.courses;
    if (!Array.isArray(courses)) throw new Error('The answer holds no list of courses');
    return { ...body, result: { ...body.result, courses } };
  }

  async enrol({ batchId, courseId, userId }: Enrolment): Promise<void> {
    await this.post('/enrol', { batchId, courseId, userId });
  }

  async unenrol({ userId, courseId, batchId }: Enrolment): Promise<void> {
    await this.post('/unenrol', { userId, courseId, batchId });
  }

  /** Nothing when the answer is empty. */
  async readContentStates(request: GetContentStateRequest): Promise<Answer<ContentStateResponse> | undefined> {
    const body = await this.post<ContentStateResponse>('/content/state/read', request);
    return body || undefined;
  }

  /** Answers the server's verdict by content id; "FAILED" marks an update that it didn't accept. */
  async updateContentStates(
    userId: string,
    updates: UpdateContentStateRequest[],
  ): Promise<Record<string, string | undefined>> {
    const contents = updates.map(({ contentId, courseId, batchId, status, progress, result, grade, score }) => ({
      ...{ contentId, courseId, batchId, status, progress },
      ...{ result: result || undefined, grade: grade || undefined, score: score || undefined },
    }));
    return (await this.patchStates(userId, { userId, contents })).result ?? {};
  }

  async uploadAssessments(userId: string, assessments: Assessment[]): Promise<void> {
    await this.patchStates(userId, { assessments });
  }

  /** Answers an address under which the certificate can be downloaded for a while. */
  async signCertificate(pdfUrl: string): Promise<string> {
    const post = this.asUser(HttpRequestType.POST, '').withPath(CERTIFICATE_SIGN_ENDPOINT);
    return (await this.send<{ signedUrl: string }>(post.withBody({ request: { pdfUrl } }).build())).result.signedUrl;
  }

  /** Fails on an empty answer: something on the way has given it, and what was done here would be lost. */
  private async patchStates(userId: string, request: object): Promise<Answer<Record<string, string>>> {
    const patch = this.asUser(HttpRequestType.PATCH, UPDATE_CONTENT_STATE_ENDPOINT).withOwner(userId);
    const answer = await this.send<Record<string, string>>(patch.withBody({ request }).build());
    if (!answer) throw new ProcessingError();
    return answer;
  }

  private post<Result>(path: string, request: object): Promise<Answer<Result>> {
    return this.send(this.asUser(HttpRequestType.POST, path).withBody({ request }).build());
  }

  private asUser(type: HttpRequestType, path: string) {
    return new Request.Builder()
      .withType(type)
      .withPath(this.config.apiPath + path)
      .withApiToken(true)
      .withSessionToken(true);
  }

  private send<Result>(request: Request): Promise<Answer<Result>> {
    return askPlatform(this.api, request);
  }
}
