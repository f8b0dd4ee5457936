import { lastValueFrom, Observable, of } from 'rxjs';
import { expect, test, vi } from 'vitest';
import type { EventRecorder } from './event-recorder';
import { SdkTelemetryServiceImpl } from './sdk-telemetry-service-impl';
import {
  Actor,
  AuditState,
  type QuorvelTelemetry,
  type SdkTelemetryService,
  ShareDirection,
  ShareItemType,
  ShareType,
  TelemetryInteractRequest,
  TelemetryShareRequest,
} from './types';

const NOW = new Date('2020-03-05T14:07:09Z').getTime();

/** The service alone: events end in `recorded` instead of the database. */
function setUp() {
  const recorded: QuorvelTelemetry.Telemetry[] = [];
  const recorder = { record: async (event: QuorvelTelemetry.Telemetry) => recorded.push(event) > 0 };
  const logError = vi.fn(() => of(undefined));
  const unused = undefined as never;
  const service = new SdkTelemetryServiceImpl(
    unused,
    recorder as unknown as EventRecorder,
    unused,
    unused,
    { logError, onInit: unused },
    unused,
    unused,
    unused,
  );
  return { service, recorded, logError };
}

const about = { objId: 'do_1', objType: 'Content', objVer: '2' };
const road = { ...about, env: 'home', rollup: { l1: 'do_0' }, correlationData: [{ id: 'x', type: 'Source' }] };
const roadAsSent = {
  context: { env: 'home', cdata: [{ id: 'x', type: 'Source' }] },
  object: { id: 'do_1', type: 'Content', version: '2', rollup: { l1: 'do_0' } },
};
const nothingAsSent = { context: { cdata: [] }, object: { id: '', type: '', version: '', rollup: {} } };

const cases: [string, (service: SdkTelemetryService) => Observable<boolean>, edata: object, rest: object][] = [
  [
    'START',
    (s) => s.start({ ...road, type: 'app', loc: 'here', mode: 'play', duration: 7, pageId: 'home' }),
    { type: 'app', loc: 'here', mode: 'play', duration: 7, pageid: 'home' },
    roadAsSent,
  ],
  ['START', (s) => s.start({ duration: 0 }), { type: '' }, nothingAsSent],
  [
    'END',
    (s) => s.end({ ...road, type: 'app', mode: 'play', duration: 7, pageId: 'home', summaryList: [] }),
    { type: 'app', duration: 7, pageid: 'home', mode: 'play', summaryList: [] },
    roadAsSent,
  ],
  [
    'INTERACT',
    (s) => s.interact({ ...road, type: 'TOUCH', subType: 'tap', id: 'a', pageId: 'home', valueMap: { a: 1 } }),
    { type: 'TOUCH', subtype: 'tap', id: 'a', pageid: 'home', extra: { values: [{ a: 1 }] } },
    roadAsSent,
  ],
  ['INTERACT', (s) => s.interact(new TelemetryInteractRequest()), { extra: { pos: [] } }, nothingAsSent],
  ['INTERACT', (s) => s.interact({ type: 'TOUCH', pos: null }), { type: 'TOUCH', extra: {} }, nothingAsSent],
  [
    'IMPRESSION',
    (s) => s.impression({ ...road, type: 'view', subType: 'tab', pageId: 'home', visits: [] }),
    { type: 'view', subtype: 'tab', pageid: 'home', uri: 'home', visits: [] },
    roadAsSent,
  ],
  [
    'LOG',
    (s) => s.log({ type: 'api', level: 'INFO', message: 'm', pageId: 'home', params: [1], env: 'home' }),
    { type: 'api', level: 'INFO', message: 'm', pageid: 'home', params: [1] },
    { context: { env: 'home' }, actor: {} },
  ],
  [
    'ERROR',
    (s) => s.error({ errorCode: 'E1', errorType: 'SYSTEM', stacktrace: 'at x', pageId: 'home' }),
    { err: 'E1', errtype: 'SYSTEM', stacktrace: 'at x', pageid: 'home' },
    {},
  ],
  ['INTERRUPT', (s) => s.interrupt({ type: 'resume', pageId: '' }), { type: 'resume' }, {}],
  ['INTERRUPT', (s) => s.interrupt({}), {}, {}],
  [
    'FEEDBACK',
    (s) => s.feedback({ ...about, env: 'home', rating: 4, comments: 'good', commentid: 'c', commenttxt: 't' }),
    { rating: 4, commentid: 'c', commenttxt: 't', comments: 'good' },
    { context: { env: 'home' }, object: { id: 'do_1', type: 'Content', version: '2', rollup: {} } },
  ],
  [
    'AUDIT',
    (s) =>
      s.audit({
        ...about,
        env: 'sdk',
        actor: { id: 'u', type: Actor.TYPE_SYSTEM },
        currentState: AuditState.AUDIT_CREATED,
        updatedProperties: ['handle'],
        correlationData: [],
      }),
    { state: 'Created', props: ['handle'] },
    {
      context: { env: 'sdk', cdata: [] },
      actor: { id: 'u', type: 'System' },
      object: { id: 'do_1', type: 'Content', version: '2', rollup: {} },
    },
  ],
];

test.each(cases)('%s has its fields, in their order (%#)', async (eid, call, edata, rest) => {
  vi.useFakeTimers({ now: NOW, toFake: ['Date'] });
  const { service, recorded } = setUp();
  const stored = call(service);
  vi.setSystemTime(NOW + 5000);
  expect(recorded).toEqual([]);
  expect(await lastValueFrom(stored)).toBe(true);
  vi.useRealTimers();

  const head = { ver: '3.0', eid, ets: NOW, actor: { type: 'User' }, context: {}, edata };
  expect(JSON.stringify(recorded[0])).toBe(JSON.stringify({ ...head, ...rest }));
});

test('a SHARE lists its items; only contents have a version and their transfers', async () => {
  const { service, recorded } = setUp();
  const request = new TelemetryShareRequest();
  request.dir = ShareDirection.OUT;
  request.type = ShareType.FILE;
  const item = { origin: 'device-1', identifier: 'id-1', pkgVersion: 2, transferCount: '3', size: 100 };
  request.items.push({ ...item, type: ShareItemType.TELEMETRY }, { ...item, type: ShareItemType.CONTENT });
  await lastValueFrom(service.share(request));

  const origin = { id: 'device-1', type: 'Device' };
  expect(recorded[0].edata).toEqual({
    dir: 'Out',
    type: 'File',
    items: [
      { origin, id: 'id-1', type: 'TELEMETRY' },
      { origin, id: 'id-1', type: 'CONTENT', ver: '2', params: [{ transfers: 3, size: 100 }] },
    ],
  });
});

test('an error reaches the error log at once, and its failure there changes nothing', async () => {
  const { service, recorded, logError } = setUp();
  const consoleError = vi.spyOn(console, 'error').mockReturnValue();
  logError.mockReturnValue(new Observable((subscriber) => subscriber.error(new Error('full'))));
  const request = { stacktrace: 'at x', pageId: 'home' };
  const stored = service.error(request);
  expect(logError).toHaveBeenCalledWith(request);
  expect(await lastValueFrom(stored)).toBe(true);
  expect(recorded).toHaveLength(1);
  consoleError.mockRestore();
});
