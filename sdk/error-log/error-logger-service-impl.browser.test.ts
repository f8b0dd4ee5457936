/*
 * Runs the logger together with its sync handler on a database, while preferences, network and
 * `fetch` are fakes that read and write the variables below. A test sets `network`, `failsAt`,
 * `failure` or `answer`, logs errors, and then checks the sent batches, the rows left in
 * `error_stack` and `lastAttempt`. The clock stays real: `attemptedAgo` moves the last attempt
 * into the past instead. `beforeEach` empties the table and resets the variables, so that no test
 * inherits the state of another.
 */
import { firstValueFrom, of, throwError } from 'rxjs';
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { NetworkError, type Request } from '../api/types';
import type { SdkConfig } from '../config';
import { DbServiceImpl } from '../db/db-service-impl';
import { DB_VERSION, migrations } from '../db/migrations';
import type { DbService } from '../db/types';
import { NetworkStatus } from '../device/types';
import { ErrorLoggerServiceImpl } from './error-logger-service-impl';
import { ErrorStackSyncHandler } from './error-stack-sync-handler';

const MINUTE = 60_000;

interface Log {
  appver: string;
  pageid: string;
  ts: number;
  log: string;
}

const db: DbService = new DbServiceImpl({ dbName: 'error-log.db' }, DB_VERSION, migrations);
let service: ErrorLoggerServiceImpl;
let lastAttempt: string;
let network: NetworkStatus;
let batches: Log[][];
let requests: Request[];
/**
 * How many requests succeed before `fetch` fails: 0 refuses the first batch, 1 the second,
 * undefined none.
 */
let failsAt: number | undefined;
let failure: Error;
let answer: object | string;

beforeAll(() => db.init());

beforeEach(async () => {
  await db.execute('DELETE FROM error_stack');
  vi.spyOn(console, 'error').mockReturnValue();
  lastAttempt = '';
  network = NetworkStatus.ONLINE;
  batches = [];
  requests = [];
  failsAt = undefined;
  failure = new Error('refused');
  answer = {};
  const appInfo = { getVersionName: () => '1.2' } as never;
  const fetch = (request: Request) => {
    // A refused request isn't recorded, so the count stays at `failsAt` and a further request
    // would be refused too.
    if (requests.length === failsAt) return throwError(() => failure);
    requests.push(request);
    batches.push((request.body as { request: { logs: Log[] } }).request.logs);
    return of({ responseCode: 200, body: answer });
  };
  service = new ErrorLoggerServiceImpl(
    { getSystemSettings: () => of({ value: `{"frequency":${60 * MINUTE},"bandwidth":10}` }) },
    db,
    appInfo,
    {
      getString: () => of(lastAttempt),
      // Assigns as soon as it is called, and emits undefined so that `firstValueFrom` has a value
      // to resolve with.
      putString: (_key: string, value: string) => of(void (lastAttempt = value)),
    } as never,
    new ErrorStackSyncHandler(
      db,
      {
        errorLoggerConfig: { errorLoggerApiPath: '/logs' },
        apiConfig: { api_authentication: { producerId: 'prod' } },
      } as SdkConfig,
      { getDeviceID: () => 'did', getDeviceSpec: () => of({ os: 'x' }) } as never,
      appInfo,
      { fetch } as never,
      {
        // A getter, so that a test can still change `network` after the service has been built.
        get networkStatus$() {
          return of(network);
        },
      },
    ),
  );
});
afterEach(() => {
  vi.restoreAllMocks();
});

/**
 * Starts all the calls at once, so they overlap. The numbering begins at 0 again with each call.
 */
const logErrors = (count: number) =>
  Promise.all(
    Array.from({ length: count }, (_, i) =>
      firstValueFrom(service.logError({ pageId: 'home', stacktrace: `at ${i}` })),
    ),
  );
const stored = async () => (await db.read({ table: 'error_stack' })).length;
const attemptedAgo = (minutes: number) => (lastAttempt = String(Date.now() - minutes * MINUTE));

test('errors wait for a full period from the first start, then go out together in batches', async () => {
  await firstValueFrom(service.onInit());
  const firstStart = lastAttempt;
  await firstValueFrom(service.onInit());
  expect(lastAttempt).toBe(firstStart);
  await logErrors(24);
  attemptedAgo(59);
  await logErrors(1);
  // 59 of the 60 minutes have passed, so the 24 errors and the one after them are still stored.
  expect([requests.length, await stored()]).toEqual([0, 25]);

  attemptedAgo(61);
  const due = Date.now();
  await firstValueFrom(service.logError({}));
  // The error that sets off the sending is stored first and goes along: 25 + 1 = 26 rows, in
  // batches of 10.
  expect(batches.map((logs) => logs.length)).toEqual([10, 10, 6]);
  expect(batches[0][1]).toEqual({ appver: '1.2', pageid: 'home', ts: expect.any(Number), log: 'at 1' });
  expect(requests[0]).toMatchObject({
    path: '/logs',
    withApiToken: true,
    body: {
      request: {
        pdata: { id: 'prod', pid: 'quorvel.android', ver: '1.2' },
        context: { did: 'did', spec: { os: 'x' } },
      },
    },
  });
  expect(await stored()).toBe(0);
  expect(Number(lastAttempt)).toBeGreaterThanOrEqual(due);
});

test('errors logged at the same time are sent once', async () => {
  attemptedAgo(61);
  await logErrors(5);
  const sent = batches.flat().map(({ log }) => log);
  expect(new Set(sent).size).toBe(sent.length);
  // How many go out depends on what was stored when the sending read the table; the rest must
  // still be there.
  expect(sent.length + (await stored())).toBe(5);
});

test('a batch that the server would never take holds up no others', async () => {
  await logErrors(24);
  [failsAt, failure] = [0, new NetworkError('<html>Too large</html>', 413)];
  attemptedAgo(61);
  await logErrors(1);
  // The refused batch of 10 is dropped and ends this attempt: 25 - 10 = 15 wait for the next one.
  expect(await stored()).toBe(15);
});

test.each([
  { name: 'offline', status: NetworkStatus.OFFLINE, left: 25 },
  { name: 'a refused second batch', failing: 1, left: 15 },
  { name: 'the sign-in page of a public network', body: '<html>Please sign in</html>', left: 25 },
  { name: "a gateway's JSON", body: { message: 'no route matched' }, left: 25 },
])('$name: what was not sent waits another period', async ({ status, failing, body, left }) => {
  await logErrors(24);
  network = status ?? network;
  failsAt = failing;
  answer = body ?? answer;
  attemptedAgo(61);
  await logErrors(1);
  expect(await stored()).toBe(left);
  // The attempt counts although it failed; otherwise each further error would try again at once.
  expect(Date.now() - Number(lastAttempt)).toBeLessThan(MINUTE);
});
