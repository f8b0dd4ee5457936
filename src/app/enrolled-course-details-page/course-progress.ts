import { computed, inject, type Signal, signal } from '@angular/core';
import { type Content, type ContentStateResponse, type EnrolledCourse, lastReadContentKey } from '@sdk';
import { doneOf, howFar } from '@sdk/course/how-far';
import { ContentType } from '@src/app/constants';
import { COURSE_SERVICE, SHARED_PREFERENCES } from '@src/config/sdk-tokens';
import { isWithdrawn, WithdrawnNoticeService } from '@src/services/content/withdrawn-notice.service';
import { allNodes, isUnit } from '@src/util/content-tree';
import { newestOnly } from '@src/util/newest-only';
import { firstValueFrom } from 'rxjs';

/** What was read for one batch. */
interface Reading {
  batchId?: string;
  lastReadContentId?: string;
  states?: ContentStateResponse;
}

/** How far the user is in a course, and where she goes on. */
export class CourseProgress {
  private readonly courses = inject(COURSE_SERVICE);
  private readonly preferences = inject(SHARED_PREFERENCES);
  private readonly withdrawnNotice = inject(WithdrawnNoticeService);
  private readonly beginRead = newestOnly();

  private readonly lastReading = signal<Reading>({});
  private readonly reading = computed(() =>
    this.lastReading().batchId === this.enrolment()?.batchId ? this.lastReading() : {},
  );
  private readonly completed = computed(() => doneOf(this.contentStatusData()?.contentList ?? []));

  readonly contentStatusData = computed(() => this.reading().states);

  readonly percent = computed(() => this.enrolment()?.completionPercentage ?? 0);

  /** The modules whose lessons are all done. */
  readonly courseCompletionData = computed(() => {
    const isDone = ({ children = [] }: Content) =>
      children.length && this.lessonsOf(children).every(({ identifier }) => this.completed().has(identifier));
    const done = this.enrolment() ? this.modules()?.filter(isDone) : [];
    return new Set(done?.map(({ identifier }) => identifier));
  });

  private readonly lessons = computed(() => this.lessonsOf(this.modules() ?? []));
  private readonly standing = computed(() => {
    const lastRead = this.reading().lastReadContentId || this.enrolment()?.lastReadContentId;
    const ids = new Set(this.lessons().map(({ identifier }) => identifier));
    return howFar([...ids], this.completed(), lastRead);
  });

  /** True from the first completed lesson on. */
  readonly showResumeBtn = computed(() => this.standing().progress > 0);
  readonly nextLesson = computed(() => this.lessons().find(({ identifier }) => identifier === this.standing().next));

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

  /** A lesson that was withdrawn can't be opened, and would hold up those behind it. A unit that is still empty is none. */
  private lessonsOf(nodes: readonly Content[]): Content[] {
    // Of a course that has no package, the phone keeps no lesson's record.
    const isGone = (node: Content) => isWithdrawn(node) || this.withdrawnNotice.hasTold(node.identifier);
    return allNodes(nodes).filter(
      (node) => !node.children && !isUnit(node) && (this.completed().has(node.identifier) || !isGone(node)),
    );
  }
}
