/*
 * Opens the share, delete and rating popups for a course and hands them the telemetry context of
 * the CourseTelemetry it was created with. The one thing it remembers is a rating given here,
 * because the content passed in may have been read before it. Its fields call inject, so create it
 * within an injection context.
 */
import { inject } from '@angular/core';
import type { Content } from '@sdk';
import { ContentRatingAlertComponent } from '@src/app/components/content-rating-alert/content-rating-alert.component';
import { QvSharePopupComponent } from '@src/app/components/popups/qv-share-popup/qv-share-popup.component';
import { InteractSubtype, PageId, ShareItemType } from '@src/app/constants';
import { AppGlobalService } from '@src/services/app-global.service';
import { ContentDeleteHandler } from '@src/services/content/content-delete-handler';
import { PopoverService } from '@src/services/popover.service';
import { ToastService } from '@src/services/toast.service';
import { isAccessibleForNonStudentRole } from '@src/util/active-profile';
import { ContentUtil } from '@src/util/content-util';
import { oneAtATime } from '@src/util/one-at-a-time';
import type { CourseTelemetry } from './course-telemetry';

const pageId = PageId.COURSE_DETAIL;

/** The popups that a course has in common with other contents. */
export class CourseActions {
  private readonly appGlobal = inject(AppGlobalService);
  private readonly toasts = inject(ToastService);
  private readonly deleteHandler = inject(ContentDeleteHandler);
  private readonly popovers = inject(PopoverService);

  /** Given since the course was read. */
  private ownRating?: { rating: number; comment: string };

  constructor(private readonly telemetry: CourseTelemetry) {}

  readonly share = oneAtATime((content: Content) => {
    const corRelationList = this.telemetry.corRelationList();
    const inputs = { content, corRelationList, pageId, shareItemType: ShareItemType.ROOT_COLECTION };
    return this.popovers.openPopover(QvSharePopupComponent, inputs);
  });

  /** Answers whether the course is gone from the device. */
  showDeletePopup(content: Content): Promise<boolean> {
    const { rollup: rollUp, correlation: correlationList } = this.telemetry.about;
    const info = { telemetryObject: ContentUtil.getTelemetryObject(content), rollUp, correlationList };
    return this.deleteHandler.showContentDeletePopup(content, false, info, pageId);
  }

  /**
   * Three conditions come before the popup. A guest whose role may sign in is told to do so, any
   * other guest gets no response at all, and a content that isn't on the device has to be tried
   * first.
   */
  async rateContent({ contentData: content, contentFeedback, isAvailableLocally }: Content): Promise<void> {
    if (!this.appGlobal.isUserLoggedIn()) {
      const canSignIn = isAccessibleForNonStudentRole(this.appGlobal.getGuestUserType());
      return canSignIn ? this.toasts.showToast('SIGNIN_TO_USE_FEATURE') : undefined;
    }
    if (!isAvailableLocally) return this.toasts.showToast('TRY_BEFORE_RATING');
    const stored = contentFeedback?.[0];
    // A rating given here wins over the stored one: with 3 stored and 5 given since, the popup
    // opens with 5. With neither, it starts at 0 and an empty comment.
    const { rating, comment } = this.ownRating ?? { rating: stored?.rating ?? 0, comment: stored?.comments ?? '' };
    const options = { cssClass: 'qv-popover info content-rating-alert' };
    const answer = await this.popovers.openPopover(
      ContentRatingAlertComponent,
      { content, pageId, rating, comment },
      options,
    );
    // Only a successful rating is remembered, so a dismissed popup leaves the earlier values for
    // the next opening.
    if (answer?.message === 'rating.success') this.ownRating = answer;
    // Reached once the popup has closed, whatever the answer was.
    this.telemetry.touched(InteractSubtype.RATING_CLICKED, { pageId: PageId.CONTENT_DETAIL });
  }
}
