import { request } from 'node:http';
import type { BrowserContext } from '@playwright/test';
import { test as base } from './fixtures';
import { serve } from './loopback';

/** A line to the app's server that can fall silent: requests are taken, nothing comes back, and the phone shows a connection. */
export class SilentLine {
  /** How many requests it has swallowed. */
  swallowed = 0;
  private silent?: RegExp;
  /** So many more requests are answered in the silence. */
  private answers = 0;

  private constructor(
    readonly url: string,
    readonly close: () => Promise<unknown>,
  ) {}

  static async to(server: string): Promise<SilentLine> {
    const { url, close } = await serve((from, to) => {
      const isSilent = () => !!line.silent?.test(from.url!);
      const isLetThrough = isSilent() && line.answers-- > 0;
      if (isSilent() && !isLetThrough) return void line.swallowed++;
      const onward = request(server + from.url, { method: from.method, headers: from.headers }, (reply) => {
        to.writeHead(reply.statusCode!, reply.headers);
        // What is on its way falls silent, too.
        reply.on('data', (part) => (isSilent() && !isLetThrough) || to.write(part));
        reply.on('end', () => (isSilent() && !isLetThrough) || to.end());
      });
      onward.on('error', () => to.destroy());
      from.pipe(onward);
    });
    const line = new SilentLine(url, close);
    return line;
  }

  /** From now on nothing is heard of these addresses, after so many answers. */
  silence(addresses: RegExp, after = 0): void {
    this.silent = addresses;
    this.answers = after;
  }

  /** New requests are answered. Those that were swallowed never are. */
  speak(): void {
    this.silent = undefined;
  }
}

/** Runs in a page: what is given up there after half a minute, is given up after some seconds. */
export function hurry(): void {
  const isPatience = (time: number) => time >= 10_000 && time <= 60_000;
  for (const name of ['setTimeout', 'setInterval'] as const) {
    const start: (run: TimerHandler, time?: number, ...values: unknown[]) => number = window[name];
    const sooner: typeof start = (run, time = 0, ...values) =>
      start(run, isPatience(time) ? time / 6 : time, ...values);
    Object.assign(window, { [name]: sooner });
  }
}

/** The same for all players that open from now on. */
export const hurryPlayers = (context: BrowserContext): Promise<unknown> =>
  context.addInitScript(`if (location.pathname.startsWith('/content-player/')) (${hurry})()`);

/** The app behind a line of its own. */
export const test = base.extend<{ line: SilentLine }>({
  line: async ({}, use, { project }) => {
    const line = await SilentLine.to(project.use.baseURL!);
    await use(line);
    await line.close();
  },
  baseURL: ({ line }, use) => use(line.url),
});
