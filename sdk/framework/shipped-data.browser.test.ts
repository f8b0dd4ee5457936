import { firstValueFrom, of } from 'rxjs';
import { expect, inject, test, vi } from 'vitest';
import { createServices } from '../api/testing/scripted-platform';
import type { FileService } from '../file/types';
import type { ProfileService } from '../profile/types';
import { SystemSettingsServiceImpl } from '../settings/system-settings-service-impl';
import { CachedItemRequestSourceFrom } from '../store/types';
import { FrameworkServiceImpl } from './framework-service-impl';
import { FrameworkUtilServiceImpl } from './framework-util-service-impl';
import { memoryCache } from './testing/memory-cache';
import { FrameworkCategoryCodesGroup, type GetFrameworkCategoryTermsRequest } from './types';

const requiredCategories = FrameworkCategoryCodesGroup.DEFAULT_FRAMEWORK_CATEGORIES;

/** The frameworks of a new installation, whose shipped files are those of the sources. */
function install() {
  const { sdkConfig, api, preferences } = createServices(inject('platformUrl'));
  const config = {
    ...sdkConfig,
    frameworkServiceConfig: {
      channelApiPath: '/api/channel/v1',
      frameworkApiPath: '/api/framework/v1',
      channelConfigDirPath: '/data/channel',
      frameworkConfigDirPath: '/data/framework',
      searchOrganizationApiPath: '/api/org/v1',
      systemSettingsDefaultChannelIdKey: 'custodianOrgId',
    },
    systemSettingsConfig: { systemSettingsApiPath: '/api/data/v1', systemSettingsDirPath: '/data/system' },
  };
  const files = {
    readFileFromAssets: async (path: string) => (await readSource(path.replace(/^.*\/assets/, '/src/assets'))).text(),
  } as FileService;
  const cache = memoryCache(3_600_000, preferences);
  const settings = new SystemSettingsServiceImpl(config, api, files, cache);
  const frameworks = new FrameworkServiceImpl(config, api, files, cache, preferences, settings);
  const profiles = { getActiveSessionProfile: () => of({}) } as unknown as ProfileService;
  return { frameworks, util: new FrameworkUtilServiceImpl(frameworks, profiles, preferences) };
}
const readSource = window.fetch.bind(window);

/** What somebody sees who chooses a framework and then the first entry of each list. */
async function choose({ frameworks, util }: ReturnType<typeof install>, from?: CachedItemRequestSourceFrom) {
  const request = { language: 'en', requiredCategories, from };
  const choices = await firstValueFrom(util.getActiveChannelSuggestedFrameworkList(request));
  const lists = [choices.map(({ name }) => name)];
  const frameworkId = choices[0].identifier;
  await firstValueFrom(frameworks.getFrameworkDetails({ ...request, frameworkId }));
  let chosen: Pick<GetFrameworkCategoryTermsRequest, 'prevCategoryCode' | 'selectedTermsCodes'> = {};
  for (const currentCategoryCode of requiredCategories) {
    const step = { ...request, ...chosen, frameworkId, currentCategoryCode };
    const terms = await firstValueFrom(util.getFrameworkCategoryTerms(step));
    lists.push(terms.map(({ name }) => name));
    chosen = { prevCategoryCode: currentCategoryCode, selectedTermsCodes: [terms[0].code] };
  }
  return lists;
}

test('a first start offers the same frameworks and terms without a connection as with one', async () => {
  const served = await choose(install(), CachedItemRequestSourceFrom.SERVER);

  const network = vi.spyOn(window, 'fetch').mockRejectedValue(new TypeError('offline'));
  const shipped = await choose(install());
  network.mockRestore();
  expect(shipped).toEqual(served);
  expect(shipped[0].length).toBeGreaterThan(1);
  for (const list of shipped) expect(list).not.toEqual([]);
});

test('organisations are found by what the platform knows of them', async () => {
  const criteria = { filters: { isRootOrg: true, slug: 'vasantpur' }, fields: ['hashTagId'] };
  const { content } = await firstValueFrom(install().frameworks.searchOrganization(criteria));
  expect(content.map(({ hashTagId }) => hashTagId)).toEqual(['vasantpur-channel']);
});
