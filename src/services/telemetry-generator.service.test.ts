/*
 * Checks which request each generator method hands to the telemetry service, and that the
 * resulting event is really subscribed to. A fake service records the operation's name and its
 * request in `sent`, and sets `stored` on subscription. Each row of the table names a call, the
 * operation it should reach and the request expected there. A separate test at the end replaces
 * the fake by a service that fails.
 */
import { TestBed } from '@angular/core/testing';
import { type Profile, type SdkTelemetryService, TelemetryObject } from '@sdk';
import { TELEMETRY_SERVICE } from '@src/config/sdk-tokens';
import { Subject, throwError } from 'rxjs';
import { beforeEach, expect, it, vi } from 'vitest';
import { TelemetryGeneratorService } from './telemetry-generator.service';

/**
 * The numbers are chosen for the cancelled download: 2,000,000 bytes are 1.91 MB when divided by
 * 1024 twice, and half of them, 1,000,000 bytes, are 976.56 KB. The numeric `pkgVersion` shows
 * that a version arrives as the text '2'.
 */
const content = { identifier: 'do_1', contentType: 'resource', pkgVersion: 2, size: 2_000_000 };
const telemetryObject = { objId: 'do_1', objType: 'resource', objVer: '2' };

let stored: boolean;
const sent = vi.fn();
/**
 * Makes one fake operation. Calling it records the request at once, but `stored` changes only when
 * the returned observable is subscribed to, so a method that builds a request and forgets to
 * subscribe fails the test. The Subject itself never emits, as nothing here depends on a result.
 */
const telemetry = (name: string) => (request: unknown) => {
  sent(name, request);
  // As the SDK does it: an event that nobody subscribes to is never stored.
  return new Subject().pipe((source) => Object.assign(source, { subscribe: () => (stored = true) }));
};

beforeEach(() => {
  stored = false;
  // Without this, calls from earlier rows would still count and the check for exactly one call
  // would fail.
  sent.mockClear();
  // Builds an object with one fake per operation name, so that `sent` can tell which of them was
  // reached.
  const service = Object.fromEntries(
    ['interact', 'impression', 'start', 'end', 'log', 'error', 'interrupt'].map((name) => [name, telemetry(name)]),
  );
  TestBed.configureTestingModule({ providers: [{ provide: TELEMETRY_SERVICE, useValue: service }] });
});

/**
 * Rows are built while the tests are being collected, before `beforeEach` has set up the
 * providers. So a row holds a function that gets the generator later, not the generator itself.
 */
type Call = (generator: TelemetryGeneratorService) => void;

// The expected objects also pin down the defaults: where a call names no page, environment or id,
// the row shows what is filled in. The app launch, for example, passes neither page nor
// environment, and both come out as 'home'.
it.each<[string, Call, string, object]>([
  [
    'an interaction takes its page for its id',
    (g) => g.generateInteractTelemetry('TOUCH', 'tab-clicked', 'home', 'library', undefined, { a: 1 }, undefined, []),
    'interact',
    {
      type: 'TOUCH',
      subType: 'tab-clicked',
      env: 'home',
      pageId: 'library',
      id: 'library',
      valueMap: { a: 1 },
      correlationData: [],
    },
  ],
  [
    'the version of an object becomes text, and what it lacks stays unset',
    (g) => g.generateInteractTelemetry('TOUCH', '', 'home', 'faq', { id: 'do_1', type: '', version: 2 } as never),
    'interact',
    { type: 'TOUCH', subType: '', env: 'home', pageId: 'faq', id: 'faq', objId: 'do_1', objVer: '2' },
  ],
  [
    'an impression without an object has empty object fields',
    (g) => g.generateImpressionTelemetry('view', '', 'settings', 'settings'),
    'impression',
    { type: 'view', subType: '', env: 'settings', pageId: 'settings', objId: '', objType: '', objVer: '' },
  ],
  [
    'a start plays its object and has no environment',
    (g) => g.generateStartTelemetry('content-detail', new TelemetryObject('do_1', 'resource', '2')),
    'start',
    { type: 'resource', pageId: 'content-detail', mode: 'play', ...telemetryObject },
  ],
  [
    'an end',
    (g) => g.generateEndTelemetry('app', '', '', 'home'),
    'end',
    { type: 'app', mode: '', pageId: '', env: 'home' },
  ],
  [
    "the device's back button",
    (g) => g.generateBackClickedTelemetry('library', 'home', false),
    'interact',
    { type: 'TOUCH', subType: 'device-back-clicked', env: 'home', pageId: 'library', id: 'library', valueMap: {} },
  ],
  [
    "the header's back arrow, on a content",
    (g) => g.generateBackClickedTelemetry('content-detail', 'home', true, 'do_1'),
    'interact',
    {
      type: 'TOUCH',
      subType: 'nav-back-clicked',
      env: 'home',
      pageId: 'content-detail',
      id: 'content-detail',
      valueMap: { identifier: 'do_1' },
    },
  ],
  [
    'the outline of a textbook: the object is what its metadata says',
    (g) =>
      g.generateSpineLoadingTelemetry(
        { identifier: 'do_1', contentType: 'textbook', contentData: { contentType: 'TextBook', pkgVersion: 3 } },
        true,
      ),
    'interact',
    {
      type: 'OTHER',
      subType: 'loading-spine',
      env: 'home',
      pageId: 'download-spine',
      id: 'download-spine',
      valueMap: { isFirstTime: true },
      rollup: { l1: 'do_1' },
      objId: 'do_1',
      objType: 'TextBook',
      objVer: '3',
    },
  ],
  [
    'a download that is cancelled half way',
    (g) => g.generateContentCancelClickedTelemetry(content, '50'),
    'interact',
    {
      type: 'TOUCH',
      subType: 'cancel-clicked',
      env: 'home',
      pageId: 'content-detail',
      id: 'content-detail',
      valueMap: { size: '1.91 MB', downloadedSoFar: '976.56 KB' },
      ...telemetryObject,
    },
  ],
  [
    'a download that is cancelled before it began',
    (g) => g.generateContentCancelClickedTelemetry({ contentId: 'do_1' }, 0),
    'interact',
    {
      type: 'TOUCH',
      subType: 'cancel-clicked',
      env: 'home',
      pageId: 'content-detail',
      id: 'content-detail',
      valueMap: { size: '0 KB' },
      objId: 'do_1',
    },
  ],
  [
    'a link that opened the app',
    (g) => g.generateAppLaunchTelemetry('deeplink', 'https://example.org:8080/play/content/do_1'),
    'interact',
    {
      type: 'deeplink',
      subType: '',
      env: 'home',
      pageId: 'home',
      id: 'app-launch',
      valueMap: { source: 'https://example.org:8080/play/content/do_1' },
      correlationData: [{ id: 'https://example.org:8080', type: 'Source' }],
    },
  ],
  [
    'a tapped notification',
    (g) => g.generateNotificationClickedTelemetry('fcm', 'library', { notification_id: 7 }),
    'interact',
    {
      type: 'fcm',
      subType: '',
      env: 'home',
      pageId: 'library',
      id: 'notification-clicked',
      valueMap: { notification_id: 7 },
    },
  ],
  [
    'a profile: its first board as a value, all of them as correlation',
    (g) =>
      g.generateProfilePopulatedTelemetry(
        'profile-settings',
        { board: ['a', 'b'], medium: ['m'], profileType: 'teacher' } as Profile,
        'auto',
      ),
    'interact',
    {
      type: 'OTHER',
      subType: 'profile-attribute-population',
      env: 'home',
      pageId: 'profile-settings',
      id: 'profile-settings',
      valueMap: { board: 'a', medium: ['m'], mode: 'auto' },
      correlationData: [
        { id: 'a,b', type: 'Board' },
        { id: 'm', type: 'Medium' },
        { id: '', type: 'Class' },
        { id: 'teacher', type: 'UserType' },
      ],
    },
  ],
])('%s', (_, call, operation, request) => {
  call(TestBed.inject(TelemetryGeneratorService));

  // This comparison treats a field that is `undefined` like one that is absent. That is why the
  // row 'an end' need not mention `rollup` and `correlationData`, which the method passes on as
  // undefined. An empty string does count, so empty object fields have to be written out.
  expect(sent).toHaveBeenCalledExactlyOnceWith(operation, request);
  expect(stored).toBe(true);
});

it('keeps a failed store from its caller and from the error handler', () => {
  const log = vi.spyOn(console, 'error').mockReturnValue();
  // Only `interrupt` is needed, as it is the one operation called below. The error arises when the
  // observable is subscribed to, not when the operation is called, just as a failing store would
  // report it.
  const service = { interrupt: () => throwError(() => new Error('full')) } as unknown as SdkTelemetryService;
  TestBed.overrideProvider(TELEMETRY_SERVICE, { useValue: service });

  // An exception that got through to the caller would fail the test on this line.
  TestBed.inject(TelemetryGeneratorService).generateInterruptTelemetry('resume', '');

  // The failure comes synchronously with the subscription, so the log can be checked without
  // waiting.
  expect(log).toHaveBeenCalledOnce();
  log.mockRestore();
});
