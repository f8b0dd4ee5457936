import { TestBed } from '@angular/core/testing';
import { queueLaunchAction, splashScreen } from '@platform/splash';
import { TELEMETRY_SERVICE } from '@src/config/sdk-tokens';
import { defer } from 'rxjs';
import { expect, it, vi } from 'vitest';
import { NavigationService } from './navigation.service';
import { SplashScreenService } from './splash-screen.service';

it('does each thing once, also when it is asked twice at the same time', async () => {
  const impression = vi.fn(async () => true);
  TestBed.configureTestingModule({
    providers: [
      { provide: TELEMETRY_SERVICE, useValue: { impression: () => defer(impression) } },
      { provide: NavigationService, useValue: { settled: async () => undefined } },
    ],
  });
  await splashScreen.clearPrefs();
  queueLaunchAction({ type: 'TELEMETRY', payload: { eid: 'IMPRESSION' } });
  const service = TestBed.inject(SplashScreenService);
  await Promise.all([service.handleQuorvelSplashScreenActions(), service.handleQuorvelSplashScreenActions()]);
  expect(impression).toHaveBeenCalledOnce();
});
