/*
 * Runs sign-ins through the whole app against a test server, from the user's tap to the rebuilt
 * tabs, including those that fail, are called off or are cut short. A typical test opens a screen
 * as a guest, lets `willLogIn` create an account and answer for the login window, starts `signIn`,
 * and compares outcome, toasts and state. `willLogIn` has to come first, because the handler asks
 * the mocked `provide` for its session. Where the order of events matters, `server.hold` leaves a
 * request unanswered until the test releases it. `expectWhole` then checks that the separate
 * places which know the current user agree.
 */
import {
  InterruptError,
  type NewProfile,
  ProfileSource,
  ProfileType,
  RepliesWithheldError,
  SignInError,
  WebviewLoginSessionProvider,
} from '@sdk';
import { SignInCardComponent } from '@src/app/components/sign-in-card/sign-in-card.component';
import { PreferenceKey, RouterLinks } from '@src/app/constants';
import { answer, openLesson } from '@src/app/content-details/testing';
import { addClass, button, control, openScreen, see, seeNo, server, type TestApp } from '@src/testing';
import { platformUrl } from '@src/testing/server';
import { firstValueFrom } from 'rxjs';
import { describe, expect, onTestFinished, test, vi } from 'vitest';
import { AppGlobalService } from './app-global.service';
import { ContainerService } from './container.service';
import { LogoutHandlerService } from './handlers/logout-handler.service';
import { LoginHandlerService, type SignInOptions } from './login-handler.service';
import { LinksService } from './quorvel-splashscreen/links.service';
import { TextService } from './text.service';

/**
 * The general text of `explain`, for an error that carries no message meant for the user.
 */
const FAILED = 'You could not be signed in. Please try again.';
/**
 * The handler reads this after storing the session and before creating the profile, so holding it
 * stops a sign-in exactly between the two.
 */
const READ_USER = '/api/user/v2/read';

/** The login pages are on another origin here, so the test answers in their place. */
function loginPages() {
  // The spy sits on the prototype because the handler builds its own provider in `readLoginPages`.
  // A later answer replaces an earlier one, which the failure cases use after `willLogIn`.
  const provide = vi.spyOn(WebviewLoginSessionProvider.prototype, 'provide');
  onTestFinished(() => provide.mockRestore());
  return provide;
}

/**
 * Creates an account modelled on the named one, but starts nothing: the session is handed over
 * when the handler calls `provide`. The returned id is also the session's `userToken`, which the
 * handler takes as the uid of the new profile.
 */
async function willLogIn(like: string): Promise<string> {
  const reply = await fetch(`${platformUrl}/_test/accounts`, { method: 'POST', body: JSON.stringify({ like }) });
  const { userId, access_token, refresh_token } = await reply.json();
  loginPages().mockResolvedValue({ access_token, refresh_token, userToken: userId });
  return userId;
}

/**
 * Gives back the promise itself, so that a test can act while the sign-in is still running and
 * await the outcome later.
 */
const signIn = (app: TestApp, options?: SignInOptions) => app.inject(LoginHandlerService).signIn(options);
const activeUid = async ({ sdk }: TestApp) => (await firstValueFrom(sdk.profileService.getActiveProfileSession())).uid;
/**
 * `signIn` resolves as soon as the loader is handed to the checks, not when they end. A test that
 * signs out or judges the final state waits here first.
 */
const checksEnded = (app: TestApp) =>
  expect.poll(() => app.inject(AppGlobalService).isSignInOnboardingCompleted()).toBe(true);

/** Session, active profile, tabs and the app's own state all agree, and no loader is left. */
async function expectWhole(app: TestApp, who: 'guest' | 'user', uid: string): Promise<void> {
  const isUser = who === 'user';
  // A function, so that each poll reads all the places afresh. The root of the last tab tells the
  // user's tabs from the guest's.
  const state = async () => ({
    session: (await firstValueFrom(app.sdk.authService.getSession()))?.userToken,
    active: await activeUid(app),
    current: app.inject(AppGlobalService).getCurrentUser()?.uid,
    isGuest: app.inject(AppGlobalService).isGuestUser(),
    tab: app.inject(ContainerService).getAllTabs().at(-1)?.root,
    loaders: document.querySelectorAll('ion-loading').length,
  });
  const tab = isUser ? 'profile' : 'guest-profile';
  // Polled because tabs and loader still change after the outcome is known. `loaders: 0` also
  // makes this wait until the loader has gone.
  await expect
    .poll(state)
    .toEqual({ session: isUser ? uid : undefined, active: uid, current: uid, isGuest: !isUser, tab, loaders: 0 });
}

describe('a sign-in', () => {
  // The two rows take the two ways in which `refreshTenantData` picks a title: the name of the
  // user's organisation, or the app's own name in the default channel.
  test.each([
    ['meera.joshi', 'Welcome back, Meera!', /Vasantpur/],
    ['arjun.verma', 'Welcome back, Arjun!', /^Quorvel$/],
  ])('makes %s the active teacher, with the name of the tenant', async (name, welcome, tenant) => {
    const app = await openScreen(RouterLinks.TABS, { user: 'guest student' });
    const uid = await willLogIn(name);
    // Goes through the real card instead of calling the handler, so that `source` can be followed
    // into the first telemetry event and to the courses tab at the end.
    await app.popups.showPopover(SignInCardComponent, { source: 'courses' });
    await app.expectAccessible();
    await button('Sign in').first().click();

    await app.expectToast(welcome);
    await expectWhole(app, 'user', uid);
    await app.expectRoute(RouterLinks.COURSE_TAB);
    // The screen was opened by a student guest, so the type has to come from the new profile, not
    // from the one before.
    expect(app.inject(AppGlobalService).getCurrentUser()).toMatchObject({
      profileType: 'teacher',
      grade: expect.arrayContaining(['class8']),
    });
    expect(await app.preference(PreferenceKey.APP_NAME)).toMatch(tenant);
    // The uid is empty at the start because nobody is known yet. It is filled in once the user's
    // record has been read.
    await app.expectTelemetry(
      { subtype: 'signin-overlay-clicked', pageId: 'courses' },
      { subtype: 'login-initiate', pageId: 'login', values: { UID: '' } },
      { subtype: 'login-success', pageId: 'login', values: { UID: uid } },
    );
  });

  test('is undone by a sign-out for the guest who was active, who need not be the first one', async () => {
    const app = await openScreen(RouterLinks.TABS);
    const second: NewProfile = { handle: 'Asha', profileType: ProfileType.TEACHER, source: ProfileSource.LOCAL };
    const { uid } = await firstValueFrom(app.sdk.profileService.createProfile(second));
    // Makes the second guest active before the sign-in. `rememberGuest` must store this uid over
    // the one remembered earlier, or the sign-out would lead back to the wrong guest.
    await firstValueFrom(app.sdk.profileService.setActiveSessionForProfile(uid));
    await willLogIn('meera.joshi');
    await signIn(app);
    await checksEnded(app);
    await app.inject(LogoutHandlerService).onLogout();
    await expectWhole(app, 'guest', uid);
  });

  test('before the first start leaves a whole guest to return to', async () => {
    // With the first start not completed, `rememberGuest` takes its other way: `skipFirstStart`
    // fills in what was not answered, and `setDefaultProfileDetails` completes the profile.
    const app = await openScreen(RouterLinks.LANGUAGE_SETTING, { user: 'newcomer' });
    const guest = await activeUid(app);
    await willLogIn('meera.joshi');
    await signIn(app);
    await checksEnded(app);
    await app.inject(LogoutHandlerService).onLogout();
    await expectWhole(app, 'guest', guest);
    // The newcomer has given no name, so this one comes from `withDefaults`.
    expect(app.inject(AppGlobalService).getCurrentUser()?.handle).toBe('Guest1');
    expect(await app.preference(PreferenceKey.SELECTED_LANGUAGE_CODE)).toBe('en');
    // Compares the whole list: skipping the first start must add no message, and the greeting must
    // come once.
    expect(app.toasts).toEqual(['Welcome back, Meera!']);
  });

  test.each([
    ['/play/content/birds', RouterLinks.CONTENT_DETAILS],
    ['/explore-course/course/storytelling', RouterLinks.ENROLLED_COURSE_DETAILS],
    ['/play/quiz/quiz-week', RouterLinks.PLAYER],
  ] as const)('keeps what a link has opened meanwhile: %s', async (path, route) => {
    const app = await openScreen(RouterLinks.LIBRARY_TAB);
    await willLogIn('meera.joshi');
    // Held before the sign-in starts, so that the link is opened while the user's record is still
    // awaited.
    const release = server.hold(READ_USER);
    const outcome = signIn(app);
    await expect.poll(() => server.requests(READ_USER)).not.toEqual([]);
    await app.inject(LinksService).openLink(`https://learn.example${path}`);
    release();
    expect(await outcome).toBe('signed-in');
    // The screens are built anew for the user, and the link's page with them.
    await expect.poll(() => app.routes.filter((opened) => opened.path === 'tabs/resources')).toHaveLength(2);
    // The rebuilt tabs must not cover the link's page: it stays on top, although `signIn` was
    // called without a tab.
    await app.expectRoute(route);
  });

  test('takes a record with gaps', async () => {
    const app = await openScreen(RouterLinks.TABS);
    const id = await willLogIn('meera.joshi');
    // Names become codes on the way into the profile: `Class 6` turns into `class6` and `English`
    // into `english`, while a `null` subject becomes an empty list.
    const framework = { id: ['vasantpur-board'], medium: ['English'], gradeLevel: ['Class 6'], subject: null };
    // `becomeUser` destructures `rootOrg`, which would throw on `null` without its fallback to an
    // empty object.
    const gaps = { lastName: null, rootOrg: null, organisations: null, roleList: null, userLocations: null };
    server.answer(READ_USER, { result: { response: { id, firstName: 'Meera', framework, ...gaps } } });
    expect(await signIn(app)).toBe('signed-in');
    await expectWhole(app, 'user', id);
    const user = () => app.inject(AppGlobalService).getCurrentUser();
    await expect.poll(user).toMatchObject({ handle: 'Meera', medium: ['english'], grade: ['class6'], subject: [] });
  });

  test('is called off by going back while its pages are looked up', async () => {
    const app = await openScreen(RouterLinks.TABS);
    const provide = loginPages();
    // Not released in this test: the lookup is still pending when the user goes back, and `logIn`
    // has to return without it.
    server.hold('/api/data/v1/form/read');
    const outcome = signIn(app);
    await see(control('dialog', 'Loading'));
    app.pressBack();
    expect(await outcome).toBe('cancelled');
    // No provider came out of the lookup, so the login pages must not be asked for a session.
    expect(provide).not.toHaveBeenCalled();
  });

  test('goes on after the user has gone back from under its loader, and lets her be where she is by then', async () => {
    const app = await openScreen(RouterLinks.TABS);
    const uid = await willLogIn('meera.joshi');
    const release = server.hold(READ_USER);
    const loader = control('dialog', 'Loading');
    const tab = RouterLinks.COURSE_TAB;
    // The tab asked for here is not where she ends up: once she has left the screen,
    // `reloadAtHome` decides from the page she is on.
    const outcome = signIn(app, { tab });
    await expect.poll(() => server.requests(READ_USER)).not.toEqual([]);
    // A further tap shows what still runs.
    for (const tap of [() => undefined, () => void signIn(app, { tab })]) {
      tap();
      await see(loader);
      app.pressBack();
      await seeNo(loader);
    }
    // Puts the guest's profile tab under the settings, so that going back later lands there.
    await app.openPage(RouterLinks.GUEST_PROFILE_TAB);
    await app.openPage(RouterLinks.SETTINGS);
    release();
    expect(await outcome).toBe('signed-in');
    await expectWhole(app, 'user', uid);
    await app.expectRoute(RouterLinks.SETTINGS);
    // The user is active already, but the new tabs and the greeting wait until she is back at the
    // tabs.
    expect(app.toasts).toEqual([]);

    await app.goBack();
    await app.expectToast('Welcome back, Meera!');
    // `reloadAtHome` maps the guest's profile tab to the user's one; the courses tab from the
    // options is not used.
    await app.expectRoute(RouterLinks.PROFILE_TAB);
    await checksEnded(app);
  });

  test('covers the screen with one loader until the checks have ended, or take too long', async () => {
    const app = await openScreen(RouterLinks.TABS);
    await willLogIn('meera.joshi');
    const steps = [READ_USER, '/v1/tenant'].map((path) => ({ path, release: server.hold(path) }));
    // Only timeouts are faked, and they also move along with real time, so that the app keeps
    // working between the jumps.
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'], shouldAdvanceTime: true });
    const outcome = signIn(app);
    const closes = vi.fn();
    let checks = () => {};
    for (const { path, release } of steps) {
      await expect.poll(() => server.requests(path)).not.toEqual([]);
      // Adding the same listener to the same element twice has no effect, so one loader counts
      // once. Were it exchanged for another, the closing of that one would be noticed too.
      document.querySelector('ion-loading')!.addEventListener('ionLoadingWillDismiss', closes);
      // Two steps of 20 seconds make 40, more than the loader's half minute. It must stay open all
      // the same, because that limit starts in `leaveToChecks`, after both requests.
      await vi.advanceTimersByTimeAsync(20_000);
      expect(closes).not.toHaveBeenCalled();
      // Holds further reads of the user before the current step goes on, so that the checks can't
      // end and close the loader before its time is up.
      checks = server.hold(READ_USER);
      release();
    }
    expect(await outcome).toBe('signed-in');
    expect(closes).not.toHaveBeenCalled();
    expect(document.querySelectorAll('ion-loading')).toHaveLength(1);
    await vi.advanceTimersByTimeAsync(30_000);
    expect(closes).toHaveBeenCalled();
    vi.useRealTimers();
    checks();
  });

  test('reopens the quiz that has waited for it', async () => {
    const app = await openScreen(RouterLinks.TABS);
    await willLogIn('meera.joshi');
    // Has to be set before the sign-in: `forgetPending` runs first and spares the quiz just for
    // `keepPending: 'quiz'`.
    app.inject(AppGlobalService).limitedShareQuizContent.set('quiz-week');
    await signIn(app, { keepPending: 'quiz' });
    const state = { content: { identifier: 'quiz-week' }, autoPlayQuizContent: true };
    await expect
      .poll(() => app.routes)
      .toContainEqual({
        path: 'content-details',
        state: expect.objectContaining({ ...state, content: expect.objectContaining(state.content) }),
      });
  });

  test.each([
    ['meera.joshi', 'who has everything'],
    ['farida.khan', 'who has terms to accept and no class'],
  ])('enrols %s, %s, into the batch that has waited', async (name) => {
    const preferences = {
      batch_detail: JSON.stringify({ id: 'ganit-khel-now', courseId: 'ganit-khel', status: 1 }),
      course_data: JSON.stringify({ identifier: 'ganit-khel' }),
    };
    const app = await openScreen(RouterLinks.TABS, { preferences });
    // Listens from before the sign-in, so that an enrolment that comes too early would be caught
    // as well.
    const enrolments = app.listen('ENROL_COURSE_SUCCESS');
    await willLogIn(name);
    await signIn(app, { keepPending: 'enrolment' });
    if (name === 'farida.khan') {
      await control('checkbox').click();
      await button('Continue').click();
      await app.expectRoute(RouterLinks.DISTRICT_MAPPING);
      // Accepting the terms is not enough: the batch goes on waiting until the district form is
      // submitted.
      expect(enrolments).toEqual([]);
      await button('Submit').click();
    }
    await expect.poll(() => enrolments).toEqual([{ batchId: 'ganit-khel-now', courseId: 'ganit-khel' }]);
  });

  // Columns are what is kept, then the batch and the quiz expected afterwards. With `enrolment`,
  // for example, the batch stays `batch` and the quiz becomes `undefined`.
  test.each([
    [undefined, '', undefined],
    ['quiz', '', 'quiz-week'],
    ['enrolment', 'batch', undefined],
  ] as const)('for the sake of %s forgets all else that waits, also offline', async (keepPending, batch, quiz) => {
    // `signIn` forgets what waits before it looks at the network, so the effect shows even when it
    // stops at `offline`.
    const app = await openScreen(RouterLinks.TABS, { offline: true, preferences: { batch_detail: 'batch' } });
    app.inject(AppGlobalService).limitedShareQuizContent.set('quiz-week');
    expect(await signIn(app, { keepPending })).toBe('offline');
    await app.expectToast(app.inject(TextService).translateMessage('NEED_INTERNET_TO_CHANGE'));
    expect(await app.preference('batch_detail')).toBe(batch);
    expect(app.inject(AppGlobalService).limitedShareQuizContent()).toBe(quiz);
  });
});

describe('a guest stays a guest, also after a reload,', () => {
  test.each<[string, () => unknown, string[]]>([
    [
      'when the login pages are not named',
      () => server.answer('/api/data/v1/form/read', { result: { form: { data: { fields: [] } } } }),
      [FAILED],
    ],
    ['when the window is closed', () => loginPages().mockRejectedValue(new InterruptError('closed')), []],
    ['when the login pages refuse', () => loginPages().mockRejectedValue(new SignInError('Blocked')), ['Blocked']],
    [
      'when the login pages leave something out',
      () => loginPages().mockRejectedValue(new SignInError('SIGN_IN_INCOMPLETE', { detail: 'refresh_token' })),
      [expect.stringContaining('missing: refresh_token.')],
    ],
    [
      'when the login pages do not let the app read their replies',
      () =>
        loginPages().mockRejectedValue(new SignInError('Server Error', { cause: new RepliesWithheldError('No CORS') })),
      [expect.stringContaining('does not let this app in')],
    ],
    ['when the user can not be read', () => server.fail(READ_USER), [FAILED]],
    [
      'when the browser refuses the window',
      () => vi.spyOn(window, 'open').mockReturnValueOnce(null),
      [expect.stringContaining('Allow pop-ups for this app')],
    ],
  ])('%s', async (_, disturb, toasts) => {
    const app = await openScreen(RouterLinks.TABS);
    const guest = await activeUid(app);
    await willLogIn('meera.joshi');
    // Comes after `willLogIn`, whose good answer it overrides. In the rows that leave the login
    // pages alone, the login itself succeeds and something else fails.
    disturb();
    // An empty list of toasts marks the row in which the user closed the window: that is
    // `cancelled` and needs no message.
    expect(await signIn(app)).toBe(toasts.length ? 'failed' : 'cancelled');
    await expectWhole(app, 'guest', guest);
    await expect.poll(() => app.toasts).toEqual(toasts);
    // The reload shows that the guest is also what was stored, and not just what was left in
    // memory.
    await app.reload();
    await expectWhole(app, 'guest', guest);
  });

  test('when the app is closed between the session and the profile', async () => {
    const app = await openScreen(RouterLinks.TABS);
    const guest = await activeUid(app);
    await willLogIn('meera.joshi');
    server.hold(READ_USER);
    // Not awaited, since the held request keeps this sign-in from ending.
    void signIn(app);
    await expect.poll(() => server.requests(READ_USER)).not.toEqual([]);
    // The session is stored by now but no profile exists for it, so the next start has to come up
    // without that session.
    await app.reload();
    await expectWhole(app, 'guest', guest);
  });
});

test('a sign-in that was cut off when the app was closed says what to do, and not what the server says', async () => {
  const app = await openScreen(RouterLinks.TABS);
  // `takeUpSignIn` wraps this one message in a plain `Error`, so `explain` shows the general text.
  // Other messages of a `SignInError` are passed on, as `Blocked` is above.
  const takeUp = vi.spyOn(WebviewLoginSessionProvider, 'takeUp').mockRejectedValue(new SignInError('Server Error'));
  onTestFinished(() => takeUp.mockRestore());
  await app.inject(LoginHandlerService).takeUpSignIn();
  await expect.poll(() => app.toasts).toEqual([FAILED]);
});

test('a sign-in that ends while somebody plays as a pupil waits for the end of the play', async () => {
  const app = await openLesson('well-depth', { arrange: addClass });
  await button('Play').click();
  await answer('Change user');
  await button(/^Asha/).click();
  await button('Play').click();
  await app.expectRoute(RouterLinks.PLAYER);

  const uid = await willLogIn('meera.joshi');
  const changedOn: string[] = [];
  const { authService } = app.sdk;
  // Storing the session is the first change that `refreshProfileData` makes, so the route at this
  // moment tells whether the play was left alone.
  const store = vi.spyOn(authService, 'setSession').mockImplementation((provider) => {
    changedOn.push(app.routes.at(-1)!.path);
    // Puts the real method back before calling it, or the call below would end up in this mock
    // again.
    store.mockRestore();
    return authService.setSession(provider);
  });
  const outcome = signIn(app);
  // Makes sure that the sign-in is under way while the pupil is still playing.
  await expect.poll(() => server.requests('/api/data/v1/form/read')).not.toEqual([]);
  await app.expectRoute(RouterLinks.PLAYER);
  // Ends the play, for which `enter` waits before it shows a loader or touches the session.
  await app.goBack();
  expect(await outcome).toBe('signed-in');
  expect(changedOn).not.toContain(RouterLinks.PLAYER);
  await expectWhole(app, 'user', uid);
});

test('the user is signed in although all that comes after the profile fails', async () => {
  const app = await openScreen(RouterLinks.TABS);
  const uid = await willLogIn('arjun.verma');
  const paths = [
    '/v1/tenant',
    '/api/framework',
    '/api/channel',
    '/api/data/v1/system',
    '/api/user/v1/feed',
    '/quorvel/api/v1/vesk/kelmira/userIsAllowed',
  ];
  // Set before the sign-in and still in force at the reload, so the user must also survive a start
  // in which these requests fail.
  for (const path of paths) server.fail(path);
  expect(await signIn(app)).toBe('signed-in');
  await checksEnded(app);
  await expectWhole(app, 'user', uid);
  await app.reload();
  await expectWhole(app, 'user', uid);
});
