import { AsyncPipe } from '@angular/common';
import { ChangeDetectionStrategy, Component, inject, input } from '@angular/core';
import { NetworkService } from '@src/services/network.service';
import type { Observable } from 'rxjs';
import { ownPopover } from '../own-popover';
import { PopoverSheetComponent } from '../popover-sheet/popover-sheet.component';
import type { PopoverActionButton, PopoverIcon } from '../popover-types';

/**
 * The standard popover: a question, a notice or the progress of a long task. It closes with `canDelete` whichever button
 * was tapped: an opener with several of them gives a `handler`, which is told the button's text.
 */
@Component({
  selector: 'qv-popover',
  imports: [AsyncPipe, PopoverSheetComponent],
  templateUrl: './qv-popover.component.html',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class QvPopoverComponent {
  private readonly network = inject(NetworkService);
  readonly overlay = ownPopover<{ canDelete?: boolean; closeDeletePopOver?: boolean }>();

  readonly qvPopoverHeading = input('');
  readonly qvPopoverMainTitle = input('');
  readonly metaInfo = input('');
  readonly qvPopoverContent = input('');
  /** Markup, without anything active in it. */
  readonly qvPopoverHtmlContent = input('');
  readonly icon = input<PopoverIcon | null>();
  readonly img = input<{ path: string } | null>();
  readonly actionsButtons = input<PopoverActionButton[]>([]);
  readonly handler = input<(btntext: string) => void>();
  /** Texts that change while the popover is open. */
  readonly qvPopoverDynamicMainTitle = input<Observable<string>>();
  readonly qvPopoverDynamicContent = input<Observable<string>>();

  constructor() {
    this.overlay.onBack(() => this.overlay.dismiss());
  }

  closePopover(closeDeletePopOver: boolean): Promise<void> {
    return this.overlay.dismiss({ closeDeletePopOver });
  }

  deleteContent(canDelete = false, { btntext, isInternetNeededMessage }: PopoverActionButton): void {
    if (isInternetNeededMessage && this.network.refusesOffline(isInternetNeededMessage)) return;
    void this.overlay.dismiss({ canDelete });
    this.handler()?.(btntext);
  }
}
