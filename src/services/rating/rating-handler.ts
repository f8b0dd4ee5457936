import { inject, Injectable } from '@angular/core';
import type { Content, CorrelationData, Rollup } from '@sdk';
import {
  ContentRatingAlertComponent,
  type RatingPopupType,
} from '@src/app/components/content-rating-alert/content-rating-alert.component';
import { AppRatingAlertComponent } from '@src/app/components/rating-alert/rating-alert.component';
import { Environment, InteractSubtype, PageId, RouterLinks, StoreRating } from '@src/app/constants';
import { ContentUtil } from '@src/util/content-util';
import { oneAtATime } from '@src/util/one-at-a-time';
import { screenTelemetry } from '@src/util/screen-telemetry';
import { AppGlobalService } from '../app-global.service';
import { AppRatingService } from '../app-rating.service';
import { NavigationService } from '../navigation.service';
import { NetworkService } from '../network.service';
import { PopoverService } from '../popover.service';
import { ToastService } from '../toast.service';

const DAY = 24 * 60 * 60 * 1000;

interface Rating {
  rating: number;
  comment: string;
}

type Question = 'content' | 'app' | 'try first' | 'none';

/** What the event of a request says under `isPlayed`. */
const PLAYED = { content: { isPlayed: 'Y' }, app: { isPlayed: 'N' }, 'try first': { isPlayed: 'N' }, none: {} };

/** Decides what the user is asked to rate, after a play or on request: the content, the app, or nothing. */
@Injectable({ providedIn: 'root' })
export class RatingHandler {
  private readonly appGlobal = inject(AppGlobalService);
  private readonly appRating = inject(AppRatingService);
  private readonly network = inject(NetworkService);
  private readonly toasts = inject(ToastService);
  private readonly navigation = inject(NavigationService);
  private readonly popovers = inject(PopoverService);
  private readonly telemetry = screenTelemetry(PageId.CONTENT_DETAIL, Environment.HOME);

  /** The rating given last: the record that a screen holds still has the one before. */
  private given?: Rating & { identifier: string };

  /** `content` comes with its feedback and access records. Doesn't wait for the user's answer. */
  async showRatingPopup(
    isContentPlayed: boolean,
    content: Content,
    popupType: RatingPopupType,
    corRelationList?: CorrelationData[],
    rollUp?: Rollup,
    shouldNavigateBack?: boolean,
  ): Promise<void> {
    const hasLeft = this.navigation.watchPage();
    const isPlayed = isContentPlayed || !!content.contentAccess?.length;
    const question = isPlayed ? await this.chooseQuestion(content, popupType) : 'try first';
    if (popupType === 'automatic' && isPlayed) await this.popovers.prepare();
    // The next page may still be on its way, and the question would lie over it.
    if (hasLeft() || this.navigation.isOpening()) return;

    // Who leaves the player before the lesson has begun hasn't asked to rate it.
    if (question === 'try first' && popupType === 'manual') this.toasts.showToast('TRY_BEFORE_RATING');
    if (question === 'content') void this.showContentRatingPopup(content, popupType, shouldNavigateBack);
    if (question === 'app') void this.showAppRatingPopup();
    this.telemetry.touched(InteractSubtype.RATING_CLICKED, {
      object: ContentUtil.getTelemetryObject(content),
      values: PLAYED[question],
      rollup: rollUp,
      correlation: corRelationList,
    });
  }

  /** Resolves when the popup has closed. A second tap opens no other. */
  readonly showContentRatingPopup = oneAtATime(
    async (content: Content, popupType: RatingPopupType, navigateBack: boolean = false) => {
      const result = await this.popovers.openPopover(
        ContentRatingAlertComponent,
        { content, pageId: PageId.CONTENT_DETAIL, ...this.ratingOf(content), navigateBack, popupType },
        { cssClass: 'qv-popover info content-rating-alert' },
      );
      if (result?.message !== 'rating.success') return;
      this.given = { identifier: content.identifier, rating: result.rating, comment: result.comment };
    },
  );

  /** Resolves when the popup has closed. */
  async showAppRatingPopup(): Promise<void> {
    const result = await this.popovers.openPopover(AppRatingAlertComponent, { pageId: PageId.CONTENT_DETAIL });
    // A tap beside it is "not now", too.
    if (result !== StoreRating.RETURN_CLOSE) this.setInitialDate();
    if (result === StoreRating.RETURN_HELP) await this.navigation.open(RouterLinks.FAQ_HELP);
  }

  /** Whether the store can be reached, and the wait that began at `date` is over. */
  shouldShowAppRating(date = ''): boolean {
    const days = (Date.now() - Date.parse(date)) / DAY;
    return this.network.networkInfo().isNetworkAvailable && days >= StoreRating.DATE_DIFF;
  }

  /** Whether the user has gone to the store to rate the app. */
  readRatingFile(): Promise<boolean> {
    return this.appRating.checkReadFile();
  }

  /** The wait before the app asks for its own rating begins again. */
  setInitialDate(): void {
    this.appRating.setInitialDate().catch((error) => console.error('The date of the request was not stored', error));
  }

  resetRating(): void {
    this.given = undefined;
  }

  private async chooseQuestion(content: Content, popupType: RatingPopupType): Promise<Question> {
    if (popupType === 'manual') return 'content';
    // With a selected user, the app is about to change hands.
    if (this.ratingOf(content).rating || this.appGlobal.getSelectedUser()) return 'none';
    if (await this.readRatingFile()) return 'content';
    const date = await this.appRating.getInitialDate().catch(() => undefined);
    return this.shouldShowAppRating(date) ? 'app' : 'content';
  }

  private ratingOf({ identifier, contentFeedback }: Content): Rating {
    if (this.given?.identifier === identifier) return { rating: this.given.rating, comment: this.given.comment };
    const [stored] = contentFeedback ?? [];
    return { rating: stored?.rating ?? 0, comment: stored?.comments ?? '' };
  }
}
