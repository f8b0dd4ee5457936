import { Component, computed, inject, input, type OnInit, signal } from '@angular/core';
import { IonIcon } from '@ionic/angular/ion-icon';
import { TranslatePipe } from '@ngx-translate/core';
import { appName } from '@platform/app-version';
import {
  Environment,
  ID,
  ImpressionSubtype,
  ImpressionType,
  InteractSubtype,
  InteractType,
  PageId,
} from '@src/app/constants';
import { TelemetryGeneratorService } from '@src/services/telemetry-generator.service';
import { isMandatory, type UpgradeActionButton, type UpgradeInfo } from '@src/services/upgrade-info';
import { UtilityService } from '@src/services/utility.service';
import { addIcons } from 'ionicons';
import { close } from 'ionicons/icons';
import { ownPopover } from '../own-popover';

addIcons({ close });

/** Offers a newer version of the app. A mandatory one stays until the user has installed it. */
@Component({
  selector: 'app-upgrade-popover',
  imports: [IonIcon, TranslatePipe],
  templateUrl: './upgrade-popover.component.html',
  styleUrl: './upgrade-popover.component.scss',
})
export class UpgradePopoverComponent implements OnInit {
  private readonly telemetry = inject(TelemetryGeneratorService);
  private readonly utility = inject(UtilityService);
  private readonly overlay = ownPopover();

  readonly upgrade = input.required<UpgradeInfo>();

  readonly isMandatoryUpgrade = computed(() => isMandatory(this.upgrade()));
  readonly actionButtonYes = computed(() => this.button('yes'));
  readonly actionButtonNo = computed(() => (this.isMandatoryUpgrade() ? undefined : this.button('no')));
  readonly appName = signal('');

  ngOnInit(): void {
    appName().then(
      (name) => {
        this.appName.set(name);
        this.reportShown();
      },
      (error) => console.error(error),
    );
  }

  cancel(): void {
    void this.overlay.dismiss();
    this.interact(InteractType.OTHER, '', this.environment(), undefined, ID.CANCEL_CLICKED);
  }

  /** Opens the app's page in the store. */
  upgradeApp(link = ''): void {
    const appId = link.slice(link.indexOf('=') + 1);
    // The service has logged it, and the user can tap again.
    this.utility.openPlayStore(appId).catch(() => undefined);
    this.interact(InteractType.TOUCH, InteractSubtype.UPGRADE_CLICKED, Environment.HOME);
    if (!this.isMandatoryUpgrade()) void this.overlay.dismiss();
  }

  /** The last one counts. */
  private button(action: UpgradeActionButton['action']): UpgradeActionButton | undefined {
    return this.upgrade().actionButtons.findLast((button) => button.action === action);
  }

  private environment(): string {
    return this.upgrade().isOnboardingCompleted ? Environment.HOME : Environment.ONBOARDING;
  }

  private reportShown(): void {
    const { minVersionCode, maxVersionCode, currentAppVersionCode, requiredVersionCode, isFromDeeplink } =
      this.upgrade();
    this.telemetry.generateImpressionTelemetry(
      ImpressionType.VIEW,
      requiredVersionCode ? ImpressionSubtype.DEEPLINK : ImpressionSubtype.UPGRADE_POPUP,
      PageId.UPGRADE_POPUP,
      this.environment(),
    );
    const values = { currentAppVersionCode, requiredVersionCode };
    if (this.isMandatoryUpgrade()) {
      const range = { minVersionCode, maxVersionCode };
      this.interact(InteractType.OTHER, InteractSubtype.FORCE_UPGRADE_INFO, this.environment(), {
        ...range,
        ...values,
      });
      return;
    }
    const subtype = isFromDeeplink ? InteractSubtype.DEEPLINK_UPGRADE : InteractSubtype.OPTIONAL_UPGRADE;
    this.interact(InteractType.OTHER, subtype, this.environment(), values);
  }

  private interact(type: string, subtype: string, env: string, values?: Record<string, unknown>, id?: string): void {
    const nothing = undefined;
    this.telemetry.generateInteractTelemetry(
      type,
      subtype,
      env,
      PageId.UPGRADE_POPUP,
      nothing,
      values,
      nothing,
      nothing,
      id,
    );
  }
}
