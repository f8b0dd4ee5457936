/*
 * Runs the web view check once for each row of a table, with a faked user agent and a faked
 * configuration, and compares the verdict and the number of impressions.
 */
import { TestBed } from '@angular/core/testing';
import { OLDEST_WEB_VIEW } from '@platform/web-view';
import { TELEMETRY_SERVICE } from '@src/config/sdk-tokens';
import { FormAndFrameworkUtilService } from '@src/services/form-and-framework-util.service';
import { EMPTY } from 'rxjs';
import { expect, onTestFinished, test, vi } from 'vitest';
import { WebViewService } from './web-view.service';

/**
 * A function, so the rejected promise comes into being only when the service asks for it.
 */
const unreadable = () => Promise.reject(new Error('offline'));
const naming = (version: number) => async () => version;

// With an unreadable configuration the check rejects before it reports, hence no impression,
// though the verdict from `OLDEST_WEB_VIEW` stands. The last row shows that the configured limit
// counts as too old itself.
test.each<[version: number, getWebviewConfig: () => Promise<number>, isTooOld: boolean, impressions: number]>([
  [OLDEST_WEB_VIEW - 1, naming(54), true, 1],
  [OLDEST_WEB_VIEW - 1, unreadable, true, 0],
  [OLDEST_WEB_VIEW, naming(54), false, 0],
  [OLDEST_WEB_VIEW, unreadable, false, 0],
  [OLDEST_WEB_VIEW, naming(OLDEST_WEB_VIEW), true, 1],
])('a web view of version %i is too old for the app or for the platform, or neither', async (version, ...rest) => {
  const [getWebviewConfig, isTooOld, impressions] = rest;
  const userAgent = vi.spyOn(navigator, 'userAgent', 'get').mockReturnValue(`Chrome/${version}.0.1.2`);
  onTestFinished(() => userAgent.mockRestore());
  const impression = vi.fn(() => EMPTY);
  TestBed.configureTestingModule({
    providers: [
      { provide: FormAndFrameworkUtilService, useValue: { getWebviewConfig } },
      { provide: TELEMETRY_SERVICE, useValue: { impression } },
    ],
  });
  const service = TestBed.inject(WebViewService);
  // The unreadable rows reject here; what matters is the state they leave.
  await service.checkAndroidWebViewVersion().catch(() => undefined);
  expect(service.isTooOld()).toBe(isTooOld);
  expect(impression).toHaveBeenCalledTimes(impressions);
});
