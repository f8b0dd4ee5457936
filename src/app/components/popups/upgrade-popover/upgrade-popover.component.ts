/*
 * Presents an upgrade offer and carries out the user's answer to it. Whether the offer is
 * mandatory, and which buttons it has, is derived from the one input. On start the app's name is
 * fetched, and only then is the popup reported to telemetry. Accepting starts the store or the
 * update without waiting for it, and closes the popup only if the upgrade is optional.
 */
import { ChangeDetectionStrategy, Component, computed, inject, input, type OnInit, signal } from '@angular/core';
import { IonIcon } from '@ionic/angular/ion-icon';
import { appName } from '@platform/app-version';
import { MissingProgramError } from '@platform/http/silence';
import { Environment, ID, ImpressionSubtype, InteractSubtype, InteractType, PageId } from '@src/app/constants';
import { TranslatePipe } from '@src/pipes/translate.pipe';
import { LoaderService } from '@src/services/loader.service';
import { ToastService } from '@src/services/toast.service';
import { isMandatory, type UpgradeActionButton, type UpgradeInfo } from '@src/services/upgrade-info';
import { UtilityService } from '@src/services/utility.service';
import { screenTelemetry } from '@src/util/screen-telemetry';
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
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UpgradePopoverComponent implements OnInit {
  /**
   * The environment is a function because the required input can't be read yet while the fields
   * are being initialised.
   */
  private readonly telemetry = screenTelemetry(PageId.UPGRADE_POPUP, () =>
    this.upgrade().isOnboardingCompleted ? Environment.HOME : Environment.ONBOARDING,
  );
  private readonly loader = inject(LoaderService);
  private readonly toasts = inject(ToastService);
  private readonly utility = inject(UtilityService);
  private readonly overlay = ownPopover();

  readonly upgrade = input.required<UpgradeInfo>();

  readonly isMandatoryUpgrade = computed(() => isMandatory(this.upgrade()));
  readonly actionButtonYes = computed(() => this.button('yes'));
  /**
   * A mandatory upgrade has no such button, even if its data contains one.
   */
  readonly actionButtonNo = computed(() => (this.isMandatoryUpgrade() ? undefined : this.button('no')));
  readonly appName = signal('');

  /**
   * If the name can't be read, the error is logged, the name stays empty and the showing is not
   * reported.
   */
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
    this.telemetry.interact(InteractType.OTHER, '', { id: ID.CANCEL_CLICKED });
  }

  /** Opens the app's page in the store, or fetches the new version from the app's own site. */
  upgradeApp(link = ''): void {
    // Takes what follows the first '=': a link that ends in '?id=org.quorvel.app' gives
    // 'org.quorvel.app'. Without a '=', indexOf answers -1, the slice starts at 0 and the whole
    // text is used.
    const appId = link.slice(link.indexOf('=') + 1);
    // Where the app updates itself, that takes a while.
    this.loader
      .untilBack(this.utility.openPlayStore(appId))
      .catch((error) =>
        this.toasts.showToast(error instanceof MissingProgramError ? 'UPDATE_NOT_FETCHED' : 'STORE_NOT_OPENED'),
      );
    // Runs while the opening is still under way, so the tap is reported even if the store then
    // fails to open. Such a failure shows up later as a toast, when an optional popup may already
    // be gone.
    this.telemetry.touched(InteractSubtype.UPGRADE_CLICKED, { env: Environment.HOME });
    if (!this.isMandatoryUpgrade()) void this.overlay.dismiss();
  }

  /** The last one counts. */
  private button(action: UpgradeActionButton['action']): UpgradeActionButton | undefined {
    // Of two 'yes' buttons the second is taken; without a match the result is undefined.
    return this.upgrade().actionButtons.findLast((button) => button.action === action);
  }

  private reportShown(): void {
    const { minVersionCode, maxVersionCode, currentAppVersionCode, requiredVersionCode, isFromDeeplink } =
      this.upgrade();
    // The impression depends on the required version code, but the interaction below on
    // isFromDeeplink. The two can therefore differ for one offer.
    this.telemetry.viewed({
      subtype: requiredVersionCode ? ImpressionSubtype.DEEPLINK : ImpressionSubtype.UPGRADE_POPUP,
    });
    const values = { currentAppVersionCode, requiredVersionCode };
    // Returns early, so a mandatory upgrade sends its own event with the version range and not the
    // optional one as well.
    if (this.isMandatoryUpgrade()) {
      const withRange = { minVersionCode, maxVersionCode, ...values };
      return this.telemetry.interact(InteractType.OTHER, InteractSubtype.FORCE_UPGRADE_INFO, { values: withRange });
    }
    const subtype = isFromDeeplink ? InteractSubtype.DEEPLINK_UPGRADE : InteractSubtype.OPTIONAL_UPGRADE;
    this.telemetry.interact(InteractType.OTHER, subtype, { values });
  }
}
