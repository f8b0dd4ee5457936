/*
 * Runs `shell` in a real browser with its real cache, and puts only `fetch`, and where needed the
 * cache's `put` or the timer, under the test's control. The cache outlives each step, so every
 * answer depends on what the steps before it have left there.
 */
import { afterEach, expect, test, vi } from 'vitest';

// Has to stand before the import, which is therefore a dynamic one: `store.ts` reads this value
// while it loads.
vi.stubGlobal('__APP_FILES__', { hashes: {}, first: [], groups: {} });
const { shell } = await import('./shell');

const readValues = async () => (await shell(new Request('/build-config.json')))!.text();
const serverAnswers = (body: BodyInit, status = 200) =>
  vi.spyOn(window, 'fetch').mockResolvedValue(new Response(body, { status }));

afterEach(() => vi.restoreAllMocks());

test('the server’s build values count, also when they can’t be kept, and else the last ones', async () => {
  serverAnswers('"old"');
  expect(await readValues()).toBe('"old"');

  serverAnswers('<!doctype html><title>Sign in to this network</title>');
  expect(await readValues()).toBe('"old"');

  serverAnswers('"An error."', 500);
  expect(await readValues()).toBe('"old"');

  // The failed `put` leaves "old" in the cache, which is why the broken answer below falls back to
  // "old" and not to "new".
  vi.spyOn(Cache.prototype, 'put').mockRejectedValueOnce(new DOMException('Full', 'QuotaExceededError'));
  serverAnswers('"new"');
  expect(await readValues()).toBe('"new"');

  serverAnswers(new ReadableStream({ start: (body) => body.error(new TypeError('The line broke.')) }));
  expect(await readValues()).toBe('"old"');
});

test('on a slow line the last build values serve this start, and the new ones the next', async () => {
  serverAnswers('"last"');
  await readValues();
  let answer!: (response: Response) => void;
  const asked = vi.spyOn(window, 'fetch').mockReturnValue(new Promise((resolve) => (answer = resolve)));
  // Timers end at once, so the wait for the server is over before its answer is there.
  const patience = vi
    .spyOn(window, 'setTimeout')
    .mockImplementation(((end: (value?: unknown) => void, _: number, value?: unknown) => end(value)) as never);
  expect(await readValues()).toBe('"last"');
  patience.mockRestore();

  answer(new Response('"new"'));
  // From here on the server can't be the source: "new" must have been kept by the request nobody
  // waited for.
  asked.mockRejectedValue(new TypeError('The line broke.'));
  await vi.waitFor(async () => expect(await readValues()).toBe('"new"'));
});
