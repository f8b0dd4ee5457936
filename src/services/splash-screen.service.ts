import { inject, Injectable } from '@angular/core';
import { type LaunchAction, splashScreen } from '@platform/splash';
import { serialQueue } from '@sdk/util/concurrency';
import { Environment, ImpressionType, InteractType, PageId } from '@src/app/constants';
import { TELEMETRY_SERVICE } from '@src/config/sdk-tokens';
import { firstValueFrom } from 'rxjs';
import { NavigationService } from './navigation.service';

/** Does what waits since the app was opened by a link or a file. */
@Injectable({ providedIn: 'root' })
export class SplashScreenService {
  private readonly telemetry = inject(TELEMETRY_SERVICE);
  private readonly navigation = inject(NavigationService);
  /** Several steps of a start ask for it: what one of them is doing must not be done again. */
  private readonly inTurn = serialQueue();

  /** Nobody needs to wait for it. */
  handleQuorvelSplashScreenActions(): Promise<void> {
    return this.inTurn(() => this.runWaiting());
  }

  private async runWaiting(): Promise<void> {
    // Links open screens of their own: on top of the first one, not in a race with it.
    await this.navigation.settled();
    const actions: LaunchAction[] = JSON.parse(await splashScreen.getActions());
    for (const action of actions) {
      // What can't be done yet keeps waiting, and all behind it: the order counts.
      if (!(await this.run(action))) return;
    }
    await splashScreen.markImportDone();
    await splashScreen.hide();
  }

  private async run({ type, payload }: LaunchAction): Promise<boolean> {
    if (type !== 'TELEMETRY') return false;
    await this.report(payload);
    return true;
  }

  private async report({ eid, extraInfo }: LaunchAction['payload']): Promise<void> {
    const event = { env: Environment.HOME, pageId: PageId.SPLASH };
    if (eid === 'IMPRESSION') await firstValueFrom(this.telemetry.impression({ ...event, type: ImpressionType.VIEW }));
    if (eid !== 'INTERACT') return;
    const details = { id: PageId.SPLASH, subType: PageId.SPLASH, valueMap: { ...(extraInfo as object) } };
    await firstValueFrom(this.telemetry.interact({ ...event, ...details, type: InteractType.OTHER }));
  }
}
