import { inject } from '@angular/core';
import { NavigationService } from '@src/services/navigation.service';
import { onBack } from './on-back';
import type { ScreenTelemetry } from './screen-telemetry';

/** Back goes one step; the phone's button is reported, the header's arrow isn't. Call it while the page is created. */
export function backWithTelemetry(telemetry: ScreenTelemetry): void {
  const navigation = inject(NavigationService);
  onBack((isNavBack) => {
    if (!isNavBack) telemetry.back(false);
    void navigation.back();
  });
}
