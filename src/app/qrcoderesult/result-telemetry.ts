import { inject } from '@angular/core';
import { Environment, PageId } from '@src/app/constants';
import { AppGlobalService } from '@src/services/app-global.service';
import { type ScreenTelemetry, screenTelemetry } from '@src/util/screen-telemetry';

/** The taps on a code's results count for the first start until that is done. */
export function resultTelemetry(): ScreenTelemetry {
  const appGlobal = inject(AppGlobalService);
  return screenTelemetry(PageId.ZORV_CODE_SCAN_RESULT, () =>
    appGlobal.isOnBoardingCompleted() ? Environment.HOME : Environment.ONBOARDING,
  );
}
