/*
 * Shows the upgrade popover, whose component is loaded only when it is needed, and reports to
 * telemetry once it has closed. `open` resolves when the popover service has answered, not when
 * the user is done: the `closed` promise carries the rest.
 */
import { inject, Injectable } from '@angular/core';
import { OF_PHONE } from '@src/app/close-overlays';
import { Environment, ID, InteractType, PageId } from '@src/app/constants';
import { screenTelemetry } from '@src/util/screen-telemetry';
import { PopoverService } from './popover.service';
import { isMandatory, type UpgradeInfo } from './upgrade-info';

@Injectable({ providedIn: 'root' })
export class UpgradePopupService {
  private readonly popovers = inject(PopoverService);
  private readonly telemetry = screenTelemetry(PageId.UPGRADE_POPUP, Environment.HOME);

  /** Offers an upgrade of the app; a mandatory one can't be waved away. */
  async open(upgrade: UpgradeInfo): Promise<void> {
    const { UpgradePopoverComponent } =
      await import('@src/app/components/popups/upgrade-popover/upgrade-popover.component');
    const options = { cssClass: `upgradePopover ${OF_PHONE}`, backdropDismiss: !isMandatory(upgrade) };
    const { closed } = await this.popovers.openUnasked(() =>
      this.popovers.showPopover(UpgradePopoverComponent, { upgrade }, options),
    );
    // Not awaited, so the caller goes on while the popover is still open.
    void closed.then(() => this.reportClosed(upgrade));
  }

  /** Whatever has closed it: the events of its buttons are the popover's own. */
  private reportClosed({ isOnboardingCompleted }: UpgradeInfo): void {
    // The field above is built with HOME before any upgrade is known, so a user who is still
    // onboarding needs her own env here.
    const env = isOnboardingCompleted ? Environment.HOME : Environment.ONBOARDING;
    this.telemetry.interact(InteractType.BACKDROP_DISMISSED, '', { env, id: ID.BACKDROP_CLICKED });
  }
}
