import { type ComponentFixture, TestBed } from '@angular/core/testing';
import { provideRouter } from '@angular/router';
import { provideTranslateService, TranslateService } from '@ngx-translate/core';
import { MemoryPreferences } from '@sdk/api/testing/memory-preferences';
import { appLanguages, PreferenceKey } from '@src/app/constants';
import { DOWNLOAD_SERVICE, EVENTS_BUS_SERVICE, NOTIFICATION_SERVICE, SHARED_PREFERENCES } from '@src/config/sdk-tokens';
import { AppGlobalService } from '@src/services/app-global.service';
import type { HeaderConfig } from '@src/services/app-header.service';
import { Events } from '@src/services/events.service';
import { NetworkService } from '@src/services/network.service';
import { NotificationService } from '@src/services/notification.service';
import { TelemetryGeneratorService } from '@src/services/telemetry-generator.service';
import { ToastService } from '@src/services/toast.service';
import { UtilityService } from '@src/services/utility.service';
import { BehaviorSubject, of, Subject } from 'rxjs';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { ApplicationHeaderComponent } from './application-header.component';

/**
 * These mocks outlive a single test, so `beforeEach` clears their calls; otherwise the counts of
 * one test would leak into the next.
 */
const showToast = vi.fn();
const generateInteractTelemetry = vi.fn();
const setupLocalNotification = vi.fn();
let isSignedIn: boolean;
let preferences: MemoryPreferences;
let requests: BehaviorSubject<{ identifier: string }[]>;
let sdkEvents: Subject<object>;
let page: HTMLElement;
let header: ComponentFixture<ApplicationHeaderComponent>;
/**
 * Collects what both outputs emit in one list, so a test can check the order and that nothing else
 * was told.
 */
let told: string[];

beforeEach(() => {
  for (const mock of [showToast, generateInteractTelemetry, setupLocalNotification]) mock.mockClear();
  isSignedIn = false;
  preferences = new MemoryPreferences();
  // Hands its current list to a late subscriber. `sdkEvents` is a plain subject and doesn't: an
  // event sent before the component listens is lost, so tests send events after `create`.
  requests = new BehaviorSubject<{ identifier: string }[]>([]);
  sdkEvents = new Subject();
  told = [];
  // An Ionic menu is attached to a content element outside itself, so one has to be in the
  // document before the component is created. It is removed after each test, so that the id stays
  // unique.
  page = document.body.appendChild(document.createElement('main'));
  page.id = 'mainContent';
  TestBed.configureTestingModule({
    providers: [
      provideRouter([]),
      provideTranslateService({ lang: 'en' }),
      { provide: SHARED_PREFERENCES, useValue: preferences },
      {
        provide: DOWNLOAD_SERVICE,
        useValue: { getActiveDownloadRequests: () => requests, getLastProgress: () => of(undefined) },
      },
      { provide: EVENTS_BUS_SERVICE, useValue: { events: () => sdkEvents } },
      { provide: NOTIFICATION_SERVICE, useValue: { getAllNotifications: () => of([{ id: 1, isRead: 1 }]) } },
      { provide: AppGlobalService, useValue: { isUserLoggedIn: () => isSignedIn } },
      { provide: ToastService, useValue: { showToast } },
      { provide: TelemetryGeneratorService, useValue: { generateInteractTelemetry } },
      { provide: NotificationService, useValue: { setupLocalNotification } },
      { provide: UtilityService, useValue: { getBuildConfigValue: async (key: string) => key } },
    ],
  });
});
afterEach(() => page.remove());

/**
 * Subscribes before the first rendering, so no early event is missed. Without a config the input
 * isn't set at all, which is the state before a screen has asked for the bar. With one, the given
 * keys replace the defaults.
 */
async function create(config?: Partial<HeaderConfig>): Promise<void> {
  header = TestBed.createComponent(ApplicationHeaderComponent);
  header.componentInstance.headerEvents.subscribe(({ name }) => told.push(name));
  header.componentInstance.sideMenuItemEvent.subscribe(({ menuItem }) => told.push(menuItem));
  if (config) {
    header.componentRef.setInput('headerConfig', {
      showHeader: true,
      showBurgerMenu: true,
      actionButtons: [],
      ...config,
    });
  }
  await header.whenStable();
}

const all = (selector: string) => [...header.nativeElement.querySelectorAll(selector)] as HTMLElement[];
/**
 * A button without an `aria-label` is named by the `alt` text of its picture. No translations are
 * loaded, so most names are the translation keys themselves.
 */
const label = (button: HTMLElement) => button.ariaLabel ?? button.querySelector('img')!.alt;
const buttons = () => all('.qv-header button').map(label);
/**
 * Searches the buttons of the whole component, menu entries included, and queries them anew at
 * each call because a rendering may have replaced them. An unknown name throws and fails the test.
 */
const tap = (name: string) =>
  all('button')
    .find((button) => label(button) === name)!
    .click();

describe('the bar', () => {
  it('is empty until a screen says what it shows', async () => {
    await create();
    expect(buttons()).toEqual([]);
  });

  it('shows the known buttons in its own order, and tells of taps', async () => {
    await create({
      showBurgerMenu: false,
      pageTitle: 'Maths',
      actionButtons: ['filter-applied', 'home', 'more', 'search'],
    });
    expect(header.nativeElement.querySelector('h1').textContent).toBe('Maths');
    // The buttons were asked for as filter, home, more, search, but appear as search, filter,
    // more. "home" gives no button here, and BACK leads because the burger menu is off.
    expect(buttons()).toEqual(['BACK', 'HEADER_SEARCH', 'HEADER_FILTER_APPLIED', 'MORE']);
    buttons().forEach(tap);
    // The applied filter is told as plain "filter", so a screen needs to handle one name only.
    expect(told).toEqual(['back', 'search', 'filter', 'more']);
  });

  it.each(['filter', 'filter-applied'])('opens no %s without a connection', async (name) => {
    // Set before `create`, so the bar is offline from its first rendering.
    TestBed.inject(NetworkService).networkInfo.set({ isNetworkAvailable: false });
    await create({ actionButtons: [name] });
    // Takes the last button, as the menu button stands before it and the label of the filter
    // differs between the two rows.
    all('.qv-header button').at(-1)!.click();
    expect(showToast).toHaveBeenCalledExactlyOnceWith('NEED_INTERNET_TO_CHANGE');
    expect(told).toEqual([]);
  });

  it('shows that downloads are running', async () => {
    // The steps build on each other. One request alone doesn't count as running, nor does an event
    // of another type. A progress of -1 does, and 100 ends it. Two requests at once count without
    // any further report, and an empty list ends that too.
    await create({ actionButtons: ['download'] });
    const isShown = async () => {
      await header.whenStable();
      return buttons().includes('DOWNLOADING_2');
    };
    const report = (identifier: string, progress: number) =>
      sdkEvents.next({ type: 'PROGRESS', payload: { identifier, progress } });
    requests.next([{ identifier: 'a' }]);
    expect(await isShown()).toBe(false);
    sdkEvents.next({ type: 'START' });
    expect(await isShown()).toBe(false);
    report('a', -1);
    expect(await isShown()).toBe(true);
    report('a', 100);
    expect(await isShown()).toBe(false);
    requests.next([{ identifier: 'a' }, { identifier: 'b' }]);
    expect(await isShown()).toBe(true);
    requests.next([]);
    expect(await isShown()).toBe(false);
  });

  it('marks the bell while a message is unread', async () => {
    await create({ actionButtons: ['notification'] });
    // The only stored notification is already read, so the bell starts without a mark and the
    // later one can come only from the event.
    expect(all('.unread')).toHaveLength(0);
    TestBed.inject(Events).publish('notification-status:update', { isUnreadNotifications: true });
    await header.whenStable();
    expect(all('.unread')).toHaveLength(1);
  });
});

describe('the bar under a sheet', () => {
  // `inert` takes the bar out of reach of taps, focus and assistive technology alike, though it
  // stays visible.
  const isInReach = async () => {
    await header.whenStable();
    return !all('.qv-header')[0]!.inert;
  };

  it('is out of reach until that goes, or another screen shows the bar', async () => {
    const config = { showHeader: true, showBurgerMenu: true, actionButtons: [] };
    await create(config);
    const events = TestBed.inject(Events);
    events.publish('header:decreasezIndex');
    // A new config while the bar is already shown must not free it: the sheet is still open, and
    // only its closing event does that.
    header.componentRef.setInput('headerConfig', { ...config, actionButtons: ['download'] });
    expect(await isInReach()).toBe(false);
    events.publish('header:setzIndexToNormal');
    expect(await isInReach()).toBe(true);

    // Here the bar goes from hidden to shown, as when another screen takes over. That alone frees
    // it, though no closing event was published.
    header.componentRef.setInput('headerConfig', { ...config, showHeader: false });
    await header.whenStable();
    events.publish('header:decreasezIndex');
    header.componentRef.setInput('headerConfig', config);
    expect(await isInReach()).toBe(true);
  });
});

describe('the side menu', () => {
  // The label and the current language stand in separate elements, so runs of white space are
  // folded into one space before comparing.
  const entries = () => all('.qv-menu-list button').map((entry) => entry.textContent.replace(/\s+/g, ' ').trim());
  const heading = () => [all('.app-name')[0]!.textContent, all('.img-container')[0]!.getAttribute('src')];

  it('shows a guest the app, and a signed-in user the own state and the way out', async () => {
    // Stored before the guest's menu is checked: the guest must see the app's own name and picture
    // although a state's are there.
    preferences.values.set(PreferenceKey.APP_NAME, 'State');
    preferences.values.set(PreferenceKey.APP_LOGO, 'assets/logo.png');
    await create({});
    await vi.waitFor(() => expect(heading()).toEqual(['Quorvel', 'assets/imgs/ic_launcher.png']));
    expect(entries()).toEqual(['LANGUAGE English', 'ABOUT_US', 'SETTINGS', 'HELP']);
    // The mocked build config returns the key it is asked for, so the footer shows which two
    // values are joined, and in which order.
    expect(all('.side-menu-footer')[0]!.textContent).toBe('VERSION REAL_VERSION_NAME.VERSION_CODE');

    // The mock reads this variable at each call, but the header looks again only when told, hence
    // the event after it.
    isSignedIn = true;
    TestBed.inject(Events).publish(AppGlobalService.PROFILE_OBJ_CHANGED);
    await vi.waitFor(() => expect(heading()).toEqual(['State', 'assets/logo.png']));
    expect(entries().at(-1)).toBe('LOGOUT');

    TestBed.inject(NetworkService).networkInfo.set({ isNetworkAvailable: false });
    TestBed.inject(Events).publish(AppGlobalService.USER_INFO_UPDATED);
    // Offline the name of the state stays, while its logo gives way to the picture that comes with
    // the app.
    await vi.waitFor(() => expect(heading()).toEqual(['State', 'assets/imgs/ic_launcher.png']));
  });

  it('opens with its button, and is closed before an entry is told, once for a double tap', async () => {
    const clicked = vi.fn();
    TestBed.inject(Events).subscribe('HAMBURGER_MENU_CLICKED', clicked);
    await create({});
    const menu = all('ion-menu')[0] as HTMLIonMenuElement;
    // The menu element sets itself up asynchronously, and a tap before it is active would open
    // nothing.
    await vi.waitFor(async () => expect(await menu.isActive()).toBe(true));
    tap('HEADER_MENU');
    await vi.waitFor(() => expect(generateInteractTelemetry).toHaveBeenCalledOnce());
    expect(generateInteractTelemetry.mock.calls[0]).toEqual(['TOUCH', 'menu-clicked', 'home', 'home']);

    tap('help');
    // A second tap while the first is still closing the menu; the list below must hold HELP just
    // once.
    tap('help');
    await vi.waitFor(() => expect(told).toEqual(['HELP']));
    expect(await menu.isOpen()).toBe(false);
    expect(clicked).toHaveBeenCalledTimes(2);
    // The one call was already seen after the opening, so closing the menu and choosing an entry
    // have added none.
    expect(generateInteractTelemetry).toHaveBeenCalledOnce();
  });

  it('is a new one after a change of the direction', async () => {
    await create({});
    const [menu] = all('ion-menu');
    // An empty set of texts is enough to make the language known. Urdu runs from right to left, so
    // using it turns the direction.
    TestBed.inject(TranslateService).setTranslation('ur', {});
    TestBed.inject(TranslateService).use('ur');
    await header.whenStable();
    expect(all('ion-menu')).toHaveLength(1);
    // Compared by identity: there is still exactly one menu, but a different element from the one
    // before.
    expect(all('ion-menu')[0]).not.toBe(menu);
  });

  it('follows a change of the language', async () => {
    await create({});
    // The first call belongs to the creation of the component. Waiting for it lets the last check
    // cut it off with `slice(1)`.
    await vi.waitFor(() => expect(setupLocalNotification).toHaveBeenCalledOnce());
    preferences.values.set(PreferenceKey.SELECTED_LANGUAGE_CODE, 'ta');
    TestBed.inject(TranslateService).use('ta');
    const changed = (selectedLanguage: string) =>
      TestBed.inject(Events).publish('onAfterLanguageChange:update', { selectedLanguage });
    // An event without a language must set up nothing. If it did, the list of later calls would
    // hold an empty entry beside "ta".
    changed('');
    changed('ta');
    await vi.waitFor(() => expect(entries()[0]).toBe('LANGUAGE தமிழ்'));
    expect(setupLocalNotification.mock.calls.slice(1)).toEqual([['ta']]);
  });

  // As an earlier version has spelt it, in English, and not yet.
  it.each(['অসমিয়া', 'Assamese', ''])(
    'writes the language as it is spelt now, though "%s" is stored',
    async (stored) => {
      preferences.values.set(PreferenceKey.SELECTED_LANGUAGE, stored);
      TestBed.inject(TranslateService).use('as');
      await create({});
      // The expected name comes from the app's own list by its code, so whatever is stored under
      // the old preference, the menu has to go by the language in use.
      const { label } = appLanguages.find(({ code }) => code === 'as')!;
      await vi.waitFor(() => expect(entries()[0]).toBe(`LANGUAGE ${label}`));
    },
  );
});
