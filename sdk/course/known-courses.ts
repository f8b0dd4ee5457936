import { MimeType, State } from '../content/values';
import type { DbService } from '../db/types';
import { groupBy } from '../util/group-by';
import { parseList, parseRecord } from '../util/parse-record';
import type { ContentStatesSyncer, Update } from './content-states-syncer';
import { type CourseCache, withFurther } from './course-cache';
import { doneOf, howFar, howFarAsTold } from './how-far';
import {
  type ContentState,
  type EnrolledCourse,
  type Enrolment,
  LearningStatus,
  type UpdateContentStateRequest,
} from './types';

/**
 * The lessons of the courses whose outline is on the device, those among them that can't be had any more, and the version of
 * each outline. A lesson that stands twice in a course is one. Arguments: the courses' ids as a JSON list, and the type of
 * collections.
 */
const OUTLINES = `
  WITH RECURSIVE node (course, identifier) AS (
    SELECT value, value FROM json_each(?1)
    UNION
    SELECT course, child.value ->> 'identifier'
    FROM node JOIN content USING (identifier) JOIN json_each(nullif(local_data, ''), '$.children') child
    WHERE mime_type = ?2
  )
  SELECT course, json_group_array(node.identifier) AS lessons,
    json_group_array(node.identifier) FILTER (
      WHERE content.content_state <> ${State.ARTIFACT_AVAILABLE} AND nullif(content.server_data, '') ->> 'status' = 'Retired'
    ) AS withdrawn,
    nullif(root.local_data, '') ->> 'pkgVersion' AS pkgVersion
  FROM node JOIN content USING (identifier) JOIN content root ON root.identifier = course
  WHERE content.mime_type <> ?2
  GROUP BY course`;

interface Outline {
  course: string;
  /** JSON text. */
  lessons: string;
  withdrawn: string;
  pkgVersion: number | string | null;
}

/** What a list says of a user's place in a batch and of the contents there. */
type ToldCourse = Enrolment & Pick<EnrolledCourse, 'batch' | 'contentStatus' | 'contentsPlayedOffline'>;

/** What the phone knows of a user's courses: what the platform has told, and on top of it what waits here to be sent. */
export class KnownCourses {
  constructor(
    private readonly db: DbService,
    private readonly cache: CourseCache,
    private readonly updates: ContentStatesSyncer,
  ) {}

  /** Nothing when the list was never read. How far the user is, is stored nowhere: it follows the lessons on both sides. */
  async list(userId: string): Promise<EnrolledCourse[] | undefined> {
    const courses = await this.cache.courses(userId);
    if (!courses?.length) return courses;
    const [outlines, states] = await Promise.all([this.readOutlines(courses), this.statesIn(courses)]);
    return courses.map((course, i) => {
      const done = doneOf(states[i]);
      const outline = outlineOf(course, outlines);
      const { progress, leafNodesCount, completionPercentage } = howFar(lessonsOf(outline, done), done);
      const shown = { progress, leafNodesCount, completionPercentage };
      if (outline && !isOutdated(course, outline)) return { ...course, ...shown };
      const told = howFarAsTold(course, done, countedIn(course));
      // Nobody has completed a course in which the phone still shows her an open lesson.
      return { ...course, ...(outline && completionPercentage < told.completionPercentage ? shown : told) };
    });
  }

  /** Those that have been published anew since their outline was stored. */
  async outdated(userId: string): Promise<EnrolledCourse[]> {
    const courses = (await this.cache.courses(userId)) ?? [];
    const outlines = await this.readOutlines(courses);
    return courses.filter((course) => isOutdated(course, outlineOf(course, outlines)));
  }

  async states(enrolment: Enrolment): Promise<ContentState[]> {
    const courses = (await this.cache.courses(enrolment.userId)) ?? [];
    const course = courses.find(
      ({ courseId, batchId }) => courseId === enrolment.courseId && batchId === enrolment.batchId,
    );
    return (await this.statesIn([{ ...course, ...enrolment }]))[0];
  }

  /** For each course, the states of its contents. Of several for one content, the furthest holds. */
  private async statesIn(courses: ToldCourse[]): Promise<ContentState[][]> {
    const [states, waiting] = await Promise.all([this.cache.statesOfAll(courses), this.updates.waiting()]);
    const updates = groupBy(waiting, keyOf);
    return courses.map((course, i) =>
      [...toldBy(course), ...(updates.get(keyOf(course)) ?? []).filter((update) => mayCount(update, course))]
        .reduce(withFurther, states[i])
        // Some platforms write figures as texts.
        .map((state) => ({ ...state, status: Number(state.status) })),
    );
  }

  private readOutlines(courses: EnrolledCourse[]): Promise<Outline[]> {
    const ids = courses.map(({ courseId }) => courseId);
    return this.db.execute<Outline>(OUTLINES, false, [JSON.stringify(ids), MimeType.COLLECTION]);
  }
}

const keyOf = ({ userId, courseId, batchId }: Enrolment) => JSON.stringify([userId, courseId, batchId]);

const outlineOf = ({ courseId }: EnrolledCourse, outlines: Outline[]) =>
  outlines.find(({ course }) => course === courseId);

/** A lesson that was withdrawn before the user has done it would keep her from completing the course for ever. */
function lessonsOf(outline: Outline | undefined, done: ReadonlySet<string>): string[] {
  const withdrawn = new Set(parseList<string>(outline?.withdrawn));
  return (parseList<string>(outline?.lessons) ?? []).filter((id) => done.has(id) || !withdrawn.has(id));
}

const isOutdated = ({ content }: EnrolledCourse, outline?: Outline) =>
  Number(outline?.pkgVersion ?? NaN) < Number(content?.['pkgVersion']);

/** What the list itself says of the contents. A former version of the app has noted there what it had counted. */
function toldBy({ userId, courseId, batchId, ...course }: ToldCourse): UpdateContentStateRequest[] {
  const statuses = Object.entries(parseRecord<Record<string, number>>(course.contentStatus) ?? {});
  const counted = (course.contentsPlayedOffline ?? []).map((id) => [id, LearningStatus.COMPLETED] as const);
  return [...statuses, ...counted].map(([contentId, status]) => ({ userId, courseId, batchId, contentId, status }));
}

/** What was refused in a batch that has ended would show a course as complete whose certificate never comes. */
const mayCount = ({ isRefused }: Update, { batch }: ToldCourse) =>
  !isRefused || batch?.status !== LearningStatus.COMPLETED;

const countedIn = (course: EnrolledCourse) => (course.contentStatus ? doneOf(toldBy(course)) : undefined);
