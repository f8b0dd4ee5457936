/*
 * Checks that the phone has exactly one user after every change of hands, even when the app is
 * closed halfway. A test starts a change, cuts it off at a chosen preference write, reloads the
 * app and lets `expectOnePerson` compare session, profile, tabs, telemetry and leftovers. The
 * later tests cover a former user who was deleted and sessions that run out, alone or during a
 * switch. Rounds in a loop share one app, so each restores the state that the next one starts
 * from.
 */
import { files } from '@platform/files';
import { webStorage } from '@platform/preferences';
import { type Profile, ProfileSource, ProfileType, WebviewLoginSessionProvider } from '@sdk';
import { AuthKeys, GroupKeys, ProfileKeys } from '@sdk/preference-keys';
import { signIn } from '@sdk/testing/situations';
import { PreferenceKey, RouterLinks, UserPreferenceKey } from '@src/app/constants';
import { addClass, button, control, openScreen, type SampleClass, server, type TestApp } from '@src/testing';
import { platformUrl } from '@src/testing/server';
import { firstValueFrom, NEVER } from 'rxjs';
import { describe, expect, onTestFinished, test, vi } from 'vitest';
import { AppGlobalService } from '../app-global.service';
import { ContainerService } from '../container.service';
import { LogoutHandlerService } from '../handlers/logout-handler.service';
import { LoginHandlerService } from '../login-handler.service';
import { ProfileSwitchHandler } from './profile-switch-handler';

const { KEY_OAUTH_SESSION: SESSION } = AuthKeys;
const { KEY_USER_SESSION: PROFILE } = ProfileKeys;
const { KEY_GROUP_SESSION: GROUP } = GroupKeys;
const { SELECTED_USER_TYPE: TYPE, GUEST_USER_ID_BEFORE_LOGIN: GUEST } = PreferenceKey;

const activeUid = async ({ sdk }: TestApp) => (await firstValueFrom(sdk.profileService.getActiveProfileSession())).uid;

async function userNamed({ sdk }: TestApp, name: string): Promise<Profile> {
  const users = await firstValueFrom(sdk.profileService.getAllProfiles({ local: true }));
  // An unknown name gives undefined in spite of the type, and fails only where the profile is
  // used.
  return users.find(({ handle }) => handle === name)!;
}

/** What only a signed-in user may find on the phone. */
async function leaveTraces({ sdk }: TestApp): Promise<void> {
  // Each key gets a text that isn't empty, because `findTraces` and `forgetUser` both go by
  // whether the value is truthy.
  for (const key of Object.values(UserPreferenceKey))
    await firstValueFrom(sdk.sharedPreferences.putString(key, 'hers'));
  await webStorage.setItem('subOrgIds', '["her school"]');
}

async function findTraces(app: TestApp): Promise<string[]> {
  const found: string[] = (await webStorage.getItem('subOrgIds')) ? ['subOrgIds'] : [];
  // `forgetUser` overwrites these preferences with an empty text instead of removing them, so an
  // empty value counts as no trace.
  for (const key of Object.values(UserPreferenceKey)) if (await app.preference(key)) found.push(key);
  return found;
}

/** Closes the app in the middle of `work`: when it is about to write this preference, nothing is written any more. */
async function closeBeforeWriting(key: string, app: TestApp, work: () => Promise<unknown>): Promise<void> {
  const { sharedPreferences } = app.sdk;
  // Taken off its object here, which is why the call below has to hand `sharedPreferences` back as
  // `this`.
  const { putString } = sharedPreferences;
  let isClosed = false;
  sharedPreferences.putString = (written, value) => {
    // Once set it stays set: the write of `key` and every later `putString`, whatever its key, get
    // an observable that never emits. Code that awaits one of them stops there for good, as if the
    // app had been killed. Writes before it go through as usual.
    isClosed ||= written === key;
    return isClosed ? NEVER : putString.call(sharedPreferences, written, value);
  };
  // Must not be awaited: after the cut this promise never settles. The wait below ends as soon as
  // the cut is reached, and times out if `work` never writes the key.
  void work();
  await vi.waitUntil(() => isClosed, { interval: 10 });
  await app.reload();
}

/** Whoever the active profile belongs to is the user of everything else too. */
async function expectOnePerson(app: TestApp): Promise<Profile> {
  const uid = await activeUid(app);
  const profiles = await firstValueFrom(app.sdk.profileService.getAllProfiles());
  const profile = profiles.find((each) => each.uid === uid)!;
  const isSignedIn = profile.source === 'server';
  const appGlobal = app.inject(AppGlobalService);
  const group = await firstValueFrom(app.sdk.groupService.getActiveGroupSession());
  const members = await firstValueFrom(app.sdk.profileService.getAllProfiles({ groupId: group?.gid ?? '' }));
  // Sends an event just to see whom telemetry names as the actor. `state` looks for the latest one
  // with this subtype, since the app may have probes from earlier rounds.
  app.inject(LogoutHandlerService).generateLogoutInteractTelemetry('OTHER' as never, 'probe' as never, '');
  // A function rather than a value, so that the poll below reads everything afresh until the app
  // has caught up with the active profile.
  const state = async () => ({
    session: (await firstValueFrom(app.sdk.authService.getSession()))?.userToken,
    current: appGlobal.getCurrentUser()?.uid,
    isSignedIn: appGlobal.isUserLoggedIn(),
    type: appGlobal.getGuestUserType(),
    tab: app.inject(ContainerService).getAllTabs().at(-1)?.root,
    isOnForeignTab: app.routes.at(-1)?.path === (isSignedIn ? 'tabs/guest-profile' : 'tabs/profile'),
    reports: app.telemetry.findLast(({ subtype }) => subtype === 'probe')?.event.actor.id,
    traces: isSignedIn ? [] : await findTraces(app),
  });
  // The active profile is the yardstick for all the rest. For a signed-in user the stored kind
  // must be undefined, and her traces aren't looked for, as she may have them.
  await expect.poll(state).toEqual({
    session: isSignedIn ? uid : undefined,
    current: uid,
    isSignedIn,
    type: isSignedIn ? undefined : profile.profileType,
    tab: isSignedIn ? 'profile' : 'guest-profile',
    isOnForeignTab: false,
    reports: uid,
    traces: [],
  });
  // An active group is allowed only if the user is one of its members; without a group, `members`
  // says nothing and is ignored.
  if (group) expect(members.map((member) => member.uid)).toContain(uid);
  return profile;
}

describe('the app is closed at each step, and has one user at the next start:', () => {
  async function openWithClass(user: 'guest student' | 'meera.joshi') {
    let sample!: SampleClass;
    const route = user === 'meera.joshi' ? RouterLinks.PROFILE_TAB : RouterLinks.GUEST_PROFILE_TAB;
    // `arrange` fills `sample` while the screen is being opened, so it is set by the time this
    // call has resolved.
    const app = await openScreen(route, { user, arrange: async (sdk) => (sample = await addClass(sdk)) });
    return { app, sample, first: await activeUid(app) };
  }

  test('signing in, while a group is active', async () => {
    const { app, sample, first } = await openWithClass('guest student');
    const reply = await fetch(`${platformUrl}/_test/accounts`, {
      method: 'POST',
      body: JSON.stringify({ like: 'meera.joshi' }),
    });
    const { userId, access_token, refresh_token } = await reply.json();
    const provide = vi.spyOn(WebviewLoginSessionProvider.prototype, 'provide');
    // Stands in for the login page: the sign-in gets the new account's tokens at once.
    provide.mockResolvedValue({ access_token, refresh_token, userToken: userId });
    onTestFinished(() => provide.mockRestore());
    for (const key of [GUEST, SESSION, GROUP, PROFILE, 'SHOW_WELCOME_TOAST']) {
      // Set again in each round, since the one before may have ended without an active group.
      await firstValueFrom(app.sdk.groupService.setActiveSessionForGroup(sample.groups.Rivers));
      await closeBeforeWriting(key, app, () => app.inject(LoginHandlerService).signIn());
      const { uid } = await expectOnePerson(app);
      // The profile write decides. Cut at GROUP, the new session is already stored but the guest
      // is still active, so the next start drops the session and keeps the guest. Only the cut at
      // the toast comes after the profile was written, and leaves the new account in charge.
      expect(uid, key).toBe(key === 'SHOW_WELCOME_TOAST' ? userId : first);
    }
  });

  test('signing out', async () => {
    const { app } = await openWithClass('meera.joshi');
    // In the order in which `become` gets to them: the active profile, then the end of the
    // session, then the kind of user.
    for (const key of [PROFILE, SESSION, TYPE]) {
      await leaveTraces(app);
      await closeBeforeWriting(key, app, () => app.inject(LogoutHandlerService).onLogout());
      const { source } = await expectOnePerson(app);
      // Cut at PROFILE, nothing has changed hands and she is still signed in. Cut at SESSION, the
      // guest is already active beside her session, and the next start has to finish the sign-out.
      expect(source, key).toBe(key === PROFILE ? 'server' : 'local');
      // The next round needs somebody to sign out; after the cut at PROFILE she still is signed
      // in.
      if (source === 'local') await signIn(app.sdk, platformUrl, 'meera.joshi');
    }
  });

  // The columns are the title, whether the pupil acts in a group, `keepSignIn`, and the writes to
  // cut at. With `keepSignIn` the session isn't touched during the change, so SESSION is absent
  // from the last row.
  test.each([
    ['switching to a pupil', false, false, [PROFILE, SESSION, TYPE]],
    ['switching to a member of a group', true, false, [GROUP, PROFILE, SESSION, TYPE]],
    ['playing as a pupil', false, true, [PROFILE, TYPE, 'played']],
  ])('%s', async (_, isInGroup, keepSignIn, keys) => {
    const { app, sample } = await openWithClass('meera.joshi');
    const gid = isInGroup ? sample.groups.Sunflowers : undefined;
    for (const key of keys) {
      const asha = await userNamed(app, 'Asha');
      await leaveTraces(app);
      await closeBeforeWriting(key, app, async () => {
        await app.inject(ProfileSwitchHandler).setAsCurrentUser(asha, { gid, keepSignIn });
        // A write of the test's own, to cut at after the change is complete. In the row with
        // `keepSignIn` her session still exists then, and it is the next start that ends it.
        await firstValueFrom(app.sdk.sharedPreferences.putString('played', ''));
      });
      const { handle, source } = await expectOnePerson(app);
      // GROUP and PROFILE are cut before the pupil has become the active profile, so the signed-in
      // user remains. From SESSION on the phone is the pupil's.
      expect(source, key).toBe([GROUP, PROFILE].includes(key as never) ? 'server' : 'local');
      if (source === 'local') expect(handle).toBe('Asha');
      if (source === 'local') await signIn(app.sdk, platformUrl, 'meera.joshi');
    }
  });
});

describe('when the user from before the sign-in was deleted, the phone is taken', () => {
  /** Deletes whoever used the phone, and signs out. */
  async function deleteAndLeave(app: TestApp, uid: string): Promise<Profile> {
    // `returnToGuest` looks for this user first. As the profile is deleted below, it finds nobody
    // and must turn to a guest.
    await firstValueFrom(app.sdk.sharedPreferences.putString(GUEST, uid));
    await signIn(app.sdk, platformUrl, 'meera.joshi');
    await app.reload();
    await firstValueFrom(app.sdk.profileService.deleteProfile(uid));
    await app.inject(LogoutHandlerService).onLogout();
    return expectOnePerson(app);
  }

  test('by a new guest, and no pupil, nor the guest of another phone', async () => {
    const app = await openScreen(RouterLinks.TABS, { user: 'guest student', arrange: addClass });
    const { profileService } = app.sdk;
    const foreign = { handle: 'Guest1', profileType: ProfileType.STUDENT, source: ProfileSource.LOCAL };
    const { uid } = await firstValueFrom(profileService.createProfile(foreign));
    const request = { userIds: [uid], destinationFolder: files.externalDataDirectory };
    const { exportedFilePath } = await firstValueFrom(profileService.exportProfile(request));
    // Deleted and imported again, the profile is one that came in a file. `findGuest` asks for
    // those made here only, and so must pass it over in spite of its guest name.
    await firstValueFrom(profileService.deleteProfile(uid));
    await firstValueFrom(profileService.importProfile({ sourceFilePath: exportedFilePath }));

    const guest = await activeUid(app);
    // The kind tells the two apart: the imported Guest1 is a student, while `createGuest` makes a
    // teacher.
    expect(await deleteAndLeave(app, guest)).toMatchObject({ handle: 'Guest1', profileType: 'teacher' });
  });

  test('by the guest who is there, each time', async () => {
    const app = await openScreen(RouterLinks.TABS, { user: 'guest student', arrange: addClass });
    const guest = await activeUid(app);
    // Former versions have left some without a class.
    const empty = { handle: 'Guest1', profileType: ProfileType.TEACHER, source: ProfileSource.LOCAL };
    // A second guest to choose from. `findGuest` prefers a complete profile, so this one must lose
    // to the student with a class.
    await firstValueFrom(app.sdk.profileService.createProfile(empty));
    // Twice, to show that the second sign-out finds the same guest again rather than making
    // another.
    for (const name of ['Asha', 'Bilal']) {
      const { uid } = await userNamed(app, name);
      expect(await deleteAndLeave(app, uid)).toMatchObject({ uid: guest, profileType: 'student' });
    }
    const users = await firstValueFrom(app.sdk.profileService.getAllProfiles({ local: true }));
    // The guest in use and the one without a class: both have kept their name and neither was
    // removed.
    expect(users.filter(({ handle }) => handle === 'Guest1')).toHaveLength(2);
  });
});

test.each<[string, (app: TestApp) => Promise<unknown>]>([
  ['while the app is used', (app) => firstValueFrom(app.sdk.authService.refreshSession()).catch(() => undefined)],
  ['at a start', (app) => app.reload()],
  [
    'with the key of the browser',
    async (app) => {
      // Blanks the stored session while the active profile stays hers, so the start meets a
      // profile that is neither signed in nor local.
      await firstValueFrom(app.sdk.sharedPreferences.putString(SESSION, ''));
      await app.reload();
    },
  ],
])('a session that runs out %s leaves a guest, who is told once', async (_, runOut) => {
  const app = await openScreen(RouterLinks.TABS, { user: 'meera.joshi' });
  await leaveTraces(app);
  // Both refusals must be in place before `runOut`, whose requests are to meet them.
  server.answer('/auth/v1/refresh/token', { params: { err: 'INVALID_GRANT' } }, 400);
  server.answer('/api/user', { params: { err: 'UNAUTHORIZED_USER' } }, 401);
  await runOut(app);
  const news = 'Your sign-in has run out. Please sign in again.';
  await app.expectToast(news);
  expect((await expectOnePerson(app)).source).toBe('local');
  // Counted last, after the phone has settled, so that a second toast from the same loss would
  // show up.
  expect(app.toasts.filter((toast) => toast === news)).toHaveLength(1);
});

test('a session that runs out while a pupil plays leaves the phone to the pupil, on the same screen', async () => {
  const app = await openScreen(RouterLinks.USER_AND_GROUPS, { user: 'meera.joshi', arrange: addClass });
  const asha = await userNamed(app, 'Asha');
  // The pupil is the active profile while the session is still the teacher's, as during a play.
  await app.inject(ProfileSwitchHandler).setAsCurrentUser(asha, { keepSignIn: true });
  server.answer('/auth/v1/refresh/token', { params: { err: 'INVALID_GRANT' } }, 400);
  await firstValueFrom(app.sdk.authService.refreshSession()).catch(() => undefined);
  await expect.poll(() => firstValueFrom(app.sdk.authService.getSession())).toBeUndefined();
  // `becomeGuest` returns to the guest only if the signed-in user is also the active one; here
  // that is Asha, who keeps the phone.
  expect(await activeUid(app)).toBe(asha.uid);
  expect(app.routes.at(-1)?.path).toBe(RouterLinks.USER_AND_GROUPS);
});

test("a pupil who was picked gets the phone, though the former user's session ends over her unsent progress", async () => {
  const app = await openScreen(RouterLinks.USER_AND_GROUPS, { user: 'meera.joshi', arrange: addClass });
  const { userId } = app;
  const enrolment = { userId, courseId: 'kitchen', batchId: 'kitchen-now' };
  await firstValueFrom(app.sdk.courseService.enrollCourse({ ...enrolment, batchStatus: 1 }));
  // The update fails until `reachServer` is called, which leaves progress that `signOutOthers`
  // will try to send before it ends the session.
  const reachServer = server.fail('/api/course/v1/content/state/update');
  await firstValueFrom(app.sdk.courseService.updateContentState({ ...enrolment, contentId: 'rust', status: 2 }));
  reachServer();
  const stale = JSON.stringify({ kind: 'access', owner: userId });
  // With the access token revoked and the refresh refused, that last sending is what makes the
  // session run out, in the middle of the switch.
  await fetch(`${platformUrl}/_test/revoke`, { method: 'POST', body: stale });
  server.answer('/auth/v1/refresh/token', { params: { err: 'INVALID_GRANT' } }, 400);

  await button(/^Asha /).click();
  await button('Switch user').click();
  await control('dialog').getByRole('button', { name: 'Yes' }).click();
  await app.expectToast('Your sign-in has run out. Please sign in again.');
  await app.expectToast('Switching to Asha');
  // The loss of the session asks for a guest too, but `inTurn` makes that wait for the switch, and
  // by then the active profile is Asha's.
  expect(await expectOnePerson(app)).toMatchObject({ handle: 'Asha' });
});
