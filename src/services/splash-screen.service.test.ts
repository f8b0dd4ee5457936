/*
 * Queues launch actions, lets the service work them off and checks what reaches the telemetry
 * store and the splash screen. The queue outlives a single service, so it is emptied before each
 * run is set up.
 */
import { TestBed } from '@angular/core/testing';
import { type LaunchAction, queueLaunchAction, splashScreen } from '@platform/splash';
import { TELEMETRY_SERVICE } from '@src/config/sdk-tokens';
import { defer } from 'rxjs';
import { afterEach, expect, it, vi } from 'vitest';
import { NavigationService } from './navigation.service';
import { SplashScreenService } from './splash-screen.service';

const IMPRESSION: LaunchAction = { type: 'TELEMETRY', payload: { eid: 'IMPRESSION' } };

async function runnerOf(actions: object[], store: (event: object) => Promise<boolean>) {
  // `defer` calls `store` on subscription only, so a call proves that the event was really sent
  // off.
  const stored = (event: object) => defer(() => store(event));
  TestBed.configureTestingModule({
    providers: [
      { provide: TELEMETRY_SERVICE, useValue: { impression: stored, interact: stored } },
      { provide: NavigationService, useValue: { settled: async () => undefined } },
    ],
  });
  await splashScreen.clearPrefs();
  // The cast lets actions through that the type forbids, such as an unknown kind.
  for (const action of actions) queueLaunchAction(action as LaunchAction);
  return TestBed.inject(SplashScreenService);
}

afterEach(() => vi.restoreAllMocks());

it('does each thing once, also when it is asked twice at the same time', async () => {
  const impression = vi.fn(async () => true);
  const service = await runnerOf([IMPRESSION], impression);
  // The second call starts before the first has finished, so both could find the same action.
  await Promise.all([service.handleQuorvelSplashScreenActions(), service.handleQuorvelSplashScreenActions()]);
  expect(impression).toHaveBeenCalledOnce();
});

it('goes on behind an action that fails, is unknown or lacks its link, and ends the run', async () => {
  vi.spyOn(console, 'error').mockReturnValue();
  const [marked, hidden] = [vi.spyOn(splashScreen, 'markImportDone'), vi.spyOn(splashScreen, 'hide')];
  // Only the first event fails. The two expected calls are that one and the last action, which
  // shows that nothing is repeated and that the two unusable actions between them store nothing.
  const store = vi.fn(async (_: object) => true).mockRejectedValueOnce(new Error('The database is full.'));
  const last = { type: 'TELEMETRY', payload: { eid: 'INTERACT', extraInfo: { isFirstTime: true } } };
  const service = await runnerOf([IMPRESSION, { type: 'DANCE' }, { type: 'DEEPLINK', payload: {} }, last], store);
  await service.handleQuorvelSplashScreenActions();
  expect(store.mock.calls).toMatchObject([[{ type: 'view' }], [{ id: 'splash', valueMap: { isFirstTime: true } }]]);
  expect(marked).toHaveBeenCalledBefore(hidden);
});
