import { ChangeDetectionStrategy, Component, inject, input } from '@angular/core';
import { XwalkConstants } from '@src/app/constants';
import { ToastService } from '@src/services/toast.service';
import { UtilityService } from '@src/services/utility.service';
import { asDialog } from '../as-dialog';
import { CloseIconComponent } from '../close-icon.component';
import { ownPopover } from '../own-popover';

/** Sends the user to the store for the app that plays content on old phones. Open it with the class `popover-alert`. */
@Component({
  selector: 'app-dialog-popup',
  imports: [CloseIconComponent],
  template: `
    <div class="alert-header">
      <h2 class="alert-header-content">{{ title() }}</h2>
      <app-close-icon class="close-button" (closed)="close()" />
    </div>
    <p class="alert-content-body">{{ body() }}</p>
    <button type="button" class="alert-button qv-btn qv-btn-md qv-btn-primary" (click)="redirectToPlaystore()">
      {{ buttonText() }}
    </button>
  `,
  styleUrl: './dialog-popup.component.scss',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class DialogPopupComponent {
  private readonly toasts = inject(ToastService);
  private readonly utility = inject(UtilityService);
  readonly overlay = ownPopover();

  readonly title = input('');
  readonly body = input('');
  readonly buttonText = input('');

  constructor() {
    asDialog(this.title);
  }

  close(): Promise<void> {
    return this.overlay.dismiss();
  }

  /** The popup is still there when the user comes back. */
  redirectToPlaystore(): void {
    this.utility.openPlayStore(XwalkConstants.APP_ID).catch(() => this.toasts.showToast('STORE_NOT_OPENED'));
  }
}
