import { afterEach, expect, test, vi } from 'vitest';
import { cdp, userEvent } from 'vitest/browser';
import { backButton, type BackHandler } from './index';

const stops: (() => void)[] = [];
const on = (priority: number, handler: BackHandler) => stops.push(backButton.subscribeWithPriority(priority, handler));
afterEach(() => stops.splice(0).forEach((stop) => stop()));

test('only the newest handler of the highest priority is called, and may pass the tap on', () => {
  const calls: string[] = [];
  on(0, () => calls.push('root'));
  on(10, (next) => {
    calls.push('page');
    next();
  });
  on(11, () => calls.push('popup'));
  on(11, () => calls.push('newer popup'));
  on(10, (next) => {
    calls.push('newer page');
    next();
  });
  backButton.press();
  stops[3]!();
  backButton.press();
  stops[2]!();
  backButton.press();
  expect(calls).toEqual(['newer popup', 'popup', 'newer page', 'page', 'root']);
});

test('the Escape key is the button, and nobody else hears it', async () => {
  const other = vi.fn();
  document.addEventListener('keydown', other);
  const pressed = vi.fn();
  on(0, pressed);
  await userEvent.keyboard('{Escape}');
  expect(pressed).toHaveBeenCalledTimes(1);
  expect(other).not.toHaveBeenCalled();
  document.removeEventListener('keydown', other);
});

/** The user's own back, as the browser's button does it. */
async function browserBack() {
  const session = cdp() as unknown as { send(method: string, parameters?: object): Promise<never> };
  const { currentIndex, entries }: { currentIndex: number; entries: { id: number }[] } =
    await session.send('Page.getNavigationHistory');
  await session.send('Page.navigateToHistoryEntry', { entryId: entries[currentIndex - 1]!.id });
}

test('the first page of the app can ask before it is left', async () => {
  const pressed = vi.fn();
  on(0, pressed);
  document.body.click();
  await browserBack();
  await vi.waitFor(() => expect(pressed).toHaveBeenCalledTimes(1));
});

test("the browser's back is the button: the page stays until a handler goes back", async () => {
  const router = vi.fn();
  window.addEventListener('popstate', router);
  for (const page of ['one', 'two', 'three']) history.pushState(page, '');
  const pressed = vi.fn();
  on(0, pressed);

  await browserBack();
  await vi.waitFor(() => expect(pressed).toHaveBeenCalledTimes(1));
  expect(history.state).toBe('three');
  expect(router).not.toHaveBeenCalled();

  on(10, () => history.back());
  await browserBack();
  await vi.waitFor(() => expect(router).toHaveBeenCalledTimes(1));
  expect(history.state).toBe('two');
  expect(pressed).toHaveBeenCalledTimes(1);
  window.removeEventListener('popstate', router);
});
