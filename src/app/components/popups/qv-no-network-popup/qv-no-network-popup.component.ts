import { ChangeDetectionStrategy, Component } from '@angular/core';
import { CloseIconComponent } from '../close-icon.component';
import { Notice } from '../notice';

/** Says that the phone is offline. */
@Component({
  selector: 'qv-no-network-popup',
  imports: [CloseIconComponent],
  template: `
    <img src="assets/imgs/ic_offline_white_sm.png" alt="offline-image" width="24" height="24" />
    <div class="no-net-texts">
      <span class="no-net-heading">{{ qvPopoverHeading() }}</span>
      @if (qvPopoverMessage()) {
        <span class="no-net-message">{{ qvPopoverMessage() }}</span>
      }
    </div>
    <app-close-icon class="no-net-close-btn" (closed)="closePopover()" />
  `,
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class QvNoNetworkPopupComponent extends Notice {}
