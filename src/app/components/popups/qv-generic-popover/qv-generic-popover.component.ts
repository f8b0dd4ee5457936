/*
 * Puts a question into a popover sheet and turns each way of leaving it into a result for the
 * opener. The inputs are fixed by the opener, but the selection is also overwritten by a topic
 * while the popover is open. Both closing methods end in `overlay.dismiss`, which carries the
 * answer.
 */
import { ChangeDetectionStrategy, Component, input, model } from '@angular/core';
import { CountedPipe } from '@src/pipes/counted.pipe';
import { FileSizePipe } from '@src/pipes/file-size.pipe';
import { onTopic } from '@src/util/on-topic';
import { ownPopover } from '../own-popover';
import { PopoverSheetComponent } from '../popover-sheet/popover-sheet.component';
import type { PopoverActionButton, PopoverIcon } from '../popover-types';

export interface SelectedContents {
  count: number;
  /** In bytes. */
  totalSize: number;
}

/** A question with two answers. It closes with `isLeftButtonClicked`: null when it was closed without an answer. */
@Component({
  selector: 'app-qv-generic-popover',
  imports: [CountedPipe, FileSizePipe, PopoverSheetComponent],
  templateUrl: './qv-generic-popover.component.html',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class QvGenericPopoverComponent {
  readonly overlay = ownPopover<{ isLeftButtonClicked: boolean | null }>();

  readonly qvPopoverHeading = input('');
  readonly qvPopoverMainTitle = input('');
  readonly metaInfo = input('');
  readonly qvPopoverContent = input('');
  readonly icon = input<PopoverIcon | null>();
  readonly actionsButtons = input<PopoverActionButton[]>([]);
  readonly showHeader = input(true);
  /** Follows the selection in the list behind the popover. */
  readonly selectedContents = model<SelectedContents>();

  /**
   * Back takes the same way as closing, so it also yields null rather than a refusal. The topic
   * writes into `selectedContents`, which therefore has to be a model: a plain input can't be set
   * from inside.
   */
  constructor() {
    this.overlay.onBack(() => this.closePopover());
    onTopic('selectedContents:changed', ({ selectedContents }) => this.selectedContents.set(selectedContents));
  }

  closePopover(): Promise<void> {
    return this.overlay.dismiss({ isLeftButtonClicked: null });
  }

  /**
   * Index 0 gives true and index 1 gives false. A call without an index counts as the first
   * button.
   */
  deleteContent(buttonIndex = 0): Promise<void> {
    return this.overlay.dismiss({ isLeftButtonClicked: buttonIndex === 0 });
  }
}
