import { ChangeDetectionStrategy, Component, input } from '@angular/core';
import { TranslatePipe } from '@src/pipes/translate.pipe';
import { ownPopover } from '../own-popover';
import { PopoverSheetComponent } from '../popover-sheet/popover-sheet.component';
import type { PopoverIcon } from '../popover-types';

/** Asks before a download or an update. It closes with true for its button, and with nothing in every other way. */
@Component({
  selector: 'app-confirm-alert',
  imports: [PopoverSheetComponent, TranslatePipe],
  template: `
    @let action = (isUpdateAvail() ? 'UPDATE' : 'DOWNLOAD') | translate;
    <app-popover-sheet
      [heading]="action"
      [icon]="icon()"
      [buttons]="[{ btntext: action, btnClass: 'popover-color' }]"
      (closed)="closePopover()"
      (tapped)="selectOption(true)"
    >
      <div class="qv-popover-content-details qv-accordian-grey-text">
        <div class="main-title">
          {{ (isUpdateAvail() ? 'UPDATE_CONFIRMATION_TEXT' : 'DOWNLOAD_CONFIRMATION_TEXT') | translate }}
        </div>
        <div class="main-title">
          <div class="meta-info" dir="auto">{{ qvPopoverMainTitle() }}</div>
        </div>
        <div class="qv-popover-content" dir="auto">{{ metaInfo() }}</div>
        @if (isOnlineOnly()) {
          <div class="qv-popover-content">{{ 'VIDEO_ALWAYS_NEEDS_INTERNET' | translate }}</div>
        }
      </div>
    </app-popover-sheet>
  `,
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class ConfirmAlertComponent {
  readonly overlay = ownPopover<boolean>();

  /** The name of what is to be downloaded. */
  readonly qvPopoverMainTitle = input('');
  /** How many items, and their size. */
  readonly metaInfo = input('');
  readonly isUpdateAvail = input(false);
  /** The download brings a link, and not what it leads to. */
  readonly isOnlineOnly = input(false);
  readonly icon = input<PopoverIcon | null>();

  constructor() {
    this.overlay.onBack(() => this.closePopover());
  }

  selectOption(canDownload = false): Promise<void> {
    return this.overlay.dismiss(canDownload);
  }

  closePopover(): Promise<void> {
    return this.overlay.dismiss();
  }
}
