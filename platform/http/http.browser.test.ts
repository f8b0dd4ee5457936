/*
 * Checks what `send` hands to `fetch` and what it makes of replies, silence and failures. Some
 * tests replace `fetch`, to read its arguments or to play a server that hangs; others ask a
 * running server, which is told through `/_test/faults` how to answer a path. Time limits are
 * tested on a fake clock, so minutes pass at once.
 */
import { afterEach, expect, inject, test, vi } from 'vitest';
import { send, WithheldError, type HttpRequest } from './index';

// Later tests need the real `fetch` back. This doesn't reset the clock, so the tests with fake
// timers do that themselves.
afterEach(() => vi.restoreAllMocks());

/** What the browser puts on the wire for a request. */
async function onTheWire(request: Partial<HttpRequest>) {
  const fetch = vi.spyOn(globalThis, 'fetch').mockResolvedValue(new Response(''));
  await send({ method: 'POST', url: 'https://example.org/a', ...request });
  // A `Request` built from the same arguments applies the browser's own rules for headers and
  // encodes the body, which the bare arguments wouldn't show.
  const sent = new Request(...(fetch.mock.lastCall as Parameters<typeof fetch>));
  return { url: sent.url, type: sent.headers.get('Content-Type'), headers: sent.headers, bytes: await sent.bytes() };
}
const text = (bytes: Uint8Array) => new TextDecoder().decode(bytes);
const JSON_HEADER = { 'Content-Type': 'application/json' };

// Each row holds a title, the request, the expected body and the expected content type. The form's
// type wins over the caller's header, while `utf8` sets none and leaves the caller's in force.
test.each<[string, Partial<HttpRequest>, string, string | null]>([
  ['an object as JSON', { body: { a: 'ä' } }, '{"a":"ä"}', 'application/json'],
  [
    'form fields, whatever the header says',
    {
      body: { a: 'x y&z', b: 1, c: undefined },
      serializer: 'urlencoded',
      headers: { 'content-type': 'application/json' },
    },
    'a=x+y%26z&b=1',
    'application/x-www-form-urlencoded',
  ],
  ['text', { body: 'नमस्ते', serializer: 'utf8', headers: { 'Content-Type': 'text/csv' } }, 'नमस्ते', 'text/csv'],
  ['a GET without a body', { method: 'GET', body: {}, headers: JSON_HEADER }, '', 'application/json'],
])('sends %s', async (_, request, body, type) => {
  const sent = await onTheWire(request);
  expect(text(sent.bytes)).toBe(body);
  expect(sent.type).toBe(type);
});

// The text stands for one byte per character. Sent as UTF-8 it would grow: 0x8b alone would become
// the two bytes 0xc2 0x8b.
test.each([[Uint8Array.of(0x1f, 0x8b, 0, 0xff)], ['\x1f\x8b\0\xff']])('sends bytes as they are', async (body) => {
  expect([...(await onTheWire({ body, serializer: 'raw' })).bytes]).toEqual([0x1f, 0x8b, 0, 0xff]);
});

test.each([
  ['https://example.org/a', 'https://example.org/a?x=1+2&y=%26'],
  ['https://example.org/a?b=c', 'https://example.org/a?b=c&x=1+2&y=%26'],
  ['https://example.org/a?', 'https://example.org/a?x=1+2&y=%26'],
])('joins parameters to %s', async (url, joined) => {
  expect((await onTheWire({ method: 'GET', url, parameters: { x: '1 2', y: '&' } })).url).toBe(joined);
});

test('headers that a browser keeps for itself, leaves out or can not encode break no request', async () => {
  // The browser silently drops the first two. `undefined` would go out as that very word, and a
  // character above 0xff would make `fetch` throw.
  const headers = {
    'Accept-Encoding': 'gzip',
    Cookie: 'a=b',
    'X-None': undefined as never,
    'X-Name': 'मीरा',
    'X-App-Id': 'app',
  };
  const sent = await onTheWire({ headers });
  expect(sent.headers.get('X-App-Id')).toBe('app');
  expect(sent.headers.has('X-None')).toBe(false);
  // The name travels as its UTF-8 bytes, one character for each, so they are gathered and decoded
  // here.
  expect(text(Uint8Array.from(sent.headers.get('X-Name')!, (c) => c.charCodeAt(0)))).toBe('मीरा');
});

test('answers any reply of a server, and rejects in words when none came', async () => {
  const url = inject('platformUrl') + '/no/such/path';
  expect(await send({ method: 'GET', url, headers: { 'X-App-Id': 'app' } })).toMatchObject({ status: 404 });
  await expect(send({ method: 'GET', url: 'http://127.0.0.1:1/' })).rejects.toThrow(
    '127.0.0.1:1 gave no reply: the connection failed',
  );
});

test('leaves no answer in the cache of the browser, where its tokens would outlive a sign-out', async () => {
  const [platform, path] = [inject('platformUrl'), `/session-${crypto.randomUUID()}`];
  const answeredOnce = { path, method: 'GET', status: 200, body: { refresh_token: 'secret' } };
  await fetch(`${platform}/_test/faults`, { method: 'POST', body: JSON.stringify(answeredOnce) });
  expect((await send({ method: 'GET', url: platform + path })).text).toContain('secret');
  // `force-cache` takes a stored reply, however old, before it asks the server, so a kept token
  // would show up here.
  expect(await (await fetch(platform + path, { cache: 'force-cache' })).text()).not.toContain('secret');
});

test('gives up a connection on which nothing is heard any more, however long the whole takes', async () => {
  vi.useFakeTimers();
  let reply!: ReadableStreamDefaultController;
  vi.spyOn(globalThis, 'fetch').mockImplementation(async (_, { signal } = {}) => {
    const body = new ReadableStream({ start: (controller) => void (reply = controller) });
    // A real `fetch` breaks off the body on abort; the replacement has to do so itself, or the
    // read would hang for ever.
    signal!.addEventListener('abort', () => reply.error(signal!.reason));
    return new Response(body);
  });
  const answer = send({ method: 'GET', url: 'https://example.org/' }).catch((error) => error.message);
  // Three waits of 25 seconds make 75, well past the limit of 30, but each byte starts the count
  // anew. Only the unbroken 30 seconds after the last one end the request.
  for (let i = 0; i < 3; i++) {
    await vi.advanceTimersByTimeAsync(25_000);
    reply.enqueue(new Uint8Array(1));
  }
  await vi.advanceTimersByTimeAsync(30_000);
  expect(await answer).toBe('example.org gave no reply: nothing was heard for 30 seconds');
  vi.useRealTimers();
});

test('a slow line has time to take the whole body; a dead one still ends', async () => {
  vi.useFakeTimers();
  let hasEnded = false;
  vi.spyOn(globalThis, 'fetch').mockImplementation(
    (_, { signal } = {}) => new Promise((_, reject) => signal!.addEventListener('abort', () => reject(signal!.reason))),
  );
  // Each character takes three bytes, so 44,666 of them make 133,998 bytes. The request must still
  // be alive after 134 + 25 = 159 seconds.
  const body = 'क'.repeat(134_000 / 3);
  const sent = send({ method: 'PATCH', url: 'https://example.org/', body }).catch(() => (hasEnded = true));
  await vi.advanceTimersByTimeAsync(134_000 + 25_000);
  expect(hasEnded).toBe(false);
  // Leaves the exact limit open: the request only has to end at some time within ten more minutes.
  await vi.advanceTimersByTimeAsync(10 * 60_000);
  expect(await sent).toBe(true);
  vi.useRealTimers();
});

test('a reply that the browser keeps back is told from a broken line, once that is certain', async () => {
  const path = '/auth/withheld';
  const headers = { 'Access-Control-Allow-Origin': 'https://another.example' };
  // The server does answer, but allows another origin, so the browser hides the reply and `fetch`
  // fails as it would on a broken line.
  const body = JSON.stringify({ path, status: 200, headers, times: 3 });
  await fetch(`${inject('platformUrl')}/_test/faults`, { method: 'POST', body });
  const ask = (method: 'GET' | 'PATCH', asked = path) =>
    send({ method, url: inject('platformUrl') + asked, headers: { 'X-Withheld': '1' } }).catch((error) => error);
  // Another server at the same address lets the app in.
  expect(await ask('GET', '/api/open')).toHaveProperty('status');
  // One failure isn't proof yet; the second GET below is. What is certain for GET doesn't carry
  // over to the first PATCH.
  expect(await ask('GET')).not.toBeInstanceOf(WithheldError);
  const error = await ask('GET');
  expect(error).toBeInstanceOf(WithheldError);
  expect(error.message).toContain(`has to allow ${location.origin} the method GET with the headers x-withheld`);
  expect(await ask('PATCH')).not.toBeInstanceOf(WithheldError);
});
