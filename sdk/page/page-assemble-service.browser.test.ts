/*
 * Tests the page service with its real handlers against the sample platform, with the device's
 * contents in a database opened once. `onPlatform` wires the services for a chosen channel, which
 * decides whether a signed-in user counts as a member of an organisation. The tests of printed
 * codes share rows stored once for their group. Those that need a lost connection call
 * `goOffline`, which is undone after each test.
 */
import { firstValueFrom, of } from 'rxjs';
import { afterEach, beforeAll, beforeEach, describe, expect, inject, it, test, vi } from 'vitest';
import { accessTokenOf, createServices } from '../api/testing/scripted-platform';
import { CodeContents } from '../content/code-contents';
import { contentRow, openDatabase, store } from '../content/testing';
import { type ContentData, MimeType } from '../content/types';
import type { DbService } from '../db/types';
import type { FileService } from '../file/types';
import { memoryCache } from '../framework/testing/memory-cache';
import type { FrameworkService } from '../framework/types';
import type { ProfileService } from '../profile/types';
import { SystemSettingsServiceImpl } from '../settings/system-settings-service-impl';
import { CachedItemRequestSourceFrom } from '../store/types';
import { CoursePageHandler } from './course-page-handler';
import { DefaultPageHandler } from './default-page-handler';
import { PageAssembleServiceImpl } from './page-assemble-service-impl';
import { type PageAssembleCriteria, PageName } from './types';
import { ZorvPageHandler } from './zorv-page-handler';

/**
 * Reading a file shipped with the app fails, so the settings have to come from the platform.
 */
const nothingShipped = { readFileFromAssets: () => Promise.reject(new Error('missing')) } as Partial<FileService>;

let db: DbService;
beforeAll(async () => {
  db = await openDatabase();
});
// The handler of printed codes warns whenever the server fails it, which some tests bring about.
beforeEach(() => vi.spyOn(console, 'warn').mockReturnValue());
// Also gives back the real `fetch` after a test that went offline.
afterEach(() => vi.restoreAllMocks());

/** The service on the sample platform, for a device whose active channel is this one. */
function onPlatform(channelId = 'sample-channel') {
  const { sdkConfig, api, auth, preferences } = createServices(inject('platformUrl'));
  const cache = memoryCache(3_600_000, preferences);
  // 'sample-channel' plays the default channel, whose users count as members of no organisation.
  const profiles = { isDefaultChannelProfile: () => of(channelId === 'sample-channel') } as ProfileService;
  const frameworks = { getActiveChannelId: () => of(channelId) } as FrameworkService;
  const settings = new SystemSettingsServiceImpl(sdkConfig, api, nothingShipped as FileService, cache);
  const pages = new DefaultPageHandler(sdkConfig.pageServiceConfig, api, cache);
  const service = new PageAssembleServiceImpl(
    pages,
    new CoursePageHandler(pages, auth, profiles, frameworks, settings, preferences),
    new ZorvPageHandler(pages, new CodeContents(db)),
    preferences,
  );
  return { auth, service, load: (criteria: PageAssembleCriteria) => firstValueFrom(service.getPageAssemble(criteria)) };
}
/**
 * Browsers reject `fetch` with a TypeError when the network fails.
 */
const goOffline = () => vi.spyOn(window, 'fetch').mockRejectedValue(new TypeError('offline'));
const idsOf = (contents: { identifier: string }[] = []) => contents.map(({ identifier }) => identifier);

describe('the course page', () => {
  const sectionsOf = async ({ load }: ReturnType<typeof onPlatform>) => {
    const { sections, ssoSectionId } = await load({ name: PageName.COURSE });
    // The id of the organisation's own section goes first, undefined when there is none, then the
    // ids of the sections shown.
    return [ssoSectionId, ...sections.map(({ id }) => id)];
  };
  const usual = ['popular-courses', 'latest-courses', 'parent-courses', 'assessment-courses'];
  const session = { access_token: accessTokenOf('asha'), refresh_token: 'any', userToken: 'asha' };

  it('is that of the organisation whose link was followed, but not for members of another one', async () => {
    const guest = onPlatform();
    expect(await sectionsOf(guest)).toEqual([undefined, ...usual]);
    guest.service.setPageAssembleChannel({ channelId: 'vasantpur-channel' });
    expect(await sectionsOf(guest)).toEqual([undefined, 'state-courses', 'latest-courses']);

    // The same link is set for a member of another organisation, and must leave the page alone.
    const member = onPlatform('suryagarh-channel');
    await firstValueFrom(member.auth.setSession({ provide: async () => session }));
    member.service.setPageAssembleChannel({ channelId: 'vasantpur-channel' });
    // The first id is `ssoSectionId`; the second is that section on the page itself, ahead of the
    // usual ones.
    expect(await sectionsOf(member)).toEqual(['state-courses', 'state-courses', ...usual]);
    const plain = { name: PageName.COURSE };
    expect(await firstValueFrom(member.service.withPageAssembleChannel(plain))).toEqual(plain);
  });

  it("shows members their organisation's own courses", async () => {
    const member = onPlatform('vasantpur-channel');
    await firstValueFrom(member.auth.setSession({ provide: async () => session }));
    // This spy lets the calls through. The settings are asked for before the page, so the last
    // call is the request for the page.
    const network = vi.spyOn(window, 'fetch');
    await member.load({ name: PageName.COURSE });
    // Building a `Request` lets the body be read alike, whether `fetch` got an address with
    // options or a request.
    const request = network.mock.calls.map(([input, init]) => new Request(input, init)).at(-1)!;
    // `from` is there although the test left it out, as the service fills in the default before
    // the criteria are sent.
    expect((await request.json()).request).toEqual({
      name: PageName.COURSE,
      from: 'cache',
      sections: { 'state-courses': { filters: { 'batches.createdFor': ['vasantpur-channel'] } } },
    });
  });
});

it('keeps each page by what it was asked for', async () => {
  const { load } = onPlatform();
  const page = await load({ name: PageName.RESOURCE, filters: { medium: ['Hindi'] } });
  goOffline();
  const { SERVER } = CachedItemRequestSourceFrom;
  // Neither source 'app', which is the default, nor `from` changes the id, so the kept page is
  // found even though the server is preferred and cannot be reached.
  const again = { name: PageName.RESOURCE, source: 'app', filters: { medium: ['Hindi'] }, from: SERVER };
  expect(await load(again)).toEqual(page);
  // Other filters have another digest: nothing is kept for them, and the failure comes through.
  await expect(load({ ...again, filters: { medium: ['Urdu'] } })).rejects.toThrow('gave no reply');
});

describe('the page of a printed code', () => {
  const codePage = (zorvcodes: string) => ({ name: PageName.ZORV_CODE, filters: { zorvcodes } });
  const book = (identifier: string, childNodes: string[], more: Partial<ContentData> = {}) =>
    contentRow({ identifier, mimeType: MimeType.COLLECTION, contentType: 'TextBook', childNodes, ...more });
  // Keyed by identifier, so that the order of the collections does not matter.
  const holdings = (collections: ContentData[] = []) =>
    Object.fromEntries(collections.map(({ identifier, childNodes }) => [identifier, childNodes]));

  // 'SC6E01' is on 'science6-1', which the server lists too, and on 'Kitchen', which the device
  // alone adds. 'deleted' has a `ref_count` of 0 and the collection 'chapter' has visibility
  // 'Parent'; neither may turn up in the results.
  beforeAll(() =>
    store(db, 'content', [
      contentRow({ identifier: 'science6-1', zorvcodes: ['SC6E01'] }),
      contentRow({
        identifier: 'Kitchen',
        zorvcodes: ['SC6E01', 'X1'],
        appIcon: 'Kitchen/a.png',
        visibility: 'Parent',
      }),
      contentRow({ identifier: 'garden', zorvcodes: ['X1', 'X11'], appIcon: 'http://x/a.png' }),
      contentRow({ identifier: 'deleted', zorvcodes: ['X1'] }, { ref_count: 0 }),
      book('science6', ['Kitchen']),
      book('crafts', ['garden', 'Kitchen']),
      book('chapter', ['garden'], { visibility: 'Parent' }),
    ]),
  );

  it('lists what only the device knows before what the server knows', async () => {
    const [section] = (await onPlatform().load(codePage('SC6E01'))).sections;
    // 'science6-1' is on the device as well, but appears once.
    expect(idsOf(section.contents)).toEqual(['Kitchen', 'science6-1']);
    const { science6, crafts } = holdings(section.collections);
    // 'crafts' also holds 'garden', which does not carry this code and so is not named.
    expect(crafts).toEqual(['Kitchen']);
    expect(science6).toEqual(expect.arrayContaining(['science6-1', 'Kitchen']));
  });

  it('is made of what the device has when there is no connection', async () => {
    goOffline();
    const { load } = onPlatform();
    const [section] = (await load(codePage('X1'))).sections;
    // The relative icon path is resolved within the content's own directory, while a full address
    // stays as it is. Visibility 'Parent' does not keep 'Kitchen' out of the contents.
    expect(section.contents?.map(({ identifier, appIcon }) => [identifier, appIcon])).toEqual([
      ['Kitchen', '/device/internal/files/content/Kitchen/Kitchen/a.png'],
      ['garden', 'http://x/a.png'],
    ]);
    // 'crafts' names its members in the order of the contents above, not in that of its own list.
    expect(holdings(section.collections)).toEqual({ science6: ['Kitchen'], crafts: ['Kitchen', 'garden'] });
  });

  // '%' matches anything in an SQL pattern, and 'X' is the beginning of 'X1': a code has to match
  // literally and whole.
  test.each(['SC6E09', '%', 'X'])('%s that nobody knows fails', async (code) => {
    goOffline();
    // An error object demands exactly this message, where a text would be content with finding it
    // as a part.
    await expect(onPlatform().load(codePage(code))).rejects.toThrow(new Error('NO_DATA'));
  });
});
