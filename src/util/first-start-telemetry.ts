import { inject } from '@angular/core';
import { Environment, type PageId } from '@src/app/constants';
import { AppGlobalService } from '@src/services/app-global.service';
import { type ScreenTelemetry, screenTelemetry } from './screen-telemetry';

/** For a screen whose events count for the first start until that is done. Call it while the screen is created. */
export function firstStartTelemetry(pageId: PageId): ScreenTelemetry {
  const appGlobal = inject(AppGlobalService);
  return screenTelemetry(pageId, () => (appGlobal.isOnBoardingCompleted() ? Environment.HOME : Environment.ONBOARDING));
}
