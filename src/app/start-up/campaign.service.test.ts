import { TestBed } from '@angular/core/testing';
import { splashScreen } from '@platform/splash';
import { SplashScreenService } from '@src/services/splash-screen.service';
import { TelemetryGeneratorService } from '@src/services/telemetry-generator.service';
import { UtilityService } from '@src/services/utility.service';
import { expect, it, vi } from 'vitest';
import { CampaignService } from './campaign.service';

const BOOK = 'https://quorvel.example/play/do_1?channel=vasantpur';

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
  const told = vi.fn();
  const clearUtmInfo = vi.fn();
  const open = vi.fn();
  TestBed.configureTestingModule({
    providers: [
      { provide: UtilityService, useValue: { getUtmInfo: async () => ({ val }), clearUtmInfo } },
      { provide: TelemetryGeneratorService, useValue: { generateInteractTelemetry: told } },
      { provide: SplashScreenService, useValue: { handleQuorvelSplashScreenActions: open } },
    ],
  });
  await splashScreen.clearPrefs();

  await TestBed.inject(CampaignService).getUtmParameter();

  const [, subtype, , , , values, , list] = told.mock.lastCall!;
  expect([subtype, values]).toEqual(['utm-info', { utm_data: val }]);
  expect(list.map(({ id, type }: { id: string; type: string }) => `${id} ${type}`)).toEqual(correlation);
  expect(clearUtmInfo).toHaveBeenCalledOnce();
  expect(JSON.parse(await splashScreen.getActions())).toEqual(waiting);
  expect(open).toHaveBeenCalledTimes(waiting.length);
  await splashScreen.clearPrefs();
});
