/*
 * Runs the campaign service on one stored query after another, with the utility, telemetry and
 * opening of links replaced, but with the real queue of launch actions. Each row checks the event,
 * the queue and the clearing together.
 */
import { TestBed } from '@angular/core/testing';
import { splashScreen } from '@platform/splash';
import type { TelemetryInteractRequest } from '@sdk';
import { TELEMETRY_SERVICE } from '@src/config/sdk-tokens';
import { SplashScreenService } from '@src/services/splash-screen.service';
import { UtilityService } from '@src/services/utility.service';
import { EMPTY } from 'rxjs';
import { expect, it, vi } from 'vitest';
import { CampaignService } from './campaign.service';

/**
 * Has a query of its own, so it must be encoded before it can be a value inside another query.
 */
const BOOK = 'https://quorvel.example/play/do_1?channel=vasantpur';

// The columns are the stored query, the expected entries as "id type", and the actions left in the
// queue. In the last row 50%25 is read as 50%, which a second decoding must leave as it is.
it.each([
  ['utm_source=x&utm_medium=y%2Bz', ['UtmSource x', 'UtmMedium y+z'], []],
  ['a=1&a=2&gclid=g', ['A 1,2', 'Gclid g'], []],
  [
    `utm_content=${encodeURIComponent(encodeURIComponent(BOOK))}`,
    [`UtmContent ${BOOK}`, 'Source vasantpur'],
    [{ type: 'DEEPLINK', payload: { url: BOOK } }],
  ],
  ['utm_campaign=50%25', ['UtmCampaign 50%'], []],
])('tells of the campaign "%s" once, and opens its link', async (val, correlation, waiting) => {
  const interact = vi.fn((_: TelemetryInteractRequest) => EMPTY);
  const clearUtmInfo = vi.fn();
  const open = vi.fn();
  TestBed.configureTestingModule({
    providers: [
      { provide: UtilityService, useValue: { getUtmInfo: async () => ({ val }), clearUtmInfo } },
      { provide: TELEMETRY_SERVICE, useValue: { interact } },
      { provide: SplashScreenService, useValue: { handleQuorvelSplashScreenActions: open } },
    ],
  });
  // The queue outlasts a row, so it is emptied before and after.
  await splashScreen.clearPrefs();

  await TestBed.inject(CampaignService).getUtmParameter();

  const [{ subType, valueMap, correlationData }] = interact.mock.lastCall!;
  expect([subType, valueMap]).toEqual(['utm-info', { utm_data: val }]);
  expect(correlationData?.map(({ id, type }) => `${id} ${type}`)).toEqual(correlation);
  expect(clearUtmInfo).toHaveBeenCalledOnce();
  // The action is still waiting because the stub that should open it does nothing.
  expect(JSON.parse(await splashScreen.getActions())).toEqual(waiting);
  expect(open).toHaveBeenCalledTimes(waiting.length);
  await splashScreen.clearPrefs();
});
