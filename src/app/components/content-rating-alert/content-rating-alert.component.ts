/*
 * Asks for a number of stars, offers the reasons that belong to that number, and stores the choice
 * as one comment string. The inputs restore an earlier rating, and linked signals let the user
 * change it without touching them. The table of reasons is loaded in the background, and the
 * popover keeps working without it. Submitting sends the feedback, reports telemetry, and closes
 * the popover with a result that tells whether the rating was stored.
 */
import {
  ChangeDetectionStrategy,
  Component,
  computed,
  DestroyRef,
  inject,
  input,
  linkedSignal,
  type OnInit,
  signal,
} from '@angular/core';
import { FormsModule } from '@angular/forms';
import { LogLevel } from '@sdk';
import { logFailure } from '@sdk/util/log-failure';
import {
  Environment,
  ImpressionSubtype,
  InteractSubtype,
  LogType,
  type PageId,
  PreferenceKey,
} from '@src/app/constants';
import { CONTENT_FEEDBACK_SERVICE, FORM_SERVICE, SHARED_PREFERENCES, TELEMETRY_SERVICE } from '@src/config/sdk-tokens';
import { TranslatePipe } from '@src/pipes/translate.pipe';
import { NavigationService } from '@src/services/navigation.service';
import { ToastService } from '@src/services/toast.service';
import { type ContentLike, ContentUtil } from '@src/util/content-util';
import { oneAtATime } from '@src/util/one-at-a-time';
import { screenTelemetry } from '@src/util/screen-telemetry';
import { firstValueFrom } from 'rxjs';
import { ownPopover } from '../popups/own-popover';
import { PopoverSheetComponent } from '../popups/popover-sheet/popover-sheet.component';
import { StarRatingComponent } from '../star-rating/star-rating.component';
import { isOther, readComment, writeComment } from './rating-comment';

/** "automatic" after a play, "manual" when the user asks for it. */
export type RatingPopupType = 'automatic' | 'manual';

/**
 * What the opener receives after a submit, stored or not. Closing the popover in another way gives
 * undefined.
 */
export interface ContentRatingResult {
  rating: number;
  comment: string;
  message: 'rating.success' | 'rating.error';
}

interface Reason {
  key: string;
  value: string;
  /** Its place on the screen. */
  idx: number;
}

/** What the platform asks for each number of stars. */
type RatingTable = Partial<Record<number, { ratingText?: string; question?: string; options?: Reason[] }>>;

/** Takes the stars for a content, with the reasons that the platform offers for so many, and stores them. */
@Component({
  selector: 'app-content-rating-alert',
  imports: [FormsModule, PopoverSheetComponent, StarRatingComponent, TranslatePipe],
  templateUrl: './content-rating-alert.component.html',
  styleUrl: './content-rating-alert.component.scss',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class ContentRatingAlertComponent implements OnInit {
  private readonly feedback = inject(CONTENT_FEEDBACK_SERVICE);
  private readonly forms = inject(FORM_SERVICE);
  private readonly preferences = inject(SHARED_PREFERENCES);
  private readonly sdkTelemetry = inject(TELEMETRY_SERVICE);
  private readonly toasts = inject(ToastService);
  private readonly navigation = inject(NavigationService);
  private readonly life = inject(DestroyRef);
  /**
   * The page is read through a function, as required inputs have no value yet while the fields are
   * set up.
   */
  private readonly telemetry = screenTelemetry(() => this.pageId(), Environment.HOME);

  readonly overlay = ownPopover<ContentRatingResult>();
  readonly content = input.required<ContentLike>();
  readonly pageId = input.required<PageId>();
  /** The rating and the comment given before. */
  readonly rating = input<number>();
  readonly comment = input<string>();
  readonly popupType = input<RatingPopupType>();
  /** Leaves the screen below once the rating is stored. */
  readonly navigateBack = input(false);

  private readonly object = computed(() => ContentUtil.getTelemetryObject(this.content()));
  private readonly restored = computed(() => readComment(this.comment() ?? ''));
  /**
   * Stays empty until the form arrives, and for good when it can't be loaded. The computed values
   * below then yield no reasons instead of failing.
   */
  private readonly contentRatingOptions = signal<RatingTable>({});

  /**
   * Starts from the earlier rating, with 0 for none, and can be overwritten by a tap.
   */
  protected readonly userRating = linkedSignal(() => this.rating() ?? 0);
  protected readonly tickedKeys = linkedSignal(() => this.restored().keys);
  protected readonly commentText = linkedSignal(() => this.restored().text);
  protected readonly ratingMetaInfo = computed(() => this.contentRatingOptions()[this.userRating()]);
  private readonly reasons = computed(() => this.ratingMetaInfo()?.options ?? []);
  /**
   * Sorted into a copy, since the options belong to the loaded table and must keep their order
   * there.
   */
  protected readonly ratingOptions = computed(() => this.reasons().toSorted((a, b) => a.idx - b.idx));
  /**
   * Keeps only keys that the current stars offer, in the form's order. With options content, level
   * and OTHER, the ticks OTHER and content give content, OTHER.
   */
  private readonly ticked = computed(() => this.reasons().filter(({ key }) => this.tickedKeys().includes(key)));
  protected readonly showCommentBox = computed(() => this.ticked().some(({ key }) => isOther(key)));

  constructor() {
    this.overlay.onBack(() => this.closePopover());
  }

  /**
   * The first moment at which the required inputs can be read.
   */
  ngOnInit(): void {
    this.telemetry.viewed({ subtype: ImpressionSubtype.RATING_POPUP, object: this.object() });
    const log = { level: LogLevel.INFO, message: this.pageId(), env: Environment.HOME, type: LogType.NOTIFICATION };
    this.sdkTelemetry.log({ ...log, params: [{ PopupType: this.popupType() }] }).subscribe({ error: console.error });
    // Not awaited, so the stars can be used while the reasons are still on their way.
    this.invokeContentRatingFormApi().then(
      (table) => this.contentRatingOptions.set(table),
      (error) => logFailure('The reasons for a rating were not loaded', error),
    );
  }

  /**
   * Each number of stars has its own reasons, so the ticks and the words given for the previous
   * number are dropped.
   */
  protected rateContent(ratingCount: number): void {
    this.userRating.set(ratingCount);
    this.tickedKeys.set([]);
    this.commentText.set('');
  }

  protected ratingOptsChanged(key: string): void {
    // Builds a new array either way, because a signal doesn't notice a change inside the one it
    // holds.
    this.tickedKeys.update((keys) => (keys.includes(key) ? keys.filter((other) => other !== key) : [...keys, key]));
  }

  protected readonly submit = oneAtATime(async () => {
    const object = this.object();
    const rating = this.userRating();
    // Without the form, the reasons given before couldn't be shown, and so they stay.
    const keys = this.ratingMetaInfo() ? this.ticked().map(({ key }) => key) : this.tickedKeys();
    // With the keys content, level and OTHER and the words "Clear, and short", this gives
    // "content,level,OTHER,OTHER-Clear, and short".
    const comment = writeComment({ keys, text: this.commentText() });
    this.telemetry.touched(InteractSubtype.RATING_SUBMITTED, { object, values: { Ratings: rating, Comment: comment } });
    const request = { contentId: object.id, rating, comments: comment, contentVersion: object.version };
    // The feedback is on its way from here on, but it is awaited only below. The reasons are
    // therefore reported even when storing fails.
    const sent = firstValueFrom(this.feedback.sendFeedback(request));
    if (comment) this.generateContentFeedbackTelemetry(comment);
    try {
      await sent;
    } catch (error) {
      console.error('The rating was not stored', error);
      this.toasts.showToast('SOMETHING_WENT_WRONG');
      // A failure closes the popover too, but leaves the screen below where it is.
      return this.overlay.dismiss({ rating, comment, message: 'rating.error' });
    }
    // Has to be read before the dismissal, which destroys this component. If it is destroyed
    // already, the user closed the popover during the sending, and the screen below stays.
    const shouldLeave = this.navigateBack() && !this.life.destroyed;
    await this.overlay.dismiss({ rating, comment, message: 'rating.success' });
    this.toasts.showToast('THANK_FOR_RATING', { cssClass: 'green-toast' });
    // Comes after the dismissal, so that the popover is gone before the page under it changes.
    if (shouldLeave) await this.navigation.back();
  });

  protected closePopover(): Promise<void> {
    return this.overlay.dismiss();
  }

  /** In the app's language, or else in English. */
  private async invokeContentRatingFormApi(): Promise<RatingTable> {
    const language = await firstValueFrom(this.preferences.getString(PreferenceKey.SELECTED_LANGUAGE_CODE));
    // Any failure with the chosen language leads to the English form. If that fails too, the error
    // reaches the handler in ngOnInit, which logs it.
    return this.readForm(language || 'en').catch(() => this.readForm('en'));
  }

  private async readForm(subType: string): Promise<RatingTable> {
    const request = { type: 'contentfeedback', subType, action: 'get' };
    const { form } = await firstValueFrom(this.forms.getForm<RatingTable>(request));
    // The first field holds the whole table, keyed by the number of stars. A form without fields
    // counts as an empty table.
    return form.data.fields[0] ?? {};
  }

  private generateContentFeedbackTelemetry(comments: string): void {
    const { id: objId, type: objType, version: objVer } = this.object();
    // Sends one event for each ticked reason, each with the full comment. Without the form nothing
    // counts as ticked, so no event goes out.
    for (const { key, value } of this.ticked()) {
      const reason = { commentid: key, commenttxt: isOther(key) ? this.commentText() : value };
      this.sdkTelemetry
        .feedback({ objId, objType, objVer, env: Environment.HOME, comments, ...reason })
        .subscribe({ error: console.error });
    }
  }
}
