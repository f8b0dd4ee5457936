/*
 * Brings an enrolment record to its lesson in three steps: it reads the course's details behind a
 * loader, downloads the course if need be, then stores the course context and opens the page. A
 * step back from the loader, a change of page during it, or the overlay's button ends the flow
 * without a message. While a download runs, progress events reach the overlay through a signal,
 * and the import races against the overlay's closing. A failed import is told by `download`, other
 * errors by `resume`.
 */
import { inject, Injectable, signal } from '@angular/core';
import { type Content, type ContentImportResponse, ContentImportStatus, type EnrolledCourse } from '@sdk';
import { ResumeOverlayComponent } from '@src/app/components/resume-overlay/resume-overlay.component';
import { CorReleationDataType, RouterLinks } from '@src/app/constants';
import { CONTENT_SERVICE } from '@src/config/sdk-tokens';
import { filter, firstValueFrom, lastValueFrom } from 'rxjs';
import { DownloadWatchService } from '../content/download-watch.service';
import { ImportRequestService } from '../content/import-request.service';
import { LoaderService } from '../loader.service';
import { NavigationService } from '../navigation.service';
import { NetworkService } from '../network.service';
import { PopoverService } from '../popover.service';
import { ToastService } from '../toast.service';
import { CourseContextService } from './course-context.service';

/** Opens the lesson at which the user has left a course, and first fetches the course when the device lacks it. */
@Injectable({ providedIn: 'root' })
export class CourseResumeService {
  private readonly contents = inject(CONTENT_SERVICE);
  private readonly loaders = inject(LoaderService);
  private readonly toasts = inject(ToastService);
  private readonly courseContext = inject(CourseContextService);
  private readonly downloads = inject(DownloadWatchService);
  private readonly imports = inject(ImportRequestService);
  private readonly navigation = inject(NavigationService);
  private readonly network = inject(NetworkService);
  private readonly popovers = inject(PopoverService);

  /** Never fails: the user is told. */
  async resume(record: EnrolledCourse): Promise<void> {
    const courseId = record.contentId || record.courseId;
    // Taken before the first wait, so that a change of page during the loading is noticed.
    const hasLeft = this.navigation.watchPage();
    try {
      const course = await this.loaders.untilBack(this.getContentDetails(courseId));
      if (!course || hasLeft()) return;
      // A `false` from `download` needs no message here: either the user has cancelled, or the
      // toast was already shown.
      if (isUpToDate(course, record) || (await this.download(courseId)))
        await this.navigateToContentDetailsPage(record, courseId);
    } catch (error) {
      console.error('The course was not resumed', error);
      this.toasts.showToast(this.network.explains(error) ? 'NO_INTERNET' : 'ERROR_CONTENT_NOT_AVAILABLE');
    }
  }

  private getContentDetails(contentId: string): Promise<Content> {
    return firstValueFrom(this.contents.getContentDetails({ contentId, emitUpdateIfAny: false }));
  }

  /** Behind an overlay, whose button cancels it. Answers whether the course is there now. */
  private async download(courseId: string): Promise<boolean> {
    const downloadPercentage = signal(0);
    // Subscribed before the import is ordered, so that no early event is missed. Events of other
    // packages are dropped, and a negative progress such as -1 is shown as 0.
    const watching = this.downloads.progress$
      .pipe(filter(({ identifier }) => identifier === courseId))
      .subscribe(({ progress }) => downloadPercentage.set(Math.max(0, progress)));
    const overlay = await this.popovers.showModal(ResumeOverlayComponent, { downloadPercentage });
    const cancelled = overlay.closed.then(() => 'cancelled' as const);
    // Not awaited, so that the button can win the race while the platform's answer is still on its
    // way.
    const order = this.imports.importContent([courseId], false, { statuses: [] });
    // A failed import counts as not arrived instead of rejecting, because the overlay must still
    // be dismissed below.
    const outcome = await Promise.race([this.hasArrived(order, courseId).catch(() => false), cancelled]);
    watching.unsubscribe();
    if (outcome === 'cancelled') {
      await this.imports.cancel(courseId);
      return false;
    }
    // Should this settle `closed` as well, it isn't taken for a cancellation, as the race is
    // already decided.
    await overlay.dismiss();
    if (!outcome) this.toasts.showToast('COURSE_NOT_AVAILABLE');
    return outcome;
  }

  /** Waits for the end of the download, good or bad. */
  private async hasArrived(order: Promise<ContentImportResponse[]>, courseId: string): Promise<boolean> {
    const [answer] = await order;
    // An empty answer gives `undefined` here and counts as a failure, like every status but the
    // enqueued one.
    if (answer?.status !== ContentImportStatus.ENQUEUED_FOR_DOWNLOAD) return false;
    // The last value is known only when the stream completes. If it completes without any value,
    // this rejects, which `download` turns into `false`.
    await lastValueFrom(this.downloads.remaining([courseId]));
    // The end of the stream doesn't tell whether it went well, so the details are read again.
    return (await this.getContentDetails(courseId)).isAvailableLocally;
  }

  private async navigateToContentDetailsPage(record: EnrolledCourse, courseId: string): Promise<boolean> {
    const batchId = record.batchId ?? '';
    // The lesson's page forgets it when it closes.
    await this.courseContext.set({ userId: record.userId, courseId, batchId, batchStatus: record.batch?.status });
    return this.navigation.open(RouterLinks.CONTENT_DETAILS, {
      content: { identifier: record.lastReadContentId! },
      depth: '1',
      contentState: { batchId, courseId },
      isResumedCourse: true,
      isChildContent: true,
      resumedCourseCardData: record,
      isCourse: true,
      corRelation: [{ id: batchId, type: CorReleationDataType.COURSE_BATCH }],
      course: record,
    });
  }
}

/**
 * With version 3 in the details and 4 in the record, 3 < 4 asks for a download; 4 and 4, or 5 and
 * 4, do not. An undefined version becomes NaN, with which no comparison is true, so a local copy
 * is then kept.
 */
const isUpToDate = ({ isAvailableLocally, contentData }: Content, { content }: EnrolledCourse): boolean =>
  isAvailableLocally && !(Number(contentData.pkgVersion) < Number(content?.['pkgVersion']));
