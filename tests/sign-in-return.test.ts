/*
 * Signs a user in with the app's own script in a real Chromium, against two local servers: one
 * plays the provider, the other serves the app. The provider has to start first, because its
 * address is built into the app's script. `beginSignIn` opens a fresh browser profile and the
 * provider's window, `goOn` submits the form there, and the test then reads the promise that the
 * app's page keeps in `window.outcome`. After a reload or an interruption, `takeUp` fetches the
 * result instead.
 */
import { mkdtempSync, readdirSync, readFileSync, rmSync, statSync } from 'node:fs';
import { createServer, type RequestListener, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { text } from 'node:stream/consumers';
import { chromium, type Page } from '@playwright/test';
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest';
import esbuild from 'esbuild';
import { serviceWorker } from '../tools/app-parts.mjs';
import { returnPage } from '../tools/return-page.mjs';
import { launchOptions } from '../tools/setup.mjs';
import { dictionary } from '../tools/texts.mjs';

/**
 * Letters and hyphens only: URL encoding leaves it unchanged, so the same search finds it in
 * addresses and in files.
 */
const SECRET = 'refresh-token-that-nobody-may-find';
/**
 * The `sub` in the middle part of the access token is where the expected `userToken: 'user-1'`
 * comes from.
 */
const TOKENS = { access_token: `e30.${btoa('{"sub":"user-1"}')}.x`, refresh_token: SECRET };

/** An app of one button, with the SDK's own sign-in. `signIn(page)` begins at that page of the provider. */
const appScript = (provider: string) => `
  import { of } from 'rxjs';
  import { ApiServiceImpl, WebviewLoginSessionProvider } from './sdk';
  const redirectUrl = location.origin + '/oauth2callback';
  const user_authentication = { redirectUrl, authUrl: '/oidc' };
  const api_authentication = { channelId: 'channel', producerId: 'app' };
  const sdkConfig = { platform: 'native', apiConfig: { host: '${provider}', user_authentication, api_authentication } };
  const apiService = new ApiServiceImpl(sdkConfig, { getDeviceID: () => 'device' }, { emit() {} });
  const sharedPreferences = {
    getString: (key) => of(localStorage[key]),
    putString: (key, value) => of(void (localStorage[key] = value)),
  };
  const sdk = { sdkConfig, apiService, sharedPreferences, telemetryService: { buildContext: () => of({}) } };
  const rule = (type, path, key) => ({ type, when: { host: location.origin, path, params: [{ key, resolveTo: key }] } });
  const rules = [rule('password', '/oauth2callback', 'code'), rule('google', '/onwards', 'googleRedirectUrl')];
  window.signIn = (path) => {
    const target = { host: '${provider}', path, params: [{ key: 'redirect_uri', value: redirectUrl }] };
    const session = new WebviewLoginSessionProvider({ target, return: rules }, undefined, undefined, sdk).provide();
    window.outcome = session.catch(({ code }) => ({ code }));
  };
  window.takeUp = () => WebviewLoginSessionProvider.takeUp(sdk);
  document.documentElement.lang = 'ur';
  navigator.serviceWorker.register('/sw.js');`;

const servers: Server[] = [];
/**
 * Both origins stay empty until `beforeAll` has run, so only code that runs later, such as
 * listeners and test bodies, may read them.
 */
let app = '';
let provider = '';

async function serve(host: string, listener: RequestListener): Promise<string> {
  const server = createServer(listener);
  servers.push(server);
  await new Promise<void>((listening) => server.listen(0, '127.0.0.1', listening));
  return `http://${host}:${(server.address() as AddressInfo).port}`;
}

/** A provider that knows nothing of the app but its address: no script in its pages, and no header of ours allowed. */
const answerAsProvider: RequestListener = (request, response) => {
  const { pathname, searchParams } = new URL(request.url!, provider);
  const page = (body: string, headers = {}) =>
    response.writeHead(200, { 'Content-Type': 'text/html', ...headers }).end(body);
  // Without an `action` the form posts to the page's own address, query included, so
  // `redirect_uri` and `state` are there again when the POST arrives.
  const form = '<form method="post"><button>Go on</button></form>';
  const redirect = (to: string, query: Record<string, string>) =>
    // Only the provider can keep its own redirect out of the browser's cache.
    response.writeHead(302, { Location: `${to}?${new URLSearchParams(query)}`, 'Cache-Control': 'no-store' }).end();
  // Null for a request without this parameter, such as the token exchange, which sends its own in
  // the body. Only the branches that lead back to the app use it.
  const back = searchParams.get('redirect_uri')!;
  switch (`${request.method} ${pathname}`) {
    case 'POST /oidc/auth':
      return redirect(back, { code: 'the-code', state: searchParams.get('state')! });
    case 'POST /oidc/token':
      return void text(request).then((body) => {
        const { code, redirect_uri } = Object.fromEntries(new URLSearchParams(body));
        const isValid = code === 'the-code' && redirect_uri === `${app}/oauth2callback`;
        // The app's page asks from another origin and could not read the answer without this
        // header. A refused exchange gets the same body, so the status alone tells the difference.
        response.writeHead(isValid ? 200 : 400, { 'Access-Control-Allow-Origin': app }).end(JSON.stringify(TOKENS));
      });
    case 'GET /to/echoing':
    case 'GET /to/plain':
      // `/to/echoing` becomes the provider's own `/echoing`: the app's `/onwards` receives that
      // address as a parameter and has to lead the window there.
      return redirect(`${app}/onwards`, { googleRedirectUrl: provider + pathname.slice('/to'.length) });
    case 'GET /cut-off':
      // This header cuts the tie between the window and the page that opened it, which then sees
      // the window as closed although it is still open.
      return page(form, { 'Cross-Origin-Opener-Policy': 'same-origin' });
    case 'POST /cut-off':
      return redirect(back, { code: 'the-code', state: searchParams.get('state')! });
    case 'GET /echoing':
      // Without a referrer, the state is all by which the app can recognise this provider.
      // `/plain` is the reverse: it sends no state but leaves the referrer alone.
      return page(form, { 'Referrer-Policy': 'no-referrer' });
    case 'POST /echoing':
      return redirect(back, { ...TOKENS, state: searchParams.get('state') ?? '' });
    case 'POST /plain':
      return redirect(back, TOKENS);
    default:
      return page(form);
  }
};

beforeAll(async () => {
  provider = await serve('localhost', answerAsProvider);
  const stdin = { contents: appScript(provider), resolveDir: '.' };
  const script = await esbuild.build({ stdin, bundle: true, format: 'esm', write: false, logLevel: 'error' });
  // No files are listed for the worker to keep. `write: false` holds the result in memory, so the
  // `sw.js` of a real build isn't overwritten.
  const worker = await esbuild.build({ ...serviceWorker(false, { hashes: {}, first: [], groups: {} }), write: false });
  const files: Record<string, string> = {
    '/': '<script type="module" src="/app.js"></script>',
    '/app.js': script.outputFiles[0].text,
    '/sw.js': worker.outputFiles[0].text,
    '/oauth2callback.html': returnPage(),
  };
  app = await serve('127.0.0.1', ({ url }, response) => {
    const type = url!.endsWith('.js') ? 'text/javascript' : 'text/html';
    // The whole address with its query is looked up, so `/oauth2callback?code=…` matches no entry:
    // if it gets as far as this server, the answer is the page without a script.
    response.writeHead(200, { 'Content-Type': type }).end(files[url!] ?? '<p>A page without a script</p>');
  });
});
afterAll(() => servers.forEach((server) => server.close()));

/** Opens the app in a browser with a folder of its own, and begins a sign-in. */
async function beginSignIn(path: string, serviceWorkers: 'allow' | 'block' = 'allow') {
  const folder = mkdtempSync(join(tmpdir(), 'quorvel-'));
  const phone = await chromium.launchPersistentContext(folder, { ...launchOptions(), serviceWorkers });
  // Runs after a failed test too. The browser has to be closed before its folder can go, even if
  // `traces` has closed it already.
  onTestFinished(async () => {
    await phone.close();
    rmSync(folder, { recursive: true, force: true, maxRetries: 5 });
  });
  const page = phone.pages()[0];
  await page.goto(app);
  // A newly registered worker doesn't control the page at once. With workers blocked there would
  // never be a controller, and this would wait until the time limit.
  if (serviceWorkers === 'allow') await page.waitForFunction(() => navigator.serviceWorker.controller);
  // Listening starts before the call, or the pop-up could be missed. `signIn` returns nothing and
  // leaves its promise in `outcome`, so `evaluate` doesn't wait for the whole sign-in.
  const [popUp] = await Promise.all([page.waitForEvent('popup'), page.evaluate(`signIn('${path}')`)]);
  const visited: string[] = [];
  popUp.on('framenavigated', (frame) => visited.push(frame.url()));
  await popUp.getByRole('button').waitFor();

  /** Where the secret can be read once the browser is closed. */
  const traces = async () => {
    // Once closed, the browser has written out its data and no longer changes the files that are
    // searched.
    await phone.close();
    const paths = readdirSync(folder, { recursive: true }).map((name) => join(folder, String(name)));
    const isFile = (path: string) => statSync(path, { throwIfNoEntry: false })?.isFile();
    const holding = paths.filter((path) => isFile(path) && readFileSync(path).includes(SECRET));
    return [...visited.filter((url) => url.includes(SECRET)), ...holding];
  };
  // `evaluate` waits for the promise in the page, so `outcome()` settles only when the sign-in has
  // ended.
  return { phone, page, popUp, traces, outcome: () => page.evaluate('outcome') };
}

const goOn = (popUp: Page) => popUp.evaluate(() => document.forms[0].submit());

test.each(['allow', 'block'] as const)(
  'a standard provider on another origin signs the user in (service workers: %s)',
  async (serviceWorkers) => {
    const { popUp, outcome, traces } = await beginSignIn('/oidc/auth', serviceWorkers);
    await goOn(popUp);
    expect(await outcome()).toEqual({ ...TOKENS, userToken: 'user-1' });
    expect(await traces()).toEqual([]);
  },
);

test.each([
  ['sends the state back', '/to/echoing'],
  ['only shows where it comes from', '/to/plain'],
])('tokens in the address from a provider that %s reach the app and not the history', async (_, path) => {
  const { popUp, outcome, traces } = await beginSignIn(path);
  await goOn(popUp);
  expect(await outcome()).toEqual({ ...TOKENS, userToken: 'user-1' });
  expect(await traces()).toEqual([]);
});

test.each(['/oidc/auth', '/to/plain'])(
  "a stranger's tab can't end the sign-in at %s, and closing its window interrupts it",
  async (path) => {
    const { phone, popUp, outcome } = await beginSignIn(path);
    const stranger = await phone.newPage();
    // The stranger shares the profile and brings the right code and tokens, but a state that isn't
    // that of the sign-in. Had it been believed, `outcome` would hold tokens instead of the error.
    await stranger.goto(`${app}/oauth2callback?${new URLSearchParams({ ...TOKENS, code: 'the-code', state: 'x' })}`);
    await popUp.close();
    expect(await outcome()).toEqual({ code: 'INTERRUPT_ERROR' });
  },
);

test('an app that was loaded anew meanwhile takes up the sign-in, whose page leads the user back to it', async () => {
  const { page, popUp } = await beginSignIn('/oidc/auth');
  // The reload discards `window.outcome` and whoever was listening for the window's return.
  await page.reload();
  await goOn(popUp);
  await popUp.getByText(dictionary('ur')['SIGN_IN_UNHEARD']).waitFor();
  // The code and the state have gone from the address by now.
  expect(popUp.url()).toBe(`${app}/oauth2callback`);
  const closed = popUp.waitForEvent('close');
  expect(await page.evaluate('takeUp()')).toEqual({ ...TOKENS, userToken: 'user-1' });
  await closed;
  // A sign-in can be taken up once; the second call finds nothing.
  expect(await page.evaluate('takeUp()')).toBeUndefined();
});

test('a window that its site has cut off from the app seems to be closed, and signs the user in all the same', async () => {
  const { page, popUp, outcome } = await beginSignIn('/cut-off');
  expect(await outcome()).toEqual({ code: 'INTERRUPT_ERROR' });
  // Not awaited yet: it can only settle after `goOn` has submitted the form.
  const session = page.evaluate('takeUp()');
  const closed = popUp.waitForEvent('close');
  await goOn(popUp);
  expect(await session).toEqual({ ...TOKENS, userToken: 'user-1' });
  await closed;
});
