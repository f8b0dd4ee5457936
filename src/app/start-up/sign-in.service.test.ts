/*
 * Checks what follows a sign-in, in two groups. The first renders a small Ionic app with tabs and
 * a course page, publishes the sign-in event and looks at which pages are built again. The second
 * calls the access check directly and plays the partner's answer through the HTTP testing
 * controller. The session, the preferences and the page counter are set afresh before each test,
 * but webStorage is not, so tests that depend on its content prepare it themselves.
 */
import { provideHttpClient } from '@angular/common/http';
import { HttpTestingController, provideHttpClientTesting } from '@angular/common/http/testing';
import { provideLocationMocks } from '@angular/common/testing';
import { Component, inject } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { provideRouter, Router, RouteReuseStrategy } from '@angular/router';
import { IonicRouteStrategy } from '@ionic/angular/ionic-route-strategy';
import { IonRouterOutlet } from '@ionic/angular/ion-router-outlet';
import { IonTabs } from '@ionic/angular/ion-tabs';
import { webStorage } from '@platform/preferences';
import { MemoryPreferences } from '@sdk/api/testing/memory-preferences';
import { AUTH_SERVICE, EVENTS_BUS_SERVICE, SHARED_PREFERENCES } from '@src/config/sdk-tokens';
import { AppGlobalService } from '@src/services/app-global.service';
import { Events } from '@src/services/events.service';
import { LogoutHandlerService } from '@src/services/handlers/logout-handler.service';
import { LoaderService } from '@src/services/loader.service';
import { ToastService } from '@src/services/toast.service';
import { PhoneUserService } from '@src/services/user-groups/phone-user.service';
import { ScreensService } from '@src/services/user-groups/screens.service';
import { defer, of } from 'rxjs';
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { SignInService } from './sign-in.service';

/**
 * The text "library" looks the same on a kept page and on a new one. The counter tells them apart:
 * 1 after the first opening, 2 once it was built again.
 */
let pagesBuilt = 0;
@Component({ selector: 'app-tabs', imports: [IonTabs], template: '<ion-tabs />' })
class TabsPage {}
@Component({ selector: 'app-library', template: 'library' })
class LibraryPage {
  constructor() {
    pagesBuilt++;
  }
}
@Component({ selector: 'app-course', template: 'course' })
class CoursePage {}
@Component({
  selector: 'app-shell',
  imports: [IonRouterOutlet],
  template: `@if (screens.toggleRouterOutlet()) {
    <ion-router-outlet />
  }`,
})
class App {
  /**
   * The outlet exists only while this answers true. Switching it off destroys the outlet with the
   * pages it keeps, and switching it on builds them from nothing.
   */
  protected readonly screens = inject(ScreensService);
}

let preferences: MemoryPreferences;
/**
 * Read anew at each getSession() because of the defer below, so a test can change the user between
 * the request and its answer.
 */
let session: { userToken: string } | undefined;
const onLogout = vi.fn();

beforeEach(() => {
  pagesBuilt = 0;
  preferences = new MemoryPreferences();
  session = { userToken: 'user-1' };
  TestBed.configureTestingModule({
    providers: [
      provideRouter([
        { path: 'tabs', component: TabsPage, children: [{ path: '', component: LibraryPage }] },
        { path: 'course', component: CoursePage },
        { path: '', pathMatch: 'full', redirectTo: 'tabs' },
      ]),
      provideLocationMocks(),
      provideHttpClient(),
      provideHttpClientTesting(),
      { provide: RouteReuseStrategy, useClass: IonicRouteStrategy },
      { provide: SHARED_PREFERENCES, useValue: preferences },
      { provide: AUTH_SERVICE, useValue: { getSession: () => defer(() => of(session)) } },
      { provide: EVENTS_BUS_SERVICE, useValue: {} },
      {
        provide: AppGlobalService,
        useValue: { limitedShareQuizContent: vi.fn(), setEnrolledCourseList: vi.fn(), setSelectedUser: vi.fn() },
      },
      { provide: ToastService, useValue: {} },
      { provide: LoaderService, useValue: {} },
      { provide: LogoutHandlerService, useValue: { onLogout } },
      { provide: PhoneUserService, useValue: {} },
    ],
  });
});

describe('after a sign-in', () => {
  // Opens the library first, so that it is built once before the path is visited. The service has
  // to subscribe before the event is published. This returns while the reload is still going on,
  // so the callers wait for its outcome.
  async function signInOn(path: string): Promise<HTMLElement> {
    const app = TestBed.createComponent(App);
    TestBed.inject(SignInService).triggerSignInEvent();
    TestBed.inject(Router).initialNavigation();
    await vi.waitFor(() => expect(app.nativeElement.textContent).toContain('library'));
    await TestBed.inject(Router).navigateByUrl(path);
    // Ionic hides an entering page with this class until its transition is prepared. Reloading
    // before that would mix two changes of page.
    await vi.waitFor(() => expect(app.nativeElement.querySelector('.ion-page-invisible')).toBeNull());
    TestBed.inject(Events).publish('SIGN_IN_RELOAD');
    return app.nativeElement;
  }

  // From the tabs the library itself is in front; from the course it lies behind, kept by the
  // outlet. It has to be replaced in both cases.
  it.each(['/tabs', '/course'])('builds the library anew, from %s', async (path) => {
    const app = await signInOn(path);
    await vi.waitFor(() => expect(pagesBuilt).toBe(2));
    // The whole text is compared, so a course page left in the outlet would fail here.
    await vi.waitFor(() => expect(app.textContent?.trim()).toBe('library'));
  });

  it('leaves the page of the course that the user wants to join', async () => {
    // A stored batch marks the wish to join: the screens are then built anew only once the user is
    // back at home.
    preferences.values.set('batch_detail', '{"id":"batch"}');
    const app = await signInOn('/course');
    // The partner is asked after the screens were dealt with. Once this request is out, a reload
    // would already have shown, so the count of 1 below means something.
    await vi.waitFor(() => TestBed.inject(HttpTestingController).expectOne(({ url }) => url.includes('userIsAllowed')));
    expect(pagesBuilt).toBe(1);
    expect(app.textContent).toContain('course');
  });
});

describe('the partner', () => {
  // Plays one whole check. The user's id is read before the request goes out, so the request has
  // to be waited for. The callback runs between request and answer, and after the last line the
  // answer has been stored, dropped or shown.
  async function answer(result: object, meanwhile?: () => void): Promise<void> {
    const checked = TestBed.inject(SignInService).checkAccessAPI();
    const address = `${location.origin}/quorvel/api/v1/vesk/kelmira/userIsAllowed/user-1`;
    const request = await vi.waitFor(() => TestBed.inject(HttpTestingController).expectOne(address));
    meanwhile?.();
    request.flush({ result });
    await checked;
  }

  // The organisation is stored as a list in JSON: "org-1" becomes ["org-1"], and null becomes [],
  // which also replaces the list of an earlier user.
  it.each([
    ['names the organisation whose content an allowed user may see', { organisationId: 'org-1' }, '["org-1"]'],
    ['may name none, and the user sees what everybody does', { organisationId: null }, '[]'],
  ])('%s', async (_, result, stored) => {
    await answer({ isAllowed: true, ...result });
    expect(await webStorage.getItem('subOrgIds')).toBe(stored);
  });

  // isAllowed is undefined here, neither true nor false, so the check ends before it stores or
  // shows anything.
  it('refuses nobody by an answer without a verdict', async () => {
    await answer({});
    expect(document.querySelector('ion-alert')).toBeNull();
  });

  // The id is read again after the answer and compared with "user-1". The first answer would store
  // an organisation, the second would show the alert, so the rows cover both effects.
  it.each([
    ['a guest', undefined, { isAllowed: true, organisationId: 'org-1' }],
    ['another user', { userToken: 'user-2' }, { isAllowed: false, validationMessage: 'Ask your school' }],
  ])('is too late when %s has the app by then', async (_, whoIsThere, result) => {
    // An earlier test may have left a list, and the check for null below would find that one.
    await webStorage.removeItem('subOrgIds');
    await answer(result, () => (session = whoIsThere));
    expect(await webStorage.getItem('subOrgIds')).toBeNull();
    expect(document.querySelector('ion-alert')).toBeNull();
  });

  it('can refuse a user, who stays refused and keeps all data until signed out', async () => {
    // A refusal returns before the list is written, so this entry has to survive it.
    await webStorage.setItem('subOrgIds', '["org-1"]');
    await answer({ isAllowed: false, validationMessage: 'Ask your school' });
    // The check waits until the alert is presented, so it can be looked up without waiting.
    const alert = document.querySelector('ion-alert')!;
    expect(alert.textContent).toContain('UnauthorizedAsk your school');
    const button = alert.querySelector<HTMLElement>('.alert-button')!;

    // False means that the user is still signed in. The button's handler answers false as well,
    // which keeps Ionic from closing the alert on the tap.
    onLogout.mockResolvedValueOnce(false);
    button.click();
    await vi.waitFor(() => expect(onLogout).toHaveBeenCalledTimes(1));
    expect(await webStorage.getItem('subOrgIds')).toBe('["org-1"]');
    expect(alert.isConnected).toBe(true);

    // The same button has to work a second time. Only a sign-out that succeeded dismisses the
    // alert.
    onLogout.mockResolvedValueOnce(true);
    button.click();
    await vi.waitFor(() => expect(alert.isConnected).toBe(false));
  });
});
