/*
 * Tests the API service mostly against a scripted platform, where a callback answers each call and
 * the calls, events and stored preferences can be looked at afterwards. The cases cover how
 * replies are read on both platforms, when a request is sent, and how a refused token or session
 * is renewed and the request repeated. The last test talks to a running platform instead, whose
 * address the test setup provides.
 */
import { firstValueFrom } from 'rxjs';
import { describe, expect, inject, it } from 'vitest';
import { ApiKeys, AuthKeys } from '../preference-keys';
import { JWTUtil } from './jwt-util';
import { accessTokenOf, createServices, startScripted, type Call, type Reply } from './testing/scripted-platform';
import { HttpRequestType, Request as SdkRequest } from './types';

const get = (path = '/read') => new SdkRequest.Builder().withType(HttpRequestType.GET).withPath(path);
/**
 * Asks for the API token only; the next helper asks for the user's session as well.
 */
const authorized = () => get().withApiToken(true).build();
const bothTokens = () => get().withApiToken(true).withSessionToken(true).build();

const OK: Reply = [200, { result: 'done' }];
/**
 * Both this and the next reply have status 401, and the body decides what is renewed: this one
 * leads to a new API token, the next to a refreshed session.
 */
const UNAUTHORIZED: Reply = [401, { message: 'Unauthorized' }];
const SESSION_EXPIRED: Reply = [401, { params: { err: 'UNAUTHORIZED_USER' } }];
const isRegistration = ({ path }: Call) => path.endsWith('/credential/register');
const registered = (secret = 'consumer-secret'): Reply => [200, { result: { secret } }];
/**
 * The token that the client should build after registering: its issuer is the producer id, a
 * hyphen and the device id. Comparing it as text needs equal payloads and secrets to give equal
 * tokens.
 */
const apiToken = (secret: string) => `Bearer ${JWTUtil.createJWToken({ iss: 'dev.app-device-1' }, secret)}`;
const count = (calls: Call[], path: string) => calls.filter((call) => call.path.includes(path)).length;
/**
 * Turns a failure into a value, so a test can inspect it; undefined means that the stream
 * succeeded.
 */
const failure = (stream: Parameters<typeof firstValueFrom>[0]) =>
  firstValueFrom(stream).then(
    () => undefined,
    (error) => error,
  );

describe('replies', () => {
  // The columns are platform, reply, the expected part of the outcome, and the event if one is
  // announced. The same 404 counts as a client error on native and as a server error on web, while
  // 401 and 403 come out as the response itself and announce nothing.
  it.each<[string, Reply, object, string?]>([
    ['native', [200, '[1]'], { responseCode: 200, body: [1] }],
    ['native', [200, 'plain text'], { responseCode: 200, body: 'plain text' }],
    ['native', [204, ''], { responseCode: 204 }],
    ['native', [401, { a: 1 }], { responseCode: 401, errorMesg: 'SERVER_ERROR', body: { a: 1 } }],
    ['native', [403, 'null'], { responseCode: 403 }],
    [
      'native',
      [404, { params: { err: 'GONE' } }],
      { code: 'HTTP_CLIENT_ERROR', response: { responseCode: 404, body: { params: { err: 'GONE' } } } },
      'HTTP_CLIENT_ERROR',
    ],
    ['native', [500, {}], { code: 'HTTP_SERVER_ERROR', response: { responseCode: 500 } }, 'HTTP_SERVER_ERROR'],
    ['native', [502, '<html>'], { code: 'NETWORK_ERROR', status: 502 }],
    ['web', [200, { a: 1 }], { responseCode: 200, body: { a: 1 } }],
    ['web', [200, 'plain text'], { code: 'NETWORK_ERROR' }],
    ['web', [204, ''], { code: 'NETWORK_ERROR' }],
    ['web', [403, {}], { responseCode: 403 }],
    ['web', [404, {}], { code: 'HTTP_SERVER_ERROR', response: { responseCode: 404 } }, 'HTTP_SERVER_ERROR'],
  ])('on %s: %j gives %o', async (platform, reply, outcome, event) => {
    const { api, events } = startScripted(() => reply, platform as 'native' | 'web');
    // Success and failure land in one variable, because the table describes both with the same
    // kind of object.
    const result = await firstValueFrom(api.fetch(get().build())).catch((error) => error);
    expect(result).toMatchObject(outcome);
    // The event has to carry the very outcome that the caller gets. Network errors are expected to
    // leave the list empty.
    expect(events).toEqual(event ? [{ type: event, payload: result }] : []);
  });

  it('without one, fails with a network error that names the address', async () => {
    const { api } = startScripted(() => Promise.reject(new TypeError('Failed to fetch')));
    const error = await failure(api.fetch(get().build()));
    expect(error).toMatchObject({ code: 'NETWORK_ERROR', message: expect.stringContaining('/read') });
  });
});

describe('a request', () => {
  it('is sent once, when fetch is called, however many subscribe', async () => {
    const { api, calls } = startScripted(({ path }) => (path === '/fails' ? [500, {}] : OK));
    // Nobody subscribes to this one, yet it has to be sent, and its failure must not surface as an
    // unhandled rejection.
    api.fetch(get('/fails').build());
    const reply = api.fetch(get('/read').build());
    await expect.poll(() => calls.map(({ path }) => path)).toEqual(['/fails', '/read']);
    // Two subscribers share one reply, so the total stays at two calls: one for each fetch.
    await Promise.all([firstValueFrom(reply), firstValueFrom(reply)]);
    expect(calls).toHaveLength(2);
  });

  it('tells who asks, and lets its own headers win', async () => {
    const { api, calls } = startScripted(() => OK);
    await firstValueFrom(api.fetch(get().withHeaders({ Accept: 'text/plain' }).build()));
    expect(Object.fromEntries(calls[0].headers)).toMatchObject({
      'x-channel-id': 'sample-channel',
      'x-app-id': 'dev.app',
      'x-device-id': 'device-1',
      accept: 'text/plain',
    });
  });

  it('goes to its own host where it names one', async () => {
    const { api, calls } = startScripted(() => OK);
    await firstValueFrom(api.fetch(get().withHost('http://box.example:8080').build()));
    expect(calls[0].path).toBe('http://box.example:8080/read');
  });
});

describe('the API token', () => {
  it.each([
    ['none', '', [403, {}] satisfies Reply, null],
    ['an old plain one', 'old', UNAUTHORIZED, 'Bearer old'],
  ])('is obtained when a server refuses it: %s', async (_, stored, refusal, sent) => {
    const { api, calls, preferences } = startScripted((call) => {
      if (isRegistration(call)) return registered();
      // Accepts just the token signed with the newly registered secret, so success proves that the
      // client renewed it.
      return call.headers.get('Authorization') === apiToken('consumer-secret') ? OK : refusal;
    });
    // An empty stored value has to act like no token at all: the first call then carries no
    // Authorization header.
    preferences.values.set(ApiKeys.KEY_API_TOKEN, stored);

    expect(await firstValueFrom(api.fetch(authorized()))).toMatchObject({ responseCode: 200 });
    expect(await firstValueFrom(api.fetch(authorized()))).toMatchObject({ responseCode: 200 });
    const [first, registration] = calls;
    // The first fetch makes three calls (refused read, registration, repeated read) and the second
    // makes one, as it already has the new token.
    expect(calls).toHaveLength(4);
    expect(first.headers.get('Authorization')).toBe(sent);
    expect(registration).toMatchObject({
      method: 'POST',
      path: '/api/api-manager/v1/consumer/dev-consumer/credential/register',
    });
    // The registration is signed with the app's own key and secret, since the device has no
    // accepted token yet.
    expect(registration.headers.get('Authorization')).toBe(
      `Bearer ${JWTUtil.createJWToken({ iss: 'dev-key' }, 'dev-only-not-a-secret')}`,
    );
    expect(JSON.parse(registration.body)).toEqual({
      id: 'drovan.pelma.device.register',
      ver: '1.0',
      ts: expect.stringMatching(/^\d{4}-\d\d-\d\dT\d\d:\d\d:\d\d[+-]\d\d:\d\d$/),
      request: { key: 'dev.app-device-1' },
    });
    // A compact token contains dots, so a value without one can't be the token in its plain form.
    expect(preferences.values.get(ApiKeys.KEY_API_TOKEN)).not.toContain('.');
  });

  it('is renewed once for requests that are refused one after the other', async () => {
    let arrivals = 0;
    const { api, calls } = startScripted(async (call) => {
      if (isRegistration(call)) return registered();
      const isNew = call.headers.get('Authorization') === apiToken('consumer-secret');
      // The refusals are held back by 0, 30, 60, 90 and 120 ms, so late ones can arrive when the
      // token has already been renewed. They must use that token instead of registering again.
      if (!isNew) await new Promise((resolve) => setTimeout(resolve, 30 * arrivals++));
      return isNew ? OK : UNAUTHORIZED;
    });
    const replies = [1, 2, 3, 4, 5].map(() => firstValueFrom(api.fetch(authorized())));
    await Promise.all([...replies, firstValueFrom(api.onInit())]);
    expect(count(calls, 'register')).toBe(1);
    // Five refused reads and five repeated ones; the initialisation that runs alongside adds no
    // read.
    expect(count(calls, '/read')).toBe(10);
  });

  it.each<[string, Reply]>([
    ['that fails', [500, {}]],
    ['without a secret', [200, { result: {} }]],
  ])('stays as it was after a registration %s', async (_, answer) => {
    const { api, events, preferences } = startScripted((call) => (isRegistration(call) ? answer : UNAUTHORIZED));
    preferences.values.set(ApiKeys.KEY_API_TOKEN, 'old');
    expect(await failure(api.fetch(authorized()))).toBeInstanceOf(Error);
    expect(preferences.values.get(ApiKeys.KEY_API_TOKEN)).toBe('old');
    // A 500 passes through two fetches, the registration and the request that needed it, but is
    // announced once. A missing secret raises a plain Error, which has no event.
    expect(events).toHaveLength(answer[0] === 500 ? 1 : 0);
  });

  it('is obtained at the start when there is none, or later when there is no network', async () => {
    let isOnline = false;
    const { api, calls, preferences } = startScripted(() => {
      if (!isOnline) throw new TypeError('Failed to fetch');
      return registered();
    });
    // Has to complete although the registration fails, or a start without a network would be
    // stopped.
    await firstValueFrom(api.onInit());
    expect(preferences.values.get(ApiKeys.KEY_API_TOKEN)).toBeUndefined();
    isOnline = true;
    await firstValueFrom(api.onInit());
    await firstValueFrom(api.onInit());
    // One failed attempt and one registration; the third start finds the stored token and sends
    // nothing.
    expect(calls).toHaveLength(2);
  });
});

describe('a server that always refuses', () => {
  // The three numbers are reads sent, registrations and session refreshes. Two reads mean the
  // first and one repeat. A refusal with a reason of its own, or of a request without tokens, is
  // not repeated.
  it.each<[string, Reply, () => SdkRequest, number, number, number]>([
    ['the API token', UNAUTHORIZED, authorized, 2, 1, 0],
    ['everything', [403, {}], authorized, 2, 1, 0],
    ['the session', SESSION_EXPIRED, bothTokens, 2, 0, 1],
    ['the API token before the session', UNAUTHORIZED, bothTokens, 2, 1, 0],
    ['a request without tokens', [403, {}], () => get().build(), 1, 0, 0],
    ['the user, with a reason', [401, { message: 'Blocked' }], bothTokens, 1, 0, 0],
  ])(
    '%s is asked a bounded number of times and has the last word',
    async (_, refusal, build, sent, renewed, refreshed) => {
      // Registration and refresh succeed here, so it is the repeated read, not the renewal, that
      // ends each case.
      const { api, calls, events, preferences } = startScripted((call) => {
        if (isRegistration(call)) return registered();
        if (call.path.includes('refresh')) return [200, { result: session('new') }];
        return refusal;
      });
      preferences.values.set(AuthKeys.KEY_OAUTH_SESSION, JSON.stringify(session('old')));
      // After the last attempt the stream fails with the server's own status and body, not with an
      // error made up by the client.
      expect(await failure(api.fetch(build()))).toMatchObject({ responseCode: refusal[0], body: refusal[1] });
      expect([count(calls, '/read'), count(calls, 'register'), count(calls, 'refresh')]).toEqual([
        sent,
        renewed,
        refreshed,
      ]);
      expect(events).toEqual([]);
    },
  );

  // Declared below its use, which works because the test bodies run after this block has been set
  // up. The mark keeps the old and new tokens apart.
  const session = (mark: string) => ({ access_token: accessTokenOf('user-1', mark), refresh_token: mark });
});

it('sends nothing for a user while nobody or another one is signed in', async () => {
  const { api, calls, preferences } = startScripted(() => OK);
  expect(await failure(api.fetch(bothTokens()))).toEqual(new Error('No Session Found'));
  const session = { access_token: accessTokenOf('user-1'), refresh_token: 'any', userToken: 'user-1' };
  preferences.values.set(AuthKeys.KEY_OAUTH_SESSION, JSON.stringify(session));
  const ownedBy = (userId: string) => get().withSessionToken(true).withOwner(userId).build();
  expect(await failure(api.fetch(ownedBy('user-2')))).toEqual(new Error('No Session Found'));
  // Checked before the last fetch, which does go out because the owner matches the stored session.
  expect(calls).toEqual([]);
  expect(await failure(api.fetch(ownedBy('user-1')))).toBeUndefined();
});

it('speaks with the platform: registers the device and reads with its token', async () => {
  const { api, preferences } = createServices(inject('platformUrl'));
  await firstValueFrom(api.onInit());
  const stored = preferences.values.get(ApiKeys.KEY_API_TOKEN);
  const request = get('/api/data/v1/system/settings/get/custodianOrgId').withApiToken(true).build();
  expect(await firstValueFrom(api.fetch(request))).toMatchObject({ responseCode: 200 });
  // An unchanged value shows that the read kept the token which the start had stored.
  expect(preferences.values.get(ApiKeys.KEY_API_TOKEN)).toBe(stored);
});
