/*
 * Checks which addresses `openBrowser` and `customTabs` accept, what their windows report and how
 * a closed window serves again. The spy on `window.open` still opens real windows, and its last
 * result is the handle by which a test waits for a page, speaks as that page or closes it as the
 * user would.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { customTabs, openBrowser } from './index';

const page = (path: string) => `${location.origin}/${path}`;
const START = page('package.json');
const open = vi.spyOn(window, 'open');
/** The window that was opened last. Its page is of our origin, so that the test can play its script. */
const opened = () => open.mock.results.at(-1)!.value as Window & { eval(script: string): void };
/**
 * The script runs inside the opened window, which makes that window the message's `source`; sent
 * from here, it would be dropped.
 */
const say = (url: string, type = 'quorvel-browser') =>
  opened().eval(`opener.postMessage(${JSON.stringify({ type, url })}, '*')`);
const loaded = (url = START) => vi.waitFor(() => expect(opened().location.href).toBe(url), { timeout: 5000 });

// A window that is closed for good can't serve as the next test's spare. A refused one has left
// null here, hence the `?.`.
afterEach(() => {
  for (const { value } of open.mock.results) value?.close();
  open.mockClear();
});

test('reports the pages in its window and what they say, nothing that others say, and the end', async () => {
  const browser = openBrowser(START, '_blank', 'zoom=no,clearcache=yes');
  const heard: string[] = [];
  const stop = browser.onLoadStart((url) => heard.push(url));
  // Runs after the first listener, so `last` is still noted before `stop` removes that one, and
  // `unheard` is not.
  browser.onLoadStart((url) => url === page('last') && stop());
  browser.onExit(() => heard.push('exit'));
  await vi.waitFor(() => expect(heard).toEqual([START]));
  window.postMessage({ type: 'quorvel-browser', url: page('forged') }, '*');
  say(page('other'), 'another message');
  say(page('oauth2callback?code=1'));
  say(page('last'));
  say(page('unheard'));
  await vi.waitFor(() => expect(heard.length).toBe(3));
  opened().close();
  await vi.waitFor(() => expect(heard).toEqual([START, page('oauth2callback?code=1'), page('last'), 'exit']));
});

test('a window that was closed serves the next page, which no tap allows to open', async () => {
  const first = openBrowser(START, '_blank');
  await loaded();
  first.close();
  const heard = vi.fn();
  const second = openBrowser(page('tsconfig.json'), '_blank');
  second.onLoadStart(heard);
  await loaded(page('tsconfig.json'));
  // Closing twice must do nothing, as the window belongs to `second` by now.
  first.close();
  say(page('done'));
  await vi.waitFor(() => expect(heard).toHaveBeenCalledWith(page('done')));
  // `START` was still showing when `second` took the window over, and must not count as its page.
  expect(heard).not.toHaveBeenCalledWith(START);
  expect(open).toHaveBeenCalledTimes(1);
  second.close();
  // The closed window lingers for 1500 ms, longer than `waitFor` waits by default.
  await vi.waitFor(() => expect(opened().closed).toBe(true), { timeout: 5000 });
});

// The uses begin at 0, 1000 and 2000 ms. Were the first close's timer of 1500 ms not cancelled, it
// would close the window before the third use.
test('a window that serves again waits as long as before for the next page', () => {
  vi.useFakeTimers();
  for (let page = 0; page < 3; page++) {
    openBrowser(START, '_blank').close();
    vi.advanceTimersByTime(1000);
  }
  vi.useRealTimers();
  expect(open).toHaveBeenCalledTimes(1);
});

test.each([
  ['_blank', 'javascript:alert(1)'],
  ['_system', 'javascript:alert(1)'],
  ['_system', 'file:///device/internal/a.html'],
  ['_blank', 'mailto:support@example.org'],
  ['_system', 'www.example.org'],
] as const)('opens in %s no %s', (target, url) => {
  expect(() => openBrowser(url, target)).toThrow(`This address can't be opened: ${url}`);
  expect(open).not.toHaveBeenCalled();
});

test.each([
  ['_blank', 'toolbar=yes'],
  ['_system', ''],
] as const)('foreign pages in %s can not reach the app', async (target, options) => {
  openBrowser(START, target, options);
  await loaded();
  expect(opened().opener).toBeNull();
});

test('says so when the browser refuses the window', async () => {
  open.mockReturnValueOnce(null);
  expect(() => openBrowser(START, '_blank')).toThrow('Allow pop-ups');
});

test('a page out of sight needs no window', async () => {
  const browser = openBrowser(START, '_blank', 'zoom=no,hidden=yes');
  const heard = vi.fn();
  browser.onLoadStart(heard);
  await vi.waitFor(() => expect(heard).toHaveBeenCalledWith(START));
  browser.close();
  expect(open).not.toHaveBeenCalled();
  expect(document.querySelector('iframe')).toBeNull();
});

test('a sign-in tab answers the query of the page to which it was to return, or that it was closed', async () => {
  // As it brings its own `state`, the address is opened unchanged and `loaded(url)` can match it.
  const url = `${START}?redirect_uri=${encodeURIComponent(page('back'))}&state=s`;
  const answer = customTabs.launch(url);
  await loaded(url);
  // Its path differs from that of `redirect_uri`, so the wait goes on.
  say(page('choose?account=1'));
  say(page('back?access_token=a%20b&refresh_token=c'));
  expect(await answer).toBe('access_token=a%20b&refresh_token=c');

  const closed = customTabs.launchInBrowser(url);
  await loaded(url);
  opened().close();
  await expect(closed).rejects.toThrow('The sign-in window was closed.');
});
