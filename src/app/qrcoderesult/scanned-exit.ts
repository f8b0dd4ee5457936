/*
 * Takes the user off a code's list: back, onwards by skipping, or out with an alert. Each way ends
 * in the same order, as endScan closes the scan's telemetry before LandingService navigates. All
 * of them work from the navData that ScannedUnit received, which also supplies the code for the
 * closing report.
 */
import { inject, Injectable } from '@angular/core';
import { Environment, InteractSubtype, PageId } from '@src/app/constants';
import { LandingService } from '@src/services/landing.service';
import { ScanAlertsService } from '@src/services/scan/scan-alerts.service';
import { QR, scanEnd } from '@src/services/scan/scan-telemetry';
import { firstStartTelemetry } from '@src/util/first-start-telemetry';
import { ScannedUnit } from './scanned-unit';

/** The ways out of a code's list, with what they report. */
@Injectable()
export class ScannedExit {
  private readonly landing = inject(LandingService);
  private readonly scanAlerts = inject(ScanAlertsService);
  private readonly unit = inject(ScannedUnit);
  private readonly navData = this.unit.navData;
  private readonly telemetry = firstStartTelemetry(PageId.ZORV_CODE_SCAN_RESULT);
  private readonly recordEnd = scanEnd();

  handleBackButton(isNavBack: boolean): Promise<unknown> {
    const { landing, navData } = this;
    this.telemetry.touched(isNavBack ? InteractSubtype.NAV_BACK_CLICKED : InteractSubtype.DEVICE_BACK_CLICKED);
    this.endScan();
    // The tap and the scan's end are reported either way; the back event is added only when
    // landing doesn't lead on from this navData.
    if (!landing.leadsOn(navData)) {
      const { searchIdentifier: identifier } = this.unit;
      this.telemetry.back(true, { env: Environment.HOME, identifier, correlation: navData.corRelation });
    }
    return landing.leave(navData);
  }

  skipSteps(): Promise<unknown> {
    this.telemetry.touched(InteractSubtype.NO_QR_CODE_CLICKED);
    this.endScan();
    return this.landing.goOn(this.navData);
  }

  /** The unit has no lessons yet. */
  leaveEmpty(): Promise<void> {
    // Ending the scan is left to leaveWithAlert, since doing it here too would report it twice.
    this.telemetry.viewed({ pageId: PageId.ZORV_LINKED_NO_CONTENT, env: Environment.HOME });
    return this.leaveWithAlert();
  }

  async leaveWithAlert(): Promise<void> {
    this.endScan();
    // The alert waits for leave to finish, so it doesn't open over the list.
    await this.landing.leave({ source: this.navData.source });
    await this.scanAlerts.showContentComingSoonAlert();
  }

  private endScan(): void {
    const { corRelation } = this.navData;
    // The first QR entry wins; without one the code is an empty string.
    const code = corRelation?.find(({ type }) => type === QR)?.id ?? '';
    this.recordEnd(this.navData, code, corRelation);
  }
}
