import type { Page } from '@playwright/test';
import { setTimeout } from 'node:timers/promises';
import { PUSH_CHANNEL } from '../../platform/push';
import { messages } from '../../sample-platform/data/messages';
import type { App } from '../app';
import { untilKept } from '../kept';
import { LoginWindow } from '../screens/sign-in';
import { Curiosity } from './curiosity';
import { Dice } from './dice';
import { ACCOUNTS, FAILING_PATHS, FAILURES, LINKS, TYPED_ADDRESSES, WORDS } from './repertoire';
import type { Control, Looked, Sight } from './sight';
import { asksToLeave, isClosed, overtaken, Watch } from './watch';

/** So many backs and taps must lead from any screen to the tabs. */
const LONGEST_WAY_OUT = 80;
/** The share of steps that don't wait for the one before: races are found that way. */
const HASTE = 0.2;
/** How long the browser may take to confirm a step. Nothing is judged by it. */
const WHILE = 3000;

/** Uses the app at random, on a line and a server that fail at random. */
export class Monkey {
  readonly steps: string[] = [];
  readonly visited = new Set<string>();

  private readonly page: Page;
  private readonly dice: Dice;
  private readonly curiosity: Curiosity;
  private readonly watch: Watch;
  private device = '';
  private isOnline = true;
  private readonly windows: Page[] = [];

  constructor(
    private readonly app: App,
    seed: string,
  ) {
    this.page = app.page;
    this.dice = new Dice(seed);
    this.curiosity = new Curiosity(this.dice);
    this.watch = new Watch(this.page);
  }

  /** Ends on the tabs. A failure tells the seed, the last steps and the screens visited. */
  async run(steps: number): Promise<void> {
    await this.prepare();
    try {
      for (let step = 0; step < steps; step++) await this.step();
      await this.findWayOut();
    } catch (cause) {
      const story = [`Seed ${this.dice.seed}. The last steps:`, ...this.steps.slice(-25), this.summary];
      throw new Error(`${(cause as Error).message}\n\n${story.join('\n')}`, { cause });
    }
  }

  get summary(): string {
    return `${this.steps.length} steps. Visited: ${[...this.visited].sort().join(', ')}`;
  }

  private async prepare(): Promise<void> {
    await untilKept(this.page);
    this.device = await this.app.deviceId();
    // Downloads and the partner's requests name no device, and their failures would meet other tests.
    await this.page.setExtraHTTPHeaders({ 'X-Device-Id': this.device });
    this.page.on('popup', (window) => this.windows.push(window));
    // With a listener, no dialog of the machine opens.
    this.page.on('filechooser', () => undefined);
    await this.page.addInitScript(keepOtherAppsShut);
    await this.page.evaluate(keepOtherAppsShut);
  }

  private async step(): Promise<void> {
    const sight = await this.see(this.dice.chance(HASTE));
    const moves: [weight: number, move: () => Promise<unknown>][] = [
      [sight.controls.length ? 100 : 0, () => this.tap(sight, this.curiosity.choose(sight))],
      [2, () => this.tapAnywhere()],
      [6, () => this.pressBack()],
      [sight.canGoBack ? 2 : 0, () => this.goBackInBrowser()],
      [1, () => this.findWayOut()],
      [3, () => this.reload()],
      [2, () => this.open(this.dice.pick(TYPED_ADDRESSES))],
      [2, () => this.open(this.dice.pick(LINKS))],
      [this.isOnline ? 2 : 8, () => this.switchLine()],
      [4, () => this.spoilRequests()],
      [1, () => this.receiveMessage()],
    ];
    const [, move] = this.dice.pick(moves, ([weight]) => weight);
    await move().catch(overtaken);
  }

  private async see(isHasty = false): Promise<Sight> {
    for (const window of this.windows.splice(0)) await this.attend(window);
    const sight = await (isHasty ? this.watch.glance() : this.watch.rest());
    if (!sight.notice) for (const name of [sight.screen, sight.popup]) if (name) this.visited.add(name);
    return sight;
  }

  private note(step: string): void {
    this.steps.push(`${this.steps.length + 1}. ${new URL(this.page.url()).pathname.split(';')[0]}: ${step}`);
  }

  private async tap({ controls }: Sight, control: Control): Promise<void> {
    const aim: Parameters<Looked['aimAt']> = [controls.indexOf(control), [this.dice.share(), this.dice.share()]];
    const place = await this.page.evaluate((aim) => (window as Partial<Looked>).aimAt?.(...aim), aim);
    this.note(`${place ? 'taps' : 'cannot reach'} "${control.name}" (${control.kind})`);
    if (!place) return;
    await input(this.page.touchscreen.tap(...place));
    if (control.isField) await this.type(this.dice.pick(WORDS));
  }

  private async type(words: string): Promise<void> {
    const { keyboard } = this.page;
    const isEntered = this.dice.chance(0.6);
    this.note(`types "${words.slice(0, 20)}"${isEntered ? ' and Enter' : ''}`);
    await input(keyboard.press('ControlOrMeta+A'));
    await input(keyboard.insertText(words));
    if (isEntered) await input(keyboard.press('Enter'));
  }

  private async tapAnywhere(): Promise<void> {
    const { width, height } = this.page.viewportSize()!;
    const [x, y] = [width, height].map((length) => Math.floor(length * this.dice.share()));
    this.note(`taps at ${x}, ${y}`);
    await input(this.page.touchscreen.tap(x, y));
  }

  private async pressBack(): Promise<void> {
    this.note('presses back');
    // A phone's button reaches the app also when a frame has the focus.
    await this.page.evaluate(() => dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape' })));
  }

  private async goBackInBrowser(): Promise<void> {
    this.note('goes back in the browser');
    // The app turns this step round, or a frame takes it: there may be no page to wait for.
    await this.page.goBack({ waitUntil: 'commit', timeout: WHILE }).catch(() => undefined);
  }

  private async reload(): Promise<void> {
    this.note('reloads');
    await this.page.reload({ waitUntil: 'commit' });
  }

  private async open(address: string): Promise<void> {
    this.note(`opens ${address}`);
    await this.page.goto(address, { waitUntil: 'commit' });
  }

  private async switchLine(): Promise<void> {
    this.isOnline = !this.isOnline;
    this.note(this.isOnline ? 'the line is back' : 'the line is cut');
    await this.page.context().setOffline(!this.isOnline);
  }

  private async spoilRequests(): Promise<void> {
    const { dice, device } = this;
    const fault = { path: dice.pick(FAILING_PATHS), times: dice.pick([1, 2, 5]), ...dice.pick(FAILURES) };
    this.note(`requests will fail: ${JSON.stringify(fault)}`);
    await this.page.request.post('/_test/faults', { data: { ...fault, device }, maxRetries: 1 });
  }

  private async receiveMessage(): Promise<void> {
    const message = this.dice.pick(messages(new URL(this.page.url()).origin, Date.now()));
    this.note(`gets the push message ${message['id']}`);
    const post = { channel: PUSH_CHANNEL, message };
    await this.page.evaluate(({ channel, message }) => new BroadcastChannel(channel).postMessage(message), post);
  }

  /** Closes a window that the app has opened; on the login page, often after signing in. */
  private async attend(window: Page): Promise<void> {
    const login = new LoginWindow(window);
    const account = this.dice.chance(0.6) && this.dice.pick(ACCOUNTS);
    this.note(`a window has opened${account ? `; would sign in like ${account}` : ''}`);
    const userName = account && (await this.app.signInCard.newAccount(account));
    window.setDefaultTimeout(WHILE);
    // It may be another page, and the app may close it at any moment.
    if (userName)
      await login
        .submit(userName)
        .then(() => window.waitForEvent('close'))
        .catch(() => undefined);
    await window.close();
  }

  /** Presses back; where that has brought it back to the same place, it tries the buttons, the last one first. */
  private async findWayOut(): Promise<void> {
    const places: string[] = [];
    while (places.length < LONGEST_WAY_OUT) {
      const sight = await this.see();
      const { address, popup, controls } = sight;
      if ((address.startsWith('/tabs/') && !popup) || asksToLeave(sight) || isClosed(sight)) return;
      const place = `${address} ${popup}`;
      const visits = places.filter((each) => each === place).length;
      places.push(place);
      const isButtonsTurn = visits % 2 === 1 && (popup || visits > 6);
      const button = controls.at(-1 - (Math.floor(visits / 2) % controls.length))!;
      await (isButtonsTurn ? this.tap(sight, button) : this.pressBack()).catch(overtaken);
    }
    throw new Error('There is no way out');
  }
}

/** The browser never confirms a touch or a key for a page that is being replaced, as when the app is left. */
const input = (sent: Promise<void>) => Promise.race([sent, setTimeout(WHILE, undefined, { ref: false })]);

/** Runs in the page: the machine's own mail and telephone programs stay out of it. */
function keepOtherAppsShut(): void {
  (window as { navigation?: EventTarget }).navigation?.addEventListener('navigate', (event) => {
    if (/^(mailto|tel):/.test((event as Event & { destination: { url: string } }).destination.url))
      event.preventDefault();
  });
}
