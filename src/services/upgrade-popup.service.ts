import { inject, Injectable } from '@angular/core';
import { PopoverController } from '@ionic/angular/popover-controller';
import { Environment, ID, InteractType, PageId } from '@src/app/constants';
import { TelemetryGeneratorService } from './telemetry-generator.service';
import { isMandatory, type UpgradeInfo } from './upgrade-info';

@Injectable({ providedIn: 'root' })
export class UpgradePopupService {
  private readonly popovers = inject(PopoverController);
  private readonly telemetry = inject(TelemetryGeneratorService);

  /** Offers an upgrade of the app; a mandatory one can't be waved away. */
  async open(upgrade: UpgradeInfo): Promise<void> {
    const { UpgradePopoverComponent } =
      await import('@src/app/components/popups/upgrade-popover/upgrade-popover.component');
    const popover = await this.popovers.create({
      component: UpgradePopoverComponent,
      componentProps: { upgrade },
      cssClass: 'upgradePopover',
      backdropDismiss: !isMandatory(upgrade),
    });
    await popover.present();
    void popover.onDidDismiss().then(() => this.reportClosed(upgrade));
  }

  /** Whatever has closed it: the events of its buttons are the popover's own. */
  private reportClosed({ isOnboardingCompleted }: UpgradeInfo): void {
    this.telemetry.generateInteractTelemetry(
      InteractType.BACKDROP_DISMISSED,
      '',
      isOnboardingCompleted ? Environment.HOME : Environment.ONBOARDING,
      PageId.UPGRADE_POPUP,
      undefined,
      undefined,
      undefined,
      undefined,
      ID.BACKDROP_CLICKED,
    );
  }
}
