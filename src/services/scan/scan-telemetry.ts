import { inject } from '@angular/core';
import { type CorrelationData, type Rollup, TelemetryObject } from '@sdk';
import { Environment, Mode, PageId } from '@src/app/constants';
import { TelemetryGeneratorService } from '../telemetry-generator.service';

/** The type of a scan's events, of its object and of its entry in a correlation list. */
export const QR = 'qr';

/** Where a scan counts that began on this page. */
export const scanEnvironment = (source?: PageId): Environment =>
  source === PageId.ONBOARDING_PROFILE_PREFERENCES ? Environment.ONBOARDING : Environment.HOME;

/** Given to a page that a code has opened by itself: the scan ends when that page is left. */
export interface ScanOrigin {
  /** Where the scan began. */
  source?: PageId;
  shouldGenerateEndTelemetry?: boolean;
}

/** Answers how to record the end of a scan, if there was one, in the name of its origin. Call it where `inject` works. */
export function scanEnd() {
  const generator = inject(TelemetryGeneratorService);
  return (origin: ScanOrigin, scanned: string, correlation?: CorrelationData[], rollup?: Rollup): void => {
    const { source, shouldGenerateEndTelemetry } = origin;
    if (!source || !shouldGenerateEndTelemetry) return;
    const object = new TelemetryObject(scanned, QR, '');
    generator.generateEndTelemetry(QR, Mode.PLAY, source, Environment.HOME, object, rollup, correlation);
  };
}
