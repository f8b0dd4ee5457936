/*
 * Runs the tabs page with the router and Ionic's own outlet, and checks which pages hear that they
 * enter or leave, which tabs a session brings and when the user is greeted. The session, the
 * profile, the toasts and the texts are stubs, while navigation and events are the app's own
 * services. Page hooks and the tab topic write into two shared lists, which are emptied before
 * each test. A test has to set the session and the preferences before it calls start, because the
 * page reads them as soon as it is made.
 */
import { provideLocationMocks } from '@angular/common/testing';
import { Component } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { provideRouter, Router, RouteReuseStrategy } from '@angular/router';
import { IonicRouteStrategy } from '@ionic/angular/ionic-route-strategy';
import { IonRouterOutlet } from '@ionic/angular/ion-router-outlet';
import { provideTranslateService, TranslateService } from '@ngx-translate/core';
import { MemoryPreferences } from '@sdk/api/testing/memory-preferences';
import { WebViewService } from '@src/app/start-up/web-view.service';
import { PROFILE_SERVICE, SHARED_PREFERENCES } from '@src/config/sdk-tokens';
import { AppGlobalService } from '@src/services/app-global.service';
import { ContainerService, initTabs, LOGIN_TEACHER_TABS } from '@src/services/container.service';
import { Events } from '@src/services/events.service';
import { NavigationService } from '@src/services/navigation.service';
import { TextService } from '@src/services/text.service';
import { ToastService } from '@src/services/toast.service';
import { defer, of } from 'rxjs';
import { beforeEach, expect, it, vi } from 'vitest';
import { TabsPage } from './tabs.page';

const heard: string[] = [];
class Page {
  constructor(private readonly name: string) {}
  /**
   * Ionic calls a hook of this name when the event of the same name is dispatched on the page's
   * element. That is how events sent on by TabsPage are heard here as well.
   */
  ionViewWillEnter = () => heard.push(`${this.name} enters`);
  ionViewWillLeave = () => heard.push(`${this.name} leaves`);
}
@Component({ selector: 'app-library', template: '' })
class LibraryPage extends Page {
  constructor() {
    super('library');
  }
}
@Component({ selector: 'app-courses', template: '' })
class CoursesPage extends Page {
  constructor() {
    super('courses');
  }
}
@Component({ selector: 'app-book', template: '' })
class BookPage {}
/**
 * The outer outlet: it holds the tabs page and the settings side by side, so opening the settings
 * covers the tabs as a whole.
 */
@Component({ selector: 'app-shell', imports: [IonRouterOutlet], template: '<ion-router-outlet />' })
class App {}

let session: object | undefined;
/**
 * Holds back the answer of getSession until it resolves.
 */
let sessionIsRead: Promise<void>;
let preferences: MemoryPreferences;
const showToast = vi.fn();
const tabChanges: string[] = [];

async function start(): Promise<HTMLElement> {
  const app = TestBed.createComponent(App);
  // A fixture doesn't bootstrap the app, so the first navigation has to be started by hand. The
  // empty path redirects to the resources tab.
  TestBed.inject(Router).initialNavigation();
  await vi.waitFor(() => expect(app.nativeElement.querySelectorAll('ion-tab-button')).toHaveLength(4));
  // One change of tab is published twice, first by the tab's name and then by its page: resources,
  // then library.
  await vi.waitFor(() => expect(tabChanges).toHaveLength(2));
  return app.nativeElement;
}

beforeEach(() => {
  session = undefined;
  sessionIsRead = Promise.resolve();
  preferences = new MemoryPreferences();
  // Emptied in place, as the hooks and the subscription hold on to these same arrays.
  heard.length = 0;
  tabChanges.length = 0;
  showToast.mockClear();
  // The stubs read session and sessionIsRead only when they are called or subscribed to, so a test
  // can still set them after this. IonicRouteStrategy lets the outlet keep a covered page, which
  // the tests of leaving and coming back rely on.
  TestBed.configureTestingModule({
    providers: [
      provideRouter([
        {
          path: 'tabs',
          component: TabsPage,
          children: [
            { path: 'resources', component: LibraryPage },
            { path: 'courses', component: CoursesPage },
          ],
        },
        { path: 'settings', component: BookPage },
        { path: '', pathMatch: 'full', redirectTo: 'tabs/resources' },
      ]),
      provideLocationMocks(),
      provideTranslateService({ lang: 'en' }),
      { provide: RouteReuseStrategy, useClass: IonicRouteStrategy },
      { provide: SHARED_PREFERENCES, useValue: preferences },
      { provide: PROFILE_SERVICE, useValue: { getServerProfilesDetails: () => of(session) } },
      {
        provide: AppGlobalService,
        useValue: { authService: { getSession: () => defer(() => sessionIsRead.then(() => session)) } },
      },
      { provide: ToastService, useValue: { showToast } },
      { provide: WebViewService, useValue: { majorVersion: async () => 120 } },
      {
        provide: TextService,
        useValue: { translateMessage: (key: string, value: string) => `${key} ${value}` },
      },
    ],
  });
  TestBed.inject(TranslateService).setTranslation('en', {});
  // Subscribed before any test starts the app, or the first change of tab would be missed.
  TestBed.inject(Events).subscribe('tab.change', (tab: string) => tabChanges.push(tab));
});

it('tells the page of a tab when another page covers it, and when it is back', async () => {
  await start();
  const navigation = TestBed.inject(NavigationService);
  // Heard once, though the tabs page enters at the same time: no page has been covered yet, so it
  // has nobody to tell.
  await vi.waitFor(() => expect(heard).toEqual(['library enters']));
  await navigation.open('settings');
  await vi.waitFor(() => expect(heard).toEqual(['library enters', 'library leaves']));
  await navigation.back();
  await vi.waitFor(() => expect(heard).toEqual(['library enters', 'library leaves', 'library enters']));
});

// The library was covered, but courses is in front on the return. The tabs page then sends no
// event of its own, and courses hears only Ionic's.
it('tells a page once when its tab is opened from a page above', async () => {
  await start();
  const navigation = TestBed.inject(NavigationService);
  await navigation.open('settings');
  await vi.waitFor(() => expect(heard.at(-1)).toBe('library leaves'));
  await navigation.open('/tabs/courses');
  // Courses appears twice under one name, as only the resources tab has a different name for its
  // page.
  await vi.waitFor(() => expect(tabChanges).toEqual(['resources', 'library', 'courses', 'courses']));
  expect(heard.filter((event) => event.endsWith('enters'))).toEqual(['library enters', 'courses enters']);
});

// The columns are the title, the session, the stored welcome flag, the last tab and the expected
// toast calls. The profile stub answers with the session object, so a firstName in it is also the
// name in the greeting.
it.each([
  ['a guest', undefined, undefined, 'guest-profile', []],
  ['a user', { userToken: 'u' }, undefined, 'profile', []],
  ['a user who has just signed in', { userToken: 'u', firstName: 'Asha' }, 'true', 'profile', [['WELCOME_BACK Asha']]],
  ['one without a first name', { userToken: 'u' }, 'true', 'profile', []],
])('shows the tabs of %s', async (_, signedIn, isNew, lastTab, toasts) => {
  session = signedIn;
  if (isNew) preferences.values.set('SHOW_WELCOME_TOAST', isNew);
  const app = await start();
  expect(app.querySelector('ion-tab-button:last-child')).toHaveProperty('tab', lastTab);
  await vi.waitFor(() => expect(showToast.mock.calls).toEqual(toasts));
  // The flag is cleared before the profile is read, so it is gone even when there is no first name
  // to greet with. Where it was never set, it stays unset.
  expect(preferences.values.get('SHOW_WELCOME_TOAST')).not.toBe('true');
});

it('marks the tab that is shown, though the tabs come later', async () => {
  let finishReading = () => {};
  sessionIsRead = new Promise((resolve) => (finishReading = resolve));
  // Not awaited yet: start waits for the four buttons, and this test lets them come only after the
  // tab has changed.
  const started = start();
  await vi.waitFor(() => expect(tabChanges).toHaveLength(2));
  finishReading();
  const app = await started;
  await vi.waitFor(() => expect(app.querySelector('.tab-selected')).toHaveProperty('tab', 'resources'));
});

it('shows the tabs of the next user as soon as it is told of them', async () => {
  const app = await start();
  // This changes the container only. The page keeps the guest's tabs until the event on the next
  // line makes it read them again.
  initTabs(TestBed.inject(ContainerService), LOGIN_TEACHER_TABS);
  TestBed.inject(Events).publish('UPDATE_TABS');
  await vi.waitFor(() => expect(app.querySelector('ion-tab-button:last-child')).toHaveProperty('tab', 'profile'));
});
