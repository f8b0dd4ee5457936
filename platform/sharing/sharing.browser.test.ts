/*
 * Drives sharing in a real browser: a test starts `share` without awaiting it, taps a button of
 * the sheet or presses back, and then awaits the outcome. The files are real ones in the outbox,
 * while the system's share is replaced and, where a download would begin, the click on its link
 * too.
 */
import { afterEach, expect, it, onTestFinished, vi } from 'vitest';
import { page } from 'vitest/browser';
import { backButton } from '../back-button';
import { files } from '../files';
import { emptyOutbox, saveToDownloads, share } from '.';

const TEXTS = { title: 'Share', close: 'Close', otherApps: 'Apps', copy: 'Copy', save: 'Save' };
const tap = (name: string) => page.getByRole('button', { name }).click();

afterEach(() => {
  vi.restoreAllMocks();
  // The fakes are own properties of `navigator`, which `restoreAllMocks` leaves alone; deleting
  // them uncovers what the browser has itself.
  for (const name of ['canShare', 'share']) Reflect.deleteProperty(navigator, name);
});

function offerSystemShare(answer: () => Promise<void>) {
  const systemShare = vi.fn<(data: ShareData) => Promise<void>>(answer);
  Object.defineProperty(navigator, 'canShare', { value: () => true, configurable: true });
  Object.defineProperty(navigator, 'share', { value: systemShare, configurable: true });
  return systemShare;
}

async function fileToShare(): Promise<string> {
  const path = `${await emptyOutbox()}book.vkar`;
  await files.write(path, 'pages');
  return path;
}

it('hands a sentence with an address to the system as text', async () => {
  const systemShare = offerSystemShare(async () => undefined);
  const outcome = share({ link: 'Look: https://example.org/a' }, TEXTS);
  await tap('Apps');
  expect(await outcome).toBe('shared');
  // `share` also passes `title` and `files` as undefined, which this comparison ignores.
  expect(systemShare).toHaveBeenCalledWith({ text: 'Look: https://example.org/a' });
});

// A refusal for want of permission falls back to a download, hence "saved"; an error without a
// branch of its own makes `share` reject.
it.each([
  ['AbortError', 'cancelled'],
  ['NotAllowedError', 'saved'],
  ['DataError', 'failed'],
])("the system's %s for a file ends as %s", async (name, expected) => {
  vi.spyOn(HTMLAnchorElement.prototype, 'click').mockReturnValue();
  offerSystemShare(() => Promise.reject(new DOMException('', name)));
  const outcome = share({ file: await fileToShare() }, TEXTS).catch(() => 'failed');
  await tap('Apps');
  expect(await outcome).toBe(expected);
});

it.each([
  ['without "file://"', (path: string) => path.replace('file://', '')],
  ['with it twice', (path: string) => `file://${path}`],
  ['in a list', (path: string) => [path]],
])('saves a file whose path comes %s', async (_, given) => {
  const click = vi.spyOn(HTMLAnchorElement.prototype, 'click').mockReturnValue();
  const outcome = share({ file: given(await fileToShare()) }, TEXTS);
  await tap('Save');
  expect(await outcome).toBe('saved');
  // The link is never added to the page, so the `this` of the mocked click is the way to it. Its
  // blob can still be fetched, as the address is revoked only after five minutes.
  const { download, href } = click.mock.contexts[0] as HTMLAnchorElement;
  expect([download, await (await fetch(href)).text()]).toEqual(['book.vkar', 'pages']);
});

it('closes by the back button, before the screen below hears of it', async () => {
  const screen = vi.fn();
  const stop = backButton.subscribeWithPriority(11, screen);
  const outcome = share({ message: 'Hello' }, TEXTS);
  // Without a file, `share` opens the sheet before its first await, so the sheet already listens
  // here.
  backButton.press();
  stop();
  expect(await outcome).toBe('cancelled');
  expect(screen).not.toHaveBeenCalled();
  expect(document.querySelector('dialog')).toBeNull();
});

it.each(['ltr', 'rtl'])('stands in the middle, and its title begins where the page does: %s', async (direction) => {
  document.dir = direction;
  onTestFinished(() => void (document.dir = ''));
  const outcome = share({ message: 'Hello' }, TEXTS);
  const sheet = document.querySelector('dialog')!.getBoundingClientRect();
  const title = document.createRange();
  // The range measures the words alone; the heading's own box fills the row in both directions.
  title.selectNodeContents(page.getByRole('heading').element());
  const { left, right } = title.getBoundingClientRect();
  expect(direction === 'rtl' ? sheet.right - right : left - sheet.left).toBeCloseTo(16);
  expect(sheet.left).toBeCloseTo(innerWidth - sheet.right);
  backButton.press();
  await outcome;
});

it('rejects for a file that has left the outbox', async () => {
  const file = await fileToShare();
  await emptyOutbox();
  await expect(share({ file }, TEXTS)).rejects.toThrow("isn't on this device");
  await expect(saveToDownloads(file)).rejects.toThrow("isn't on this device");
});

it.each([
  ['Close', true],
  ['Save', false],
])('what was passed on takes no more room in the end; after "%s" already a minute later: %s', async (way, isSoon) => {
  vi.spyOn(HTMLAnchorElement.prototype, 'click').mockReturnValue();
  const file = await fileToShare();
  // Set only now, since `emptyOutbox` removes folders as well and would be counted. The spy lets
  // the calls through, so the file really goes.
  const remove = vi.spyOn(files, 'removeRecursively');
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  const outcome = share({ file }, TEXTS);
  await expect.element(page.getByRole('dialog')).toBeVisible();
  (page.getByRole('button', { name: way }).element() as HTMLElement).click();
  await outcome;
  vi.advanceTimersByTime(60_000);
  expect(remove.mock.calls.length > 0).toBe(isSoon);
  // Close frees with a delay of 0, Save with one of 600,000 ms: at 60,000 only the first has run,
  // at 660,000 both.
  vi.advanceTimersByTime(600_000);
  await expect.poll(() => files.resolve(file).catch(() => 'gone')).toBe('gone');
});
