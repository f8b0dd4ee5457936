/*
 * Puts the steps of a move into popups and reports to telemetry what was seen and touched.
 * Questions go through ask, which waits until the popup has closed and answers with a boolean. The
 * progress and the cancelling popup go through show, which hands the open popup to the caller
 * without waiting for its end. Nothing about a move is kept here: destination, size and progress
 * come in with each call.
 */
import { inject, Injectable } from '@angular/core';
import { appName } from '@platform/app-version';
import { StorageDestination, type TransferProgress } from '@sdk';
import { QvPopoverComponent } from '@src/app/components/popups/qv-popover/qv-popover.component';
import { Environment, featureIdMap, InteractSubtype, PageId } from '@src/app/constants';
import { type InputsOf, PopoverService, type Shown } from '@src/services/popover.service';
import { type Question, QuestionService } from '@src/services/question.service';
import { TextService } from '@src/services/text.service';
import type { TextKey } from '@src/texts';
import { serverText } from '@src/texts';
import { fileSizeText } from '@src/util/file-size';
import { screenTelemetry } from '@src/util/screen-telemetry';
import { map, type Observable } from 'rxjs';

export type TransferPopup = Shown<{ canDelete?: boolean } | undefined>;

const STANDARD = 'qv-popover dw-active-downloads-popover';
/**
 * Goes with the touches on the first question and on the success popup, not with those on the
 * popups between them.
 */
const correlation = featureIdMap.downloadManager.STORAGE_SETTINGS_TRANSFER;

/** What the user sees of a move between the storages, from the question to the end. Sizes are in bytes. */
@Injectable({ providedIn: 'root' })
export class TransferPopupsService {
  private readonly texts = inject(TextService);
  private readonly popovers = inject(PopoverService);
  private readonly questions = inject(QuestionService);
  private readonly telemetry = screenTelemetry(PageId.TRANSFERING_CONTENT_POPUP, Environment.DOWNLOADS);

  async showShouldTransferContentsPopup(destination: StorageDestination, size: number): Promise<boolean> {
    const pageId = PageId.TRANSFER_CONTENT_CONFIRMATION_POPUP;
    // Completes the text keys: for the internal storage the heading becomes
    // TRANSFER_CONTENT_TO_PHONE.
    const to = placeOf(destination);
    const isConfirmed = await this.ask(pageId, {
      heading: `TRANSFER_CONTENT_TO_${to}`,
      title: `SUCCESSFUL_CONTENT_TRANSFER_TO_${to}`,
      note: serverText(this.text('TOTAL_SIZE') + fileSizeText(size)),
      yes: 'MOVE',
    });
    const subtype = isConfirmed ? InteractSubtype.START_CLICKED : InteractSubtype.POPUP_DISMISSED;
    this.telemetry.touched(subtype, { pageId, correlation });
    return isConfirmed;
  }

  /**
   * The title, the amount and the state of the button each derive from progress on their own, so a
   * cold source would do its work once for each subscription.
   */
  showTransferringContentsPopup(
    destination: StorageDestination,
    size: number,
    progress: Observable<TransferProgress['progress'] | undefined>,
    cancel: () => void,
  ): Promise<TransferPopup> {
    // The share is counted in items, not in bytes. With 3 of 8 items done it is 0.375, shown as
    // 38%, and of 800 MB the popup then names 300 MB as moved. A missing count or a total of 0
    // gives 0 and not NaN.
    const done = progress.pipe(map((count) => (count?.totalCount ? count.transferredCount / count.totalCount : 0)));
    // Rounding reaches 100 a little before the end: 399 of 400 items are 99.75, shown as 100%, and
    // from there on the cancel button is disabled.
    const percent = done.pipe(map((part) => Math.round(part * 100)));
    const inputs = {
      qvPopoverHeading: this.text('TRANSFERRING_FILES'),
      qvPopoverDynamicMainTitle: percent.pipe(map((value) => `${value}%`)),
      metaInfo: this.text(`TRANSFERRING_CONTENT_TO_${placeOf(destination)}`),
      qvPopoverDynamicContent: done.pipe(
        map((part) => (part ? `${fileSizeText(part * size)}/${fileSizeText(size)}` : '0KB/0KB')),
      ),
      actionsButtons: [{ ...this.button('CANCEL'), btnDisabled$: percent.pipe(map((value) => value === 100)) }],
      handler: () => {
        // Needs no pageId, since the telemetry of this service was made with the page of this very
        // popup.
        this.telemetry.touched(InteractSubtype.CANCEL_CLICKED);
        cancel();
      },
    };
    // A tap beside the popup must not close it while the move goes on.
    const options = { cssClass: `${STANDARD} qv-popover-progress`, backdropDismiss: false };
    return this.show(PageId.TRANSFERING_CONTENT_POPUP, inputs, options);
  }

  /** Answers whether to go on. */
  async showDuplicateContentPopup(): Promise<boolean> {
    const pageId = PageId.SHOW_DUPLICATE_CONTENT_POPUP;
    const question = { heading: 'TRANSFERRING_FILES', title: 'CONTENT_ALREADY_EXISTS', yes: 'CONTINUE' } as const;
    const goesOn = await this.ask(pageId, { ...question, tone: 'warning' });
    this.telemetry.touched(goesOn ? InteractSubtype.CONTINUE_CLICKED : InteractSubtype.POPUP_DISMISSED, { pageId });
    return goesOn;
  }

  /**
   * Has no button and ignores taps beside it, so the caller has to take it down when the
   * cancelling is over.
   */
  showCancellingTransferPopup(): Promise<TransferPopup> {
    const inputs = { qvPopoverHeading: this.text('TRANSFER_STOPPED'), metaInfo: this.text('CANCELLING_IN_PROGRESS') };
    return this.show(PageId.CANCELLING_CONTENT_TRANSFER_POPUP, inputs, { cssClass: STANDARD, backdropDismiss: false });
  }

  /**
   * Ends only when the user has closed the popup. The free space of the card is shown for either
   * destination.
   */
  async showSuccessTransferPopup(destination: StorageDestination, size: number, freeOnCard: number): Promise<void> {
    const pageId = PageId.CONTENT_TRANSFER_SUCCEED_POPUP;
    const isOkay = await this.ask(pageId, {
      heading: `CONTENT_SUCCESSFULLY_TRANSFERRED_TO_${placeOf(destination)}`,
      note: serverText(this.text('SPACE_TAKEN_BY_APP', await appName()) + fileSizeText(size)),
      text: serverText(this.text('SPACE_AVAILABLE_ON_SDCARD') + fileSizeText(freeOnCard)),
      yes: 'OKAY',
    });
    // Closing it in another way isn't reported, whereas the two questions before report that as a
    // dismissal.
    if (isOkay) this.telemetry.touched(InteractSubtype.OK_CLICKED, { pageId, correlation });
  }

  private async ask(pageId: PageId, question: Question): Promise<boolean> {
    // Two waits: this one ends when the popup is open, the one for closed when the user has
    // answered. The view is reported between them and so comes before the touch.
    const { closed } = await this.questions.show(question, { cssClass: 'dw-active-downloads-popover' });
    this.telemetry.viewed({ pageId });
    // A popup that was closed without an answer counts as a no.
    return !!(await closed);
  }

  private async show(pageId: PageId, inputs: InputsOf<QvPopoverComponent>, options: object): Promise<TransferPopup> {
    // Waits for the opening only. Waiting for the end here would hold up the caller, who needs the
    // popup while the work goes on.
    const popup = await this.popovers.showPopover(QvPopoverComponent, inputs, options);
    this.telemetry.viewed({ pageId });
    return popup;
  }

  private button(key: TextKey) {
    return { btntext: this.text(key), btnClass: 'popover-color' };
  }

  private text(key: TextKey, value?: string): string {
    return this.texts.translateMessage(key, value);
  }
}

/**
 * These are parts of text keys, spelled SDCARD here but SD_CARD in the list of the settings page.
 * Every destination but the internal storage counts as the card.
 */
const placeOf = (destination: StorageDestination) =>
  destination === StorageDestination.INTERNAL_STORAGE ? 'PHONE' : 'SDCARD';
