import type { KeyValueStore } from '../store/types';
import { serialQueue } from '../util/concurrency';
import { toLocalIso } from '../util/dates';
import { parseRecord } from '../util/parse-record';
import { completionPercentage } from './completion-percentage';
import type { Answer } from './course-requests';
import {
  type ContentState,
  type ContentStateResponse,
  type EnrolledCourse,
  type Enrolment,
  LearningStatus,
  type UpdateContentStateRequest,
} from './types';

const GET_ENROLLED_COURSE_KEY_PREFIX = 'enrolledCourses';
const GET_CONTENT_STATE_KEY_PREFIX = 'getContentState';

type CourseList = { courses: EnrolledCourse[] };
/** The states of a course in all its batches. Of the named batches the server has told all that it knew. */
type StateList = ContentStateResponse & { batchIds?: string[] };
/** A stored value is the server's whole answer, or its result alone. */
type Stored<Result> = Partial<Answer<Result> & Result>;

const coursesKey = (userId: string) => GET_ENROLLED_COURSE_KEY_PREFIX + userId;
const statesKey = ({ userId, courseId }: Omit<Enrolment, 'batchId'>) =>
  GET_CONTENT_STATE_KEY_PREFIX + userId + courseId;
const isOf = (enrolment: Enrolment, { courseId, batchId }: EnrolledCourse) =>
  courseId === enrolment.courseId && batchId === enrolment.batchId;
/** A state of an earlier version of the app may name no batch, and counts for each. */
const isOfBatch = (batchId: string, state: ContentState) => !state.batchId || state.batchId === batchId;

/** The device's copy of each user's courses and of the states of their contents. Changes run one after the other. */
export class CourseCache {
  private readonly inTurn = serialQueue();

  constructor(private readonly store: KeyValueStore) {}

  /** Nothing when the list was never read. */
  async courses(userId: string): Promise<EnrolledCourse[] | undefined> {
    const stored = await this.read<CourseList>(coursesKey(userId));
    return stored && ((stored.result ?? stored).courses ?? []).map(withPresentBatch);
  }

  /** Nothing when the states were never read, or only those of another batch of the course. */
  async states({ batchId, ...course }: Enrolment): Promise<ContentState[] | undefined> {
    const { contentList, batchIds } = await this.statesOfCourse(course);
    const own = contentList.filter((state) => isOfBatch(batchId, state));
    return own.length || batchIds?.includes(batchId) ? own : undefined;
  }

  putCourses(userId: string, answer: Answer<CourseList>): Promise<boolean> {
    return this.inTurn(() => this.write(coursesKey(userId), answer));
  }

  /** The states of other batches stay beside them. */
  putStates({ batchId, ...course }: Enrolment, answer: Answer<ContentStateResponse>): Promise<boolean> {
    return this.inTurn(async () => {
      const { contentList, batchIds = [] } = await this.statesOfCourse(course);
      const others = contentList.filter((state) => !isOfBatch(batchId, state));
      const own = (answer.result.contentList ?? []).filter((state) => isOfBatch(batchId, state));
      const result: StateList = {
        ...answer.result,
        contentList: [...others, ...own.map((state) => ({ ...state, batchId }))],
        batchIds: [...new Set([...batchIds, batchId])],
      };
      return this.write(statesKey(course), { ...answer, result });
    });
  }

  /** Shows an update before the server knows of it. True when a stored content state has changed. */
  async apply(update: UpdateContentStateRequest): Promise<boolean> {
    if (update.status === LearningStatus.COMPLETED) {
      await this.changeCourse(update, (course) => withOneMore(course, update.contentId));
    }
    return this.inTurn(async () => {
      const { contentId, status } = update;
      const states = await this.states(update);
      if (!states || states.some((state) => state.contentId === contentId && state.status === status)) return false;
      const { contentList, batchIds } = await this.statesOfCourse(update);
      return this.write(statesKey(update), { contentList: withUpdate(contentList, update), batchIds });
    });
  }

  /** Counts what the user has completed on any of her phones. Playing one of these contents again adds nothing. */
  countCompleted(enrolment: Enrolment, states: ContentState[]): Promise<void> {
    const completed = states.filter(({ status }) => status === LearningStatus.COMPLETED).map((each) => each.contentId);
    return this.changeCourse(enrolment, (course) =>
      withProgress(course, Math.max(course.progress ?? 0, completed.length), completed),
    );
  }

  /** Also where the list was never read: what is done in the course from now on must count. */
  addCourse(course: EnrolledCourse): Promise<void> {
    return this.inTurn(async () => {
      const others = ((await this.courses(course.userId)) ?? []).filter((each) => !isOf(course, each));
      await this.write(coursesKey(course.userId), { courses: [course, ...others] });
    });
  }

  removeCourse(enrolment: Enrolment): Promise<void> {
    return this.changeCourses(enrolment.userId, (courses) => courses.filter((course) => !isOf(enrolment, course)));
  }

  private changeCourse(enrolment: Enrolment, change: (course: EnrolledCourse) => EnrolledCourse): Promise<void> {
    return this.changeCourses(enrolment.userId, (courses) =>
      courses.map((course) => (isOf(enrolment, course) ? change(course) : course)),
    );
  }

  private changeCourses(userId: string, change: (courses: EnrolledCourse[]) => EnrolledCourse[]): Promise<void> {
    return this.inTurn(async () => {
      const stored = await this.read<CourseList>(coursesKey(userId));
      const list = stored?.result ?? stored;
      if (!stored || !list?.courses?.length) return;
      list.courses = change(list.courses);
      await this.write(coursesKey(userId), stored);
    });
  }

  private async statesOfCourse(course: Omit<Enrolment, 'batchId'>): Promise<StateList> {
    const stored = await this.read<StateList>(statesKey(course));
    const { contentList = [], batchIds } = stored?.result ?? stored ?? {};
    return { contentList, batchIds };
  }

  private async read<Result>(key: string): Promise<Stored<Result> | undefined> {
    return parseRecord<Stored<Result>>(await this.store.getValue(key));
  }

  private write(key: string, value: object): Promise<boolean> {
    return this.store.setValue(key, JSON.stringify(value));
  }
}

/** The states with that of the update at the end, in the place of an earlier one of its content and batch. */
export function withUpdate(states: ContentState[], update: UpdateContentStateRequest): ContentState[] {
  const { userId, courseId, contentId, batchId, result, grade, score, progress } = update;
  const status = update.status ?? LearningStatus.NOT_STARTED;
  return [
    ...states.filter((state) => state.contentId !== contentId || !isOfBatch(batchId, state)),
    { id: userId, courseId, contentId, batchId, result, grade, score, status, progress },
  ];
}

/** Without a connection nobody tells the phone that a batch has begun. */
function withPresentBatch(course: EnrolledCourse): EnrolledCourse {
  const { status, startDate } = course.batch ?? {};
  const hasBegun =
    status === LearningStatus.NOT_STARTED && !!startDate && startDate.slice(0, 10) <= toLocalIso().slice(0, 10);
  return hasBegun ? { ...course, batch: { ...course.batch, status: LearningStatus.IN_PROGRESS } } : course;
}

function withOneMore(course: EnrolledCourse, contentId: string): EnrolledCourse {
  if (course.contentsPlayedOffline?.includes(contentId)) return course;
  return withProgress(course, (course.progress ?? 0) + 1, [contentId]);
}

function withProgress(course: EnrolledCourse, progress: number, counted: string[]): EnrolledCourse {
  const contentsPlayedOffline = [...new Set([...(course.contentsPlayedOffline ?? []), ...counted])];
  if (progress === course.progress) return { ...course, contentsPlayedOffline };
  const percentage = completionPercentage(course.leafNodesCount, progress);
  return { ...course, progress, completionPercentage: percentage, contentsPlayedOffline };
}
