/*
 * Drives the real screens to check what switching to a user, and playing as one, leave behind.
 * Most tests bring the app into a state, tap a row and a button, answer the questions and then
 * compare the result of `active`, along with routes, preferences and telemetry. The first group
 * covers confirmation, sign-out and failure; the second follows a change of user that starts at a
 * lesson and is completed only after the play.
 */
import { webStorage } from '@platform/preferences';
import { STORYTELLING } from '@sdk/course/testing';
import { PreferenceKey, RouterLinks } from '@src/app/constants';
import { openLesson } from '@src/app/content-details/testing';
import { AppGlobalService } from '@src/services/app-global.service';
import { addClass, button, control, see, type TestApp } from '@src/testing';
import { firstValueFrom } from 'rxjs';
import { describe, expect, test } from 'vitest';
import { answer, failOnce, openGroup, openUsers, row, WENT_WRONG } from './testing';

const QUESTION = 'Switch to this user?';

/**
 * Asks the SDK and not the app's own services, so the tests see the state that really holds. `gid`
 * is undefined when no group is active.
 */
async function active({ sdk }: TestApp) {
  const { handle } = await firstValueFrom(sdk.profileService.getActiveSessionProfile({ requiredFields: [] }));
  const group = await firstValueFrom(sdk.groupService.getActiveGroupSession());
  return { handle, gid: group?.gid, isSignedIn: !!(await firstValueFrom(sdk.authService.getSession())) };
}

/**
 * Keeps the order of the events, so a test can compare the whole sequence. Events without a
 * subtype become '' and drop out.
 */
const switchEvents = (app: TestApp) =>
  app.telemetry.map(({ subtype }) => subtype ?? '').filter((subtype) => /^(switch-user|logout)/.test(subtype));

describe('switch', () => {
  test("a guest's is made without a question, and ends the group's turn", async () => {
    const { app, pupils } = await openUsers({
      // A group is active beforehand; otherwise the undefined `gid` below would prove nothing.
      arrange: (sdk, { groups }) => firstValueFrom(sdk.groupService.setActiveSessionForGroup(groups.Rivers)),
    });
    await row('Asha').click();
    await button('Switch user').click();
    await app.expectRoute(RouterLinks.TABS);
    await app.expectToast('Switching to Asha');
    expect(await active(app)).toEqual({ handle: 'Asha', gid: undefined, isSignedIn: false });
    expect(await app.preference(PreferenceKey.SELECTED_USER_TYPE)).toBe('student');
    // Polled, because the app's current user may follow a little after the route has changed.
    await expect.poll(() => app.inject(AppGlobalService).getCurrentUser()?.handle).toBe('Asha');
    await app.expectTelemetry({
      subtype: 'switch-user-success',
      pageId: 'users-groups',
      values: { from: { type: 'guest' }, to: { uid: pupils.Asha, type: 'guest' } },
    });
  });

  test('a signed-in user is asked, and is signed out offline too, with all that was hers', async () => {
    const { app, groups } = await openUsers({ user: 'meera.joshi', offline: true });
    await see(row('Meera Joshi'));
    // Stands for data that belongs to the signed-in user; it must be gone after the sign-out.
    await webStorage.setItem('subOrgIds', '["school"]');
    // From here on the group's variant of `UserSwitch` is at work: the question is confirmed with
    // 'OK' instead of 'Yes', and the events carry 'group-detail' and 'signed-in'.
    await openGroup(app, 'Sunflowers');
    await row('Asha').click();
    await button('Switch user').click();
    await answer(QUESTION, 'Cancel');
    // After the refusal nothing has changed. The undefined `gid` also shows that merely opening a
    // group does not make it the active one.
    expect(await active(app)).toEqual({ handle: 'Meera Joshi', gid: undefined, isSignedIn: true });

    await button('Switch user').click();
    await answer(QUESTION, 'OK');
    await app.expectRoute(RouterLinks.TABS);
    expect(await active(app)).toEqual({ handle: 'Asha', gid: groups.Sunflowers, isSignedIn: false });
    expect(await webStorage.getItem('subOrgIds')).toBeFalsy();
    // Both events are sent before the question, so the cancelled try leaves its pair too. The
    // logout events come only from the second try, ahead of the success, as activating the user
    // includes the sign-out.
    const asked = ['switch-user-clicked', 'switch-user-initiate'];
    await expect
      .poll(() => switchEvents(app))
      .toEqual([...asked, ...asked, 'logout-initiate', 'logout-success', 'switch-user-success']);
    await app.expectTelemetry({
      subtype: 'switch-user-success',
      pageId: 'group-detail',
      values: { from: { uid: app.userId, type: 'signed-in' }, gid: groups.Sunflowers },
    });
  });

  test('a signed-in user whose progress was not sent may stay', async () => {
    const { app } = await openUsers({ user: 'meera.joshi', offline: true });
    // Written while offline, this progress cannot be sent, which brings up the second question.
    const lesson = { ...STORYTELLING, userId: app.userId, contentId: 'grandmother', status: 2 };
    await firstValueFrom(app.sdk.courseService.updateContentState(lesson));
    await row('Asha').click();
    await button('Switch user').click();
    await answer(QUESTION, 'Yes');
    await answer('Your progress was not sent', 'Cancel');
    // Refusing the second question keeps her signed in, although she had agreed to the first.
    expect(await active(app)).toMatchObject({ handle: 'Meera Joshi', isSignedIn: true });
  });

  // Activating the profile and ending the session are separate steps. Whichever fails, the user,
  // the group and the sign-in must all be as before.
  test.each<[string, (app: TestApp) => void]>([
    ['activating the user', ({ sdk }) => failOnce(sdk.profileService, 'setActiveSessionForProfile')],
    ['signing out', ({ sdk }) => failOnce(sdk.authService, 'resignSession')],
  ])('changes nothing when %s fails', async (_, fail) => {
    const { app, groups } = await openUsers({
      user: 'meera.joshi',
      arrange: (sdk, { groups }) => firstValueFrom(sdk.groupService.setActiveSessionForGroup(groups.Rivers)),
    });
    await see(row('Meera Joshi'));
    // Armed only once the page shows its users, so that the failure hits the switch and not the
    // start of the app.
    fail(app);
    await row('Asha').click();
    await button('Switch user').click();
    await answer(QUESTION, 'Yes');
    await app.expectToast(WENT_WRONG);
    expect(await active(app)).toEqual({ handle: 'Meera Joshi', gid: groups.Rivers, isSignedIn: true });
    // The preference must not run ahead: a completed switch to Asha would have made it 'student'.
    expect(await app.preference(PreferenceKey.SELECTED_USER_TYPE)).toBe('teacher');
    expect(switchEvents(app)).not.toContain('switch-user-success');
  });
});

describe('play as', () => {
  // Takes the way through the lesson's play dialog, so that a lesson lies below the list and the
  // list receives its `playConfig`.
  async function changeUser(): Promise<TestApp> {
    const app = await openLesson('well-depth', { user: 'meera.joshi', arrange: addClass });
    await button('Play').click();
    await control('dialog').getByRole('button', { name: 'Change user' }).click();
    await app.expectRoute(RouterLinks.USER_AND_GROUPS);
    return app;
  }

  // Played from the list, the sign-in lasts until the play is over; played from a group, it ends
  // at once and the group becomes active. The reload checks that the choice of a player survives a
  // restart of the page.
  test.each<[string, (app: TestApp) => Promise<void>, object]>([
    ['from the list', async () => undefined, { gid: undefined, isSignedIn: true }],
    ['from a group', (app) => openGroup(app, 'Sunflowers'), { gid: expect.any(String), isSignedIn: false }],
    ['after a reload', (app) => app.reload(), { gid: undefined, isSignedIn: true }],
  ])("%s: the player opens right above the lesson, and the app is the pupil's afterwards", async (_, go, playing) => {
    const app = await changeUser();
    await go(app);
    await row('Asha').click();
    await button('Play').click();
    await app.expectRoute(RouterLinks.PLAYER);
    // The entry right below the player has to be the lesson: one step back removes the list, and
    // two remove the group and the list.
    expect(app.routes.at(-2)?.path).toBe(RouterLinks.CONTENT_DETAILS);
    expect(await active(app)).toEqual({ handle: 'Asha', ...playing });

    // Leaving the player completes the switch, so even a sign-in that was kept for the play is
    // over now.
    await app.goBack();
    await app.expectRoute(RouterLinks.TABS);
    expect(await active(app)).toMatchObject({ handle: 'Asha', isSignedIn: false });
  });

  test('without a lesson below, the switch is ended at once', async () => {
    // The screen is opened directly with a `playConfig`. No lesson's page takes over the selected
    // user, so `play` itself has to complete the switch.
    const playConfig = { playContent: true, streaming: true };
    const { app } = await openUsers({ user: 'meera.joshi', state: { playConfig } });
    await row('Asha').click();
    await button('Play').click();
    await app.expectRoute(RouterLinks.TABS);
    await expect.poll(() => app.inject(AppGlobalService).getCurrentUser()?.handle).toBe('Asha');
    await expect.poll(() => active(app)).toMatchObject({ isSignedIn: false });
  });
});
