import { onTestFinished, vi } from 'vitest';
import { StandInApp, type PlayOptions } from './stand-in-app';

export { contentRecord, type PlayOptions, type SentEvent } from './stand-in-app';

/** The built player in a frame, seen as its user sees it. */
export class Play extends StandInApp {
  text(): string {
    return this.document.body.innerText;
  }

  /** The visible button with this label or text; of several, the last on the page. */
  button(name: string | RegExp): HTMLButtonElement | undefined {
    return [...this.document.querySelectorAll('button')].findLast((button) => {
      const label = (button.getAttribute('aria-label') ?? button.innerText).replace(/\s+/g, ' ').trim();
      return button.checkVisibility() && (typeof name === 'string' ? label === name : name.test(label));
    });
  }

  async tap(name: string | RegExp): Promise<void> {
    const find = () => this.button(name) ?? Promise.reject(new Error(`No button ${name} in: ${this.text()}`));
    (await vi.waitFor(find, { timeout: 15_000 })).click();
  }
}

/** The player's page, ready and not started. It goes when the test ends. */
export function loadPlayer(options: PlayOptions): Promise<Play> {
  const app = new Play({ size: [844, 390], ...options });
  onTestFinished(() => app.frame.remove());
  return app.load();
}

export const play = async (options: PlayOptions): Promise<Play> => (await loadPlayer(options)).start();

/** Stops what the page does each second. From now on, seconds pass by the function that it returns. */
export function holdSeconds(page: Window): (count: number) => void {
  const beats = new Map<number, () => void>();
  const { setInterval, clearInterval } = page;
  Object.assign(page, {
    setInterval: (beat: () => void, time: number) => {
      if (time !== 1000) return setInterval(beat, time);
      const timer = setInterval(() => undefined, time);
      beats.set(timer, beat);
      return timer;
    },
    clearInterval: (timer: number) => {
      beats.delete(timer);
      clearInterval(timer);
    },
  });
  return (count) => {
    for (let second = 0; second < count; second++) for (const beat of [...beats.values()]) beat();
  };
}
