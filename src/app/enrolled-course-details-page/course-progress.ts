import { computed, inject, type Signal, signal } from '@angular/core';
import { type Content, type ContentStateResponse, type EnrolledCourse, lastReadContentKey, LearningStatus } from '@sdk';
import { ContentType } from '@src/app/constants';
import { COURSE_SERVICE, SHARED_PREFERENCES } from '@src/config/sdk-tokens';
import { CourseUtilService } from '@src/services/course-util.service';
import { allNodes, isUnit } from '@src/util/content-tree';
import { newestOnly } from '@src/util/newest-only';
import { firstValueFrom } from 'rxjs';

/** What was read for one batch. */
interface Reading {
  batchId?: string;
  lastReadContentId?: string;
  states?: ContentStateResponse;
}

/** A unit that is still empty is no lesson. */
const lessonsOf = (nodes: readonly Content[]) => allNodes(nodes).filter((node) => !node.children && !isUnit(node));

/** How far the user is in a course, and where she goes on. */
export class CourseProgress {
  private readonly courses = inject(COURSE_SERVICE);
  private readonly preferences = inject(SHARED_PREFERENCES);
  private readonly courseUtil = inject(CourseUtilService);
  private readonly beginRead = newestOnly();

  private readonly lastReading = signal<Reading>({});
  private readonly reading = computed(() =>
    this.lastReading().batchId === this.enrolment()?.batchId ? this.lastReading() : {},
  );
  private readonly completed = computed(() => {
    const states = this.contentStatusData()?.contentList ?? [];
    return new Set(states.filter(({ status }) => status >= LearningStatus.COMPLETED).map(({ contentId }) => contentId));
  });

  readonly contentStatusData = computed(() => this.reading().states);

  readonly percent = computed(() => {
    const { completionPercentage, leafNodesCount, progress = 0 } = this.enrolment() ?? {};
    return Number(completionPercentage ?? this.courseUtil.getCourseProgress(leafNodesCount, progress));
  });

  /** The modules whose lessons are all done. */
  readonly courseCompletionData = computed(() => {
    const isDone = ({ children = [] }: Content) =>
      children.length && lessonsOf(children).every(({ identifier }) => this.completed().has(identifier));
    const done = this.enrolment() ? this.modules()?.filter(isDone) : [];
    return new Set(done?.map(({ identifier }) => identifier));
  });

  /** True from the first completed lesson on. */
  readonly showResumeBtn = computed(() => !!this.enrolment()?.progress || this.completed().size > 0);

  /** The lesson to start with, or the one that was opened last; the first open one when the course no longer has that. */
  readonly nextLesson = computed(() => {
    const lessons = lessonsOf(this.modules() ?? []);
    if (!this.showResumeBtn()) return lessons.at(0);
    const lastRead = this.reading().lastReadContentId || this.enrolment()?.lastReadContentId;
    return (
      lessons.find(({ identifier }) => identifier === lastRead) ??
      lessons.find(({ identifier }) => !this.completed().has(identifier)) ??
      lessons.at(0)
    );
  });

  readonly isAtAssessment = computed(
    () => this.showResumeBtn() && this.nextLesson()?.contentData.contentType === ContentType.SELF_ASSESS,
  );

  constructor(
    private readonly enrolment: Signal<EnrolledCourse | undefined>,
    private readonly modules: Signal<readonly Content[] | undefined>,
  ) {}

  /** Shows what the device knows, and then what the server does. What can't be read stays as it is. */
  async getContentState(): Promise<void> {
    const isOutdated = this.beginRead();
    const enrolment = this.enrolment();
    if (!enrolment) return this.lastReading.set({});
    const { userId, courseId, batchId } = enrolment;
    const take = (news: Reading) => isOutdated() || this.lastReading.set({ ...this.reading(), ...news, batchId });
    try {
      take({ lastReadContentId: await firstValueFrom(this.preferences.getString(lastReadContentKey(enrolment))) });
      take({ states: await firstValueFrom(this.courses.getKnownContentState(enrolment)) });
      const request = { userId, batchId, courseIds: [courseId], returnRefreshedContentStates: true };
      const states = await firstValueFrom(this.courses.getContentState(request));
      if (states) take({ states });
    } catch (error) {
      console.error(`The progress in ${courseId} was not read`, error);
    }
  }
}
