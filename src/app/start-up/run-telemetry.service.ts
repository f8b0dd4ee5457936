/*
 * Turns events of the whole app into telemetry: changes of the connection, the start, the kind of
 * network and the tabs. The methods don't depend on each other's order. The watches add listeners
 * that nothing here removes, so a second call of one would double its reports. A tab change goes
 * two ways: the tap is reported at once, the view after what decides its content has been looked
 * up.
 */
import { inject, Injectable } from '@angular/core';
import { onPause, onResume } from '@platform/lifecycle';
import { connectionType } from '@platform/network';
import type { CorrelationData } from '@sdk';
import {
  CorReleationDataType,
  Environment,
  EventTopics,
  InteractSubtype,
  InteractType,
  PageId,
  PreferenceKey,
} from '@src/app/constants';
import { SHARED_PREFERENCES, TELEMETRY_SERVICE } from '@src/config/sdk-tokens';
import { ActivePageService } from '@src/services/active-page.service';
import { AppGlobalService } from '@src/services/app-global.service';
import { Events } from '@src/services/events.service';
import { NetworkService } from '@src/services/network.service';
import { profileCorrelation, TelemetryGeneratorService } from '@src/services/telemetry-generator.service';
import { UtilityService } from '@src/services/utility.service';
import { screenTelemetry } from '@src/util/screen-telemetry';
import { firstValueFrom } from 'rxjs';

const SYNC_INTERVAL = 30_000;

/** Records what happens to the app as a whole, and keeps the upload going. Each watch lasts as long as the app runs. */
@Injectable({ providedIn: 'root' })
export class RunTelemetryService {
  private readonly generator = inject(TelemetryGeneratorService);
  /**
   * Home is where reports belong unless they say otherwise, so the methods below name their own
   * page, and the view of a tab its environment too.
   */
  private readonly telemetry = screenTelemetry(PageId.HOME, Environment.HOME);
  private readonly telemetryAutoSync = inject(TELEMETRY_SERVICE).autoSync;
  private readonly preferences = inject(SHARED_PREFERENCES);
  private readonly utility = inject(UtilityService);
  private readonly appGlobal = inject(AppGlobalService);
  private readonly network = inject(NetworkService);
  private readonly activePage = inject(ActivePageService);
  private readonly events = inject(Events);

  watchNetwork(): void {
    // The page is asked for at each change, so the report names the one in front at that moment
    // and not the one at which the watch began.
    this.network.networkAvailability$.subscribe((isAvailable) => {
      const subtype = isAvailable ? InteractSubtype.INTERNET_CONNECTED : InteractSubtype.INTERNET_DISCONNECTED;
      this.telemetry.interact(InteractType.OTHER, subtype, { pageId: this.activePage.currentPageId() });
    });
  }

  /**
   * The start is reported after the device's details have been read. If reading them fails,
   * nothing is reported and the caller gets the error.
   */
  async reportStart(): Promise<void> {
    this.generator.genererateAppStartTelemetry(await this.utility.getDeviceSpec());
  }

  reportNetworkType(): void {
    const details = { pageId: PageId.SPLASH_SCREEN, values: { 'network-type': connectionType() } };
    this.telemetry.interact(InteractType.OTHER, InteractSubtype.NETWORK_STATUS, details);
  }

  /** Uploads rest while nobody looks at the app. */
  syncRegularly(): void {
    this.telemetryAutoSync.start(SYNC_INTERVAL).subscribe();
    // Pausing and continuing act on the same autoSync object that was started, so the subscription
    // above needn't be kept.
    onPause(() => this.telemetryAutoSync.pause());
    onResume(() => this.telemetryAutoSync.continue());
  }

  watchTabs(): void {
    this.events.subscribe(EventTopics.TAB_CHANGE, (name) => {
      // Analyses know the tabs by their own names, also those that are no page id.
      const tab = name.toLowerCase() as PageId | '';
      // An empty name stands for two pages: the tap is reported for the scanner, the view below
      // for home. "Resources" is "resources" in both.
      this.telemetry.touched(InteractSubtype.TAB_CLICKED, { pageId: tab || PageId.QRCodeScanner });
      void this.reportTab(tab || PageId.HOME);
    });
  }

  /**
   * Undefined and an empty list differ here: without a correlation the view isn't reported at all,
   * with an empty one it is, as for the profile tab.
   */
  private async reportTab(pageId: PageId): Promise<void> {
    const correlation = await this.correlationOf(pageId);
    if (!correlation) return;
    const env = pageId === PageId.PROFILE ? Environment.USER : Environment.HOME;
    this.telemetry.viewed({ pageId, env, correlation });
  }

  /** What decides which content a tab shows. Nothing for the library while there is no profile. */
  private async correlationOf(pageId: string): Promise<CorrelationData[] | undefined> {
    if (pageId === 'resources') {
      const profile = this.appGlobal.getCurrentUser();
      // A missing profile is passed on as it is, which keeps the view of the library from being
      // reported.
      return profile && profileCorrelation(profile);
    }
    if (pageId !== PageId.COURSES) return [];
    // Read at each change to the courses, so a new channel counts from the next visit. A stored
    // "org" gives one entry of the type Source; with none stored, the view is reported with an
    // empty list.
    const channel = await firstValueFrom(this.preferences.getString(PreferenceKey.PAGE_ASSEMBLE_ORGANISATION_ID));
    return channel ? [{ id: channel, type: CorReleationDataType.SOURCE }] : [];
  }
}
