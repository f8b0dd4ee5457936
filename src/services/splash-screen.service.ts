import { DestroyRef, inject, Injectable, Injector } from '@angular/core';
import { untilSilent } from '@platform/http/silence';
import { type LaunchAction, splashScreen } from '@platform/splash';
import { serialQueue } from '@sdk/util/concurrency';
import { NavigationService } from './navigation.service';
import { LinksService } from './quorvel-splashscreen/links.service';
import { SplashcreenTelemetryActionHandlerDelegate } from './quorvel-splashscreen/telemetry-action-handler-delegate';

/** Does what waits since the app was opened by a link or a file. */
@Injectable({ providedIn: 'root' })
export class SplashScreenService {
  private readonly injector = inject(Injector);
  private readonly telemetry = inject(SplashcreenTelemetryActionHandlerDelegate);
  private readonly navigation = inject(NavigationService);
  /** Several steps of a start ask for it, and the order of the actions counts. */
  private readonly inTurn = serialQueue();

  /** Nobody needs to wait for it. */
  handleQuorvelSplashScreenActions(): Promise<void> {
    return this.inTurn(() => this.runWaiting());
  }

  /** From now on, does at once what arrives while the app is open. */
  async followArrivals(): Promise<void> {
    const end = new AbortController();
    this.injector.get(DestroyRef).onDestroy(() => end.abort());
    const { watchArrivals } = await import('@platform/splash/arrivals');
    await watchArrivals(() => void this.handleQuorvelSplashScreenActions(), end.signal);
    // What came until now, or waits since before a reload, which passes no guard.
    if (!end.signal.aborted) await this.handleQuorvelSplashScreenActions();
  }

  private async runWaiting(): Promise<void> {
    // Links open screens of their own: on top of the first one, not in a race with it.
    await this.navigation.settled();
    const actions: LaunchAction[] = JSON.parse(await splashScreen.getActions());
    for (const action of actions) {
      await this.run(action).catch((error) => console.error(`An action of the type ${action.type} failed`, error));
    }
    await splashScreen.markImportDone();
    await splashScreen.hide();
  }

  private async run({ type, payload }: LaunchAction): Promise<void> {
    switch (type) {
      case 'TELEMETRY':
        return this.telemetry.onAction(payload);
      case 'DEEPLINK':
        if (payload['url']) void this.injector.get(LinksService).openLink(String(payload['url']));
        return;
      case 'IMPORT': {
        const { SplashscreenImportActionHandlerDelegate } = await untilSilent(
          import('./quorvel-splashscreen/import-action-handler-delegate'),
        );
        const delegate = this.injector.get(SplashscreenImportActionHandlerDelegate);
        return delegate.onAction({ ...payload, filePath: String(payload['filePath']) });
      }
      default:
        throw new Error('The app knows no such action.');
    }
  }
}
