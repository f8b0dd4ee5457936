import { computed, DestroyRef, inject, linkedSignal, signal } from '@angular/core';
import { type CourseBatch, CourseEnrollmentType, type EnrolledCourse, LearningStatus } from '@sdk';
import { currentAmong, furthestAmong } from '@sdk/course/current-batch';
import { RouterLinks } from '@src/app/constants';
import { COURSE_SERVICE, PROFILE_SERVICE } from '@src/config/sdk-tokens';
import { AppGlobalService } from '@src/services/app-global.service';
import { CourseContextService } from '@src/services/courses/course-context.service';
import { LocalCourseService } from '@src/services/local-course.service';
import { NavigationService } from '@src/services/navigation.service';
import { NetworkService } from '@src/services/network.service';
import { PlatformClock } from '@src/services/platform-clock.service';
import { serverProfile } from '@src/util/active-profile';
import { identifierOf } from '@src/util/content-util';
import { whileShown } from '@src/util/while-shown';
import { firstValueFrom } from 'rxjs';
import type { CourseCard } from './nav-state';

const { NOT_STARTED, IN_PROGRESS, COMPLETED } = LearningStatus;

/** The batch of this course that the user is in. While the page lives, the SDK counts what is played for that batch. */
export class CourseEnrolment {
  private readonly courses = inject(COURSE_SERVICE);
  private readonly profiles = inject(PROFILE_SERVICE);
  private readonly appGlobal = inject(AppGlobalService);
  private readonly clock = inject(PlatformClock);
  private readonly courseContext = inject(CourseContextService);
  private readonly localCourses = inject(LocalCourseService);
  private readonly navigation = inject(NavigationService);
  private readonly network = inject(NetworkService);
  private readonly isShown = whileShown();

  private readonly courseId: string;
  /** The batch that the opener has named, or that was joined or left here. */
  private readonly batchId = signal<string | undefined>(undefined);
  private readonly lastReadBatch = signal<CourseBatch | undefined>(undefined);
  private readonly wasListRead = signal(false);

  /** The user's entries for this course, one for each of her batches. */
  private readonly own = computed(
    () => this.appGlobal.getEnrolledCourseList()?.filter(({ courseId }) => courseId === this.courseId) ?? [],
  );
  /** The one that is shown: that of the named batch, else of the one in which she learns now. */
  readonly record = linkedSignal<EnrolledCourse[], EnrolledCourse | undefined>({
    source: this.own,
    computation: (own, previous) => {
      const shown = own.find(({ batchId }) => batchId === previous?.value?.batchId);
      return (
        own.find(({ batchId }) => batchId === this.batchId()) ??
        // Who has just finished the course here isn't sent on to another batch.
        (shown?.batch?.status === IN_PROGRESS ? shown : currentAmong(own)) ??
        (this.batchId() ? undefined : furthestAmong(own))
      );
    },
  }).asReadonly();
  readonly isAlreadyEnrolled = computed(() => !!this.record());
  /** False for as long as the user may yet turn out to be enrolled. */
  readonly isKnown = computed(() => this.isAlreadyEnrolled() || this.wasListRead());

  /** The batch as the server has just told it. */
  private readonly batchDetails = computed(() => {
    const batch = this.lastReadBatch();
    return batch?.id === this.record()?.batchId ? batch : undefined;
  });
  /** The same, or else what the device knows of it. Without a connection nobody tells the phone that it has begun. */
  readonly batch = computed(() => {
    const batch = this.batchDetails() ?? this.record()?.batch;
    const hasBegun = batch?.status === NOT_STARTED && this.clock.hasBegun(batch.startDate);
    return hasBegun ? { ...batch, status: IN_PROGRESS } : batch;
  });
  readonly isBatchNotStarted = computed(() => this.batch()?.status === NOT_STARTED);
  readonly batchExp = computed(() => {
    const { status, endDate } = this.batch() ?? {};
    // Nor that it has ended. What is answered is kept all the same: it may have been prolonged.
    const isUntold = !this.network.networkInfo().isNetworkAvailable && this.clock.isOver(endDate);
    return status === COMPLETED || isUntold;
  });
  /** Nothing for a batch that was closed before it. */
  readonly lastDay = computed(() => (this.clock.wasClosedEarly(this.batch()) ? undefined : this.batch()?.endDate));
  /** Also for who is in no batch but one that has ended, where nothing counts any more. */
  readonly mayJoin = computed(() => {
    const record = this.record();
    return !record || (this.batchExp() && !currentAmong(this.own().filter((other) => other !== record)));
  });
  readonly showUnenrollButton = computed(() => {
    const batch = this.batchDetails();
    return !!batch && !this.batchExp() && batch.enrollmentType !== CourseEnrollmentType.INVITE_ONLY;
  });

  constructor(card: CourseCard) {
    this.courseId = identifierOf(card);
    this.batchId.set(card.batchId || card.batch?.identifier);
    // However the page is closed, what is played afterwards is no part of this course. Another course sets its own.
    inject(DestroyRef).onDestroy(() => {
      if (!this.navigation.url.includes(RouterLinks.ENROLLED_COURSE_DETAILS)) void this.courseContext.set();
    });
  }

  /** Reads the user's courses, from the device unless `isFresh`. Never rejects. */
  async read(isFresh = false): Promise<void> {
    if (this.isKnown()) this.saveContentContext();
    await this.localCourses.getEnrolledCourses(isFresh);
    this.wasListRead.set(true);
    this.saveContentContext();
  }

  /** Never rejects: without a connection, what the device knows of the batch has to do. */
  async getBatchDetails(): Promise<void> {
    const batchId = this.record()?.batchId;
    if (!batchId) return;
    const batch = await firstValueFrom(this.courses.getBatchDetails({ batchId })).catch(() => undefined);
    if (!batch || batchId !== this.record()?.batchId) return;
    this.lastReadBatch.set({ ...batch, id: batchId });
    this.saveContentContext();
    void this.getBatchCreatorName();
  }

  takeAsJoined(batchId: string): void {
    this.batchId.set(batchId);
  }

  /** Rejects when the server didn't take it. */
  async unenrol({ userId, courseId, batchId }: EnrolledCourse): Promise<void> {
    await firstValueFrom(this.courses.unenrollCourse({ userId, courseId, batchId }));
    this.batchId.set(batchId);
    await this.read();
  }

  /** The creator may have been renamed since the batch was made. */
  private async getBatchCreatorName(): Promise<void> {
    const batch = this.lastReadBatch();
    if (!batch?.createdBy || !batch.creatorDetails) return;
    const creator = await serverProfile(this.profiles, batch.createdBy).catch(() => undefined);
    if (!creator || batch !== this.lastReadBatch()) return;
    const creatorDetails = { firstName: creator.firstName ?? '', lastName: creator.lastName ?? '' };
    this.lastReadBatch.set({ ...batch, creatorDetails });
  }

  /** Not by a late answer: a link may have opened a book above this page, whose lessons don't count for the course. */
  private saveContentContext(): void {
    if (!this.isShown()) return;
    const record = this.record();
    const batchStatus = this.batch()?.status || undefined;
    void this.courseContext.set(
      record && { userId: record.userId, courseId: record.courseId, batchId: record.batchId, batchStatus },
    );
  }
}
