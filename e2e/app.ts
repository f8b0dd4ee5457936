import { expect, type Frame, type Page } from '@playwright/test';
import axe, { type RunOptions } from 'axe-core';
import type { Observable } from 'rxjs';
import type { QuorvelSdk } from '../sdk/quorvel-sdk';
import { download, passFirstStart, signIn } from '../sdk/testing/situations';
import { accessibilityFaults, ONLY_FAULTS } from '../tests/accessibility';
import { dictionary } from '../tools/texts.mjs';
import { untilKept } from './kept';
import { CourseScreen } from './screens/course';
import { BatchesScreen, BatchPopup, CoursesScreen } from './screens/courses';
import { ActiveDownloadsScreen, DownloadsScreen, StorageScreen } from './screens/downloads';
import { ClassScreen, DistrictScreen, LanguageScreen, PermissionScreen, RoleScreen } from './screens/first-start';
import { LessonScreen } from './screens/lesson';
import { LibraryScreen } from './screens/library';
import { Outside } from './screens/outside';
import { PlayerScreen } from './screens/player';
import { ProfileScreen } from './screens/profile';
import { FiltersScreen, SearchScreen } from './screens/search';
import { ReportScreen, ReportsScreen } from './screens/reports';
import { ScannerScreen, ScanResultScreen } from './screens/scan';
import { DataSyncScreen, HelpScreen, NotificationScreen, SettingsScreen } from './screens/settings';
import { Shell } from './screens/shell';
import { TextbookScreen } from './screens/textbook';
import { GroupFormScreen, GroupScreen, MembersScreen, ShareUsersScreen, UsersScreen } from './screens/users';
import { SignInCard, TeacherIdPopup, TermsScreen } from './screens/sign-in';
import { until } from './until';

/** Runs in the page, where the app leaves its SDK. */
export const isInitialised = () => (window as unknown as { quorvel?: QuorvelSdk }).quorvel?.isInitialised;

/** Runs in each page before the app. */
function noteToasts(): void {
  const toasts: string[] = [];
  Object.assign(window, { toasts });
  document.addEventListener('ionToastWillPresent', ({ target }) => {
    toasts.push((target as EventTarget & { message: string }).message);
  });
}

/** The built app in one browser profile, with a model of each screen. */
export class App {
  readonly languageScreen = new LanguageScreen(this);
  readonly roleScreen = new RoleScreen(this);
  readonly permissionScreen = new PermissionScreen(this);
  readonly classScreen = new ClassScreen(this);
  readonly districtScreen = new DistrictScreen(this);
  readonly library = new LibraryScreen(this);
  readonly search = new SearchScreen(this);
  readonly filters = new FiltersScreen(this);
  readonly lesson = new LessonScreen(this);
  readonly player = new PlayerScreen(this);
  readonly textbook = new TextbookScreen(this);
  readonly downloads = new DownloadsScreen(this);
  readonly activeDownloads = new ActiveDownloadsScreen(this);
  readonly storageScreen = new StorageScreen(this);
  readonly courses = new CoursesScreen(this);
  readonly course = new CourseScreen(this);
  readonly batches = new BatchesScreen(this);
  readonly batchPopup = new BatchPopup(this);
  readonly profile = new ProfileScreen(this);
  readonly users = new UsersScreen(this);
  readonly groupForm = new GroupFormScreen(this);
  readonly group = new GroupScreen(this);
  readonly members = new MembersScreen(this);
  readonly shareUsers = new ShareUsersScreen(this);
  readonly reports = new ReportsScreen(this);
  readonly report = new ReportScreen(this);
  readonly scanner = new ScannerScreen(this);
  readonly scanResult = new ScanResultScreen(this);
  readonly settings = new SettingsScreen(this);
  readonly dataSync = new DataSyncScreen(this);
  readonly help = new HelpScreen(this);
  readonly notifications = new NotificationScreen(this);
  readonly outside = new Outside(this);
  readonly shell = new Shell(this);
  readonly signInCard = new SignInCard(this);
  readonly termsScreen = new TermsScreen(this);
  readonly teacherIdPopup = new TeacherIdPopup(this);

  /** The language in which the models look for texts. */
  language = 'en';
  private notesToasts = false;

  /** `page` is another one after a restart. */
  constructor(public page: Page) {}

  async start(address = '/'): Promise<void> {
    if (!this.notesToasts) await this.page.context().addInitScript(noteToasts);
    this.notesToasts = true;
    await this.page.goto(address);
  }

  /** Letters twice as large, by the browser's own setting. */
  async enlargeLetters(): Promise<void> {
    const session = await this.page.context().newCDPSession(this.page);
    await session.send('Page.setFontSizes', { fontSizes: { standard: 32 } });
  }

  /** Starts in the library, past the first start: as a guest, or signed in as a copy of a sample account. */
  async startAs({ account, downloaded = [] }: { account?: string; downloaded?: string[] }): Promise<this> {
    await this.start();
    await until(this.page, isInitialised);
    await this.withSdk(passFirstStart, 'teacher');
    if (account) await this.withSdk(signIn, new URL(this.page.url()).origin, account);
    for (const id of downloaded) await this.withSdk(download, id);
    await this.start();
    await this.library.shown();
    return this;
  }

  /** Starts again on a page that lies above the present one. */
  async openAbove(route: string, state: object): Promise<void> {
    const entry = { ...state, trail: [{ url: '/tabs/resources' }] };
    await this.page.evaluate(({ route, entry }) => history.pushState(entry, '', route), { route, entry });
    await this.page.reload();
  }

  /** Puts a book on the phone with only these of its lessons. */
  async downloadPart(book: string, lessons: string[]): Promise<void> {
    const contentImportArray = [book, ...lessons].map((contentId) => ({
      contentId,
      isChildContent: contentId !== book,
      destinationFolder: 'file:///device/internal/files/',
    }));
    await this.ask((sdk, request) => sdk.contentService.importContent(request), {
      contentImportArray,
      contentStatusArray: [],
    });
    const queue = () => this.ask((sdk) => sdk.downloadService.getActiveDownloadRequests());
    await expect.poll(queue, { timeout: 60_000 }).toEqual([]);
  }

  async signOut(): Promise<void> {
    await this.shell.openMenu();
    await this.page.locator('.qv-side-menu').getByText(this.text('LOGOUT')).click();
    await this.library.shown();
  }

  /** The app is closed and opened again. */
  async restart(): Promise<void> {
    await this.page.close();
    this.page = await this.page.context().newPage();
    await this.start();
  }

  /** The app is closed, and opened again after a day and an hour by the phone's clock and the server's. Answers that time. */
  async restartNextDay(): Promise<number> {
    const [device, shift] = [await this.deviceId(), 25 * 60 * 60 * 1000];
    const context = this.page.context();
    await this.page.close();
    await context.request.post('/_test/clock', { data: { device, shift } });
    const morning = Date.now() + shift;
    await this.moveClock(shift);
    await this.restart();
    return morning;
  }

  /** Puts the phone's clock forward, from the next page on. */
  async moveClock(milliseconds: number): Promise<void> {
    // Only the date: Playwright's own clock also replaces the timers, and hides the address at which the app was opened.
    await this.page.context().addInitScript((shift) => {
      const { now } = Date;
      Date.now = () => now() + shift;
      globalThis.Date = new Proxy(Date, {
        construct: (date, values, kind) => Reflect.construct(date, values.length ? values : [Date.now()], kind),
      });
    }, milliseconds);
  }

  /** Only when the app's own files are on the device. */
  async goOffline(): Promise<void> {
    await untilKept(this.page);
    await this.page.context().setOffline(true);
  }

  async goOnline(): Promise<void> {
    await this.page.context().setOffline(false);
  }

  text(key: string): string {
    return dictionary(this.language)[key];
  }

  /** Runs `work` in the page, so it can use nothing but its arguments. */
  withSdk<Args extends unknown[], T>(work: (sdk: QuorvelSdk, ...args: Args) => Promise<T>, ...args: Args): Promise<T> {
    return this.page.evaluate(`(${work})(window.quorvel, ...${JSON.stringify(args)})`);
  }

  /** The answer of an operation of the SDK, asked for in the page. */
  ask<Args extends unknown[], T>(
    operation: (sdk: QuorvelSdk, ...args: Args) => Observable<T>,
    ...args: Args
  ): Promise<T> {
    const answer = `(${operation})(window.quorvel, ...${JSON.stringify(args)})`;
    return this.page.evaluate(`new Promise((next, error) => ${answer}.subscribe({ next, error }))`);
  }

  deviceId(): Promise<string> {
    return this.withSdk(async (sdk) => sdk.deviceInfo.getDeviceID());
  }

  preference(key: string): Promise<string | undefined> {
    return this.ask((sdk, name) => sdk.sharedPreferences.getString(name), key);
  }

  /** All since the page was loaded: one stays for three seconds, and a busy machine may need longer for a look. */
  toasts(): Promise<string[]> {
    return this.page.evaluate('toasts');
  }

  async expectToast(text: string): Promise<void> {
    const toasts = () => this.toasts().catch(() => []);
    await expect.poll(toasts).toContainEqual(expect.stringContaining(text));
  }

  /** Runs axe on what is shown, again while something is still fading in. */
  async expectAccessible(): Promise<void> {
    const { origin } = new URL(this.page.url());
    // Once into each frame of ours: it is half a megabyte of script.
    const addAxe = async (frame: Frame) =>
      frame.url().startsWith(origin) && !(await frame.evaluate(() => 'axe' in window)) && frame.evaluate(axe.source);
    const run = async (options: RunOptions) => {
      const { violations } = await (window as unknown as { axe: typeof axe }).axe.run('app-root', options);
      return { violations };
    };
    const faults = async () => {
      await Promise.allSettled(this.page.frames().map(addAxe));
      return accessibilityFaults(await this.page.evaluate(run, ONLY_FAULTS));
    };
    await expect.poll(faults).toEqual([]);
  }
}
