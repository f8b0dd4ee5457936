/*
 * Exercises the real utility service, with preferences in memory, one fixed profile and stubs in
 * place of the telemetry. Toasts and popovers are real elements in the document, so the tests
 * start an action, wait for the element and answer by dismissing it. The test bed is built anew
 * for each test, but the telemetry stubs are shared by the whole file and must be cleared in
 * between.
 */
import { TestBed } from '@angular/core/testing';
import { provideTranslateService, TranslateService } from '@ngx-translate/core';
import { pushMessaging } from '@platform/push';
import type { Profile } from '@sdk';
import { MemoryPreferences } from '@sdk/api/testing/memory-preferences';
import { PreferenceKey } from '@src/app/constants';
import { PROFILE_SERVICE, SHARED_PREFERENCES } from '@src/config/sdk-tokens';
import { serverText } from '@src/texts';
import { of } from 'rxjs';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { CommonUtilService } from './common-util.service';
import { TelemetryGeneratorService } from './telemetry-generator.service';

/**
 * The second board and the phone number are there to be left out: the topics further down contain
 * only `b1`, though both media, and the stored profile must not contain `999`.
 */
const profile = {
  uid: 'user-1',
  board: ['b1', 'b2'],
  medium: ['english', 'telugu'],
  serverProfile: { id: 'user-1', phone: '999' },
} as Profile;

let preferences: MemoryPreferences;
const telemetry = {
  generateInteractTelemetry: vi.fn(),
  generateBackClickedTelemetry: vi.fn(),
  generateEndTelemetry: vi.fn(),
  generateUtmInfoTelemetry: vi.fn(),
};
/**
 * Looked up on each call, because every test has its own injector. Within one test it gives the
 * same instance.
 */
const util = () => TestBed.inject(CommonUtilService);
const setTexts = (texts: Record<string, string>, language = 'en') => {
  TestBed.inject(TranslateService).setTranslation(language, texts);
  TestBed.inject(TranslateService).use(language);
};
/**
 * Retries until an element of this tag is on display. Overlays that are still or again hidden
 * carry the class `overlay-hidden` and are passed over.
 */
const shown = <K extends keyof HTMLElementTagNameMap>(tag: K) =>
  vi.waitFor(
    () => {
      const overlay = document.querySelector<HTMLElementTagNameMap[K]>(`${tag}:not(.overlay-hidden)`);
      if (!overlay) throw new Error(`No ${tag} is open`);
      return overlay;
    },
    // The first popover also loads its component.
    { timeout: 10_000 },
  );

beforeEach(() => {
  preferences = new MemoryPreferences();
  for (const report of Object.values(telemetry)) report.mockClear();
  TestBed.configureTestingModule({
    providers: [
      provideTranslateService(),
      { provide: SHARED_PREFERENCES, useValue: preferences },
      { provide: PROFILE_SERVICE, useValue: { getActiveSessionProfile: () => of(profile) } },
      { provide: TelemetryGeneratorService, useValue: telemetry },
    ],
  });
});
afterEach(() => vi.restoreAllMocks());

describe('texts', () => {
  it('fills in one value or several by name', () => {
    setTexts({ TAP_SCAN: 'Tap to scan in {{%s}}', SHARE: 'See {{content_name}} in {{app_name}}' });
    // A single value is handed over under the name `%s`, which is why the text above has that
    // between its braces.
    expect(util().translateMessage('TAP_SCAN', 5)).toBe('Tap to scan in 5');
    expect(util().translateMessage('SHARE', { content_name: 'Maths', app_name: 'Quorvel' })).toBe(
      'See Maths in Quorvel',
    );
    // No translation is set for this text, so it comes back as it is.
    expect(util().translateMessage(serverText('a plain text'))).toBe('a plain text');
  });

  // The second row lacks the language and the third doesn't parse; both end in the default.
  it.each([
    ['{"en": "Board", "hi": "बोर्ड"}', 'en', 'Board'],
    ['{"en": "Board"}', 'ta', 'Default'],
    ['no JSON', 'en', 'Default'],
  ])('takes %s in %s for %s', (translations, language, text) => {
    setTexts({}, language);
    expect(util().getTranslatedValue(translations, 'Default')).toBe(text);
  });

  it('changes the language by its name and remembers it', async () => {
    setTexts({}, 'ur');
    // An unknown name has no code, so nothing may change or be stored. The exact list below proves
    // it: only the code and the name of Urdu are there.
    util().changeAppLanguage('Klingon');
    util().changeAppLanguage('Urdu');
    expect(TestBed.inject(TranslateService).getCurrentLang()).toBe('ur');
    await vi.waitFor(() => expect([...preferences.values.values()]).toEqual(['ur', 'Urdu']));
  });

  it('shows a toast, unless it is switched off', async () => {
    setTexts({ FILE_SAVED: 'Saved' });
    // The switched-off call comes first, so if it did show something, the toast found below would
    // have the wrong message.
    util().showToast('NO', true);
    util().showToast('FILE_SAVED');
    const toast = await shown('ion-toast');
    expect([toast.message, toast.duration, toast.position]).toEqual(['Saved', 3000, 'bottom']);
    await toast.dismiss();
  });
});

it('follows the network, and tells of changes only', () => {
  const told: boolean[] = [];
  const subscription = util().networkAvailability$.subscribe((isAvailable) => told.push(isAvailable));
  // Each event is sent twice, but only a change of state is passed on: four events give `[false,
  // true]`. Nothing is told on subscribing, so the list has no entry for the initial state.
  for (const type of ['offline', 'offline']) window.dispatchEvent(new Event(type));
  expect(util().networkInfo().isNetworkAvailable).toBe(false);
  for (const type of ['online', 'online']) window.dispatchEvent(new Event(type));
  expect(util().networkInfo().isNetworkAvailable).toBe(true);
  expect(told).toEqual([false, true]);
  subscription.unsubscribe();
});

describe('the question whether to leave the app', () => {
  // The subtype is the second argument of the telemetry call and shows which answer was recorded.
  const clicks = () => telemetry.generateInteractTelemetry.mock.calls.map(([, subtype]) => subtype);

  it('stays when the answer is no', async () => {
    // Kept instead of awaited, since the popover has to be answered before the outcome can be
    // checked.
    const answered = util().showExitPopUp('library', 'home', false);
    await (await shown('ion-popover')).dismiss({ isLeftButtonClicked: false });
    await answered;
    expect(clicks()).toEqual(['no-clicked']);
    expect(telemetry.generateBackClickedTelemetry).toHaveBeenCalledExactlyOnceWith('library', 'home', false);
    expect(telemetry.generateEndTelemetry).not.toHaveBeenCalled();
  });

  it('leaves the app when the answer is yes', async () => {
    // Closing is stubbed so that the page running the tests stays open, and `closed` reads true as
    // if it had worked.
    const close = vi.spyOn(window, 'close').mockReturnValue();
    vi.spyOn(window, 'closed', 'get').mockReturnValue(true);
    const answered = util().showExitPopUp('library', 'home', false);
    // True means yes in this popover. `ConfirmService` reads the same field the other way round:
    // there, false is the answer that agrees.
    await (await shown('ion-popover')).dismiss({ isLeftButtonClicked: true });
    await answered;
    expect(clicks()).toEqual(['yes-clicked']);
    expect(telemetry.generateEndTelemetry).toHaveBeenCalledExactlyOnceWith('app', '', '', 'home');
    await vi.waitFor(() => expect(close).toHaveBeenCalledOnce());
  });

  it('is closed by a second step back, even when both come at once', async () => {
    // Not awaited, so the second call arrives while the first may still be opening its popover.
    // The first must then settle as a no, and the step back is reported once, with the `true` of
    // the second call.
    const first = util().showExitPopUp('library', 'home', false);
    await util().showExitPopUp('library', 'home', true);
    await first;
    expect(document.querySelector('ion-popover:not(.overlay-hidden)')).toBeNull();
    expect(clicks()).toEqual(['no-clicked']);
    expect(telemetry.generateBackClickedTelemetry).toHaveBeenCalledExactlyOnceWith('library', 'home', true);
  });
});

describe('the topics of push messages', () => {
  const topics = ['b1', 'english', 'telugu', 'State', 'District'];
  let calls: string[];
  // The call is noted before it may fail, so refused ones are in `calls` too. `fails` counts down:
  // with 1, the first call is rejected and later ones succeed. The names are joined by commas in
  // the noted text.
  const record = (name: 'subscribe' | 'unsubscribe', fails = 0) =>
    vi.spyOn(pushMessaging, name).mockImplementation(async (names) => {
      calls.push(`${name} ${names}`);
      if (fails-- > 0) throw new Error('no connection');
    });

  beforeEach(() => {
    calls = [];
    // The stored location supplies the last two topics.
    preferences.values.set(PreferenceKey.DEVICE_LOCATION, '{"state": "State", "district": "District"}');
  });

  // The rows give the stored topics, how many attempts to unsubscribe fail, and the calls expected
  // in order. In the last row the failure must not keep the new topics from being subscribed.
  it.each([
    ['for the first time', undefined, 0, [`subscribe ${topics}`]],
    ['in place of the old ones', '["b2","hindi"]', 0, ['unsubscribe b2,hindi', `subscribe ${topics}`]],
    ['though the old ones stay', '["b2"]', 1, ['unsubscribe b2', `subscribe ${topics}`]],
  ])('are subscribed %s', async (_, stored, failures, expected) => {
    record('unsubscribe', failures);
    record('subscribe');
    if (stored) preferences.values.set(PreferenceKey.SUBSCRIBE_TOPICS, stored);
    util().handleToTopicBasedNotification();
    // The method returns nothing to await, so the stored list is the sign that the work is done.
    await vi.waitFor(() => expect(preferences.values.get(PreferenceKey.SUBSCRIBE_TOPICS)).toBe(JSON.stringify(topics)));
    expect(calls).toEqual(expected);
    expect(preferences.values.get(PreferenceKey.CURRENT_USER_PROFILE)).not.toContain('999');
  });

  it('stay as they were stored when the new ones are refused', async () => {
    const log = vi.spyOn(console, 'error').mockReturnValue();
    record('unsubscribe');
    // Two refusals in a row make the whole change fail. That reaches only the console, and the
    // stored list has to stay as it was.
    record('subscribe', 2);
    preferences.values.set(PreferenceKey.SUBSCRIBE_TOPICS, '["b2"]');
    util().handleToTopicBasedNotification();
    await vi.waitFor(() => expect(log).toHaveBeenCalled());
    expect(calls).toHaveLength(3);
    expect(preferences.values.get(PreferenceKey.SUBSCRIBE_TOPICS)).toBe('["b2"]');
  });
});

// The id of the first correlation entry decides the page: `Scan` stands for the scanner, and
// another id for the home page.
it.each([
  ['Scan', 'qr-code-scanner'],
  ['Deeplink', 'home'],
])('reports the campaign of a text that came by %s', (id, pageId) => {
  const correlation = [{ id, type: 'AccessType' }];
  util().generateUTMInfoTelemetry('https://example.org/?utm_source=a%20b&utm_campaign=c', correlation);
  // The values are expected decoded, so `a%20b` becomes `a b`.
  const values = { utm_source: 'a b', utm_campaign: 'c' };
  expect(telemetry.generateUtmInfoTelemetry).toHaveBeenCalledExactlyOnceWith(values, pageId, correlation, undefined);
});

it('finds the places of users and organisations', () => {
  const state = { id: '1', type: 'state', name: 'State' };
  const district = { id: '2', type: 'district', name: 'District' };
  // The village has no field of its own and is ignored. A missing place is an empty string for an
  // organisation, but an empty object for a user.
  expect(util().getOrgLocation({ locations: [state, { type: 'village' }] })).toEqual({
    state,
    district: '',
    block: '',
  });
  expect(util().getOrgLocation({ locations: null })).toEqual({ state: '', district: '', block: '' });
  expect(util().getUserLocation()).toEqual({ state: {}, district: {} });
  // The state alone is not enough: both state and district need a name.
  expect(util().isUserLocationAvalable({ userLocations: [state] })).toBe(false);
  expect(util().isUserLocationAvalable({ userLocations: [state, district] })).toBe(true);
});

it('has an address for every picture', () => {
  expect(util().convertFileSrc(null)).toBe('');
  // The empty logo counts as missing, so the icon is used. Its device address becomes a path that
  // the page can load, with the space encoded.
  expect(util().getContentImg({ courseLogoUrl: '', appIcon: 'file:///device/a b.png' })).toBe(
    '/_app_file_/device/a%20b.png',
  );
  expect(util().getContentImg({})).toBe('assets/imgs/ic_launcher.png');
});

it('counts and lists', () => {
  // 524,288 bytes divided by 1,048,576 is 0.5, written with two decimals. A missing size counts as
  // 0.
  expect(util().fileSizeInMB(524_288)).toBe('0.50');
  expect(util().fileSizeInMB()).toBe('0.00');
  const items = [
    { n: 'a', i: 1 },
    { n: 'a', i: 2 },
    { n: 'b', i: 3 },
  ];
  // Items 1 and 2 share the name `a`, so the earlier one stays and the order is kept.
  expect(util().deDupe(items, 'n')).toEqual([items[0], items[2]]);
  expect(util().deDupe(undefined, 'length' as never)).toEqual([]);
});
