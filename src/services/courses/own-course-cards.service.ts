import { inject, Injectable } from '@angular/core';
import type { EnrolledCourse } from '@sdk';
import { LocalCourseService } from '../local-course.service';
import { PlatformClock } from '../platform-clock.service';

const LONG_AGO = '1970-01-01';

/** What the cards of the user's own courses show. */
@Injectable({ providedIn: 'root' })
export class OwnCourseCards {
  private readonly clock = inject(PlatformClock);
  private readonly localCourses = inject(LocalCourseService);

  /** In the order of the list. */
  cardsOf(courses: readonly EnrolledCourse[]) {
    return courses.map((course) => ({
      ...course,
      info_to_display: this.localCourses.getEnrolledCourseSectionHTMLData(course),
      // A card knows no clock but the phone's, and for it a day is over when it begins.
      batch: { ...course.batch, endDate: this.hasEnded(course.batch) ? LONG_AGO : undefined },
      content: this.contentOf(course, courses),
    }));
  }

  private hasEnded(batch: EnrolledCourse['batch']): boolean {
    return this.clock.isOver(batch?.endDate) || this.clock.wasClosedEarly(batch);
  }

  /** Who is in several batches of a course tells its cards apart by the batch, which stands in the organisation's place. */
  private contentOf({ courseId, batchId, batch, content }: EnrolledCourse, courses: readonly EnrolledCourse[]) {
    const isTwin = courses.some((other) => other.courseId === courseId && other.batchId !== batchId);
    return isTwin && batch?.name ? { ...content, orgDetails: { orgName: batch.name } } : content;
  }
}
