import { inject } from '@angular/core';
import { type CorrelationData, type Rollup, TelemetryObject } from '@sdk';
import { Environment, Mode, PageId } from '@src/app/constants';
import { TelemetryGeneratorService } from '../telemetry-generator.service';

/** The type of a scan's events, of its object and of its entry in a correlation list. */
export const QR = 'qr';

/** Where a scan counts that began on this page. */
export const scanEnvironment = (source?: PageId): Environment =>
  source === PageId.ONBOARDING_PROFILE_PREFERENCES ? Environment.ONBOARDING : Environment.HOME;

/** Answers how to record the end of a scan in the name of a page; without a page nothing is. Call it where `inject` works. */
export function scanEnd() {
  const generator = inject(TelemetryGeneratorService);
  return (pageId: PageId | undefined, scanned: string, correlation?: CorrelationData[], rollup?: Rollup): void => {
    if (!pageId) return;
    const object = new TelemetryObject(scanned, QR, '');
    generator.generateEndTelemetry(QR, Mode.PLAY, pageId, Environment.HOME, object, rollup, correlation);
  };
}
