/*
 * Turns an impression or interact event from the splash screen into a telemetry call under the
 * home environment and the splash page, and waits for that call's first value.
 */
import { inject, Injectable } from '@angular/core';
import type { LaunchAction } from '@platform/splash';
import { Environment, ImpressionType, InteractType, PageId } from '@src/app/constants';
import { TELEMETRY_SERVICE } from '@src/config/sdk-tokens';
import { firstValueFrom } from 'rxjs';

const EVENT = { env: Environment.HOME, pageId: PageId.SPLASH };

/** Records what the splash screen has counted before the app ran. */
@Injectable({ providedIn: 'root' })
export class SplashcreenTelemetryActionHandlerDelegate {
  private readonly telemetry = inject(TELEMETRY_SERVICE);

  /** Passes over an event of another kind. */
  async onAction({ eid, extraInfo }: LaunchAction['payload']): Promise<void> {
    if (eid === 'IMPRESSION') await firstValueFrom(this.telemetry.impression({ ...EVENT, type: ImpressionType.VIEW }));
    if (eid !== 'INTERACT') return;
    // Spreading a missing extraInfo adds nothing, so such an event is recorded with an empty
    // valueMap.
    const details = { id: PageId.SPLASH, subType: PageId.SPLASH, valueMap: { ...(extraInfo as object) } };
    await firstValueFrom(this.telemetry.interact({ ...EVENT, ...details, type: InteractType.OTHER }));
  }
}
