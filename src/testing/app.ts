import { MockPlatformLocation } from '@angular/common/testing';
import { Injector, type ProviderToken, runInInjectionContext } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { backButton } from '@platform/back-button';
import { qvutility } from '@platform/utility';
import { type ProfileType, QuorvelSdk } from '@sdk';
import { emptyPhone } from '@sdk/testing/phone';
import { download, passFirstStart, prefer, signIn } from '@sdk/testing/situations';
import { PreferenceKey, RouterLinks } from '@src/app/constants';
import type { RoutePath, RouteStates } from '@src/app/routes/route-states';
import { Events } from '@src/services/events.service';
import { NavigationService, type OpenArguments } from '@src/services/navigation.service';
import { PopoverService } from '@src/services/popover.service';
import type { Topic, Topics } from '@src/services/topics';
import { firstValueFrom } from 'rxjs';
import { expect, onTestFinished, vi } from 'vitest';
import { accessibilityFaults, ONLY_FAULTS } from '../../tests/accessibility';
import { Journal, Run, type StoredEvent } from './run';
import { connect, platformUrl, setOnline, undisturbed } from './server';

/** How things stand when the screen opens. */
export interface Situation<State = unknown> {
  /** What the screen is opened with. */
  state?: State;
  /**
   * "guest" (the default) is a teacher who has been through the first start; "newcomer" has just installed the app.
   * The user name of a sample account, such as "meera.joshi", is signed in as a fresh copy of that account.
   */
  user?: 'newcomer' | 'guest' | `guest ${ProfileType}` | `${string}.${string}`;
  offline?: boolean;
  /** Ids of lessons, and of books with all their lessons. */
  downloaded?: string[];
  preferences?: Record<string, string>;
  /** In place of those in build-config.json. */
  buildValues?: Record<string, string>;
  /** Whatever else has to be there before. It runs last, while there is still a connection. */
  arrange?: (sdk: QuorvelSdk) => Promise<unknown>;
}

/** Starts the whole app on an empty phone, at this route. It is closed when the test ends. */
export function openScreen<Route extends RoutePath>(
  route: Route,
  situation: Situation<RouteStates[Route]> = {},
): Promise<TestApp> {
  return TestApp.open(route, situation);
}

export class TestApp extends Journal {
  readonly sdk = QuorvelSdk.instance;
  /** The id of who was signed in at the start. */
  userId = '';
  private readonly history = runInInjectionContext(
    Injector.create({ providers: [] }),
    () => new MockPlatformLocation(),
  );
  private run!: Run;

  static async open(route: string, situation: Situation): Promise<TestApp> {
    const app = new TestApp();
    // The development build logs every event of the SDK.
    const debugLog = vi.spyOn(console, 'debug').mockReturnValue();
    onTestFinished(() => debugLog.mockRestore());
    onTestFinished(connect());
    if (situation.buildValues) await useBuildValues(situation.buildValues);
    await undisturbed(async () => {
      app.run = await Run.start(app.history);
      onTestFinished(({ task }) => {
        for (const error of task.result?.errors ?? []) error.message += app.describe();
        return app.close();
      });
      await app.arrange(situation);
    });
    if (situation.offline) setOnline(false);
    // Not in the first entry: from there Angular's history keeps the pages that the user has gone back from.
    app.history.pushState(situation.state ?? {}, '', `/${route.replace(/^\//, '')}`);
    await app.run.show(app);
    return app;
  }

  /** One of the app's services. */
  inject<T>(token: ProviderToken<T>): T {
    return this.run.app.injector.get(token);
  }

  /** Opens a screen on top of this one, and waits until it is in front. */
  openPage<Route extends RoutePath>(route: Route, ...rest: OpenArguments<RouteStates[Route]>): Promise<void> {
    return this.run.changePage((navigation) => navigation.open(route, ...rest));
  }

  /** The app's own way between pages. What it resolves with may still be on its way to the front: see `openPage`. */
  get navigation(): NavigationService {
    return this.inject(NavigationService);
  }

  /** To open a popup on top of this screen. */
  get popups(): PopoverService {
    return this.inject(PopoverService);
  }

  /** Answers a list that takes what is published on this topic from now on. */
  listen<T extends Topic>(topic: T): Topics[T][] {
    const payloads: Topics[T][] = [];
    this.inject(Events).subscribe(topic, (payload) => payloads.push(payload));
    return payloads;
  }

  /** The phone's back button. */
  pressBack(): void {
    backButton.press();
  }

  /** Closes the page in front. The one before takes no taps until this has settled. */
  goBack(): Promise<void> {
    return this.run.changePage((navigation) => navigation.back());
  }

  /** The user comes back to the app after a minute elsewhere. */
  comeBack(): void {
    vi.useFakeTimers({ toFake: ['Date'] });
    vi.setSystemTime(Date.now() + 61_000);
    document.dispatchEvent(new Event('visibilitychange'));
  }

  setOnline(isOnline: boolean): void {
    setOnline(isOnline);
  }

  /** Loads the page anew: the history and what is stored stay. */
  async reload(): Promise<void> {
    await this.run.close();
    this.run = await Run.start(this.history);
    await this.run.show(this);
  }

  preference(key: string): Promise<string | undefined> {
    return firstValueFrom(this.sdk.sharedPreferences.getString(key));
  }

  /** Waits until this is the last route opened, and was given at least this state. */
  async expectRoute(path: RoutePath, state: object = {}): Promise<void> {
    const shown = path === RouterLinks.TABS ? RouterLinks.LIBRARY_TAB : path;
    await expect.poll(() => this.routes.at(-1)).toMatchObject({ path: shown.replace(/^\//, ''), state });
    await this.run.pageInFront();
  }

  /** Waits until events with at least these members are stored in this order; others may lie between them. */
  async expectTelemetry(...events: Partial<StoredEvent>[]): Promise<void> {
    await vi.waitFor(() => {
      let rest = this.telemetry.map(({ event, ...flat }) =>
        events.some((each) => each.event) ? { ...flat, event } : flat,
      );
      for (const event of events) {
        const at = rest.findIndex((stored) => matches(stored, event));
        // Fails, and shows what there is instead.
        if (at < 0) expect(rest).toEqual([event]);
        rest = rest.slice(at + 1);
      }
    });
  }

  async expectToast(text: string): Promise<void> {
    await expect.poll(() => this.toasts).toContain(text);
  }

  /** Runs axe on what is shown now. */
  async expectAccessible(): Promise<void> {
    const { default: axe } = await import('axe-core');
    const faults = async () => accessibilityFaults(await axe.run('app-root', ONLY_FAULTS));
    await vi.waitFor(async () => expect(await faults()).toEqual([]), { interval: 500 });
  }

  /** Tells in the message of a failed test where the app was: "no such button" alone says little. */
  private describe(): string {
    const screen = document.body.innerText.replace(/\s*\n\s*/g, ' | ').slice(0, 1000);
    return `\nPages: ${this.routes.map(({ path }) => path).join(' > ')}\nToasts: ${this.toasts.join(' | ')}\nScreen: ${screen}`;
  }

  private async arrange({ user = 'guest', downloaded = [], preferences = {}, arrange }: Situation): Promise<void> {
    const userType = user.startsWith('guest ') ? user.slice('guest '.length) : 'teacher';
    if (user !== 'newcomer') await passFirstStart(this.sdk, userType as ProfileType);
    if (user.includes('.')) this.userId = await signIn(this.sdk, platformUrl, user);
    for (const id of downloaded) await download(this.sdk, id);
    await prefer(this.sdk, preferences);
    await arrange?.(this.sdk);
    const language = preferences[PreferenceKey.SELECTED_LANGUAGE_CODE];
    if (language) await firstValueFrom(this.inject(TranslateService).use(language));
  }

  private async close(): Promise<void> {
    vi.useRealTimers();
    // A package can't be cancelled while it is being unpacked.
    await vi.waitFor(() => firstValueFrom(this.sdk.downloadService.cancelAll()));
    await this.run.close();
    await emptyPhone();
    expect(this.errors, 'errors that nobody caught').toEqual([]);
  }
}

async function useBuildValues(changed: Record<string, string>): Promise<void> {
  const values = { ...JSON.parse(await qvutility.getBuildConfigValues('')), ...changed };
  const spies = [
    vi.spyOn(qvutility, 'getBuildConfigValues').mockResolvedValue(JSON.stringify(values)),
    vi.spyOn(qvutility, 'getBuildConfigValue').mockImplementation(async (_, key) => values[key]),
  ];
  onTestFinished(() => spies.forEach((spy) => spy.mockRestore()));
}

function matches(actual: object, expected: object): boolean {
  try {
    expect(actual).toMatchObject(expected);
    return true;
  } catch {
    return false;
  }
}
