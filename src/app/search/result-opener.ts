import { inject, Injectable } from '@angular/core';
import type { ContentData, CorrelationData, CourseBatch, EnrolledCourse } from '@sdk';
import { currentAmong, furthestAmong } from '@sdk/course/current-batch';
import type { BookRecord } from '@src/app/collection-detail-qrx/nav-state';
import { InteractSubtype, PageId, RouterLinks } from '@src/app/constants';
import { AppGlobalService } from '@src/services/app-global.service';
import { CourseOpener } from '@src/services/courses/course-opener.service';
import { FirstStartService } from '@src/services/first-start.service';
import { LocalCourseService } from '@src/services/local-course.service';
import { NavigationService } from '@src/services/navigation.service';
import type { ScanOrigin } from '@src/services/scan/scan-telemetry';
import { ContentUtil } from '@src/util/content-util';
import { detailsRouteOf, isCourse } from '@src/util/details-route';
import { firstStartTelemetry } from '@src/util/first-start-telemetry';

/** The list that a result stands in. */
export interface ResultList {
  source?: PageId;
  corRelation: CorrelationData[];
  /** It shows what a code leads to. */
  isZorvCodeSearch?: boolean;
  searchKeywords?: string;
  /** False once the user has left it: a late answer then opens nothing. */
  isWanted(): boolean;
}

/** How the result of a code opens. */
export interface CodeOpening {
  /** Its book, or the result itself when it has none. With it a collection opens as the result of a code. */
  parentContent?: BookRecord;
  isSingleContent?: boolean;
  isProfileUpdated?: boolean;
  isAvailableLocally?: boolean;
  /** It opens by itself, in the place of the list. */
  replace?: boolean;
  /** With `replace`: what the list would have needed to end the scan. */
  scan?: ScanOrigin;
}

const TAPPED_RESULT: CorrelationData = { id: 'SearchResult', type: 'Section' };
const BATCHES_OFFERED = { subtype: InteractSubtype.ONGOING_BATCH_POPUP, pageId: PageId.SEARCH };

/** Opens what a search has found, or a code has led to. */
@Injectable({ providedIn: 'root' })
export class ResultOpener {
  private readonly appGlobal = inject(AppGlobalService);
  private readonly firstStart = inject(FirstStartService);
  private readonly courseOpener = inject(CourseOpener);
  private readonly localCourses = inject(LocalCourseService);
  private readonly navigation = inject(NavigationService);
  private readonly telemetry = firstStartTelemetry(PageId.SEARCH);

  /** Records a tap. Answers the list's correlation data from now on: each tap adds an entry. */
  generateInteractEvent(content: ContentData, index: number, list: ResultList): CorrelationData[] {
    const { source, isZorvCodeSearch, searchKeywords = '' } = list;
    const correlation = [...list.corRelation, TAPPED_RESULT];
    this.telemetry.touched(InteractSubtype.CONTENT_CLICKED, {
      pageId: isZorvCodeSearch ? PageId.ZORV_SEARCH : source,
      object: ContentUtil.getTelemetryObject(content),
      values: {
        SearchPhrase: searchKeywords,
        PositionClicked: index,
        source,
        ...(isZorvCodeSearch && { root: false }),
      },
      rollup: ContentUtil.generateRollUp(undefined, content.identifier),
      correlation,
    });
    return correlation;
  }

  /** Opens a result that has no parent. A user whose batches in a course have ended is first offered the open ones. */
  async checkRetiredOpenBatch(content: ContentData, list: ResultList): Promise<void> {
    if (!isCourse(content)) return this.showContentDetails(content, list);
    await this.courseOpener.checkRetiredOpenBatch(content, {
      isWanted: list.isWanted,
      openDetails: (course) => this.showContentDetails(course, list),
      offerEvent: BATCHES_OFFERED,
    });
  }

  /** Opens the page that shows this kind of result. */
  async showContentDetails(content: ContentData, list: ResultList, opening: CodeOpening = {}): Promise<void> {
    const { replace, parentContent, isSingleContent, isProfileUpdated, isAvailableLocally = true } = opening;
    const onboarding = this.appGlobal.isOnBoardingCompleted();
    if (list.isZorvCodeSearch && !onboarding && (await this.appGlobal.getProfileSettingsStatus()))
      await this.appGlobal.setOnBoardingCompleted();
    const enrolment = isCourse(content) ? await this.enrolmentIn(content) : undefined;
    const isOnboardingSkipped = (await this.firstStart.progress()) === 'under way';
    if (!list.isWanted()) return;

    const state = {
      content,
      corRelation: list.corRelation,
      parentContent,
      isSingleContent,
      onboarding,
      ...opening.scan,
    };
    const route = detailsRouteOf(content);
    const options = { replace, link: replace ? this.navigation.link : undefined };
    if (route === RouterLinks.ENROLLED_COURSE_DETAILS) {
      await this.navigation.open(route, { ...state, content: enrolment ?? content, isOnboardingSkipped }, options);
    } else if (route === RouterLinks.COLLECTION_DETAIL_QRX && parentContent) {
      const ofCode = { ...state, isProfileUpdated, isAvailableLocally };
      await this.navigation.open(RouterLinks.QRCODERESULT, ofCode, options);
    } else {
      await this.navigation.open(route, state, options);
    }
  }

  /** The one in the batch that the course names, or else in which she learns now. */
  private async enrolmentIn(course: ContentData): Promise<EnrolledCourse | undefined> {
    const enrolments = (await this.localCourses.getKnownCourses()).filter(
      ({ courseId }) => courseId === course.identifier,
    );
    const running = course['batch'] as CourseBatch | undefined;
    return (
      enrolments.find(({ batch }) => running && batch?.identifier === running.identifier) ??
      currentAmong(enrolments) ??
      furthestAmong(enrolments)
    );
  }
}
