import { ANY_RETURN, RETURN_CHANNEL } from '@platform/browser/return';
import { firstValueFrom, of } from 'rxjs';
import { beforeEach, describe, expect, it, onTestFinished, vi } from 'vitest';
import { JWTUtil } from '../api/jwt-util';
import { accessTokenOf, HOST, startScripted, type Call, type Reply } from '../api/testing/scripted-platform';
import type { SdkTelemetryService } from '../telemetry/types';
import type { WebviewReturnRule, WebviewSessionProviderConfig } from './types';
import { WebviewLoginSessionProvider } from './webview-login-session-provider';
import { WebviewManualMergeSessionProvider } from './webview-manual-merge-session-provider';
import { WebviewRunner } from './webview-runner';

/** The window comes back to an app that has been loaded anew: it says so to whoever starts to listen. */
function returnTo(path: string): void {
  // A BroadcastChannel delivers to the other channels of its name and not to itself, so the answer
  // reaches the listener that has asked.
  const channel = new BroadcastChannel(RETURN_CHANNEL);
  // Left open, it would answer the question of a later test with the return of this one.
  onTestFinished(() => channel.close());
  channel.onmessage = ({ data }) => {
    // Answers only when asked: a channel keeps nothing for late listeners, so a message posted at
    // once could be lost.
    if (data === ANY_RETURN) channel.postMessage({ id: 'return', url: HOST + path, referrer: '' });
  };
}

/** The sign-in window: tests load its pages and close it in the user's place. */
function standInWindow() {
  const loads = new Set<(url: string) => void>();
  const exits = new Set<() => void>();
  const listenTo =
    <T>(listeners: Set<T>) =>
    (listener: T) => {
      // The function handed back takes the listener off again; isWatched() tells the truth only if
      // the user of the window calls it.
      listeners.add(listener);
      return () => listeners.delete(listener);
    };
  const visited: string[] = [];
  const close = () => {
    // Recorded before the listeners run, so "closed" stands ahead of whatever they cause. It is
    // the same entry whether the test or the runner closes.
    visited.push('closed');
    for (const listener of [...exits]) listener();
  };
  return {
    visited,
    // Goes over a copy, because a Set also visits what is added during the loop: a listener
    // registered in answer to this page would get the same page again.
    load: (url: string) => [...loads].forEach((listener) => listener(url)),
    isWatched: () => loads.size > 0,
    close,
    window: {
      onLoadStart: listenTo(loads),
      onExit: listenTo(exits),
      // The window reports pages of HOST only. A return rule for another host can therefore never
      // be seen to fit, which the tests with another address rely on.
      tellsOf: (origin: string) => origin === HOST,
      // Goes into the same list as an address opened by openBrowser, so indexes count both kinds,
      // and "closed" as well.
      navigate: (url: string) => visited.push(url),
      close,
    },
    customTab: vi.fn<(url: string) => Promise<string>>(),
  };
}
/**
 * One window for the module, while runner() makes a new WebviewRunner for each provider.
 */
const browser = standInWindow();
const runner = () =>
  new WebviewRunner({
    openBrowser: (url) => {
      browser.visited.push(url);
      return browser.window;
    },
    customTabs: { isAvailable: async () => true, launch: browser.customTab, launchInBrowser: browser.customTab },
  });
// Emptied in place, since the window keeps pushing to this very array. Listeners are not removed
// here.
beforeEach(() => void browser.visited.splice(0));

/**
 * Each name is both the parameter looked for and the key it is resolved to: rule('password',
 * '/done', 'code') asks for /done with a code.
 */
const rule = (type: string, path: string, ...names: string[]): WebviewReturnRule => ({
  type,
  when: { host: HOST, path, params: names.map((name) => ({ key: name, resolveTo: name })) },
});
const config = (path: string, ...rules: WebviewReturnRule[]): WebviewSessionProviderConfig => ({
  target: { host: HOST, path, params: [{ key: 'client_id', value: 'android' }] },
  return: rules,
});
const password = rule('password', '/done', 'code');
const google = rule('google', '/google', 'googleRedirectUrl');
/**
 * The "unknown" rule names /done without a parameter and stands before the password rule, so /done
 * alone fits only a type that leaves the sign-in going, and /done?code=1 must still get through to
 * the password.
 */
const login = config(
  '/login',
  rule('unknown', '/done'),
  password,
  google,
  rule('state', '/state', 'id'),
  rule('state-error', '/state-error', 'error_message'),
  rule('migrate', '/merge', 'payload'),
  rule('reset', '/login'),
);
const merge = config('/merge-login', password, rule('exit', '/exit'));

/**
 * The access token is made for user-1, and the session is expected to name that user although no
 * reply states it separately.
 */
const tokens = { access_token: accessTokenOf('user-1'), refresh_token: 'refresh' };
const session = { ...tokens, userToken: 'user-1' };
const PDATA = '{"id":"dev.app"}';
/** What the window was sent to, by its number: the page and its parameters. */
const visited = (index: number) => {
  // Throws for an entry "closed", so the index must be that of an address. The parameters come out
  // decoded, and of a repeated one only the last is kept.
  const { origin, pathname, searchParams } = new URL(browser.visited[index]);
  return { page: origin + pathname, params: Object.fromEntries(searchParams) };
};
/**
 * Made anew for each sign-in, so a test can only ask for strings here; the method is the one fixed
 * value.
 */
const proof = {
  ...{ state: expect.any(String), nonce: expect.any(String) },
  ...{ code_challenge: expect.any(String), code_challenge_method: 'S256' },
};
/**
 * The S256 challenge of PKCE: the SHA-256 of the verifier in base64url without padding. 32 bytes
 * give 44 base64 characters with exactly one "=" at the end, so replacing a single one is enough
 * and 43 remain.
 */
const hashOf = async (text: string) => {
  const hash = new Uint8Array(await crypto.subtle.digest('SHA-256', new TextEncoder().encode(text)));
  return btoa(String.fromCharCode(...hash))
    .replaceAll('+', '-')
    .replaceAll('/', '_')
    .replace('=', '');
};

function start(answer: (call: Call) => Reply = () => [200, tokens], loginConfig = login) {
  const { api, auth, eventsBus, sdkConfig, preferences, calls, events } = startScripted(answer);
  // Holds just buildContext; the cast hides that anything else of the service would be undefined.
  const telemetryService = { buildContext: () => of({ pdata: { id: 'dev.app' } }) } as unknown as SdkTelemetryService;
  const services = {
    sdkConfig,
    apiService: api,
    authService: auth,
    eventsBusService: eventsBus,
    telemetryService,
    sharedPreferences: preferences,
  };
  return {
    calls,
    events,
    auth,
    // The take-ups get the services of this start() but no provider, like an app that was loaded
    // anew and still has its stored preferences.
    takeUpLogin: () => WebviewLoginSessionProvider.takeUp(services),
    takeUpMerge: () => WebviewManualMergeSessionProvider.takeUp(services),
    login: () =>
      new WebviewLoginSessionProvider(loginConfig, config('/merge-login', password), runner(), services).provide(),
    mergeAccount: () => new WebviewManualMergeSessionProvider(merge, runner(), services).provide(),
  };
}

/** Loads one page after the other, each as soon as somebody watches the window. */
async function visit(...paths: string[]) {
  for (const path of paths) {
    // A page loaded while nobody listens is lost, as load() calls only the present listeners. When
    // no one comes to listen, waitFor gives up and the visit rejects.
    await vi.waitFor(() => expect(browser.isWatched()).toBe(true));
    browser.load(HOST + path);
  }
}

describe('signing in', () => {
  it('with a password exchanges the code of the last page for the tokens', async () => {
    const { calls, login } = start();
    const signIn = login();
    // The first page has a code but the wrong path, the second the path but no code; only the
    // third fits. Its "+" stands for a space, hence "secret code" in the request.
    await visit('/elsewhere?code=1', '/done', '/done?code=secret+code');
    expect(await signIn).toEqual(session);
    expect(visited(0)).toEqual({ page: `${HOST}/login`, params: { client_id: 'android', pdata: PDATA, ...proof } });
    // Nothing but one closing follows the first address: the window is neither sent on nor closed
    // twice.
    expect(browser.visited.slice(1)).toEqual(['closed']);
    expect(calls).toMatchObject([{ method: 'POST', path: '/auth/realms/quorvel/protocol/openid-connect/token' }]);
    // The verifier is random, so it is taken out of the form and checked by its hash.
    const { code_verifier, ...form } = Object.fromEntries(new URLSearchParams(calls[0].body));
    expect(form).toEqual({
      redirect_uri: `${HOST}/oauth2callback`,
      code: 'secret code',
      grant_type: 'authorization_code',
      client_id: 'android',
    });
    // Ties the two halves together: the verifier sent with the code must hash to the challenge
    // that the window was opened with.
    expect(await hashOf(code_verifier)).toBe(visited(0).params['code_challenge']);
  });

  it.each([
    ['sent back', (state: string) => state, true],
    ["somebody else's", () => 'other', false],
  ])('takes a code whose state is %s: %s', async (_, answer, isTaken) => {
    const { calls, login } = start();
    // Turns a failure into a value, so one expectation serves both outcomes and no rejection goes
    // unhandled while the page is being loaded.
    const signIn = login().catch((error) => error);
    // visit() would not do here: its argument would be worked out before the wait, when there is
    // no opened address to read the state from.
    await vi.waitFor(() => expect(browser.isWatched()).toBe(true));
    browser.load(`${HOST}/done?code=1&state=${answer(visited(0).params['state'])}`);
    expect(await signIn).toMatchObject(isTaken ? session : { code: 'SIGN_IN_ERROR' });
    // With a foreign state the code is not even sent to the platform.
    expect(calls).toHaveLength(isTaken ? 1 : 0);
  });

  it.each([
    ['this sign-in', (nonce: string) => ({ nonce }), true],
    ['another one', () => ({ nonce: 'other' }), false],
    ['any', () => ({}), true],
  ])('takes tokens that were made for %s: %s', async (_, payload, isTaken) => {
    // Made while the platform answers, because the nonce is known only after the window has been
    // opened.
    const idToken = () => JWTUtil.createJWToken(payload(visited(0).params['nonce']), 'any');
    const { login } = start(() => [200, { ...tokens, id_token: idToken() }]);
    const signIn = login().catch((error) => error);
    await visit('/done?code=1');
    expect(await signIn).toMatchObject(isTaken ? session : { code: 'SIGN_IN_ERROR' });
  });

  it('asks once more when the line has failed for a moment', async () => {
    let hasFailed = false;
    // Only the first request throws, with the TypeError that fetch uses for a broken connection;
    // the second one gets the tokens.
    const { login } = start(() => {
      if (hasFailed) return [200, tokens];
      hasFailed = true;
      throw new TypeError('Failed to fetch');
    });
    const signIn = login();
    await visit('/done?code=1');
    expect(await signIn).toEqual(session);
  });

  it('by a state takes the session that the platform has prepared', async () => {
    const { calls, login } = start();
    const signIn = login();
    await visit('/state?id=42');
    expect(await signIn).toEqual(session);
    expect(calls).toMatchObject([{ method: 'GET', path: '/v1/sso/create/session?id=42' }]);
  });

  // A token that is no JWT, so no user can be read from it.
  const noJwt = { access_token: 'opaque', refresh_token: 'refresh' };
  // Columns: the title, the page, the reply, the expected message and its detail. No rule of the
  // login config names /oauth2callback, so the last three rows are recognised without one.
  it.each<[string, string, Reply, string, string?]>([
    ['names its reason', '/state-error?error_message=Unknown+teacher', [200, {}], 'Unknown teacher'],
    ['names none', '/state-error?error_message=', [200, {}], 'Server Error'],
    ['refuses the code', '/done?code=1', [400, { error: 'invalid_grant' }], 'Server Error'],
    ['sends no tokens', '/done?code=1', [200, {}], 'Server Error'],
    [
      'sends nothing to refresh with',
      '/done?code=1',
      [200, { access_token: tokens.access_token }],
      'SIGN_IN_INCOMPLETE',
      'refresh_token',
    ],
    ['does not say who it is', '/done?code=1', [200, noJwt], 'SIGN_IN_INCOMPLETE', 'access_token (JWT, sub)'],
    ['lets nobody in', '/oauth2callback?error=access_denied&state=s', [200, {}], 'SIGN_IN_REFUSED'],
    ['is overloaded', '/oauth2callback?error=temporarily_unavailable', [200, {}], 'SIGN_IN_TRY_LATER'],
    ['does not know us', '/oauth2callback?error=invalid_scope', [200, {}], 'SIGN_IN_NOT_SET_UP', 'invalid_scope'],
  ])('fails when the platform %s', async (_, page, reply, message, detail) => {
    const { login } = start(() => reply);
    const signIn = login();
    // Not awaited, so that the expectation below handles the rejection from the start; after a
    // wait it could already have counted as unhandled.
    visit(page);
    await expect(signIn).rejects.toMatchObject({ code: 'SIGN_IN_ERROR', message, detail });
    expect(browser.visited.at(-1)).toBe('closed');
  });

  it('ends when the user closes the window', async () => {
    const { login } = start();
    const signIn = login();
    // Makes sure the window is being watched before it closes; without a code the page does not
    // end the sign-in.
    await visit('/done');
    browser.close();
    await expect(signIn).rejects.toMatchObject({ code: 'INTERRUPT_ERROR' });
  });

  it('starts again with the parameters of a page that asks for it', async () => {
    const { login } = start();
    const signIn = login();
    // The first page carries automerge and starts nothing, or its parameter would show in the
    // second address. The next one does: its hint is carried over, while client_id=portal and
    // pdata=old give way to the app's own values.
    await visit('/login?client_id=portal&automerge=1', '/login?client_id=portal&hint=a%26b&pdata=old', '/done?code=1');
    expect(await signIn).toEqual(session);
    expect(browser.visited[1]).toBe('closed');
    expect(visited(2).params).toEqual({ hint: 'a&b', pdata: PDATA, client_id: 'android', ...proof });
  });
});

describe('a platform at another address than the app', () => {
  const elsewhere = (type: string): WebviewReturnRule => ({
    type,
    when: { host: 'https://elsewhere.example', path: '/done', params: [] },
  });

  it('is told that its way by a password ends where the app can not see it', async () => {
    const { login } = start(undefined, config('/login', elsewhere('password'), elsewhere('state')));
    // No page is loaded: the rule for the password alone, at a host the window does not report, is
    // enough to fail.
    await expect(login()).rejects.toMatchObject({ message: 'SIGN_IN_NOT_SET_UP', detail: 'config/login' });
    expect(browser.visited.at(-1)).toBe('closed');
  });

  it('has ways that end nowhere, and whoever closes the window there learns why', async () => {
    // The password can still be seen to return, so the sign-in begins; only the other way ends out
    // of sight. Closing then gives this message instead of the plain interruption.
    const { login } = start(undefined, config('/login', password, elsewhere('state')));
    const signIn = login();
    await visit('/elsewhere');
    browser.close();
    await expect(signIn).rejects.toMatchObject({ message: 'SIGN_IN_NOT_RETURNED' });
  });
});

describe('signing in with Google', () => {
  // The inner address is encoded as a whole, so its own redirect_uri=old stays apart from the
  // redirect_uri=portal of the page.
  const page =
    '/google?googleRedirectUrl=' +
    encodeURIComponent('https://accounts.example/auth?x=1&redirect_uri=old') +
    '&redirect_uri=portal&error_callback=portal&state=s';

  it.each<[Record<string, string>, object]>([
    [tokens, session],
    [{ error_message: 'No such account' }, { code: 'SIGN_IN_ERROR', message: 'No such account' }],
    [{}, { code: 'SIGN_IN_ERROR', message: 'Server Error' }],
  ])('goes on in a browser tab that comes back with %o', async (returned, outcome) => {
    // The tab hands back a bare query string, not an address.
    browser.customTab.mockResolvedValueOnce(new URLSearchParams(returned).toString());
    const { login } = start();
    const signIn = login().catch((error) => error);
    await visit(page);
    expect(await signIn).toMatchObject(outcome);
    // The mock is shared by the rows and keeps its earlier calls, so the last one counts.
    const opened = new URL(browser.customTab.mock.lastCall![0]);
    expect(opened.origin).toBe('https://accounts.example');
    // x comes from the inner address and state from the page; both given redirect_uri values and
    // the page's error_callback are replaced by the app's callback.
    expect(Object.fromEntries(opened.searchParams)).toEqual({
      x: '1',
      state: 's',
      redirect_uri: `${HOST}/oauth2callback`,
      error_callback: `${HOST}/oauth2callback`,
    });
  });
});

describe('accounts to be merged', () => {
  // Even a merge that is refused, or answered by a page of HTML with status 200, leaves the user
  // signed in; only the event differs.
  it.each([
    ['AUTO_MIGRATE_SUCCESS', 200, tokens],
    ['AUTO_MIGRATE_FAIL', 401, tokens],
    ['AUTO_MIGRATE_FAIL', 200, '<html>Please sign in</html>'],
  ])('at the sign-in end in %s and a session after a reply with %s: %j', async (type, status, body) => {
    vi.spyOn(console, 'error').mockReturnValueOnce();
    // Only the merge request gets the reply of the row, so the exchange of the code succeeds each
    // time.
    const { calls, events, login } = start(({ path }) =>
      path.startsWith('/migrate') ? [status, body] : [200, tokens],
    );
    const signIn = login();
    await visit('/merge?payload=signed', '/done?code=1');
    expect(await signIn).toEqual(session);
    const params = { client_id: 'android', pdata: PDATA, payload: 'signed', ...proof };
    // Index 1 is an address and not "closed": the open window is sent on to the merge page.
    expect(visited(1)).toEqual({ page: `${HOST}/merge-login`, params });
    expect(calls.at(-1)!.path).toBe('/migrate/user/account?client_id=android');
    // The merge comes after the exchange of the code, as it needs the new access token, and
    // carries the payload of the merge page unchanged.
    expect(calls.at(-1)!.headers.get('x-authenticated-user-token')).toBe(tokens.access_token);
    expect(calls.at(-1)!.headers.get('x-authenticated-user-data')).toBe('signed');
    expect(events).toEqual([{ type }]);
  });

  it('at the sign-in are merged although the app was loaded anew while the window was open', async () => {
    const { calls, events, login, takeUpLogin } = start();
    // This sign-in stays pending, like one whose app is gone; the catch takes the rejection that
    // the closing below may bring.
    const former = login().catch(() => undefined);
    await visit('/merge?payload=signed');
    // Waits for the second address, whose state the return must carry.
    await vi.waitFor(() => expect(browser.visited).toHaveLength(2));
    returnTo(`/oauth2callback?code=1&state=${visited(1).params['state']}`);
    expect(await takeUpLogin()).toEqual(session);
    expect(calls.at(-1)!.headers.get('x-authenticated-user-data')).toBe('signed');
    expect(events).toEqual([{ type: 'AUTO_MIGRATE_SUCCESS' }]);
    // The first take-up has used up what was stored, so the same return does not sign in twice.
    expect(await takeUpLogin()).toBeUndefined();
    // Ends the former sign-in, whose listeners would otherwise stay on the shared window.
    browser.close();
    await former;
  });

  it('by hand are signed in to although the app was loaded anew, for the user who has asked for it', async () => {
    const { auth, mergeAccount, takeUpLogin, takeUpMerge } = start();
    // The user who is signed in when the merge begins, and another than the user-1 who signs in
    // through the window.
    const own = { ...tokens, userToken: 'user-2' };
    await firstValueFrom(auth.setSession({ provide: async () => own }));
    const former = mergeAccount().catch(() => undefined);
    await vi.waitFor(() => expect(browser.visited).toHaveLength(1));
    returnTo(`/oauth2callback?code=1&state=${visited(0).params['state']}`);
    // Must leave the return of a merge alone, and what is stored for it too, as the next line
    // still takes it up.
    expect(await takeUpLogin()).toBeUndefined();
    // The session is that of the account signed in to, the note the user who had asked for the
    // merge.
    expect(await takeUpMerge()).toEqual({ session, note: 'user-2' });
    browser.close();
    await former;
  });

  it('by hand are signed in to, unless the user leaves', async () => {
    const { mergeAccount } = start();
    const signIn = mergeAccount();
    await visit('/done?code=1');
    expect(await signIn).toEqual(session);

    const left = mergeAccount();
    // Not awaited, for the rejection to be handled at once.
    visit('/exit');
    await expect(left).rejects.toMatchObject({ code: 'INTERRUPT_ERROR', message: 'EXIT param found' });
    expect(browser.visited.at(-1)).toBe('closed');
  });
});
