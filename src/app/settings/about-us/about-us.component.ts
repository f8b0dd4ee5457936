/*
 * Shows the device id and the app's version, shares a support file and opens the terms of use. The
 * version is read asynchronously, so the screen starts with a placeholder, which stays if the
 * reading fails. Both actions report the tap before anything else, and end a failure with a log
 * entry and a toast. The support file is tied to the visit, which is given the task of removing
 * it.
 */
import { ChangeDetectionStrategy, Component, inject, signal } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { appName, fullVersion } from '@platform/app-version';
import { PageBarComponent } from '@src/app/components/page-bar/page-bar.component';
import { Environment, InteractSubtype, PageId, RouterLinks } from '@src/app/constants';
import { DEVICE_INFO } from '@src/config/sdk-tokens';
import { TranslatePipe } from '@src/pipes/translate.pipe';
import { AppHeaderService } from '@src/services/app-header.service';
import { LoaderService } from '@src/services/loader.service';
import { NavigationService } from '@src/services/navigation.service';
import { NetworkService } from '@src/services/network.service';
import { SharingService } from '@src/services/sharing.service';
import { SupportFileService } from '@src/services/support-file.service';
import { ToastService } from '@src/services/toast.service';
import { UtilityService } from '@src/services/utility.service';
import { backWithTelemetry } from '@src/util/back-with-telemetry';
import { oneAtATime } from '@src/util/one-at-a-time';
import { openUrlInBrowser } from '@src/util/open-address';
import { screenTelemetry } from '@src/util/screen-telemetry';
import { whileShown } from '@src/util/while-shown';
import { addIcons } from 'ionicons';
import { shareSocialOutline } from 'ionicons/icons';

// Runs when the module loads, so the icon is registered before the component is first drawn.
addIcons({ shareSocialOutline });

/** What the support asks for: the device's id and the app's version, to read out or to pass on as a file. */
@Component({
  selector: 'app-about-us',
  imports: [IonContent, PageBarComponent, TranslatePipe],
  templateUrl: './about-us.component.html',
  styleUrl: './about-us.component.scss',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class AboutUsComponent {
  private readonly loaders = inject(LoaderService);
  private readonly network = inject(NetworkService);
  private readonly toasts = inject(ToastService);
  private readonly header = inject(AppHeaderService);
  private readonly navigation = inject(NavigationService);
  private readonly sharing = inject(SharingService);
  private readonly supportFile = inject(SupportFileService);
  private readonly utility = inject(UtilityService);
  private readonly telemetry = screenTelemetry(PageId.SETTINGS_ABOUT_US, Environment.SETTINGS);
  /**
   * Serves two ends: the callback does the work of a visit, and the returned function lets
   * `shareInformation` ask whether the screen is still shown.
   */
  private readonly isShown = whileShown((visit) => {
    this.header.hideHeader();
    visit.add(() => this.supportFile.remove());
  });

  protected readonly deviceId = inject(DEVICE_INFO).getDeviceID();
  /**
   * A signal, because the text changes after an `await`: under `OnPush`, setting a plain field
   * there would not refresh the view.
   */
  protected readonly version = signal('app version will be shown here');

  constructor() {
    backWithTelemetry(this.telemetry);
    // A constructor can't await, so the rejection is caught here; otherwise it would go unhandled.
    this.readVersion().catch((error) => console.error("The app's version was not read", error));
    this.telemetry.viewed();
  }

  protected readonly goBack = oneAtATime(() => this.navigation.back());

  protected readonly shareInformation = oneAtATime(async () => {
    this.telemetry.touched(InteractSubtype.SUPPORT_CLICKED, { pageId: PageId.SETTINGS });
    try {
      // The loader covers the writing only, not the time the user spends on sharing.
      const file = await this.loaders.withLoader(this.supportFile.write());
      // The user may have left while the file was being written; then nothing opens, and no toast
      // appears.
      if (this.isShown()) await this.sharing.share({ file });
    } catch (error) {
      console.error('The support file was not shared', error);
      this.toasts.showToast('SHARE_CONTENT_FAILED');
    }
  });

  protected async openTermsOfUse(): Promise<void> {
    this.telemetry.touched(InteractSubtype.TERMS_OF_USE_CLICKED, { pageId: PageId.SETTINGS });
    // Stops before the address is read. The tap has been reported by then, offline or not.
    if (this.network.refusesOffline('NEED_INTERNET_TO_CHANGE')) return;
    try {
      // The two parts are joined as they are, so any slash between them has to come from one of
      // them. The `await` inside the `try` brings a failed reading to the toast.
      openUrlInBrowser((await this.utility.getBuildConfigValue('BASE_URL')) + RouterLinks.TERM_OF_USE);
    } catch (error) {
      console.error('The terms of use were not opened', error);
      this.toasts.showToast('SOMETHING_WENT_WRONG');
    }
  }

  /**
   * Sets the text only when both readings have succeeded: "Demo" and "1.2.3" give "Demo v1.2.3".
   */
  private async readVersion(): Promise<void> {
    this.version.set(`${await appName()} v${await fullVersion()}`);
  }
}
