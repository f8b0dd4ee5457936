import { inject, Injectable } from '@angular/core';
import {
  type ContentData,
  type CourseBatch,
  type CourseBatchesRequest,
  type EnrolledCourse,
  LearningStatus,
} from '@sdk';
import { EnrollmentDetailsComponent } from '@src/app/components/enrollment-details/enrollment-details.component';
import { Environment, InteractSubtype, PageId } from '@src/app/constants';
import { COURSE_SERVICE } from '@src/config/sdk-tokens';
import { screenTelemetry } from '@src/util/screen-telemetry';
import { firstValueFrom } from 'rxjs';
import { AppGlobalService } from '../app-global.service';
import { LoaderService } from '../loader.service';
import { NetworkService } from '../network.service';
import { PopoverService } from '../popover.service';
import { ToastService } from '../toast.service';
import { openBatchesOf, splitBatches } from './open-batches';

/** What differs between the screens that open courses. */
export interface CourseOpening {
  enrolledCourses: readonly EnrolledCourse[];
  /** False once the user has left the screen: a late answer then opens nothing. */
  isWanted(): boolean;
  /** Gets the course with the running `batch` that the user is in, if any. */
  openDetails(course: ContentData): Promise<unknown>;
  /** What is recorded when the batches are offered. */
  offerEvent?: { subtype: InteractSubtype; pageId: PageId };
}

/** "no batches": the details were opened, since there is nothing to join. "enrolled": the user has joined a batch. */
export type OpeningOutcome = 'no batches' | 'enrolled' | undefined;

const OFFER_EVENT = { subtype: InteractSubtype.SHOWING_ONGOING_BATCH_POPUP, pageId: PageId.CONTENT_DETAIL };

/** Opens a tapped course. A user whose batches in it have all ended unfinished is first offered the open ones. */
@Injectable({ providedIn: 'root' })
export class CourseOpener {
  private readonly courses = inject(COURSE_SERVICE);
  private readonly appGlobal = inject(AppGlobalService);
  private readonly loaders = inject(LoaderService);
  private readonly network = inject(NetworkService);
  private readonly toasts = inject(ToastService);
  private readonly popovers = inject(PopoverService);
  private readonly telemetry = screenTelemetry(PageId.CONTENT_DETAIL, Environment.HOME);

  async checkRetiredOpenBatch(course: ContentData, opening: CourseOpening): Promise<OpeningOutcome> {
    const unfinished = opening.enrolledCourses.filter(
      ({ contentId, cProgress, completionPercentage }) =>
        contentId === course.identifier && (cProgress ?? completionPercentage) !== 100,
    );
    const running = unfinished.findLast(({ batch }) => batch?.status === LearningStatus.IN_PROGRESS);
    const retired = unfinished.filter(({ batch }) => batch?.status === LearningStatus.COMPLETED);
    if (!running && retired.length && this.appGlobal.isUserLoggedIn()) {
      return this.navigateToBatchListPopup(course, retired, opening);
    }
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
    if (!batches || !isWanted()) return undefined;
    if (!batches.length) {
      await openDetails(course);
      return 'no batches';
    }
    this.telemetry.touched(offerEvent.subtype, { pageId: offerEvent.pageId, values: { enrollReq } });
    const inputs = {
      ...splitBatches(batches),
      retiredBatched,
      courseId: course.identifier,
    };
    const answer = await this.popovers.openPopover(EnrollmentDetailsComponent, inputs, {
      cssClass: 'qv-popover enrollement-popover',
    });
    return answer?.isEnrolled ? 'enrolled' : undefined;
  }

  /** Nothing when they can't be read; the user has been told then. */
  private async readBatches(request: CourseBatchesRequest): Promise<CourseBatch[] | undefined> {
    if (this.network.refusesOffline('ERROR_NO_INTERNET_MESSAGE')) return undefined;
    try {
      return await this.loaders.withLoader(firstValueFrom(this.courses.getCourseBatches(request)));
    } catch (error) {
      console.error('The batches of a course were not read', error);
      this.toasts.showToast('ERROR_FETCHING_DATA');
      return undefined;
    }
  }
}
