/*
 * Runs whole syncs on a real database in the browser, while a `TelemetrySurroundings` plays the
 * network, the preferences and the registration. A test stores events, sets how the server, the
 * mode or the clock behaves, syncs, and then compares the answer, the rows left in the two
 * telemetry tables and the uploaded bodies, unzipped again. The tests share one database, whose
 * tables are emptied before each of them; the service and its surroundings are made anew. One
 * table of cases swaps the played endpoint for a test server reached over HTTP.
 */
import { firstValueFrom, type Observable, of, throwError } from 'rxjs';
import { afterEach, beforeAll, beforeEach, describe, expect, inject, onTestFinished, test, vi } from 'vitest';
import { createServices } from '../api/testing/scripted-platform';
import { NetworkError, type Request } from '../api/types';
import { DbServiceImpl } from '../db/db-service-impl';
import { DB_VERSION, migrations } from '../db/migrations';
import { NetworkStatus } from '../device/types';
import { DAY, DEVICE_ID, telemetryServiceFor, TelemetrySurroundings } from './testing';
import type { SdkTelemetryService } from './types';

interface Packet {
  id: string;
  ver: string;
  ts: string;
  events: object[];
  params: { did: string; msgid: string; key: string; requesterId: string };
}

/**
 * Unzips with the browser's own decompression, so a packet that reads well here is proper gzip and
 * not just something the SDK can read back.
 */
async function gunzip(bytes: Uint8Array): Promise<string> {
  const stream = new Blob([bytes.slice()]).stream().pipeThrough(new DecompressionStream('gzip'));
  return new Response(stream).text();
}

const db = new DbServiceImpl({ dbName: 'telemetry-sync.db' }, DB_VERSION, migrations);
let surroundings: TelemetrySurroundings;
let service: SdkTelemetryService;
/** What the telemetry endpoint got; it takes everything, unless a test says otherwise. */
let uploads: Request[];
let serverTime: () => number;
let register: ReturnType<typeof vi.fn<() => Observable<object>>>;

beforeAll(() => db.init());
beforeEach(async () => {
  // The database outlives a test, so a registration time or clock offset kept from one test would
  // change when the next one registers or how it stamps events.
  for (const table of ['telemetry', 'processed_telemetry', 'no_sql']) await db.execute(`DELETE FROM ${table}`);
  uploads = [];
  // Holds the real function itself: a test that later mocks `Date.now` moves the device's clock
  // and leaves this server's where it was.
  serverTime = Date.now;
  // `serverTime` is called per registration, so a test can replace it after the service has been
  // built.
  register = vi.fn(() => of({ ts: new Date(serverTime()).toISOString(), result: { actions: [] } }));
  surroundings = new TelemetrySurroundings();
  surroundings.registerDevice = register;
  surroundings.fetch = (request) => {
    uploads.push(request);
    return of({ responseCode: 200, errorMesg: '', body: { ets: serverTime() } });
  };
  // Comes after the tables are emptied and the surroundings are set, so the service starts with
  // neither memory nor stored state of an earlier test.
  service = telemetryServiceFor(db, surroundings);
});
afterEach(() => {
  vi.restoreAllMocks();
});

/** Stores events in one go; the texts hold what a compression could spoil. */
async function storeEvents(count: number): Promise<string[]> {
  // Text number i gets the timestamp 1000 + i, so the returned array is in the order in which the
  // uploads should carry the events.
  const texts = Array.from({ length: count }, (_, i) =>
    JSON.stringify({ eid: 'LOG', mid: `${i}`, text: 'पाठ \u0000é' }),
  );
  // Written in reverse, since the time decides and not the row.
  const rows = texts.map((text, i) => [text, 'LOG', 1000 + i, 1]).reverse();
  await db.executeMany('INSERT INTO telemetry (event, event_type, timestamp, priority) VALUES (?, ?, ?, ?)', rows);
  return texts;
}

const sync = (request = {}) => firstValueFrom(service.sync(request));
const storedEvents = async () => (await db.read({ table: 'telemetry' })).length;
/**
 * Shows each waiting packet as its number of events: `[200, 50]` means two packets with 250
 * events.
 */
const storedPackets = async () =>
  (await db.read<{ event_count: number }>({ table: 'processed_telemetry' })).map((row) => row.event_count);
const receivedPackets = (): Promise<Packet[]> =>
  Promise.all(uploads.map(async ({ body }) => JSON.parse(await gunzip(body as Uint8Array))));

test('stored packets that can not be sent are dropped and hold up no others', async () => {
  // No data, empty data and data that isn't gzip. Each row claims one event, so a count of 3 below
  // proves that none of them was added to the sum.
  const rows = [[null], [''], ['plain text']];
  await db.executeMany('INSERT INTO processed_telemetry (data, event_count) VALUES (?, 1)', rows);
  await storeEvents(3);
  expect(await sync()).toMatchObject({ syncedEventCount: 3 });
  expect([uploads.length, await storedPackets()]).toEqual([1, []]);
});

test('450 events arrive as 200, 200 and 50, oldest first and unchanged', async () => {
  const texts = await storeEvents(450);
  const stat = await sync();
  // The answer has to state the compressed size, so the expected figure is summed from the very
  // bodies that were posted.
  const sent = uploads.reduce((bytes, { body }) => bytes + (body as Uint8Array).length, 0);
  expect(stat).toMatchObject({ syncedEventCount: 450, syncedFileSize: sent });
  expect(stat.error).toBeUndefined();

  expect(uploads[0]).toMatchObject({
    type: 'POST',
    path: '/api/data/v1/telemetry',
    serializer: 'raw',
    withApiToken: true,
    headers: { 'Content-Type': 'application/json', 'Content-Encoding': 'gzip' },
  });
  const packets = await receivedPackets();
  expect(packets.map(({ events }) => events.length)).toEqual([200, 200, 50]);
  // The rows went in newest first, so equality with `texts` proves the sorting by time. Comparing
  // JSON text also catches a changed key order or a damaged character.
  expect(packets.flatMap(({ events }) => events.map((event) => JSON.stringify(event)))).toEqual(texts);
  expect(packets[0]).toMatchObject({ id: 'drovan.telemetry', ver: '1.0', params: { did: DEVICE_ID, key: '' } });
  expect(packets[0].ts).toMatch(/^\d{4}-\d\d-\d\dT\d\d:\d\d:\d\dZ$/);
  // Three packets need three message ids; a repeated one would shrink the set.
  expect(new Set(packets.map(({ params }) => params.msgid)).size).toBe(3);

  expect(await storedEvents()).toBe(0);
  expect(await storedPackets()).toEqual([]);
  // The service emits a number while the preference holds text, hence the conversion.
  expect(await firstValueFrom(service.lastSyncedTimestamp())).toBe(
    Number(surroundings.preferences['telemetry_last_synced_time_stamp']),
  );
});

// `keeps` lists the packets left after the failed sync. Status 400 costs the first 200 events, so
// 200 and 50 remain; the other answers leave all 450 waiting, even those with status 200, because
// their bodies don't confirm that the packet was taken.
test.each([
  { status: 400, body: {}, does: 'drops the packet', keeps: [200, 50] },
  { status: 500, body: {}, does: 'keeps it', keeps: [200, 200, 50] },
  { status: 502, body: '<html>Bad gateway</html>', does: 'keeps it', keeps: [200, 200, 50] },
  { status: 200, body: 'Busy', does: 'keeps it', keeps: [200, 200, 50] },
  { status: 200, body: { message: 'no route matched' }, does: 'keeps it', keeps: [200, 200, 50] },
  { status: 200, body: { params: { status: 'failed' }, ets: 1 }, does: 'keeps it', keeps: [200, 200, 50] },
])('an answer of $status with $body $does and ends the upload; the next sync goes on', async ({ keeps, ...reply }) => {
  const platform = `${inject('platformUrl')}/_test`;
  const packets = `${platform}/telemetry/${DEVICE_ID}`;
  // Requests go through a real API service here, so the judging of status and body is tested along
  // with the uploader.
  const { api } = createServices(inject('platformUrl'));
  surroundings.fetch = (request) => api.fetch(request);
  // The cases share one device id, so packets received in an earlier case have to go first.
  await fetch(packets, { method: 'DELETE' });
  const fault = { path: '/api/data/v1/telemetry', device: 'device-1', status: reply.status, body: reply.body };
  // The fault spoils a single answer: nothing takes it back, yet the second sync below gets
  // through.
  await fetch(`${platform}/faults`, { method: 'POST', body: JSON.stringify(fault) });

  const texts = await storeEvents(450);
  const stat = await sync();
  expect(stat).toMatchObject({ syncedEventCount: 0, error: { message: expect.stringContaining('/telemetry') } });
  expect(await storedPackets()).toEqual(keeps);
  // A sync that uploaded nothing must not pass for the last successful one.
  expect(surroundings.preferences['telemetry_last_synced_time_stamp']).toBeUndefined();

  const left = keeps.reduce((sum, count) => sum + count);
  expect(await sync()).toMatchObject({ syncedEventCount: left });
  const received: Packet[] = await (await fetch(packets)).json();
  expect(received.map(({ events }) => events.length)).toEqual(keeps);
  // The oldest packet is tried first, so whatever was dropped is missing at the front: with 250
  // left, the texts from index 200 on must have arrived.
  expect(received.flatMap(({ events }) => events.map((event) => JSON.stringify(event)))).toEqual(texts.slice(-left));
});

test('a packet that is too large for the server goes in smaller ones; a single event of that size is given up', async () => {
  const accept = surroundings.fetch;
  surroundings.fetch = (request) => {
    // The limit applies to compressed bytes, as a server would see them.
    const isTooLarge = (request.body as Uint8Array).length > 10_000;
    return isTooLarge ? throwError(() => new NetworkError('<html>Too large</html>', 413)) : accept(request);
  };
  const texts = await storeEvents(150);
  // Random base64 shrinks to about three quarters at best: 5000 characters to some 3750 bytes,
  // which fits under the limit, and 20,000 to some 15,000, which doesn't, however often the packet
  // is divided.
  const noise = btoa(String.fromCharCode(...crypto.getRandomValues(new Uint8Array(20_000))));
  const large = [5000, 5000, 5000, 20_000].map((length) =>
    JSON.stringify({ eid: 'ERROR', noise: noise.slice(-length) }),
  );
  // The timestamp 1010 puts these among the 150 small events, so dividing has to part them from
  // their neighbours.
  const rows = large.map((event) => [event, 1010]);
  await db.executeMany(
    "INSERT INTO telemetry (event, timestamp, event_type, priority) VALUES (?, ?, 'ERROR', 1)",
    rows,
  );
  // Giving up the single large event ends the first run with an error; the second sync sends the
  // parts that were still waiting.
  expect((await sync()).error).toBeInstanceOf(NetworkError);
  await sync();
  const received = (await receivedPackets()).flatMap(({ events }) => events.map((event) => JSON.stringify(event)));
  // Sorted on both sides, as this test asks which events arrived and not in what order. Just the
  // fourth large one may be missing.
  expect(received.sort()).toEqual([...texts, ...large.slice(0, 3)].sort());
  expect(await storedPackets()).toEqual([]);
});

test("a public network's sign-in page takes no packet", async () => {
  surroundings.fetch = () => of({ responseCode: 200, errorMesg: '', body: '<html>Please sign in</html>' });
  await storeEvents(250);
  expect(await sync()).toMatchObject({ syncedEventCount: 0, error: expect.any(NetworkError) });
  expect(await storedPackets()).toEqual([200, 50]);
});

// None of these bodies has an `ets`, so accepting a packet must not depend on learning the
// server's time.
test.each(['', null, {}, { responseCode: 'SUCCESS' }])(
  'a server that says no more than %j has taken the packet',
  async (body) => {
    surroundings.fetch = () => of({ responseCode: 200, errorMesg: '', body });
    await storeEvents(3);
    expect(await sync()).toMatchObject({ syncedEventCount: 3 });
    expect(await storedPackets()).toEqual([]);
  },
);

test('syncs at the same time send nothing twice, and a forced one is more than a held one', async () => {
  await storeEvents(250);
  surroundings.preferences['telemetry_auto_sync_mode'] = 'OFF';
  // The second call has the same rights as the first and joins its run, which is why both get the
  // identical object. The forced call may do more than the held run, so it needs a run of its own.
  const [held, alsoHeld, forced] = await Promise.all([sync(), sync(), sync({ ignoreAutoSyncMode: true })]);
  expect(held.error).toEqual(new Error('AUTO_SYNC_MODE: OFF'));
  expect(alsoHeld).toBe(held);
  expect(forced).toMatchObject({ syncedEventCount: 250 });
  expect((await receivedPackets()).map(({ events }) => events.length)).toEqual([200, 50]);
});

test.each([
  ['OVER_WIFI', 'cellular', 'AUTO_SYNC_MODE: OVER_WIFI'],
  ['OVER_WIFI', 'wifi', undefined],
  ['OVER_WIFI', 'unknown', undefined],
  ['ALWAYS_ON', 'cellular', undefined],
  ['', 'cellular', undefined],
])('mode "%s" on %s: %s', async (mode, type, message) => {
  // Defined on `navigator` itself and configurable, so that deleting it afterwards uncovers
  // whatever the browser provides.
  Object.defineProperty(navigator, 'connection', { value: { type }, configurable: true });
  onTestFinished(() => void Reflect.deleteProperty(navigator, 'connection'));
  surroundings.preferences['telemetry_auto_sync_mode'] = mode;
  await storeEvents(1);
  const { error } = await sync();
  expect((error as Error | undefined)?.message).toBe(message);
  // The mode holds back the upload and not the packing: the event has left its table and waits as
  // a packet of one.
  expect(await storedPackets()).toEqual(message ? [1] : []);
});

test('offline, few events wait as they are and many are packed; nothing is lost', async () => {
  surroundings.network = NetworkStatus.OFFLINE;
  await storeEvents(150);
  // 150 events are below the threshold, so the sync ends before packing and reports no error.
  expect(await sync()).toEqual({ syncedEventCount: 0, syncTime: expect.any(Number), syncedFileSize: 0 });
  expect([await storedEvents(), await storedPackets()]).toEqual([150, []]);

  // Brings the total to 250, which reaches the threshold even though the device is offline.
  await storeEvents(100);
  surroundings.fetch = () => throwError(() => new NetworkError(''));
  expect((await sync()).error).toBeInstanceOf(NetworkError);
  expect([await storedEvents(), await storedPackets()]).toEqual([0, [200, 50]]);
  // Packed events still count as unsynced: 200 + 50.
  expect(await firstValueFrom(service.getTelemetryStat())).toEqual({ unSyncedEventCount: 250, lastSyncTime: 0 });
});

test('packing neither reads through all events nor sorts them', async () => {
  const reads = vi.spyOn(db, 'read');
  await storeEvents(1);
  await sync();
  // Picks the packer's own query out of the recorded reads, so the plan examined below is that of
  // the real statement.
  const { columns, selection, orderBy } = reads.mock.calls
    .map(([query]) => query)
    .find((q) => q.table === 'telemetry' && q.orderBy)!;
  const steps = await db.execute<{ detail: string }>(
    `EXPLAIN QUERY PLAN SELECT ${columns} FROM telemetry WHERE ${selection} ORDER BY ${orderBy} LIMIT 200`,
  );
  // SQLite names a walk through a whole table SCAN and a separate sorting step TEMP B-TREE; a
  // query served by a fitting index shows neither.
  expect(steps.map(({ detail }) => detail).join()).not.toMatch(/SCAN|TEMP B-TREE/);
});

describe('the registration of the device', () => {
  const registerFails = () => register.mockReturnValue(throwError(() => new NetworkError('')));
  // `new Date()` doesn't go through the mocked `Date.now`, so every call counts from the real time
  // and the shifts don't add up.
  const after = (ms: number) => vi.spyOn(Date, 'now').mockReturnValue(new Date().getTime() + ms);

  test('is renewed after a day, after an hour when it failed, and when it is reset', async () => {
    await sync();
    after(DAY - 60_000);
    await sync();
    expect(register).toHaveBeenCalledTimes(1);
    after(DAY + 60_000);
    vi.spyOn(console, 'error').mockReturnValue();
    registerFails();
    await sync();
    expect(register).toHaveBeenCalledTimes(2);
    // The failure was at one day and one minute, so 59 minutes have passed: too early to try
    // again. At 62 minutes past the day it is 61, and the attempt is due.
    after(DAY + 60 * 60_000);
    await sync();
    expect(register).toHaveBeenCalledTimes(2);
    after(DAY + 62 * 60_000);
    await sync();
    expect(register).toHaveBeenCalledTimes(3);
    await firstValueFrom(service.resetDeviceRegisterTTL());
    await sync();
    expect(register).toHaveBeenCalledTimes(4);
  });

  test('that fails has the events packed, however few they are', async () => {
    vi.spyOn(console, 'error').mockReturnValue();
    // Offline, three events would stay below the threshold, so finding them packed is owed to the
    // failed registration.
    surroundings.network = NetworkStatus.OFFLINE;
    registerFails();
    surroundings.fetch = () => throwError(() => new NetworkError(''));
    await storeEvents(3);
    await sync();
    expect(await storedPackets()).toEqual([3]);
  });

  test('brings the deployment key and the server clock, until the device clock is right again', async () => {
    const ets = async () => {
      const before = Date.now();
      await firstValueFrom(service.log({}));
      // The highest `_id` is the event just logged. Its distance from the device's clock is
      // rounded to seconds, which hides the milliseconds the call took.
      const [{ event }] = await db.read<{ event: string }>({ table: 'telemetry', orderBy: '_id DESC', limit: '1' });
      return Math.round((JSON.parse(event).ets - before) / 1000);
    };
    const actions = [{ type: 'experiment', key: 'k', data: { key: 'deployment' } }];
    register.mockImplementation(() => of({ ts: new Date(serverTime()).toISOString(), result: { actions } }));
    serverTime = () => Date.now() + 2 * DAY;
    await sync();
    expect(surroundings.preferences['deployment_key']).toBe('deployment');
    expect(await ets()).toBe((2 * DAY) / 1000);
    const reports = (await receivedPackets()).flatMap(({ events }) => events);
    // Finding the offset is itself reported as an event. It arrives within the same sync because
    // registering comes before packing.
    expect(reports).toMatchObject([{ eid: 'INTERACT', edata: { subtype: 'device-time-offset-found' } }]);

    // One minute of difference counts as a right clock: the events must show 0 and not 60. The
    // reset is needed since the registration wouldn't be due for another day.
    serverTime = () => Date.now() + 60_000;
    await firstValueFrom(service.resetDeviceRegisterTTL());
    await sync();
    expect(await ets()).toBe(0);
  });

  test('that fails leaves the server clock to the uploads', async () => {
    vi.spyOn(console, 'error').mockReturnValue();
    registerFails();
    serverTime = () => Date.now() + 2 * DAY;
    // Without an event there would be no upload, and so no answer to take the time from.
    await storeEvents(1);
    await sync();
    await firstValueFrom(service.log({}));
    const [{ event }] = await db.read<{ event: string }>({ table: 'telemetry' });
    expect(JSON.parse(event).ets).toBeGreaterThan(Date.now() + DAY);
  });
});
