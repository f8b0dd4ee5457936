import { inject, Injectable } from '@angular/core';
import {
  type ContentData,
  type CourseBatch,
  type CourseBatchesRequest,
  type EnrolledCourse,
  LearningStatus,
} from '@sdk';
import { currentAmong } from '@sdk/course/current-batch';
import { EnrollmentDetailsComponent } from '@src/app/components/enrollment-details/enrollment-details.component';
import { Environment, InteractSubtype, PageId } from '@src/app/constants';
import { COURSE_SERVICE } from '@src/config/sdk-tokens';
import { screenTelemetry } from '@src/util/screen-telemetry';
import { soon } from '@sdk/util/soon';
import { firstValueFrom } from 'rxjs';
import { LoaderService } from '../loader.service';
import { LocalCourseService } from '../local-course.service';
import { NetworkService } from '../network.service';
import { PopoverService } from '../popover.service';
import { ToastService } from '../toast.service';
import { openBatchesOf, splitBatches } from './open-batches';

/** What differs between the screens that open courses. */
export interface CourseOpening {
  /** False once the user has left the screen: a late answer then opens nothing. */
  isWanted(): boolean;
  /** Gets the course with the running `batch` that the user is in, if any. */
  openDetails(course: ContentData): Promise<unknown>;
  /** What is recorded when the batches are offered. */
  offerEvent?: { subtype: InteractSubtype; pageId: PageId };
}

/** "no batches": the details were opened, since there is nothing to join. */
export type OpeningOutcome = 'no batches' | undefined;

const OFFER_EVENT = { subtype: InteractSubtype.SHOWING_ONGOING_BATCH_POPUP, pageId: PageId.CONTENT_DETAIL };

/** Opens a tapped course. A user whose batches in it have all ended unfinished is first offered the open ones. */
@Injectable({ providedIn: 'root' })
export class CourseOpener {
  private readonly courses = inject(COURSE_SERVICE);
  private readonly loaders = inject(LoaderService);
  private readonly localCourses = inject(LocalCourseService);
  private readonly network = inject(NetworkService);
  private readonly toasts = inject(ToastService);
  private readonly popovers = inject(PopoverService);
  private readonly telemetry = screenTelemetry(PageId.CONTENT_DETAIL, Environment.HOME);

  async checkRetiredOpenBatch(course: ContentData, opening: CourseOpening): Promise<OpeningOutcome> {
    const { running, retired } = unfinishedIn(course, await this.localCourses.getKnownCourses());
    if (!opening.isWanted()) return undefined;
    if (!running && retired.length) return this.navigateToBatchListPopup(course, retired, opening);
    await opening.openDetails(running ? { ...course, batch: running.batch } : course);
    return undefined;
  }

  private async navigateToBatchListPopup(
    course: ContentData,
    retiredBatched: EnrolledCourse[],
    { isWanted, openDetails, offerEvent = OFFER_EVENT }: CourseOpening,
  ): Promise<OpeningOutcome> {
    const enrollReq = openBatchesOf(course.identifier);
    const batches = await this.readBatches(enrollReq);
    if (!batches) return undefined;
    // The fresh list may have told of a batch that the user has joined on another phone.
    const { running } = unfinishedIn(course, await this.localCourses.getKnownCourses());
    if (!isWanted()) return undefined;
    if (running || !batches.length) {
      await openDetails(running ? { ...course, batch: running.batch } : course);
      return running ? undefined : 'no batches';
    }
    this.telemetry.touched(offerEvent.subtype, { pageId: offerEvent.pageId, values: { enrollReq } });
    const inputs = {
      ...splitBatches(batches),
      retiredBatched,
      courseId: course.identifier,
    };
    await this.popovers.openPopover(EnrollmentDetailsComponent, inputs, {
      cssClass: 'qv-popover enrollement-popover',
    });
    return undefined;
  }

  /** Reads the user's own courses beside them. Nothing when the user goes back, or is told that they can't be read. */
  private async readBatches(request: CourseBatchesRequest): Promise<CourseBatch[] | undefined> {
    if (this.network.refusesOffline('ERROR_NO_INTERNET_MESSAGE')) return undefined;
    const own = soon(this.localCourses.getEnrolledCourses(true));
    const batches = firstValueFrom(this.courses.getCourseBatches(request));
    try {
      const answers = await this.loaders.untilBack(Promise.all([batches, own]));
      return answers?.[0];
    } catch (error) {
      console.error('The batches of a course were not read', error);
      this.toasts.showToast('ERROR_FETCHING_DATA');
      return undefined;
    }
  }
}

/**
 * The user's batches in a course that she hasn't finished: one that is running, if any, and those that have ended. Who has
 * completed the course in another batch has nothing to make up for.
 */
function unfinishedIn({ identifier }: ContentData, enrolments: readonly EnrolledCourse[]) {
  const own = enrolments.filter(({ contentId }) => contentId === identifier);
  const unfinished = own.filter(({ completionPercentage }) => completionPercentage !== 100);
  const hasCompleted = unfinished.length < own.length;
  const current = currentAmong(unfinished);
  return {
    running: current?.batch?.status === LearningStatus.IN_PROGRESS ? current : undefined,
    retired: hasCompleted ? [] : unfinished.filter(({ batch }) => batch?.status === LearningStatus.COMPLETED),
  };
}
