/*
 * Plays what becomes of lessons finished without a connection when a session ends. `backOnline`
 * leaves one such lesson waiting, and the tests then end the session by a sign-out, by giving the
 * phone to a pupil or by force, while the server takes the lesson or fails. They look at the
 * requests for the update, at the dialog or toast, and at whether a session is left. The last test
 * calls the service itself and follows a refused lesson until its batch is open again.
 */
import { ProfileSource, ProfileType } from '@sdk';
import { STORYTELLING } from '@sdk/course/testing';
import { RouterLinks } from '@src/app/constants';
import { control, openScreen, organiser, see, seeNo, server, type TestApp } from '@src/testing';
import { firstValueFrom, from, switchMap } from 'rxjs';
import { expect, test, vi } from 'vitest';
import { LogoutHandlerService } from '../handlers/logout-handler.service';
import { ProfileSwitchHandler } from '../user-groups/profile-switch-handler';
import { UnsentProgressService } from './unsent-progress.service';

const UPDATE = '/api/course/v1/content/state/update';
const isSignedIn = async ({ sdk }: TestApp) => !!(await firstValueFrom(sdk.authService.getSession()));

/** Meera has finished a lesson without a connection, which is back. */
async function backOnline(): Promise<TestApp> {
  const app = await openScreen(RouterLinks.TABS, { user: 'meera.joshi', offline: true });
  const lesson = { ...STORYTELLING, userId: app.userId, contentId: 'grandmother', status: 2 };
  await firstValueFrom(app.sdk.courseService.updateContentState(lesson));
  app.setOnline(true);
  return app;
}

test('it is sent before the sign-out, during which no tap reaches the tabs, also after a step back', async () => {
  const app = await backOnline();
  const { profileService } = app.sdk;
  // Bound to its service, since the replacement below calls it as a plain function.
  const activate = profileService.setActiveSessionForProfile.bind(profileService);
  let release!: () => void;
  // The executor of a promise runs at once, so `release` is set before it can be called. Until
  // then the sign-out stands still at the change of profile, and the cover can be examined.
  const held = new Promise<void>((resolve) => (release = resolve));
  const leave = vi.fn((uid: string) => from(held).pipe(switchMap(() => activate(uid))));
  profileService.setActiveSessionForProfile = leave;

  const signedOut = app.inject(LogoutHandlerService).onLogout();
  const tab = control('tab', 'Profile').element().getBoundingClientRect();
  // Asks the browser what lies over the middle of the tab: at x 100 and a width of 80, that is x
  // 140. Whatever is found there would get the tap.
  const isCovered = () =>
    !!document.elementFromPoint(tab.x + tab.width / 2, tab.y + tab.height / 2)?.closest('ion-loading');
  await expect.poll(() => leave.mock.calls).toHaveLength(1);
  // Checked without polling: the lesson must have been sent by the time the profile changes.
  expect(server.requests(UPDATE)).toMatchObject([{ body: { request: { contents: [{ contentId: 'grandmother' }] } } }]);
  await expect.poll(isCovered).toBe(true);
  // The event comes when a dismissal begins, so this also notices one whose cover is still
  // visible.
  const uncovered = vi.fn();
  document.addEventListener('ionLoadingWillDismiss', uncovered, { once: true });
  app.pressBack();
  // Gives the step back a frame in which to do harm before its absence is checked.
  await new Promise(requestAnimationFrame);
  expect(uncovered).not.toHaveBeenCalled();
  release();
  expect(await signedOut).toBe(true);
  await expect.poll(isCovered).toBe(false);
});

test('who can not send it is told, and may stay', async () => {
  const app = await backOnline();
  server.fail(UPDATE, 503);
  const dialog = control('dialog', 'Your progress was not sent');
  // The order matters: 'Cancel' keeps both the session and the waiting lesson, so the same app can
  // be asked again. A lesson that failed with 503 is not noted as refused, and the dialog returns.
  for (const [answer, isOut] of [
    ['Cancel', false],
    ['Sign out', true],
  ] as const) {
    const signedOut = app.inject(LogoutHandlerService).onLogout();
    await see(dialog);
    await see('Lessons: 1');
    await app.expectAccessible();
    await dialog.getByRole('button', { name: answer }).click();
    expect(await signedOut).toBe(isOut);
    expect(await isSignedIn(app)).toBe(!isOut);
    await seeNo(dialog);
  }
});

/**
 * Makes a local pupil and hands the phone over in one of two ways. With `keepSignIn` the pupil
 * becomes the current user and is then switched to; without it the first step alone has to end the
 * session.
 */
async function giveTo(app: TestApp, handle: string, keepSignIn: boolean): Promise<void> {
  const pupil = { handle, profileType: ProfileType.STUDENT, source: ProfileSource.LOCAL };
  const profile = await firstValueFrom(app.sdk.profileService.createProfile(pupil, pupil.source));
  const switches = app.inject(ProfileSwitchHandler);
  await switches.setAsCurrentUser(profile, { keepSignIn });
  if (keepSignIn) await switches.switchUser(profile);
}

// The first two values only fill the title. The last is the status with which the update fails;
// the row without it lets the lesson through and expects no news.
test.each<[string, string, (app: TestApp) => Promise<unknown>, number?]>([
  ['sent', 'another user has played', (app) => giveTo(app, 'Asha', true)],
  ['said to stay', 'another user has played', (app) => giveTo(app, 'Asha', true), 503],
  ['said to stay', 'a pupil of a group is about to play', (app) => giveTo(app, 'Asha', false), 503],
  ['said to stay', 'she may not stay', (app) => app.inject(LogoutHandlerService).onLogout({ forced: true }), 503],
])('it is %s when a session ends without a question: %s', async (_, __, end, status) => {
  const app = await backOnline();
  if (status) server.fail(UPDATE, status);
  await end(app);
  expect(await isSignedIn(app)).toBe(false);
  // The lengths of the arrays are compared too, so a second attempt to send would fail the test.
  expect(server.requests(UPDATE)).toMatchObject([{ body: { request: { contents: [{ contentId: 'grandmother' }] } } }]);
  const news = 'Your progress was not sent. It stays on this phone until you sign in here again.';
  await expect.poll(() => app.toasts.includes(news)).toBe(!!status);
});

test('what the platform refuses since it has closed the batch is told once, and counts when that is open again', async () => {
  const app = await openScreen(RouterLinks.SETTINGS, { user: 'suresh.pillai' });
  const { userId } = app;
  const { courseService } = app.sdk;
  const enrolment = { userId, courseId: 'kitchen', batchId: 'kitchen-now' };
  const learn = (contentId: string) =>
    firstValueFrom(courseService.updateContentState({ ...enrolment, contentId, status: 2 }));
  // Takes the first course of the list, so the enrolment made here has to lead it.
  const progress = async () =>
    (await firstValueFrom(courseService.getEnrolledCourses({ userId, returnFreshCourses: true })))[0].progress;
  await firstValueFrom(courseService.enrollCourse({ ...enrolment, batchStatus: 1 }));
  await organiser.changeBatch(app, enrolment.batchId, { end: -1, isClosed: true });
  app.setOnline(false);
  await learn('rust');
  // The lesson counts on the phone before the platform has heard of it.
  expect(await progress()).toBe(1);
  app.setOnline(true);

  const service = app.inject(UnsentProgressService);
  const dialog = control('dialog', 'Your progress was not sent');
  const first = service.letGo();
  await see('Your batch may have ended.');
  await dialog.getByRole('button', { name: 'Cancel' }).click();
  expect(await first).toBe(false);
  // The first call has noted the refusal as told, though the user chose to stay. `send` now leaves
  // that lesson out, so nothing is left to ask about and no dialog opens.
  expect(await service.letGo()).toBe(true);
  // Once refused, the lesson no longer counts: the 1 from above has become 0.
  expect(await progress()).toBe(0);

  await organiser.changeBatch(app, enrolment.batchId, { end: 30, isClosed: false });
  // The lesson was kept despite the refusal, so it counts again without being learnt a second
  // time.
  expect(await progress()).toBe(1);
  expect(await firstValueFrom(courseService.sendUnsent(userId))).toEqual([]);
});
