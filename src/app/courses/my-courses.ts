import { computed, inject, Injectable, signal } from '@angular/core';
import type { EnrolledCourse } from '@sdk';
import { EventTopics } from '@src/app/constants';
import { AppGlobalService } from '@src/services/app-global.service';
import { LocalCourseService } from '@src/services/local-course.service';
import { newestOnly } from '@src/util/newest-only';
import { onTopic } from '@src/util/on-topic';

/** The courses that the signed-in user has joined. It follows what other screens change of them. */
@Injectable()
export class MyCourses {
  private readonly appGlobal = inject(AppGlobalService);
  private readonly localCourses = inject(LocalCourseService);
  private readonly nextRead = newestOnly();

  readonly userId = computed(() => this.appGlobal.getSessionData()?.userToken);
  readonly enrolledCourses = computed(
    (): readonly EnrolledCourse[] => (this.userId() && this.appGlobal.getEnrolledCourseList()) || [],
  );
  readonly showLoader = signal(false);

  constructor() {
    onTopic('event:update_course_data', () => this.getEnrolledCourses());
    onTopic(EventTopics.UNENROL_COURSE_SUCCESS, () => this.getEnrolledCourses());
    onTopic(EventTopics.ENROL_COURSE_SUCCESS, ({ batchId }) => batchId && this.getEnrolledCourses(true));
    onTopic(EventTopics.COURSE_STATUS_UPDATED_SUCCESSFULLY, ({ update }) => update && this.getEnrolledCourses(true));
    onTopic(EventTopics.REFRESH_ENROLL_COURSE_LIST, () => this.getEnrolledCourses(true));
  }

  /** Shows the copy on the device, and then a fresh list if one is asked for. A failure leaves the list as it is. */
  async getEnrolledCourses(returnRefreshedCourses = false): Promise<void> {
    const isOutdated = this.nextRead();
    this.showLoader.set(true);
    await this.localCourses.getEnrolledCourses(returnRefreshedCourses);
    if (!isOutdated()) this.showLoader.set(false);
  }
}
