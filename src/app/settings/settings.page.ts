/*
 * Leads from the settings to data sync, permissions, the about screen, the share popup and the
 * merging of accounts. The handlers are fields made by oneAtATime, and each returns the promise of
 * its navigation or popup, so the wrapper can tell when it is over. Where a click is reported,
 * that happens before the navigation starts. The page keeps no state of its own beyond two signals
 * for the template.
 */
import { ChangeDetectionStrategy, Component, inject } from '@angular/core';
import { toSignal } from '@angular/core/rxjs-interop';
import { IonContent } from '@ionic/angular/ion-content';
import { Environment, InteractSubtype, PageId, RouterLinks } from '@src/app/constants';
import { TranslatePipe } from '@src/pipes/translate.pipe';
import { AppHeaderService } from '@src/services/app-header.service';
import { NavigationService } from '@src/services/navigation.service';
import { PopoverService } from '@src/services/popover.service';
import { appNameSignal } from '@src/util/app-name-signal';
import { backWithTelemetry } from '@src/util/back-with-telemetry';
import { oneAtATime } from '@src/util/one-at-a-time';
import { screenTelemetry } from '@src/util/screen-telemetry';
import { from } from 'rxjs';
import { QvAppSharePopupComponent } from '../components/popups/qv-app-share-popup/qv-app-share-popup.component';
import { AccountMergeService } from './account-merge.service';

/** The door to what holds for the whole app. */
@Component({
  selector: 'app-settings',
  imports: [IonContent, TranslatePipe],
  templateUrl: './settings.page.html',
  styleUrl: './settings.page.scss',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class SettingsPage {
  private readonly header = inject(AppHeaderService);
  private readonly merge = inject(AccountMergeService);
  private readonly navigation = inject(NavigationService);
  private readonly popovers = inject(PopoverService);
  private readonly telemetry = screenTelemetry(PageId.SETTINGS, Environment.SETTINGS);

  protected readonly appName = appNameSignal();
  /**
   * Undefined until the service has answered, which the template must treat as "no". It is asked
   * once, when the page is made. If the question fails, reading the signal throws.
   */
  protected readonly mayMerge = toSignal(from(this.merge.isOffered()));

  constructor() {
    backWithTelemetry(this.telemetry);
    this.telemetry.viewed();
  }

  /**
   * Ionic keeps a page alive beneath the one opened from it. Coming back runs this hook but not
   * the constructor, so the header is set here, while the view is reported once.
   */
  ionViewWillEnter(): void {
    this.header.showHeaderWithBackButton();
  }

  protected readonly dataSync = oneAtATime(() => {
    this.telemetry.touched(InteractSubtype.DATA_SYNC_CLICKED);
    return this.navigation.open(`${RouterLinks.SETTINGS}/${RouterLinks.DATA_SYNC}`);
  });

  /**
   * Sends no click of its own, unlike dataSync and aboutUs. The state travels with the route to
   * the permission screen.
   */
  protected readonly showPermissionPage = oneAtATime(() =>
    this.navigation.open(`${RouterLinks.SETTINGS}/${RouterLinks.PERMISSION}`, { changePermissionAccess: true }),
  );

  protected readonly shareApp = oneAtATime(() =>
    this.popovers.showPopover(QvAppSharePopupComponent, { pageId: PageId.SETTINGS }),
  );

  protected readonly showMergeAccountConfirmationPopup = oneAtATime(() => this.merge.confirm());

  protected readonly aboutUs = oneAtATime(() => {
    this.telemetry.touched(InteractSubtype.ABOUT_APP_CLICKED);
    return this.navigation.open(`${RouterLinks.SETTINGS}/${RouterLinks.ABOUT_US}`);
  });
}
