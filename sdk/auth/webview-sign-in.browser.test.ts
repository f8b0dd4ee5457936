import { of } from 'rxjs';
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { accessTokenOf, HOST, startScripted, type Call, type Reply } from '../api/testing/scripted-platform';
import type { SdkTelemetryService } from '../telemetry/types';
import type { WebviewReturnRule, WebviewSessionProviderConfig } from './types';
import { WebviewLoginSessionProvider } from './webview-login-session-provider';
import { WebviewManualMergeSessionProvider } from './webview-manual-merge-session-provider';
import { WebviewRunner } from './webview-runner';

/** The sign-in window: tests load its pages and close it in the user's place. */
function standInWindow() {
  const loads = new Set<(url: string) => void>();
  const exits = new Set<() => void>();
  const listenTo =
    <T>(listeners: Set<T>) =>
    (listener: T) => {
      listeners.add(listener);
      return () => listeners.delete(listener);
    };
  const visited: string[] = [];
  const close = () => {
    visited.push('closed');
    for (const listener of [...exits]) listener();
  };
  return {
    visited,
    load: (url: string) => [...loads].forEach((listener) => listener(url)),
    isWatched: () => loads.size > 0,
    close,
    window: {
      onLoadStart: listenTo(loads),
      onExit: listenTo(exits),
      navigate: (url: string) => visited.push(url),
      close,
    },
    customTab: vi.fn<(url: string) => Promise<string>>(),
  };
}
const browser = standInWindow();
const runner = () =>
  new WebviewRunner({
    openBrowser: (url) => {
      browser.visited.push(url);
      return browser.window;
    },
    customTabs: { isAvailable: async () => true, launch: browser.customTab, launchInBrowser: browser.customTab },
  });
beforeEach(() => void browser.visited.splice(0));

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

const tokens = { access_token: accessTokenOf('user-1'), refresh_token: 'refresh' };
const session = { ...tokens, userToken: 'user-1' };
const PDATA = encodeURIComponent('{"id":"dev.app"}');

function start(answer: (call: Call) => Reply = () => [200, tokens]) {
  const { api, eventsBus, sdkConfig, calls, events } = startScripted(answer);
  const telemetryService = { buildContext: () => of({ pdata: { id: 'dev.app' } }) } as unknown as SdkTelemetryService;
  const services = { sdkConfig, apiService: api, eventsBusService: eventsBus, telemetryService };
  return {
    calls,
    events,
    login: () => new WebviewLoginSessionProvider(login, config('/merge-login', password), runner(), services).provide(),
    mergeAccount: () => new WebviewManualMergeSessionProvider(merge, runner(), services).provide(),
  };
}

/** Loads one page after the other, each as soon as somebody watches the window. */
async function visit(...paths: string[]) {
  for (const path of paths) {
    await vi.waitFor(() => expect(browser.isWatched()).toBe(true));
    browser.load(HOST + path);
  }
}

describe('signing in', () => {
  it('with a password exchanges the code of the last page for the tokens', async () => {
    const { calls, login } = start();
    const signIn = login();
    await visit('/elsewhere?code=1', '/done', '/done?code=secret+code');
    expect(await signIn).toEqual(session);
    expect(browser.visited).toEqual([`${HOST}/login?client_id=android&pdata=${PDATA}`, 'closed']);
    expect(calls).toMatchObject([{ method: 'POST', path: '/auth/realms/quorvel/protocol/openid-connect/token' }]);
    expect(Object.fromEntries(new URLSearchParams(calls[0].body))).toEqual({
      redirect_uri: `${HOST}/oauth2callback`,
      code: 'secret code',
      grant_type: 'authorization_code',
      client_id: 'android',
    });
  });

  it('by a state takes the session that the platform has prepared', async () => {
    const { calls, login } = start();
    const signIn = login();
    await visit('/state?id=42');
    expect(await signIn).toEqual(session);
    expect(calls).toMatchObject([{ method: 'GET', path: '/v1/sso/create/session?id=42' }]);
  });

  it.each<[string, string, Reply, string]>([
    ['names its reason', '/state-error?error_message=Unknown+teacher', [200, {}], 'Unknown teacher'],
    ['names none', '/state-error?error_message=', [200, {}], 'Server Error'],
    ['refuses the code', '/done?code=1', [400, { error: 'invalid_grant' }], 'Server Error'],
    ['leaves out a token', '/done?code=1', [200, { access_token: 'a' }], 'Server Error'],
  ])('fails when the platform %s', async (_, page, reply, message) => {
    const { login } = start(() => reply);
    const signIn = login();
    visit(page);
    await expect(signIn).rejects.toMatchObject({ code: 'SIGN_IN_ERROR', message });
    expect(browser.visited.at(-1)).toBe('closed');
  });

  it('ends when the user closes the window', async () => {
    const { login } = start();
    const signIn = login();
    await visit('/done');
    browser.close();
    await expect(signIn).rejects.toMatchObject({ code: 'INTERRUPT_ERROR' });
  });

  it('starts again with the parameters of a page that asks for it', async () => {
    const { login } = start();
    const signIn = login();
    await visit('/login?client_id=portal&automerge=1', '/login?client_id=portal&hint=a%26b&pdata=old', '/done?code=1');
    expect(await signIn).toEqual(session);
    const [, closed, second] = browser.visited;
    expect(closed).toBe('closed');
    expect(Object.fromEntries(new URL(second).searchParams)).toEqual({
      hint: 'a&b',
      pdata: '{"id":"dev.app"}',
      client_id: 'android',
    });
  });
});

describe('signing in with Google', () => {
  const page =
    '/google?googleRedirectUrl=' +
    encodeURIComponent('https://accounts.example/auth?x=1&redirect_uri=old') +
    '&redirect_uri=portal&error_callback=portal&state=s';

  it.each<[Record<string, string>, object]>([
    [tokens, session],
    [{ error_message: 'No such account' }, { code: 'SIGN_IN_ERROR', message: 'No such account' }],
    [{}, { code: 'SIGN_IN_ERROR', message: 'Server Error' }],
  ])('goes on in a browser tab that comes back with %o', async (returned, outcome) => {
    browser.customTab.mockResolvedValueOnce(new URLSearchParams(returned).toString());
    const { login } = start();
    const signIn = login().catch((error) => error);
    await visit(page);
    expect(await signIn).toMatchObject(outcome);
    const opened = new URL(browser.customTab.mock.lastCall![0]);
    expect(opened.origin).toBe('https://accounts.example');
    expect(Object.fromEntries(opened.searchParams)).toEqual({
      x: '1',
      state: 's',
      redirect_uri: `${HOST}/oauth2callback`,
      error_callback: `${HOST}/oauth2callback`,
    });
  });
});

describe('accounts to be merged', () => {
  it.each([
    ['AUTO_MIGRATE_SUCCESS', 200],
    ['AUTO_MIGRATE_FAIL', 401],
  ])('at the sign-in end in %s and a session', async (type, status) => {
    vi.spyOn(console, 'error').mockReturnValueOnce();
    const { calls, events, login } = start(({ path }) => [path.startsWith('/migrate') ? status : 200, tokens]);
    const signIn = login();
    await visit('/merge?payload=signed', '/done?code=1');
    expect(await signIn).toEqual(session);
    expect(browser.visited[1]).toBe(`${HOST}/merge-login?client_id=android&pdata=${PDATA}&payload=signed`);
    expect(calls.at(-1)!.path).toBe('/migrate/user/account?client_id=android');
    expect(calls.at(-1)!.headers.get('x-authenticated-user-token')).toBe(tokens.access_token);
    expect(calls.at(-1)!.headers.get('x-authenticated-user-data')).toBe('signed');
    expect(events).toEqual([{ type }]);
  });

  it('by hand are signed in to, unless the user leaves', async () => {
    const { mergeAccount } = start();
    const signIn = mergeAccount();
    await visit('/done?code=1');
    expect(await signIn).toEqual(session);

    const left = mergeAccount();
    visit('/exit');
    await expect(left).rejects.toMatchObject({ code: 'INTERRUPT_ERROR', message: 'EXIT param found' });
    expect(browser.visited.at(-1)).toBe('closed');
  });
});
