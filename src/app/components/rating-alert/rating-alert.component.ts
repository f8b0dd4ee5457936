/*
 * Takes the user from a star rating to one of two follow-ups, the store or the help section. One
 * signal holds the current view, and its texts are looked up from it. Each way out closes the
 * overlay with a result for the opener: one value after the store, another for help, and null for
 * later or back. Showing the alert and putting it off are both counted through the rating service,
 * and the counts go into telemetry.
 */
import { ChangeDetectionStrategy, Component, computed, inject, input, type OnInit, signal } from '@angular/core';
import { toSignal } from '@angular/core/rxjs-interop';
import { packageName } from '@platform/app-version';
import {
  Environment,
  ImpressionSubtype,
  InteractSubtype,
  InteractType,
  type PageId,
  PreferenceKey,
  StoreRating,
} from '@src/app/constants';
import { SHARED_PREFERENCES } from '@src/config/sdk-tokens';
import { TranslatePipe } from '@src/pipes/translate.pipe';
import { AppRatingService } from '@src/services/app-rating.service';
import { ToastService } from '@src/services/toast.service';
import { UtilityService } from '@src/services/utility.service';
import type { TextKey } from '@src/texts';
import { appNameSignal } from '@src/util/app-name-signal';
import { oneAtATime } from '@src/util/one-at-a-time';
import { screenTelemetry } from '@src/util/screen-telemetry';
import { map } from 'rxjs';
import { CloseIconComponent } from '../popups/close-icon.component';
import { ownPopover } from '../popups/own-popover';
import { StarRatingComponent } from '../star-rating/star-rating.component';

export const ViewType = { APP_RATE: 'appRate', STORE_RATE: 'storeRate', HELP_DESK: 'helpDesk' } as const;
export type ViewType = (typeof ViewType)[keyof typeof ViewType];

/**
 * Typed as a record over all views, so a new view does not compile until it has texts.
 */
const appRateView: Record<ViewType, { heading: TextKey; message: TextKey }> = {
  appRate: { heading: 'APP_RATING_RATE_EXPERIENCE', message: 'APP_RATING_TAP_ON_STARS' },
  storeRate: { heading: 'APP_RATING_THANKS_FOR_RATING', message: 'APP_RATING_RATE_ON_PLAYSTORE' },
  helpDesk: { heading: 'APP_RATING_THANKS_FOR_RATING', message: 'APP_RATING_REPORT_AN_ISSUE' },
};

const LAUNCHER_ICON = './assets/imgs/ic_launcher.png';

/** Asks for a rating of the app; a good one leads to the store, a poor one to the help. It closes with null for "not now". */
@Component({
  selector: 'app-rating-alert',
  imports: [CloseIconComponent, StarRatingComponent, TranslatePipe],
  templateUrl: './rating-alert.component.html',
  styleUrl: './rating-alert.component.scss',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class AppRatingAlertComponent implements OnInit {
  private readonly appRating = inject(AppRatingService);
  private readonly toasts = inject(ToastService);
  private readonly utility = inject(UtilityService);
  private readonly telemetry = screenTelemetry(() => this.pageId(), Environment.HOME);

  readonly overlay = ownPopover<typeof StoreRating.RETURN_CLOSE | typeof StoreRating.RETURN_HELP | null>();
  readonly pageId = input.required<PageId>();

  protected readonly view = signal<ViewType>(ViewType.APP_RATE);
  protected readonly currentViewText = computed(() => appRateView[this.view()]);
  protected readonly appRate = signal(0);
  protected readonly appName = appNameSignal();
  /**
   * Undefined until the preference has been read; an empty preference gives the launcher icon.
   */
  protected readonly appLogo = toSignal(
    inject(SHARED_PREFERENCES)
      .getString(PreferenceKey.APP_LOGO)
      .pipe(map((logo) => logo || LAUNCHER_ICON)),
  );

  constructor() {
    this.overlay.onBack(() => this.closePopover());
  }

  ngOnInit(): void {
    this.telemetry.viewed({ subtype: ImpressionSubtype.APP_RATING_POPUP });
    // Not awaited: the alert can be used at once, and if the counting fails, that is only logged.
    this.appRatePopup().catch((error) => console.error('The request for a rating was not counted', error));
  }

  protected submitRating(): void {
    // The minimum itself counts as good. If it were 4, a rating of 4 would lead to the store and 3
    // to the help desk.
    this.view.set(this.appRate() >= StoreRating.APP_MIN_RATE ? ViewType.STORE_RATE : ViewType.HELP_DESK);
    this.telemetry.touched(InteractSubtype.RATING_SUBMITTED, { values: { appRating: this.appRate() } });
  }

  /**
   * The count must come first, because the event carries the new number. If counting fails,
   * nothing is reported and the alert stays open with a toast, so the user can try again or go
   * back.
   */
  protected readonly rateLater = oneAtATime(async () => {
    try {
      const rateLaterCount = await this.appRating.rateLaterClickedCount();
      this.telemetry.touched(InteractSubtype.RATE_LATER_CLICKED, { values: { rateLaterCount } });
      await this.closePopover();
    } catch (error) {
      console.error('"Later" was not counted', error);
      this.toasts.showToast('SOMETHING_WENT_WRONG');
    }
  });

  protected readonly rateOnStore = oneAtATime(async () => {
    // A failed lookup is turned into undefined, so it ends like a missing name: a toast, with the
    // alert still open and no rating stored.
    const appId = await packageName().catch(() => undefined);
    if (!appId) return this.toasts.showToast('SOMETHING_WENT_WRONG');
    // A failure is logged there, and the user isn't asked again because of it.
    this.utility.openPlayStore(appId).catch(() => undefined);
    // Neither the store nor this is waited for, so the alert closes without depending on how they
    // end.
    void this.appRating.setEndStoreRate(this.appRate());
    this.telemetry.touched(InteractSubtype.PLAY_STORE_BUTTON_CLICKED, { values: { appRating: this.appRate() } });
    await this.overlay.dismiss(StoreRating.RETURN_CLOSE);
  });

  protected goToHelpSection(): Promise<void> {
    this.telemetry.touched(InteractSubtype.HELP_SECTION_CLICKED);
    return this.overlay.dismiss(StoreRating.RETURN_HELP);
  }

  /**
   * Serves both the back handler and a rating that is put off, so the opener gets null for either.
   */
  protected closePopover(): Promise<void> {
    return this.overlay.dismiss(null);
  }

  private async appRatePopup(): Promise<void> {
    // Waits for the count, as the event reports the number that includes this appearance.
    const values = { appRatingPopAppearedCount: await this.appRating.countAppRatingPopupAppeared() };
    this.telemetry.interact(InteractType.OTHER, InteractSubtype.APP_RATING_APPEARED, { values });
  }
}
