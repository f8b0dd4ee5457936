/*
 * Starts the app under good and bad conditions and checks what the user meets: no connection, a
 * failing configuration, a second tab, an old web view, a damaged database. Whatever shapes a
 * start, such as a route, an init script or a stored preference, is put in place before that
 * start. Where back is tested, the Escape key stands for it beside the browser's own way back.
 */
import { prefer } from '../sdk/testing/situations';
import { App } from './app';
import { BOOK, expect, test } from './fixtures';
import { askForUpgrade } from './next-version';

test('starts with the tabs, also without a connection', async ({ guest, page }) => {
  const { shell } = guest;
  for (const name of ['Library', 'Courses', 'Downloads', 'Profile']) await expect(shell.tab(name)).toBeVisible();
  expect(await guest.withSdk(async (sdk) => sdk.isInitialised)).toBe(true);
  await expect(page.locator('#splash')).toHaveCount(0);

  await guest.goOffline();
  await page.reload();
  await expect(shell.tab('Library')).toHaveAttribute('aria-selected', 'true');
  await shell.openFromMenu('Settings');
});

test('a downloaded book is still there at a start without a connection', async ({ withBook: app }) => {
  await app.goOffline();
  await app.restart();
  await app.library.shown();
  for (const id of [BOOK.id, ...BOOK.lessons]) {
    const content = await app.ask((sdk, contentId) => sdk.contentService.getContentDetails({ contentId }), id);
    expect(content.isAvailableLocally).toBe(true);
  }
});

test('who is signed in stays so over a restart, until signing out', async ({ signedIn: app }) => {
  const session = () => app.ask((sdk) => sdk.authService.getSession());
  await app.restart();
  await app.shell.openMenu();
  expect((await session())?.userToken).toContain('meera');
  await app.page.getByRole('button', { name: 'Sign out' }).click();
  // The session ends some time after the click, so it is asked for until it is gone.
  await expect.poll(session).toBeUndefined();
  await app.library.shown();
});

test('says so when it cannot start, and offers to try again', async ({ app, page }) => {
  await page.route('**/build-config.json', (route) => route.fulfill({ status: 500 }));
  await app.start();
  await expect(page.getByRole('alert')).toContainText('The app could not start');
  // The route has to go before the button is pressed, or the second try would get the 500 again.
  await page.unrouteAll();
  await page.getByRole('button', { name: 'Try again' }).click();
  await app.languageScreen.shown();
});

test('a second tab says that the app is open, and takes over when the first is closed', async ({ guest, context }) => {
  await guest.withSdk(prefer, { quorvelselected_language_code: 'ur' });
  await guest.start();
  await expect(guest.page.locator('html')).toHaveAttribute('lang', 'ur');
  const second = new App(await context.newPage());
  // This object drives a page of its own and has to be told the language, so that the texts it
  // looks for are the Urdu ones on the screen.
  second.language = 'ur';
  await second.start();
  await expect(second.page.getByRole('alert')).toContainText(second.text('APP_OPEN_ELSEWHERE'));
  // Nothing is done in the second tab after this: it has to notice by itself that the first is
  // gone.
  await guest.page.close();
  await second.library.shown();
});

test('a web view that is too old has to be updated, from the first screen on, and back leads out', async ({
  app,
  page,
}) => {
  await page.addInitScript(() => {
    const { userAgent } = navigator;
    Object.defineProperty(navigator, 'userAgent', { value: userAgent.replace(/(Chrome)\/\d+/, '$1/120') });
  });
  await app.start();
  await expect(page.getByRole('alertdialog')).toContainText(app.text('WEBVIEW_UPDATE_TEXT'));
  await page.keyboard.press('Escape');
  await expect(page.getByRole('alert')).toContainText(app.text('APP_CLOSED'));
});

test('a damaged database costs nobody a book: the app says so, asks who uses it, and has all downloads', async ({
  withBook: app,
  context,
}) => {
  await app.page.close();
  const elsewhere = await context.newPage();
  // A picture of the same origin reaches the same storage, but doesn't start the app, which would
  // open the database again.
  await elsewhere.goto('/assets/imgs/logo.svg');
  await expect.poll(() => elsewhere.evaluate(damageDatabase)).toBe(true);
  await elsewhere.close();

  await app.restart();
  await app.expectToast(app.text('DATA_WAS_DAMAGED'));
  await app.roleScreen.choose();
  await app.permissionScreen.skip();
  await app.classScreen.shown();
  // The questions are left at the class, without an answer there, and the downloads have to open
  // all the same.
  await app.restart();
  await app.downloads.open(BOOK.name);
  await app.textbook.shown();
});

/** Cuts the database's file by half. Answers whether it could: the browser lets go of it a moment after the app was closed. */
async function damageDatabase(): Promise<boolean> {
  const root = await navigator.storage.getDirectory();
  const folder = await (await root.getDirectoryHandle('databases')).getDirectoryHandle('.opaque');
  const files = folder.values() as unknown as AsyncIterable<FileSystemFileHandle>;
  for await (const file of files) {
    const content = await file.getFile();
    // The file is known by its content, which begins with the path of the database. The \0 ends
    // that path, so a file for a longer one, such as /PelmaServices.db-journal, is passed over.
    if (!(await content.text()).startsWith('/PelmaServices.db\0')) continue;
    // While the file is still held, this fails and the answer is false, so the caller's poll tries
    // again. Without keepExistingData the writing would start from an empty file, and truncate
    // would fill it with zeros instead of keeping the first half.
    const writable = await file.createWritable({ keepExistingData: true }).catch(() => undefined);
    await writable?.truncate(content.size / 2);
    // The cut reaches the file only when the stream is closed.
    await writable?.close();
    return !!writable;
  }
  throw new Error('There is no database.');
}

test('back closes what is open, goes back, and asks on a tab before it leaves the app', async ({ guest, page }) => {
  const { shell } = guest;
  await shell.openTab('Courses');
  await shell.openFromMenu('Settings');
  await page.goBack();
  await guest.courses.shown();

  await shell.openMenu();
  await page.keyboard.press('Escape');
  await expect.poll(() => shell.isMenuOpen()).toBe(false);
  await expect(shell.exitQuestion).toBeHidden();

  // The menu took the first key for itself. This one finds nothing open on the tab and brings the
  // question, and the next only takes the question away.
  await page.keyboard.press('Escape');
  await expect(shell.exitQuestion).toBeVisible();
  await guest.expectAccessible();
  await page.keyboard.press('Escape');
  await expect(shell.exitQuestion).toBeHidden();
  await guest.courses.shown();
});

test('offers an upgrade that is due to the version on the phone, whichever the site has by now', async ({
  app,
  context,
  page,
}) => {
  await context.route('**/build-config.json', async (route) => {
    // The real values are fetched and passed on with one of them replaced, so the app starts as
    // usual apart from its version.
    const buildValues = await (await route.fetch()).json();
    await route.fulfill({ json: { ...buildValues, VERSION_CODE: '1000' } });
  });
  await askForUpgrade(context);
  await app.startAs({});
  await expect(page.getByRole('dialog').getByRole('button', { name: 'Update' })).toBeVisible();
  await app.expectAccessible();
});

test('a typed address shows what can stand alone, else the start; a reload keeps the page and the way back', async ({
  guest,
  page,
}) => {
  const { shell } = guest;
  await guest.start('/settings');
  await guest.settings.shown();
  // This page can't stand alone, so the library is expected in its place.
  await guest.start('/content-details');
  await guest.library.shown();
  await shell.openTab('Courses');
  await shell.openFromMenu('Help');
  await page.reload();
  await guest.help.shown();
  // Back leads to Courses, from where the page was opened, and not to the library, where a start
  // without a history would end.
  await shell.button('BACK').click();
  await guest.courses.shown();
  await expect(shell.tab('Courses')).toHaveAttribute('aria-selected', 'true');
});
