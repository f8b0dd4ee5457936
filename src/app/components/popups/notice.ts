import { Directive, input } from '@angular/core';
import { asDialog } from './as-dialog';
import { ownPopover } from './own-popover';

/** What the orange notices below the header share. Open them with the classes `qv-popover no-network`. */
@Directive({ host: { class: 'no-net-popup' } })
export abstract class Notice {
  readonly overlay = ownPopover();

  readonly qvPopoverHeading = input('');
  readonly qvPopoverMessage = input('');

  constructor() {
    asDialog(this.qvPopoverHeading);
  }

  closePopover(): Promise<void> {
    return this.overlay.dismiss();
  }
}
