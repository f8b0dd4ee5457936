/*
 * Runs the auth service against a scripted platform, whose callback answers each request while
 * `calls`, `events` and `preferences` record what happened. The cases cover the stored session,
 * then a refresh with its failures and its races against a sign-out, then refreshes set off by
 * requests that meet a 401. The last test uses the test platform instead. The service's methods
 * are deferred, so nothing runs until `firstValueFrom` subscribes.
 */
import { firstValueFrom, tap } from 'rxjs';
import { describe, expect, inject, it } from 'vitest';
import { JWTUtil } from '../api/jwt-util';
import { accessTokenOf, createServices, startScripted, type Call, type Reply } from '../api/testing/scripted-platform';
import { HttpRequestType, Request as SdkRequest } from '../api/types';
import { ErrorEventType } from '../events/types';
import { AuthKeys } from '../preference-keys';
import type { OAuthSession } from './types';

/**
 * The answer to a request whose session is no longer accepted. The tests of the stored session
 * send no request, so there it only fills the argument.
 */
const EXPIRED: Reply = [401, { params: { err: 'UNAUTHORIZED_USER' } }];
/**
 * The mark goes into both tokens, so two sessions of the same user can be told apart:
 * `sessionOf('a')` has the refresh token `refresh-a`.
 */
const sessionOf = (mark: string, userToken = 'user-1'): OAuthSession => ({
  access_token: accessTokenOf(userToken, mark),
  refresh_token: `refresh-${mark}`,
  userToken,
});
const provider = (session: OAuthSession) => ({ provide: () => Promise.resolve(session) });
const isRefresh = ({ path }: Call) => path === '/auth/v1/refresh/token';
const pause = (milliseconds: number) => new Promise((resolve) => setTimeout(resolve, milliseconds));
/**
 * Asks for the session token to be sent along, so the script can tell by the header whether the
 * old or the renewed session was used.
 */
const read = () =>
  new SdkRequest.Builder().withType(HttpRequestType.GET).withPath('/read').withSessionToken(true).build();

describe('the session', () => {
  it('is kept encrypted from the sign-in to the sign-out', async () => {
    const { auth, preferences } = startScripted(() => EXPIRED);
    expect(await firstValueFrom(auth.getSession())).toBeUndefined();
    await firstValueFrom(auth.setSession(provider(sessionOf('a'))));
    expect(await firstValueFrom(auth.getSession())).toEqual(sessionOf('a'));
    // Looks at the raw preference: neither the token nor a field name of the JSON may be legible
    // in it.
    expect(preferences.values.get(AuthKeys.KEY_OAUTH_SESSION)).not.toMatch(/refresh-a|access_token/);
    await firstValueFrom(auth.resignSession());
    expect(await firstValueFrom(auth.getSession())).toBeUndefined();
    // A sign-out overwrites the value and leaves the key in place.
    expect(preferences.values.get(AuthKeys.KEY_OAUTH_SESSION)).toBe('');
  });

  it('of an older version is read, and one whose key is lost is none', async () => {
    const { auth, preferences } = startScripted(() => EXPIRED);
    // Put there as plain JSON, past the encryption, which reading has to accept as well.
    preferences.values.set(AuthKeys.KEY_OAUTH_SESSION, JSON.stringify(sessionOf('plain')));
    expect(await firstValueFrom(auth.getSession())).toEqual(sessionOf('plain'));
    await firstValueFrom(auth.setSession(provider(sessionOf('a'))));
    const stored = preferences.values.get(AuthKeys.KEY_OAUTH_SESSION)!;
    // Swaps the end of the encrypted text for other characters of the same length, so it can't be
    // decrypted. Reading must then give no session instead of failing.
    preferences.values.set(AuthKeys.KEY_OAUTH_SESSION, stored.slice(0, -8) + 'AAAAAAA=');
    expect(await firstValueFrom(auth.getSession())).toBeUndefined();
  });

  it('stays as it was when a sign-in fails', async () => {
    const { auth } = startScripted(() => EXPIRED);
    await firstValueFrom(auth.setSession(provider(sessionOf('a'))));
    // The provider fails before `setSession` queues its write, so the stored session isn't
    // touched.
    const failing = { provide: () => Promise.reject(new Error('left')) };
    await expect(firstValueFrom(auth.setSession(failing))).rejects.toThrow('left');
    expect(await firstValueFrom(auth.getSession())).toEqual(sessionOf('a'));
  });
});

describe('a refresh', () => {
  it.each([
    ['f:realm:user-2', 'user-2'],
    ['user-2', 'user-2'],
    ['realm:user-2', 'realm:user-2'],
    ['f:realm:group:user-2', 'f:realm:group:user-2'],
  ])('keeps all that the server sends and takes the user from the subject %s', async (sub, userToken) => {
    // `expires_in` stands for fields that the service doesn't use itself but has to keep. The
    // reply has no `userToken`, so the expected one must come from `sub`: `f:realm:user-2` gives
    // `user-2`, while the two-part and four-part subjects stay whole.
    const result = { expires_in: 60, access_token: JWTUtil.createJWToken({ sub }, 'any'), refresh_token: 'next' };
    const { auth, calls } = startScripted(() => [200, { result }]);
    await firstValueFrom(auth.setSession(provider(sessionOf('old'))));
    await firstValueFrom(auth.refreshSession());
    expect(await firstValueFrom(auth.getSession())).toEqual({ ...result, userToken });
    // The first call is already the refresh, since storing a session sends nothing. It carries the
    // token of the stored session as a form, not as JSON.
    expect(calls[0].body).toBe('refresh_token=refresh-old');
    expect(calls[0].headers.get('Content-Type')).toBe('application/x-www-form-urlencoded');
  });

  it.each([[undefined], ['new']])('keeps the proof for the sign-out, unless the server sends %s', async (id_token) => {
    // `exchangeTokens` lays the reply over the old id token. A reply without one therefore keeps
    // `old`, and `new` replaces it.
    const { auth } = startScripted(() => [200, { result: { ...sessionOf('renewed'), id_token } }]);
    await firstValueFrom(auth.setSession(provider({ ...sessionOf('old'), id_token: 'old' })));
    await firstValueFrom(auth.refreshSession());
    expect(await firstValueFrom(auth.getSession())).toEqual({
      ...sessionOf('renewed'),
      id_token: id_token ?? 'old',
    });
  });

  it.each<[string, Reply, object, ErrorEventType[]]>([
    [
      'refuses',
      [400, { params: { err: 'INVALID_GRANT' } }],
      { code: 'AUTH_TOKEN_REFRESH_ERROR' },
      [ErrorEventType.HTTP_CLIENT_ERROR, ErrorEventType.AUTH_TOKEN_REFRESH_ERROR],
    ],
    [
      'sends no tokens',
      [200, { result: { access_token: 'a.b.c' } }],
      { code: 'NETWORK_ERROR', message: 'No token found in server response' },
      [],
    ],
    [
      'says that it has failed',
      [200, { params: { status: 'failed', err: 'DB_ERROR' }, responseCode: 'SERVER_ERROR', result: {} }],
      { code: 'HTTP_SERVER_ERROR' },
      [],
    ],
    [
      'refuses with status 200',
      [200, { params: { status: 'failed', err: 'INVALID_GRANT' }, responseCode: 'CLIENT_ERROR', result: {} }],
      { code: 'AUTH_TOKEN_REFRESH_ERROR' },
      [ErrorEventType.AUTH_TOKEN_REFRESH_ERROR],
    ],
    ['is not the platform', [200, '<html>Welcome to our hotspot'], { code: 'NETWORK_ERROR' }, []],
    ['has a fault', [500, {}], { code: 'HTTP_SERVER_ERROR' }, [ErrorEventType.HTTP_SERVER_ERROR]],
  ])('leaves the session as it was when the server %s', async (_, reply, error, eventTypes) => {
    // Each row gives a reply, the error of the refresh and the events in their order. Only a
    // refusal of the token emits AUTH_TOKEN_REFRESH_ERROR, be it with status 400 or with 200 and a
    // client error in the body. Missing tokens, a server error or a foreign page must not look
    // like one, or a bad connection could sign the user out.
    const { auth, events } = startScripted(() => reply);
    await firstValueFrom(auth.setSession(provider(sessionOf('old'))));
    await expect(firstValueFrom(auth.refreshSession())).rejects.toMatchObject(error);
    expect(events.map(({ type }) => type)).toEqual(eventTypes);
    // This holds for a refusal too: the service reports it and leaves the session in place.
    expect(await firstValueFrom(auth.getSession())).toEqual(sessionOf('old'));
  });

  it('of nobody is refused without a call', async () => {
    const { auth, calls, events } = startScripted(() => EXPIRED);
    await expect(firstValueFrom(auth.refreshSession())).rejects.toMatchObject({
      code: 'NO_ACTIVE_SESSION',
      message: 'No Active Sessions found',
    });
    // The refresh stops before its request when there is no refresh token, and that counts as no
    // refusal, so no event is emitted either.
    expect([calls, events]).toEqual([[], []]);
  });

  it.each([
    ['signed out', undefined],
    ['signed in as somebody else', sessionOf('b', 'user-2')],
  ])('does not bring back a user who has %s meanwhile', async (_, next) => {
    // The user changes while the server is still working on its reply. This can finish because the
    // refresh doesn't hold the queue of writes during its request. Afterwards `requireActive`
    // finds another refresh token, or none, and the renewed session is dropped.
    const { auth } = startScripted(async () => {
      await firstValueFrom(next ? auth.setSession(provider(next)) : auth.resignSession());
      return [200, { result: sessionOf('renewed') }];
    });
    await firstValueFrom(auth.setSession(provider(sessionOf('old'))));
    await expect(firstValueFrom(auth.refreshSession())).rejects.toMatchObject({ code: 'NO_ACTIVE_SESSION' });
    expect(await firstValueFrom(auth.getSession())).toEqual(next);
  });

  it.each([
    ['signed out', undefined],
    ['signed in as somebody else', sessionOf('b', 'user-2')],
  ])('that is refused to a user who has %s meanwhile signs nobody out', async (_, next) => {
    // The same race with a refusal as its outcome. The refused token belongs to a session that is
    // gone, so the error becomes NO_ACTIVE_SESSION.
    const { auth, events } = startScripted(async () => {
      await firstValueFrom(next ? auth.setSession(provider(next)) : auth.resignSession());
      return [400, { params: { err: 'INVALID_GRANT' } }];
    });
    await firstValueFrom(auth.setSession(provider(sessionOf('old'))));
    await expect(firstValueFrom(auth.refreshSession())).rejects.toMatchObject({ code: 'NO_ACTIVE_SESSION' });
    // The 400 itself is still reported, but no AUTH_TOKEN_REFRESH_ERROR follows, as it would
    // concern whoever is signed in now.
    expect(events.map(({ type }) => type)).toEqual([ErrorEventType.HTTP_CLIENT_ERROR]);
  });

  it('is not stored over a sign-out', async () => {
    let signOut: Promise<void> | undefined;
    const { auth, calls, preferences } = startScripted(() => [200, { result: sessionOf('renewed') }]);
    await firstValueFrom(auth.setSession(provider(sessionOf('old'))));
    // Kept so that the replacement can still do the real read.
    const { getString } = preferences;
    // The user signs out right after the look whether somebody is still signed in.
    preferences.getString = (key) =>
      getString(key).pipe(
        tap(() => {
          // There are no calls yet when the refresh first reads the session, so this fires at the
          // read after the reply, inside the queued turn. `??=` keeps it to one sign-out. It isn't
          // awaited here, because it has to wait for that very turn to end.
          if (calls.length) signOut ??= firstValueFrom(auth.resignSession());
        }),
      );
    // The refresh succeeds and stores its session. The sign-out comes next in the queue and clears
    // it; outside the queue, the slower encrypted write could land last and bring the user back.
    await firstValueFrom(auth.refreshSession());
    await signOut;
    expect(await firstValueFrom(auth.getSession())).toBeUndefined();
  });
});

describe('five requests that meet an expired session', () => {
  /** The replies come one after the other, the last ones when the refresh is over. */
  const sendFive = async (refreshed: Reply) => {
    // Counts the requests with the old token, so that their 401s are sent after 0, 25, 50, 75 and
    // 100 ms.
    let arrivals = 0;
    const sdk = startScripted(async (call) => {
      // Answered without a pause, so that the later 401s find the refresh already done.
      if (isRefresh(call)) return refreshed;
      if (call.headers.get('X-Authenticated-User-Token') === sessionOf('new').access_token) return [200, {}];
      await pause(25 * arrivals++);
      return EXPIRED;
    });
    await firstValueFrom(sdk.auth.setSession(provider(sessionOf('old'))));
    // `allSettled` waits for all five, even when the first has failed.
    const outcomes = await Promise.allSettled([1, 2, 3, 4, 5].map(() => firstValueFrom(sdk.api.fetch(read()))));
    return { ...sdk, outcomes };
  };

  it('cause one refresh and all succeed', async () => {
    const { outcomes, calls } = await sendFive([200, { result: sessionOf('new') }]);
    expect(outcomes.map(({ status }) => status)).toEqual(Array(5).fill('fulfilled'));
    // Requests that learn of the expiry after the refresh must go on with the new session instead
    // of renewing it again.
    expect(calls.filter(isRefresh)).toHaveLength(1);
  });

  it('sign the user out once when the refresh is refused', async () => {
    const { outcomes, calls, events } = await sendFive([400, { params: { err: 'INVALID_GRANT' } }]);
    for (const outcome of outcomes) expect(outcome).toMatchObject({ reason: { code: 'AUTH_TOKEN_REFRESH_ERROR' } });
    // Sharing a running refresh isn't enough here, since some 401s come after it has ended. The
    // service remembers the refusal of this refresh token for 10,000 ms, far longer than the 100
    // ms of the last reply, and throws the same error without a request or a second event.
    expect(calls.filter(isRefresh)).toHaveLength(1);
    expect(events.filter(({ type }) => type === ErrorEventType.AUTH_TOKEN_REFRESH_ERROR)).toHaveLength(1);
  });
});

it('speaks with the platform: a session that it no longer accepts is refreshed there', async () => {
  const host = inject('platformUrl');
  // `fetch` follows the redirects of the sign-in, so the final address carries the tokens in its
  // query.
  const page = await fetch(`${host}/google/sign-in?account=meera.joshi&redirect_uri=${host}/oauth2callback`);
  const tokens = new URL(page.url).searchParams;
  const { api, auth } = createServices(host);
  // Joins an access token made by the test with a refresh token from the platform: the first has
  // to be turned down, the second can still be exchanged.
  const stale = { ...sessionOf('stale'), refresh_token: tokens.get('refresh_token')! };
  await firstValueFrom(auth.setSession(provider(stale)));

  // The path needs the bare user id, so a prefix such as `f:realm:` is cut from the subject.
  const request = new SdkRequest.Builder()
    .withType(HttpRequestType.GET)
    .withPath(`/api/user/v2/read/${JWTUtil.getJWTPayload(tokens.get('access_token')!)['sub']}`.replace(/f:.*:/, ''))
    .withApiToken(true)
    .withSessionToken(true)
    .build();
  expect(await firstValueFrom(api.fetch(request))).toMatchObject({ responseCode: 200 });
  // The request alone would succeed with an accepted token, so this shows that a refresh took
  // place and was stored.
  expect((await firstValueFrom(auth.getSession()))?.access_token).not.toBe(stale.access_token);
});
