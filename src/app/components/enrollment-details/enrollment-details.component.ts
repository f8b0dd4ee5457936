/*
 * Gives the user two ways on from a popover. Joining prepares a request, reports the tap and waits
 * for the join; only then does it close the popover with isEnrolled and open the course's page. A
 * join that throws leaves the popover open. Resuming closes the popover first, with no value, and
 * then goes to the content or the course's page. Both actions are wrapped in oneAtATime.
 */
import { ChangeDetectionStrategy, Component, inject, input } from '@angular/core';
import { type ContentData, type CourseBatch, type EnrolledCourse, LearningStatus, TelemetryObject } from '@sdk';
import { ContentType, Environment, InteractSubtype, PageId, RouterLinks } from '@src/app/constants';
import { AUTH_SERVICE } from '@src/config/sdk-tokens';
import { TranslatePipe } from '@src/pipes/translate.pipe';
import { CourseResumeService } from '@src/services/courses/course-resume.service';
import { LocalCourseService } from '@src/services/local-course.service';
import { NavigationService } from '@src/services/navigation.service';
import { signedInUserId } from '@src/util/active-profile';
import { oneAtATime } from '@src/util/one-at-a-time';
import { screenTelemetry } from '@src/util/screen-telemetry';
import { BatchListComponent } from '../batch-list/batch-list.component';
import { ownPopover } from '../popups/own-popover';
import { PopoverSheetComponent } from '../popups/popover-sheet/popover-sheet.component';

/** For a user whose batch has ended: go on with it all the same, or join one that is open. */
@Component({
  selector: 'app-enrollment-details',
  imports: [BatchListComponent, PopoverSheetComponent, TranslatePipe],
  templateUrl: './enrollment-details.component.html',
  styles: `
    app-batch-list {
      display: block;
      margin: -16px;
    }
  `,
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class EnrollmentDetailsComponent {
  private readonly auth = inject(AUTH_SERVICE);
  private readonly localCourses = inject(LocalCourseService);
  private readonly navigation = inject(NavigationService);
  private readonly resumption = inject(CourseResumeService);
  private readonly telemetry = screenTelemetry(PageId.CONTENT_DETAIL, Environment.HOME);
  readonly overlay = ownPopover<{ isEnrolled: true }>();

  readonly ongoingBatches = input<readonly CourseBatch[]>([]);
  readonly upcommingBatches = input<readonly CourseBatch[]>([]);
  /** The user's unfinished enrolments in batches that have ended. */
  readonly retiredBatched = input<readonly EnrolledCourse[]>([]);
  readonly courseId = input('');

  protected readonly enrollIntoBatch = oneAtATime(async (batch: CourseBatch) => {
    const userId = (await signedInUserId(this.auth)) ?? '';
    const request = this.localCourses.prepareEnrollCourseRequest(userId, batch, this.courseId());
    // Taken from the prepared request and not from the input, so that the join and the page opened
    // afterwards get the same id.
    const { courseId } = request;
    const values = this.localCourses.prepareRequestValue(request);
    this.telemetry.touched(InteractSubtype.ENROLL_CLICKED, { values });
    try {
      // The course's content comes from the first retired enrolment. With an empty list this is
      // undefined, and the join goes ahead without it.
      const course = this.retiredBatched().at(0)?.content as ContentData | undefined;
      await this.localCourses.join({ userId, batch, courseId, course, pageId: PageId.COURSE_BATCHES });
    } catch {
      // The user has been told, and may try again.
      return;
    }
    // The popover may have been closed while the join was under way. The user is then somewhere
    // else, and isn't pulled over to the course's page.
    if (this.overlay.isClosed()) return;
    await this.overlay.dismiss({ isEnrolled: true });
    const object = new TelemetryObject(batch.identifier ?? batch.id, ContentType.COURSE, '');
    this.telemetry.touched(InteractSubtype.CONTENT_CLICKED, { object, values: {} });
    // Its page takes the name for the course's own.
    const name = this.retiredBatched().at(0)?.courseName;
    // The name has to follow the spread to replace the batch's own. In the test, batch
    // 'storytelling-now' gives that batchId, contentId 'storytelling' and, with no retired
    // enrolment, an undefined name instead of 'Monsoon batch'.
    const content = { ...batch, name, batchId: batch.id, contentId: courseId };
    await this.navigation.open(RouterLinks.ENROLLED_COURSE_DETAILS, { content });
  });

  protected readonly resumeCourse = oneAtATime(async (record: EnrolledCourse) => {
    await this.overlay.dismiss();
    // Both conditions must hold: a record in progress that has no last read content still goes to
    // the course's page.
    if (record.lastReadContentId && record.status === LearningStatus.IN_PROGRESS) await this.resumption.resume(record);
    else await this.navigation.open(RouterLinks.ENROLLED_COURSE_DETAILS, { content: record });
  });
}
