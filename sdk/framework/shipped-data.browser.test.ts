/*
 * Starts the whole SDK in a browser and checks where channels and frameworks come from as the
 * connection and the cache's lifetime change. A spy around `fetch` notes each such read in
 * `sources` and fails those to the platform while `isOnline` is false. The first test builds on
 * its own steps: shipped files, then the server, then the cache, so their order matters.
 */
import { firstValueFrom } from 'rxjs';
import { beforeAll, expect, inject, test, vi } from 'vitest';
import type { QuorvelSdk } from '../quorvel-sdk';
import { CachedItemRequestSourceFrom } from '../store/types';
import { startSdk } from '../testing/start-sdk';
import { FrameworkCategoryCodesGroup, type GetFrameworkCategoryTermsRequest } from './types';

const { SERVER } = CachedItemRequestSourceFrom;
const requiredCategories = FrameworkCategoryCodesGroup.DEFAULT_FRAMEWORK_CATEGORIES;
const host = inject('platformUrl');

let isOnline = false;
/** Where channels and frameworks were read from since this was last emptied. */
const sources = new Set<string>();
/** Started for the first time, without a connection. */
let sdk: QuorvelSdk;

beforeAll(async () => {
  // Taken before the spy replaces `fetch`, or the spy would call itself. Binding is needed because
  // `fetch` must run with `window` as `this`.
  const request = window.fetch.bind(window);
  vi.spyOn(window, 'fetch').mockImplementation(async (input, init) => {
    // Input may be a string, a URL or a request; this gives an absolute address in each case.
    const { url } = new Request(input, init);
    const isServer = url.startsWith(host);
    // Noted before the offline check, so even a failed attempt to reach the server shows up.
    if (/channel|framework/.test(url)) sources.add(isServer ? 'server' : 'files');
    if (isServer && !isOnline) throw new TypeError('offline');
    return request(input, init);
  });
  // Comes after the spy, so that reads made while starting are caught as well.
  sdk = await startSdk(host);
});

/** What somebody sees who chooses a framework and then the first entry of each list. */
async function choose(from?: CachedItemRequestSourceFrom) {
  const { frameworkService, frameworkUtilService } = sdk;
  const request = { language: 'en', requiredCategories, from };
  const choices = await firstValueFrom(frameworkUtilService.getActiveChannelSuggestedFrameworkList(request));
  const lists = [choices.map(({ name }) => name)];
  const frameworkId = choices[0].identifier;
  // The terms requests below carry a `frameworkId` and therefore ignore `from`. This read is the
  // one that brings the server's framework into the cache for them.
  await firstValueFrom(frameworkService.getFrameworkDetails({ ...request, frameworkId }));
  let chosen: Pick<GetFrameworkCategoryTermsRequest, 'prevCategoryCode' | 'selectedTermsCodes'> = {};
  for (const currentCategoryCode of requiredCategories) {
    const step = { ...request, ...chosen, frameworkId, currentCategoryCode };
    const terms = await firstValueFrom(frameworkUtilService.getFrameworkCategoryTerms(step));
    lists.push(terms.map(({ name }) => name));
    // The first term of this list narrows the next one: the chosen board limits the mediums, and
    // so on down to the subjects.
    chosen = { prevCategoryCode: currentCategoryCode, selectedTermsCodes: [terms[0].code] };
  }
  return lists;
}

test('frameworks and terms are the shipped ones on a first start without a connection, then those of the server', async () => {
  const shipped = await choose();
  expect(shipped[0].length).toBeGreaterThan(1);
  for (const list of shipped) expect(list).not.toEqual([]);
  expect([...sources]).toEqual(['files']);

  isOnline = true;
  sources.clear();
  // Holds only while the platform under test serves the same data as the shipped files.
  expect(await choose(SERVER)).toEqual(shipped);
  expect([...sources]).toEqual(['server']);

  sources.clear();
  expect(await choose()).toEqual(shipped);
  expect([...sources]).toEqual([]);
  // Everything cached now counts as outdated. The old lists still come back at once, and the
  // server is read in the background, which is why `sources` is polled.
  sdk.sdkConfig.apiConfig.cached_requests.timeToLive = 0;
  expect(await choose()).toEqual(shipped);
  await vi.waitFor(() => expect([...sources]).toEqual(['server']), { timeout: 5_000 });
});

test('organisations are found by what the platform knows of them', async () => {
  // Set again here so that the test also works when run alone.
  isOnline = true;
  const criteria = { filters: { isRootOrg: true, slug: 'vasantpur' }, fields: ['hashTagId'] };
  const { content } = await firstValueFrom(sdk.frameworkService.searchOrganization(criteria));
  expect(content.map(({ hashTagId }) => hashTagId)).toEqual(['vasantpur-channel']);
});
