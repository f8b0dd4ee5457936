/*
 * Turns taps on the courses tab into telemetry and navigation. The user's own courses open
 * directly from `MyCourses`, while those of a section pass through `CourseOpener` first, which
 * calls back into `navigateToDetailPage`. Both ways use `recordTap`, whose correlation data go
 * into the event and on to the next screen. "View all" leads to one list page with two kinds of
 * state: a search for a section, or the user's identifier for the own courses. The three openers
 * are wrapped in `oneAtATime`, so that a double tap doesn't open two screens.
 */
import { inject, Injectable } from '@angular/core';
import { type ContentData, type CorrelationData, type EnrolledCourse, TelemetryObject } from '@sdk';
import {
  ContentType,
  CorReleationDataType,
  Environment,
  InteractSubtype,
  PageId,
  RouterLinks,
  ViewMore,
} from '@src/app/constants';
import { CourseOpener } from '@src/services/courses/course-opener.service';
import { NavigationService } from '@src/services/navigation.service';
import { NetworkService } from '@src/services/network.service';
import { TextService } from '@src/services/text.service';
import { ToastService } from '@src/services/toast.service';
import { ContentUtil } from '@src/util/content-util';
import { detailsRouteOf } from '@src/util/details-route';
import { oneAtATime } from '@src/util/one-at-a-time';
import { screenTelemetry } from '@src/util/screen-telemetry';
import { tappedObject } from '@src/util/tapped-object';
import { whileShown } from '@src/util/while-shown';
import { type CourseSection, CourseSections } from './course-sections';
import { MyCourses } from './my-courses';

/** What analyses call the row of the user's own courses. */
const IN_PROGRESS_SECTION = 'My Courses';

/** Where the cards and the "View all" buttons of the courses tab lead. */
@Injectable()
export class CourseTaps {
  private readonly network = inject(NetworkService);
  private readonly texts = inject(TextService);
  private readonly toasts = inject(ToastService);
  private readonly mine = inject(MyCourses);
  private readonly navigation = inject(NavigationService);
  private readonly opener = inject(CourseOpener);
  private readonly sections = inject(CourseSections);
  private readonly telemetry = screenTelemetry(PageId.COURSES, Environment.HOME);
  private readonly isShown = whileShown();

  /**
   * `position` is the index in `enrolledCourses` at the time of the tap, so it has to come from
   * the list as it is shown.
   */
  readonly openEnrolledCourseDetails = oneAtATime((position: number) => {
    const content: EnrolledCourse = this.mine.enrolledCourses()[position];
    // An empty `contentId` falls back to the `courseId`, too.
    const object = new TelemetryObject(content.contentId || content.courseId, ContentType.COURSE, '');
    // Never marked as filtered: the user's filter narrows the sections, not the own courses.
    const corRelation = this.recordTap(object, IN_PROGRESS_SECTION, position, false);
    return this.navigation.open(RouterLinks.ENROLLED_COURSE_DETAILS, { content, corRelation });
  });

  /**
   * The opener's checks can take time. `isWanted` lets it find out whether the tab is still in
   * front, and `openDetails` gets the content to open, while the position stays that of the tapped
   * card.
   */
  readonly openCourseDetails = oneAtATime(({ contents }: CourseSection, position: number) =>
    this.opener.checkRetiredOpenBatch(contents[position], {
      isWanted: this.isShown,
      openDetails: (content) => this.navigateToDetailPage(content, position),
    }),
  );

  /** Without a section: the user's own courses. */
  readonly navigateToViewMoreContentsPage = oneAtATime(async (section?: CourseSection) => {
    // The user's own courses are on the phone.
    if (section && !this.network.networkInfo().isNetworkAvailable) return this.showOfflineWarning();
    // The event carries the title in the user's language, whereas the `headerTitle` of the own
    // courses below stays a key.
    const SectionName = section?.name ?? this.texts.translateMessage('COURSES_IN_PROGRESS');
    this.telemetry.touched(InteractSubtype.VIEWALL_CLICKED, { values: { SectionName } });
    // A section is listed by its search, with filter and organisations included; the own courses
    // are listed by user and need no search.
    const state = section
      ? {
          pageName: ViewMore.PAGE_COURSE_POPULAR,
          headerTitle: section.name,
          requestParams: this.sections.searchOf(section),
        }
      : { pageName: ViewMore.PAGE_COURSE_ENROLLED, headerTitle: 'COURSES_IN_PROGRESS', userId: this.mine.userId() };
    await this.navigation.open(RouterLinks.VIEW_MORE_ACTIVITY, state);
  });

  showOfflineWarning(): void {
    this.toasts.showToast('NO_INTERNET_TITLE', { cssClass: 'toastHeader offline', position: 'top' });
  }

  private navigateToDetailPage(content: ContentData, position: number): Promise<boolean> {
    // Analyses expect the course's name in the place of the section's.
    const corRelation = this.recordTap(tappedObject(content), content.name, position, this.sections.isFilterApplied());
    const route = detailsRouteOf(content);
    // A section can hold a single lesson as well. Its page learns from `isCourse` that the lesson
    // is played as part of a course; the other details pages get no such flag.
    if (route === RouterLinks.CONTENT_DETAILS)
      return this.navigation.open(route, { content, corRelation, isCourse: true });
    return this.navigation.open(route, { content, corRelation });
  }

  /** Answers the correlation data, which go on to the next screen. */
  private recordTap(
    object: TelemetryObject,
    sectionName: string,
    positionClicked: number,
    isFiltered: boolean,
  ): CorrelationData[] {
    // With a filter on, a tap on "Food Groups" in a section gives three entries: the name "Food
    // Groups", the root `food-groups` and `filter`. Without a filter the last one is left out.
    const correlation = [
      { id: sectionName, type: CorReleationDataType.SECTION },
      { id: object.id, type: CorReleationDataType.ROOT_ID },
      ...(isFiltered ? [{ id: 'filter', type: CorReleationDataType.DISCOVERY_TYPE }] : []),
    ];
    // The telemetry of this class is bound to `PageId.COURSES`, but taps on cards are recorded
    // under `PageId.COURSE`, which therefore has to be given here. `positionClicked` counts from
    // 0.
    this.telemetry.touched(InteractSubtype.CONTENT_CLICKED, {
      pageId: PageId.COURSE,
      object,
      values: { sectionName, positionClicked },
      rollup: ContentUtil.generateRollUp(undefined, object.id),
      correlation,
    });
    return correlation;
  }
}
