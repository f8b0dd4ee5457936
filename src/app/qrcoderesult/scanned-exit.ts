import { inject, Injectable } from '@angular/core';
import { Environment, InteractSubtype, PageId, RouterLinks } from '@src/app/constants';
import { AppGlobalService } from '@src/services/app-global.service';
import { DeclaredLocationService } from '@src/services/declared-location.service';
import { NavigationService } from '@src/services/navigation.service';
import { ScanAlertsService } from '@src/services/scan/scan-alerts.service';
import { QR, scanEnd } from '@src/services/scan/scan-telemetry';
import { firstStartTelemetry } from '@src/util/first-start-telemetry';
import { ScannedUnit } from './scanned-unit';

const REPLACE = { replace: true };
const FIRST_START: (PageId | undefined)[] = [PageId.ONBOARDING_PROFILE_PREFERENCES, PageId.PERMISSION];

/** Where the user lands after a code's list. In the first start that depends on what the book has told of its reader. */
@Injectable()
export class ScannedExit {
  private readonly appGlobal = inject(AppGlobalService);
  private readonly declaredLocation = inject(DeclaredLocationService);
  private readonly scanAlerts = inject(ScanAlertsService);
  private readonly navigation = inject(NavigationService);
  private readonly unit = inject(ScannedUnit);
  private readonly telemetry = firstStartTelemetry(PageId.ZORV_CODE_SCAN_RESULT);
  private readonly recordEnd = scanEnd();

  async handleBackButton(isNavBack: boolean): Promise<unknown> {
    const { isSingleContent, source, corRelation } = this.unit.navData;
    this.telemetry.touched(isNavBack ? InteractSubtype.NAV_BACK_CLICKED : InteractSubtype.DEVICE_BACK_CLICKED);
    this.endScan();
    const isComplete = this.appGlobal.isProfileSettingsCompleted();
    if (isComplete && (isSingleContent || FIRST_START.includes(source))) return this.goOnWithProfile();
    if (isSingleContent && this.appGlobal.isGuestUser()) {
      const state = { hideBackButton: true, showFrameworkCategoriesMenu: true };
      return this.navigation.open(RouterLinks.PROFILE_SETTINGS, state, REPLACE);
    }
    this.telemetry.back(true, {
      env: Environment.HOME,
      identifier: this.unit.searchIdentifier,
      correlation: corRelation,
    });
    return this.navigation.back();
  }

  skipSteps(): Promise<unknown> {
    this.telemetry.touched(InteractSubtype.NO_QR_CODE_CLICKED);
    this.endScan();
    const isDone = this.appGlobal.isOnBoardingCompleted() && this.appGlobal.isProfileSettingsCompleted();
    if (isDone || !this.appGlobal.DISPLAY_ONBOARDING_CATEGORY_PAGE()) return this.openTabs();
    return this.navigation.open(RouterLinks.PROFILE_SETTINGS, { showFrameworkCategoriesMenu: true }, REPLACE);
  }

  /** The unit has no lessons yet. */
  async leaveEmpty(): Promise<void> {
    this.telemetry.viewed({ pageId: PageId.ZORV_LINKED_NO_CONTENT, env: Environment.HOME });
    const { isProfileUpdated, source } = this.unit.navData;
    await this.leaveWithAlert(isProfileUpdated && FIRST_START.includes(source));
  }

  async leaveWithAlert(goesOn = false): Promise<void> {
    this.endScan();
    await (goesOn ? this.goOnWithProfile() : this.navigation.back());
    await this.scanAlerts.showContentComingSoonAlert();
  }

  private async goOnWithProfile(): Promise<boolean> {
    if (await this.declaredLocation.isDeviceLocationAvailable()) return this.openTabs();
    return this.navigation.open(RouterLinks.DISTRICT_MAPPING, { isShowBackButton: false }, REPLACE);
  }

  private openTabs(): Promise<boolean> {
    return this.navigation.open(RouterLinks.TABS, { loginMode: 'guest' }, REPLACE);
  }

  private endScan(): void {
    const { shouldGenerateEndTelemetry, source, corRelation } = this.unit.navData;
    const code = corRelation?.find(({ type }) => type === QR)?.id ?? '';
    if (shouldGenerateEndTelemetry) this.recordEnd(source, code, corRelation);
  }
}
