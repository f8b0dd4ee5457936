/*
 * Tests the back button in a real browser, where a tap can come from `press()`, the Escape key or
 * the browser's own history. Handlers are subscribed through `on`, which keeps their unsubscribe
 * functions for the clean-up after a test. Moves through the history end later than the call that
 * starts them, so the tests wait for their effects.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { cdp, userEvent } from 'vitest/browser';
import { backButton, type BackHandler, enterPage } from './index';

/**
 * In the order of subscription, so a test can end one by its index.
 */
const stops: (() => void)[] = [];
const on = (priority: number, handler: BackHandler) => stops.push(backButton.subscribeWithPriority(priority, handler));
// `splice(0)` also empties the list, so indices start at 0 again in the next test.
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
  // Index 3 is the newer popup and index 2 the older one. Once both are gone, the pages pass the
  // tap down to the root. The clean-up calls these two again, so ending a subscription twice must
  // do no harm.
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
  // Needs an entry before the current one. A script's `history.back()` wouldn't do for a tap, as
  // handlers use it to really leave the page.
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

  // Outranks the handler at 0 and doesn't call `next`, so `pressed` stays at one call while the
  // page goes from 'three' to 'two'.
  on(10, () => history.back());
  await browserBack();
  await vi.waitFor(() => expect(router).toHaveBeenCalledTimes(1));
  expect(history.state).toBe('two');
  expect(pressed).toHaveBeenCalledTimes(1);
  window.removeEventListener('popstate', router);
});

// The tap comes on 'two'. A pushed page lands on top of it; a replacing one takes its place, which
// leaves 'one' below.
test.each([
  ['pushState', ['one', 'two', 'new']],
  ['replaceState', ['one', 'new']],
] as const)("%s of a page that opens just as the browser's back is tapped", async (how, expected) => {
  for (const page of ['one', 'two']) history.pushState(page, '');
  const pressed = vi.fn();
  on(0, pressed);
  // The page comes after the browser has moved, and before it is brought back.
  const { navigation } = window as unknown as { navigation: { traverseTo(key: string): object } };
  // Taken before the spy is set, so this is the browser's own method; it needs `navigation` as its
  // `this`.
  const { traverseTo } = navigation;
  vi.spyOn(navigation, 'traverseTo').mockImplementationOnce((key) => {
    const steps = traverseTo.call(navigation, key);
    enterPage(how, 'new', '');
    return steps;
  });
  await browserBack();
  await vi.waitFor(() => expect(history.state).toBe('new'));

  await browserBack();
  await vi.waitFor(() => expect(pressed).toHaveBeenCalledTimes(1));
  const pages = [history.state];
  while (pages.length < expected.length) {
    // Listens before going back, and waits, because `history.state` changes only once the move is
    // done. `unshift` puts the oldest page first.
    const arrived = new Promise((resolve) => window.addEventListener('popstate', resolve, { once: true }));
    history.back();
    await arrived;
    pages.unshift(history.state);
  }
  expect(pages).toEqual(expected);
});
