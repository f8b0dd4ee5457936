/*
 * Drives the launch queue through the calls that the app makes, and checks what `getActions`
 * answers and what the splash shows. Links and files get in by `queueLaunchAction`, or from the
 * page's address, which `takeLaunchLink` turns into actions. `waiting` is more than a look: it
 * hands the actions out, so a second call answers only what has come since. The queue lies in
 * local storage and the record of what was handed out in the module; the tests share both.
 */
import { beforeEach, expect, test } from 'vitest';
import { countStart, queueLaunchAction, showSplashContent, splashScreen, takeLaunchLink } from './index';
import { INBOX } from './received';

const FOLDER = crypto.randomUUID();

const waiting = async () => JSON.parse(await splashScreen.getActions());
const link = (url: string) => ({ type: 'DEEPLINK' as const, payload: { url } });

// Files outlast `clearPrefs`, so a test that queues one has to read it with `waiting`, or the next
// test gets it.
beforeEach(() => splashScreen.clearPrefs());

test('actions are handed out once, in their order, and one that comes meanwhile is not lost', async () => {
  queueLaunchAction(link('https://example.org/a'));
  queueLaunchAction({ type: 'IMPORT', payload: { filePath: '/device/internal/b.vkar' } });
  expect(await waiting()).toEqual([
    link('https://example.org/a'),
    { type: 'IMPORT', payload: { filePath: '/device/internal/b.vkar' } },
  ]);
  expect(await waiting()).toEqual([]);
  // Queued after the last hand-out, so `markImportDone` must leave it: that drops by id, and only
  // what was handed out.
  queueLaunchAction(link('https://example.org/c'));
  await splashScreen.markImportDone();
  expect(await waiting()).toEqual([link('https://example.org/c')]);
});

test('a start is reported once, before what has opened the app', async () => {
  queueLaunchAction(link('https://example.org/a'));
  countStart();
  expect(await waiting()).toEqual([
    { type: 'TELEMETRY', payload: { eid: 'IMPRESSION' } },
    { type: 'TELEMETRY', payload: { eid: 'INTERACT' } },
    link('https://example.org/a'),
  ]);
  expect(await waiting()).toEqual([]);
});

test.each([
  ['/play/content/do_1?channel=x', true],
  ['/tabs/courses', false],
  ['/?utm_source=x', false],
])('the first address %s is a link into the app: %s', async (path, isLink) => {
  const before = location.href;
  history.replaceState(null, '', path);
  const address = location.href;
  takeLaunchLink((screen) => screen.startsWith('/tabs/'));
  // Taken before the address is put back: `takeLaunchLink` sets it to `/` only when it has found
  // an action.
  const { pathname } = location;
  history.replaceState(null, '', before);
  expect(await waiting()).toEqual(isLink ? [link(address)] : []);
  expect(pathname).toBe(isLink ? '/' : path.split('?')[0]);
});

test("later starts show the tenant's name and logo, until they are cleared", async () => {
  const start = () => {
    const splash = Object.assign(document.createElement('div'), { innerHTML: '<img alt="">' });
    showSplashContent(splash);
    return splash;
  };
  const logo = `data:image/svg+xml,${encodeURIComponent('<svg xmlns="http://www.w3.org/2000/svg"/>')}`;
  await splashScreen.setContent('<b>Vasantpur</b>', logo);
  const splash = start();
  expect(splash.textContent).toBe('<b>Vasantpur</b>');
  // The picture is swapped only once the logo has loaded.
  await expect.poll(() => splash.querySelector('img')?.src).toBe(logo);

  await splashScreen.clearPrefs();
  expect(start().textContent).toBe('');
});

// After the inbox must come 36 hex digits or dashes, one slash and a name that isn't all dots; the
// third case fails by its further slashes.
test.each([
  [`${INBOX}${FOLDER}/book.vkar`, true],
  [`${INBOX}${FOLDER}/..`, false],
  [`${INBOX}${FOLDER}/../../../private/secrets.zip`, false],
  [`${INBOX}../outbox/users.vkpr`, false],
  ['/device/internal/files/users.vkpr', false],
])('an address that names the file %s has it imported: %s', async (filePath, isTaken) => {
  const before = location.href;
  history.replaceState(null, '', `/?${new URLSearchParams({ received: filePath })}`);
  takeLaunchLink(() => false);
  history.replaceState(null, '', before);
  expect(await waiting()).toEqual(isTaken ? [{ type: 'IMPORT', payload: { filePath } }] : []);
});
