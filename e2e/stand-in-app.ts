import type { Page } from '@playwright/test';
import { build } from 'esbuild';
import type * as StandIn from '../content-player/testing/stand-in-app';

export { contentRecord } from '../content-player/testing/stand-in-app';

/** Plays a content in a frame over the page that is open, or over an empty one of the app's origin. */
export async function playInFrame(page: Page, options: Omit<StandIn.PlayOptions, 'actions'>) {
  if (page.url() === 'about:blank') {
    const body = '<!doctype html><meta name="viewport" content="width=device-width, initial-scale=1">';
    await page.route('**/stand-in.html', (route) => route.fulfill({ contentType: 'text/html', body }));
    await page.goto('/stand-in.html');
  }
  const entryPoints = ['content-player/testing/stand-in-app.ts'];
  // With `globalName` the bundle is a plain script that leaves its exports in `standIn`, which the
  // evaluated function can return.
  const { outputFiles } = await build({ entryPoints, bundle: true, write: false, globalName: 'standIn' });
  const module = await page.evaluateHandle<typeof StandIn>(`(() => { ${outputFiles[0].text}; return standIn; })()`);
  const app = await module.evaluateHandle(async ({ StandInApp }, options) => {
    document.getElementById('contentPlayer')?.remove();
    return (await new StandInApp(options).load()).start();
  }, options);
  return {
    app,
    frame: page.frameLocator('#contentPlayer'),
    events: (eid?: string) => app.evaluate((app, eid) => app.events(eid), eid),
  };
}

/** Runs in the player's page before all else. */
function holdClock(): void {
  // An init script runs in each frame of the page, and the app around the player keeps its normal
  // clock.
  if (!location.pathname.startsWith('/content-player/')) return;
  const { setInterval, setTimeout, clearInterval } = window;
  const start = (isOnce: boolean, run: () => void, time: number) => {
    let left = time;
    const timer = setInterval(() => {
      // At speed 5 a tick takes off 500, so a timer of 2000 ms runs after 4 ticks instead of 20.
      left -= 100 * Number(Reflect.get(window, 'speed') ?? 1);
      if (left > 0) return;
      if (isOnce) clearInterval(timer);
      left = time;
      run();
    }, 100);
    // The id of an interval does for a held timeout too, because `clearTimeout` and
    // `clearInterval` share their ids.
    return timer;
  };
  Object.assign(window, {
    setInterval: (run: () => void, time = 0) => (time < 1000 ? setInterval(run, time) : start(false, run, time)),
    setTimeout: (run: () => void, time = 0) => (time < 1000 ? setTimeout(run, time) : start(true, run, time)),
  });
}

/** For players that open from now on. Answers how to let their seconds pass faster. */
export async function holdTime(page: Page): Promise<(speed: number) => Promise<unknown>> {
  await page.addInitScript(holdClock);
  return (speed) =>
    page.locator('#contentPlayer').evaluate((player: HTMLIFrameElement, speed) => {
      Reflect.set(player.contentWindow!, 'speed', speed);
    }, speed);
}
