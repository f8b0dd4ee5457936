import { DestroyRef, DOCUMENT, effect, inject, type Signal, untracked } from '@angular/core';
import { serialQueue } from '@sdk/util/concurrency';
import {
  QvGenericPopoverComponent,
  type SelectedContents,
} from '@src/app/components/popups/qv-generic-popover/qv-generic-popover.component';
import { Environment, PageId } from '@src/app/constants';
import { Events } from '@src/services/events.service';
import { PopoverService, type Shown } from '@src/services/popover.service';
import { TextService } from '@src/services/text.service';
import { screenTelemetry } from '@src/util/screen-telemetry';
import { nextPaint } from '@src/util/next-paint';

/** Left to itself, an overlay takes every tap, the focus and the screen reader from the page below it. */
const BESIDE_THE_LIST = {
  cssClass: 'qv-popover danger qv-dw-delete-popover',
  showBackdrop: false,
  backdropDismiss: false,
  focusTrap: false,
  keyboardClose: false,
  // The negative index that it would have keeps the Tab key out of it.
  htmlAttributes: { 'aria-modal': 'false', tabindex: null },
};

export type BarAnswer = 'cancel' | 'delete' | 'back';

/** The bar at the bottom of the downloads. It is there for as long as `selection` has a value. Create it with its owner. */
export class SelectionBar {
  private readonly document = inject(DOCUMENT);
  private readonly texts = inject(TextService);
  private readonly events = inject(Events);
  private readonly popovers = inject(PopoverService);
  private readonly owner = inject(DestroyRef);
  private readonly telemetry = screenTelemetry(PageId.BULK_DELETE_POPUP, Environment.DOWNLOADS);
  /** Fingers are faster than the bar rises and sinks. */
  private readonly inTurn = serialQueue();
  private bar?: Shown<unknown>;

  constructor(
    private readonly selection: Signal<SelectedContents | undefined>,
    private readonly onAnswer: (answer: BarAnswer) => void,
  ) {
    const follow = () => void this.inTurn(() => this.openOrClose());
    effect(() => {
      selection();
      untracked(() => this.publish());
      follow();
    });
    this.owner.onDestroy(follow);
  }

  private async openOrClose(): Promise<void> {
    // The tick is drawn first: making a popover takes a slow phone several frames.
    await nextPaint();
    const selectedContents = this.owner.destroyed ? undefined : this.selection();
    if (!selectedContents) {
      await this.bar?.dismiss();
      this.bar = undefined;
    } else if (!this.bar) {
      await this.open(selectedContents);
    }
  }

  private async open(selectedContents: SelectedContents): Promise<void> {
    this.telemetry.viewed();
    const inputs = {
      qvPopoverMainTitle: this.texts.translateMessage('ITEMS_SELECTED'),
      selectedContents,
      showHeader: false,
      actionsButtons: [
        { btntext: this.texts.translateMessage('CANCEL'), btnClass: 'qv-btn qv-btn-sm qv-btn-outline-info' },
        { btntext: this.texts.translateMessage('DELETE'), btnClass: 'popover-color' },
      ],
    };
    const focused = this.document.activeElement;
    const bar = (this.bar = await this.popovers.showPopover(QvGenericPopoverComponent, inputs, BESIDE_THE_LIST));
    // Each overlay takes it away first.
    if (this.document.activeElement === this.document.body && focused instanceof HTMLElement) {
      focused.focus({ preventScroll: true });
    }
    // It has missed what was ticked before it could listen.
    this.publish();
    void bar.closed.then((result) => {
      // Also when it was never shown: the next tick brings it then.
      if (this.bar === bar) this.bar = undefined;
      if (!result) return;
      const { isLeftButtonClicked } = result;
      this.onAnswer(isLeftButtonClicked === null ? 'back' : isLeftButtonClicked ? 'cancel' : 'delete');
    });
  }

  private publish(): void {
    const selectedContents = this.selection();
    if (selectedContents) this.events.publish('selectedContents:changed', { selectedContents });
  }
}
