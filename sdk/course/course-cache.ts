import type { Answer } from '../api/ask-platform';
import { oneOf } from '../db/conditions';
import { KeyValueStoreEntry } from '../db/schema';
import type { DbService } from '../db/types';
import type { KeyValueStore } from '../store/types';
import type { ClockOffset } from '../telemetry/clock-offset';
import { serialQueue } from '../util/concurrency';
import { toLocalIso } from '../util/dates';
import { parseRecord } from '../util/parse-record';
import { readEnrolments } from './read-batch';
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

/** An entry that was made here stays until a list of the platform has shown it. */
type StoredCourse = EnrolledCourse & { isNewHere?: boolean };
type CourseList = { courses: StoredCourse[] };
/** The states of a course in all its batches. Of the named batches the server has told all that it knew. */
type StateList = ContentStateResponse & { batchIds?: string[] };
/** A stored value is the server's whole answer, or its result alone. */
type Stored<Result> = Partial<Answer<Result> & Result>;

const coursesKey = (userId: string) => GET_ENROLLED_COURSE_KEY_PREFIX + userId;
const statesKey = ({ userId, courseId }: Omit<Enrolment, 'batchId'>) =>
  GET_CONTENT_STATE_KEY_PREFIX + userId + courseId;
const isOf = (enrolment: Enrolment, { userId, courseId, batchId }: Enrolment) =>
  userId === enrolment.userId && courseId === enrolment.courseId && batchId === enrolment.batchId;
const timeOf = (date: string) => new Date(date).getTime();
/** The user was taken out of the batch meanwhile. An update of the platform may write the same time otherwise. */
const isLater = ({ enrolledDate: date }: EnrolledCourse, { enrolledDate: known }: EnrolledCourse) =>
  !!date && !!known && date !== known && timeOf(date) !== timeOf(known);
/** A state of an earlier version of the app may name no batch, and counts for each. */
const isOfBatch = (batchId: string, state: ContentState) => !state.batchId || state.batchId === batchId;

/** The device's copy of each user's courses and of the states of their contents. Changes run one after the other. */
export class CourseCache {
  private readonly inTurn = serialQueue();
  /** Since the app was started, in this order. */
  private readonly taken: UpdateContentStateRequest[] = [];
  /** What the user has left since then, for as long as the platform's list still shows it. */
  private left: EnrolledCourse[] = [];

  constructor(
    private readonly db: DbService,
    private readonly store: KeyValueStore,
    private readonly clock: ClockOffset,
  ) {}

  /** Nothing when the list was never read. */
  async courses(userId: string): Promise<EnrolledCourse[] | undefined> {
    await this.clock.get();
    const today = toLocalIso(new Date(this.clock.now())).slice(0, 10);
    return (await this.storedCourses(userId))?.map((course) => withPresentBatch(course, today));
  }

  /** Whether the server has told the states of this batch. Former versions of the app have not noted for which it has. */
  async hasStates({ batchId, ...course }: Enrolment): Promise<boolean> {
    const { contentList, batchIds } = await this.statesOfCourse(course);
    return batchIds?.includes(batchId) ?? contentList.some((state) => isOfBatch(batchId, state));
  }

  async states(enrolment: Enrolment): Promise<ContentState[]> {
    return (await this.statesOfAll([enrolment]))[0];
  }

  /** The states in each of these batches, in one read. */
  async statesOfAll(enrolments: Enrolment[]): Promise<ContentState[][]> {
    const rows = await this.db.read<{ key: string; value: string }>({
      table: KeyValueStoreEntry.TABLE_NAME,
      selection: oneOf('key'),
      selectionArgs: [JSON.stringify(enrolments.map(statesKey))],
    });
    const lists = new Map(rows.map(({ key, value }) => [key, toStateList(value)]));
    return enrolments.map((enrolment) => {
      const list = lists.get(statesKey(enrolment))?.contentList ?? [];
      return list.filter((state) => isOfBatch(enrolment.batchId, state));
    });
  }

  /** The server's list may be some time late: what was joined here stays until one has shown it, and what was left, away. */
  putCourses(userId: string, answer: Answer<CourseList>): Promise<boolean> {
    return this.inTurn(async () => {
      const told = answer.result.courses;
      const isOutdated = (course: EnrolledCourse) =>
        this.left.some((each) => isOf(each, course) && !isLater(course, each));
      const courses = told.filter((course) => !isOutdated(course));
      this.left = this.left.filter((each) => each.userId !== userId || told.some((course) => isOf(each, course)));
      const known = (await this.storedCourses(userId)) ?? [];
      const missing = known.filter((each) => !courses.some((course) => isOf(each, course)));
      const enrolledAnew = known.filter((each) =>
        courses.some((course) => isOf(each, course) && isLater(course, each)),
      );
      for (const course of [...missing, ...enrolledAnew]) if (!course.isNewHere) await this.forgetStates(course);
      const result = { ...answer.result, courses: [...missing.filter((course) => course.isNewHere), ...courses] };
      return this.write(coursesKey(userId), { ...answer, result });
    });
  }

  /**
   * Has the platform tell the states of a batch; those of other batches stay beside them. What it takes while it answers may
   * be missing there, and still counts. False when there is no answer.
   */
  async refreshStates(
    enrolment: Enrolment,
    ask: () => Promise<Answer<ContentStateResponse> | undefined>,
  ): Promise<boolean> {
    const before = this.taken.length;
    const answer = await ask();
    if (!answer) return false;
    // Something on the way has answered: where nothing is done yet, only the list may be missing.
    if (!answer.result) return true;
    const told = answer.result.contentList;
    return this.inTurn(async () => {
      const { batchId, ...course } = enrolment;
      const { contentList, batchIds = [] } = await this.statesOfCourse(course);
      const others = contentList.filter((state) => !isOfBatch(batchId, state));
      const own = (told ?? []).filter((state) => isOfBatch(batchId, state)).map((state) => ({ ...state, batchId }));
      const since = this.taken.slice(before).filter((update) => isOf(enrolment, update));
      const result: StateList = {
        ...answer.result,
        contentList: [...others, ...since.reduce(withFurther, own)],
        batchIds: [...new Set([...batchIds, batchId])],
      };
      return this.write(statesKey(course), { ...answer, result });
    });
  }

  /** Notes what the platform has taken. */
  noteTaken(updates: UpdateContentStateRequest[]): Promise<void> {
    return this.inTurn(async () => {
      this.taken.push(...updates);
      for (const update of updates) {
        const { contentList, batchIds = [] } = await this.statesOfCourse(update);
        await this.write(statesKey(update), { contentList: withFurther(contentList, update), batchIds });
      }
    });
  }

  /** Also where the list was never read: what is done in the course from now on must count. */
  addCourse(course: EnrolledCourse): Promise<void> {
    return this.inTurn(async () => {
      this.left = this.left.filter((each) => !isOf(course, each));
      const others = ((await this.storedCourses(course.userId)) ?? []).filter((each) => !isOf(course, each));
      await this.write(coursesKey(course.userId), { courses: [{ ...course, isNewHere: true }, ...others] });
    });
  }

  /** For what the user has left herself. */
  async leaveCourse(enrolment: Enrolment): Promise<void> {
    const known = (await this.storedCourses(enrolment.userId)) ?? [];
    this.left.push(...known.filter((course) => isOf(enrolment, course)));
    await this.removeCourse(enrolment);
  }

  removeCourse(enrolment: Enrolment): Promise<void> {
    return this.inTurn(async () => {
      const courses = (await this.storedCourses(enrolment.userId))?.filter((course) => !isOf(enrolment, course));
      if (courses) await this.write(coursesKey(enrolment.userId), { courses });
      await this.forgetStates(enrolment);
    });
  }

  /** Who joins the batch again may begin anew. */
  private async forgetStates({ batchId, ...course }: Enrolment): Promise<void> {
    const { contentList, batchIds = [] } = await this.statesOfCourse(course);
    await this.write(statesKey(course), {
      contentList: contentList.filter((state) => !isOfBatch(batchId, state)),
      batchIds: batchIds.filter((each) => each !== batchId),
    });
  }

  private async storedCourses(userId: string): Promise<StoredCourse[] | undefined> {
    const stored = parseRecord<Stored<CourseList>>(await this.store.getValue(coursesKey(userId)));
    // A former version of the app has stored it as it came.
    return stored && readEnrolments((stored.result ?? stored).courses ?? []);
  }

  private async statesOfCourse(course: Omit<Enrolment, 'batchId'>): Promise<StateList> {
    return toStateList(await this.store.getValue(statesKey(course)));
  }

  private write(key: string, value: object): Promise<boolean> {
    return this.store.setValue(key, JSON.stringify(value));
  }
}

function toStateList(text: string | undefined): StateList {
  const stored = parseRecord<Stored<StateList>>(text);
  const { contentList = [], batchIds } = stored?.result ?? stored ?? {};
  return { contentList, batchIds };
}

/** The states with the update in the place of an earlier one of its content and batch, unless that is as far. */
export function withFurther(states: ContentState[], update: UpdateContentStateRequest): ContentState[] {
  const { userId, courseId, contentId, batchId, result, grade, score, progress } = update;
  const { status = LearningStatus.NOT_STARTED } = update;
  const isSame = (state: ContentState) => state.contentId === contentId && isOfBatch(batchId, state);
  if (states.some((state) => isSame(state) && state.status >= status)) return states;
  const others = states.filter((state) => !isSame(state));
  return [...others, { id: userId, courseId, contentId, batchId, result, grade, score, status, progress }];
}

/** Without a connection nobody tells the phone that a batch has begun. */
function withPresentBatch(course: EnrolledCourse, today: string): EnrolledCourse {
  const { status, startDate } = course.batch ?? {};
  const hasBegun = status === LearningStatus.NOT_STARTED && !!startDate && startDate.slice(0, 10) <= today;
  return hasBegun ? { ...course, batch: { ...course.batch, status: LearningStatus.IN_PROGRESS } } : course;
}
