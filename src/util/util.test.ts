/*
 * Checks small helpers by their results: sizes, picture addresses, places, dates, upgrades,
 * content metadata and search filters. The tests hand literal values to a helper and compare what
 * comes back, so the tables and objects here also describe how odd input is treated. One test
 * overrides the browser's time zone through the DevTools protocol and therefore needs a browser
 * that speaks it.
 */
import type { Content, HierarchyInfo } from '@sdk';
import { describe, expect, it, onTestFinished } from 'vitest';
import { cdp } from 'vitest/browser';
import { ContentUtil } from './content-util';
import { convertFileSrc, getContentImg } from './content-image';
import { dayMonthYear, monthDayAndTime } from './dates';
import { dueUpgrade } from './due-upgrade';
import { fileSizeInMB, fileSizeText } from './file-size';
import { applyProfileFilter, updateFilterInSearchQuery } from './filter-util';
import { queryValues } from './query-values';
import { getOrgLocation, getUserLocation, isUserLocationAvalable } from './user-places';

it.each([
  [undefined, '0 KB'],
  ['', '0 KB'],
  [NaN, '0 KB'],
  [0, '0.00 KB'],
  ['big', '0.00 KB'],
  [128, '0.13 KB'],
  ['2048', '2.00 KB'],
  [1_048_575, '1024.00 KB'],
  [1_048_576, '1.00 MB'],
  [1024 ** 5, '1024.00 TB'],
])('writes a size of %s as %s', (size, text) => {
  expect(fileSizeText(size)).toBe(text);
});

it('writes a size in megabytes', () => {
  // 524,288 is half of 1,048,576; an absent size counts as 0.
  expect([fileSizeInMB(524_288), fileSizeInMB()]).toEqual(['0.50', '0.00']);
});

it('has an address for every picture', () => {
  expect(convertFileSrc(null)).toBe('');
  // The empty logo is passed over in favour of the icon, whose device address becomes a path under
  // `/_app_file_` with the blank encoded.
  expect(getContentImg({ courseLogoUrl: '', appIcon: 'file:///device/a b.png' })).toBe('/_app_file_/device/a%20b.png');
  expect(getContentImg({})).toBe('assets/imgs/ic_launcher.png');
});

it('finds the places of users and organisations', () => {
  const state = { id: '1', type: 'state', name: 'State' };
  const district = { id: '2', type: 'district', name: 'District' };
  // A type that isn't asked for, such as "village", is ignored. Organisations get "" for a missing
  // place, where users get an empty object.
  expect(getOrgLocation({ locations: [state, { type: 'village' }] })).toEqual({ state, district: '', block: '' });
  expect(getOrgLocation({ locations: null })).toEqual({ state: '', district: '', block: '' });
  expect(getUserLocation()).toEqual({ state: {}, district: {} });
  expect(isUserLocationAvalable({ userLocations: [state] })).toBe(false);
  expect(isUserLocationAvalable({ userLocations: [state, district] })).toBe(true);
});

it('writes a day in English, and nothing for what is no date', () => {
  // Months count from 0 in this constructor, so 6 is July.
  expect(dayMonthYear(new Date(1993, 6, 8, 12))).toBe('08-Jul-1993');
  expect(dayMonthYear('soon')).toBe('');
  expect(monthDayAndTime(new Date(1993, 6, 8, 15, 4, 5))).toBe('Jul 08, 1993 03:04:05 PM');
});

it('names the same day on a phone in America when there is no time', async () => {
  const { send } = cdp() as unknown as { send(method: string, parameters: object): Promise<void> };
  const travelTo = (timezoneId: string) => send('Emulation.setTimezoneOverride', { timezoneId });
  // Registered before the zone changes, so that it also runs when an expectation fails; otherwise
  // the override could reach later tests.
  onTestFinished(() => travelTo(''));
  await travelTo('America/New_York');
  // A date without a time is read as midnight UTC, which in New York is still the evening of the
  // 26th. This line proves that the override works: without it the next one could pass in any zone
  // near UTC.
  expect(new Date('2027-01-27').getDate()).toBe(26);
  expect(dayMonthYear('2027-01-27')).toBe('27-Jan-2027');
});

it('reads the values of a scanned address, badly encoded ones too', () => {
  // A lone "%" can't be decoded, so "50%" is kept as it stands. A name without "=" gets an empty
  // value, and of a repeated name the last value counts.
  expect(
    queryValues('https://example.org/get?utm_source=a%20b&utm_term=50%&flag&utm_campaign=x&utm_campaign=c'),
  ).toEqual({
    utm_source: 'a b',
    utm_term: '50%',
    flag: '',
    utm_campaign: 'c',
  });
});

describe('an upgrade is due', () => {
  const types = [{ type: 'force' }, { type: 'optional' }];
  // The ranges overlap: 6 lies in both, 10 only in the first and 11 in neither. As they begin at 1
  // and 5, `minVersionCode` tells in the result which of them was chosen.
  const ranges = (first: string, second: string) => [
    { minVersionCode: 1, maxVersionCode: 10, type: first },
    { minVersionCode: 5, maxVersionCode: 8, type: second },
  ];
  // At version 6 "force" wins wherever it stands, giving 5 when it is second and 1 when it is
  // first. Between equals the later range wins. The type "forced" isn't listed in `types`, so its
  // ranges count for nothing even though they match.
  it.each([
    ['a mandatory one goes before an optional one', ranges('optional', 'force'), 6, ['force', 5]],
    ['also when it stands first', ranges('force', 'optional'), 6, ['force', 1]],
    ['of two optional ones the later', ranges('optional', 'optional'), 6, ['optional', 5]],
    ['both ends of a range count', ranges('optional', 'force'), 10, ['optional', 1]],
    ['not for a newer version', ranges('optional', 'force'), 11, undefined],
    ['not when nothing is said about the type', ranges('forced', 'forced'), 6, undefined],
  ])('%s', (_, range, versionCode, expected) => {
    // One language may be spread over several entries: here the English ranges and upgrade types
    // stand apart and have to be brought together. The Hindi entry has empty lists, so it yields
    // no upgrade for any version in the table.
    const fields = [
      { language: 'hi', range: [], upgradeTypes: [] },
      { language: 'en', range },
      { language: 'en', upgradeTypes: types },
    ];
    const upgrade = dueUpgrade(fields as never, 'en', versionCode);
    // When no upgrade is due, `upgrade` is undefined and so is the whole expression, which is what
    // those rows expect.
    expect(upgrade && [upgrade.type, upgrade.minVersionCode]).toEqual(expected);
    expect(dueUpgrade(fields as never, 'hi', versionCode)).toBeUndefined();
  });
});

describe('ContentUtil', () => {
  it('merges metadata into one text, without empty entries', () => {
    // Two separators show up in "A, B,C": properties are joined by ", ", while the values inside
    // `medium` are parted by a bare comma. A single property comes back as a list instead of a
    // text. `grade` is a list that becomes empty, which still leaves its separator in "A, ",
    // whereas an empty text or an unknown name adds nothing.
    const metadata = { board: ['A', ''], medium: ['B', null, 'C'], subject: '', grade: [''] };
    expect(ContentUtil.mergeProperties(metadata, ['board', 'subject', 'medium'])).toBe('A, B,C');
    expect(ContentUtil.mergeProperties(metadata, ['medium'])).toEqual(['B', 'C']);
    expect(ContentUtil.mergeProperties(metadata, ['board', 'grade'])).toBe('A, ');
    expect(ContentUtil.mergeProperties(metadata, ['subject', 'unknown'])).toBeUndefined();
  });

  it('builds the rollup from the ancestors, or from the content itself', () => {
    const ancestors = [{ identifier: 'book' }, { identifier: 'unit' }] as HierarchyInfo[];
    // Levels follow the order of the ancestors. The content itself becomes `l1` only when the
    // ancestors are absent; an empty list gives no levels.
    expect({ ...ContentUtil.generateRollUp(ancestors, 'do_1') }).toEqual({ l1: 'book', l2: 'unit' });
    expect({ ...ContentUtil.generateRollUp(undefined, 'do_1') }).toEqual({ l1: 'do_1' });
    expect({ ...ContentUtil.generateRollUp([], 'do_1') }).toEqual({});
  });

  // A web address needs a connection, and without one the launcher picture takes its place. A
  // relative icon is joined to the folder whether or not there is a connection, and an empty icon
  // stays empty.
  it.each([
    ['https://example.org/a.png', '/base', true, 'https://example.org/a.png'],
    ['https://example.org/a.png', '/base', false, 'assets/imgs/ic_launcher.png'],
    ['a.png', '/base', false, '/base/a.png'],
    ['a.png', '', true, 'a.png'],
    ['', '/base', true, ''],
  ])('shows the icon "%s" of a content in "%s", connected: %s', (icon, basePath, isConnected, shown) => {
    expect(ContentUtil.getAppIcon(icon, basePath, isConnected)).toBe(shown);
  });

  it('finds the sheet to print on the web or in the folder of the content', () => {
    const preview = (itemSetPreviewUrl?: string) =>
      ContentUtil.resolvePDFPreview({ basePath: 'file:///device/do_1/', contentData: { itemSetPreviewUrl } });
    expect(preview('https://example.org/a b.pdf')).toEqual({
      url: 'https://example.org/a%20b.pdf',
      availableLocally: false,
    });
    expect(preview('a.pdf')).toEqual({ url: 'file:///device/do_1/a.pdf', availableLocally: true });
    // The folder ends with a slash already, so a leading one in the name must not be doubled.
    expect(preview('/a.pdf')?.url).toBe('file:///device/do_1/a.pdf');
    // This path would lead into the folder of another content, so there is no preview.
    expect(preview('../do_2/a.pdf')).toBeUndefined();
    expect(preview()).toBeUndefined();
  });

  it('tells telemetry what the metadata says of a content', () => {
    // The two spellings of the type differ on purpose: the expected "TextBook" shows that
    // `contentData` is preferred. The numeric version is handed on as text.
    const content = {
      identifier: 'do_1',
      contentType: 'textbook',
      contentData: { contentType: 'TextBook', pkgVersion: 2 },
    };
    expect(ContentUtil.getTelemetryObject(content as Content)).toMatchObject({
      id: 'do_1',
      type: 'TextBook',
      version: '2',
    });
    expect(ContentUtil.extractBaseUrl('word')).toBe('');
  });
});

it('adds the chosen filters to those of a stored search', () => {
  // "Maths" is in both and must not be doubled. The single text "north" has to become a list
  // before "south" can join it, the empty `board` is left out, and `limit` stays as it was.
  const stored = JSON.stringify({ request: { filters: { subject: ['Maths'], channel: 'north' }, limit: 10 } });
  const chosen = { subject: ['Maths', 'Art'], medium: ['Hindi'], board: [], channel: ['south'] };
  const filters = { subject: ['Maths', 'Art'], medium: ['Hindi'], channel: ['north', 'south'] };
  expect(updateFilterInSearchQuery(stored, chosen, true)).toEqual({
    request: { searchType: 'filter', filters, limit: 10 },
  });
  // Having chosen no filters is allowed; the last argument decides the search type.
  expect(updateFilterInSearchQuery(stored, undefined, false).request.searchType).toBe('search');
});

it("adds a profile's categories to a search by their names", () => {
  // Knows a single name. "hi" becomes "Hindi", which is in the list already and isn't repeated,
  // "en" has no name and stays a code, and the empty code is dropped.
  const framework = {
    getNameForCodeInFramework: (category: string, code: string) =>
      category === 'medium' && code === 'hi' ? 'Hindi' : undefined,
  };
  expect(applyProfileFilter(framework, ['hi', 'en', ''], ['Tamil', 'Hindi'], 'medium')).toEqual([
    'Tamil',
    'Hindi',
    'en',
  ]);
  // Without a category no name can be looked up, so the code itself is used.
  expect(applyProfileFilter(framework, ['hi'])).toEqual(['hi']);
  expect(applyProfileFilter(framework, [])).toBeUndefined();
});
