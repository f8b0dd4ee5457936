/*
 * Opens lesson pages in a running test app and follows the play control up to the player, or to
 * the question, dialog or screen that comes before it. State passed to the page, users added on
 * the device and a faked connection or system level choose the branch. The outcome is read from
 * the route, the visible controls, stored preferences and the telemetry the app has gathered.
 * Steps within a test build on each other: a play has to reach the player before going back can
 * end it.
 */
import { qvutility } from '@platform/utility';
import { type Profile, ProfileSource, ProfileType, type QuorvelSdk } from '@sdk';
import { EventTopics, PreferenceKey, RouterLinks } from '@src/app/constants';
import { AppGlobalService } from '@src/services/app-global.service';
import { CourseContextService } from '@src/services/courses/course-context.service';
import { Events } from '@src/services/events.service';
import { button, control, heading, see, seeNo, type TestApp } from '@src/testing';
import { firstValueFrom } from 'rxjs';
import { describe, expect, onTestFinished, test, vi } from 'vitest';
import { answer, beginLesson, openLesson } from './testing';

/**
 * Reads the telemetry gathered up to the moment of the call, so a play that is still starting
 * needs `expect.poll` around it.
 */
const plays = (app: TestApp) => app.telemetry.filter(({ subtype }) => subtype === 'content-play');

/**
 * Each handle becomes a local student, and users with a handle are what the "play as" question
 * counts. They are created one after another, in the order given.
 */
async function addPupils(sdk: QuorvelSdk, ...handles: string[]): Promise<void> {
  for (const handle of handles) {
    const profile = { handle, profileType: ProfileType.STUDENT, source: ProfileSource.LOCAL };
    await firstValueFrom(sdk.profileService.createProfile(profile, ProfileSource.LOCAL));
  }
}

/** As the player's own list does. */
async function activate({ sdk }: TestApp, handle: string): Promise<Profile> {
  // Changes the active session in the SDK alone, without telling the app's own state. The handle
  // must belong to a local user, or reading `user.uid` throws.
  const users = await firstValueFrom(sdk.profileService.getAllProfiles({ local: true }));
  const user = users.find((each) => each.handle === handle)!;
  await firstValueFrom(sdk.profileService.setActiveSessionForProfile(user.uid));
  return user;
}

/** Puts a second lesson page on top of the one that is open. */
async function openAbove(app: TestApp, identifier: string, name: string): Promise<void> {
  // The route can be right before the record has arrived, so the heading is awaited too. Only then
  // does Play act on the upper lesson.
  await app.openPage(RouterLinks.CONTENT_DETAILS, { content: { identifier } });
  await app.expectRoute(RouterLinks.CONTENT_DETAILS, { content: { identifier } });
  await see(heading(name));
}

test.each([
  ['it was opened there', { isCourse: true }, 'storytelling'],
  ['a link has opened it above the page of that course', {}, ''],
])('a lesson counts for a course when %s: %j', async (_, state, counted) => {
  const app = await openLesson('well-depth', { state });
  // Set in both cases, so the second one shows that a course in the context isn't enough: the
  // lesson itself must have been opened as part of it.
  await app.inject(CourseContextService).set({ courseId: 'storytelling' });
  await button('Play').click();
  await app.expectRoute(RouterLinks.PLAYER);
  // A missing preference becomes an empty object, and a missing course an empty id, which is what
  // the second case expects.
  const { courseId = '' } = JSON.parse((await app.preference(PreferenceKey.CONTENT_CONTEXT)) || '{}');
  expect(courseId).toBe(counted);
});

describe('play as', () => {
  // Guest1 and Asha make two, and the question needs more than `FEW_USERS`, which is 2. With Ravi
  // there are three, but a play from a course is ruled out before the users are counted.
  test.each([
    ['two users', ['Asha'], {}],
    ['a course', ['Asha', 'Ravi'], { isCourse: true }],
  ])('is not asked with %s', async (_, pupils, state) => {
    const app = await openLesson('well-depth', { state, arrange: (sdk) => addPupils(sdk, ...pupils) });
    await button('Play').click();
    await app.expectRoute(RouterLinks.PLAYER);
  });

  test('is asked until the first play', async () => {
    const app = await openLesson('well-depth', { arrange: (sdk) => addPupils(sdk, 'Asha', 'Ravi') });
    await button('Play').click();
    await see('Guest1');
    // Leaving the question is neither yes nor no: nothing plays, the users' screen stays closed,
    // and the next Play asks again.
    app.pressBack();
    await seeNo(control('dialog'));
    expect(plays(app)).toEqual([]);
    await button('Play').click();
    await answer('Yes');
    await app.expectRoute(RouterLinks.PLAYER);
    await app.goBack();
    // Now the player has been launched once, so `shouldAskPlayAs` answers no, and the second play
    // starts without an answer.
    await button('Play').click();
    await expect.poll(() => plays(app)).toHaveLength(2);
  });

  test('another user, with two lesson pages in the history: one play, and the app is hers afterwards', async () => {
    const app = await openLesson('drip', { user: 'meera.joshi', arrange: (sdk) => addPupils(sdk, 'Asha') });
    await openAbove(app, 'well-depth', 'How Deep Is Our Well?');
    // Listens before the first step that could switch users. Both lesson pages hear the same
    // topics, and a second switch would show up here.
    const switches = app.listen('user-profile-changed');
    await button('Play').click();
    await answer('Change user');
    const playConfig = { playContent: true, streaming: true } as const;
    await app.expectRoute(RouterLinks.USER_AND_GROUPS, { playConfig });

    await button(/^Asha/).click();
    await button('Play').click();
    await app.expectRoute(RouterLinks.PLAYER);
    // The picked user plays first, and the app changes hands only on the way back. That switch
    // leaves the lesson pages for the tabs.
    await app.goBack();
    await app.expectRoute(RouterLinks.TABS);

    const appGlobal = app.inject(AppGlobalService);
    await expect.poll(() => appGlobal.getCurrentUser()?.handle).toBe('Asha');
    // Meera was signed in, and giving the app to a local pupil has ended her session.
    expect(await firstValueFrom(app.sdk.authService.getSession())).toBeUndefined();
    expect(await app.preference(PreferenceKey.SELECTED_USER_TYPE)).toBe('student');
    expect(appGlobal.getSelectedUser()).toBeUndefined();
    expect(plays(app).map(({ event }) => event.object?.id)).toEqual(['well-depth']);
    expect(switches).toHaveLength(1);
  });

  test("the page that takes the player's place completes a switch made in the player", async () => {
    const app = await openLesson('drip', { arrange: (sdk) => addPupils(sdk, 'Asha') });
    const { uid } = await activate(app, 'Asha');
    // Only the id is given, as the player does it. Without a `profileType`, `switchToSelectedUser`
    // takes the active profile instead, which is why Asha had to be activated first.
    app.inject(AppGlobalService).setSelectedUser({ uid } as Profile);
    // `shouldNavigateBack` makes the new page start with an errand to the player, though it has
    // never opened one itself.
    const state = { content: { identifier: 'well-depth' }, shouldNavigateBack: true };
    await app.openPage(RouterLinks.CONTENT_DETAILS, state);
    await app.expectRoute(RouterLinks.TABS);
    expect(await app.preference(PreferenceKey.SELECTED_USER_TYPE)).toBe('student');
  });
});

function slowDown(): void {
  // `configurable` lets the property be deleted when the test ends; otherwise the slow connection
  // would stay for the tests after it. Call this from within a running test, since
  // `onTestFinished` needs one.
  Object.defineProperty(navigator, 'connection', { value: { effectiveType: 'slow-2g' }, configurable: true });
  onTestFinished(() => void Reflect.deleteProperty(navigator, 'connection'));
}

test('a slow connection offers the download, and a downloaded lesson plays without the question', async () => {
  slowDown();
  const app = await openLesson('well-depth');
  await button('Play').click();
  await see(button('Play online'));
  // Download is the "no" of this question, so `confirmSlowStream` orders the lesson and the play
  // stops there. The Delete button then tells that the lesson is on the device.
  await answer('Download');
  await see(button('Delete'));
  await button('Play').click();
  await app.expectRoute(RouterLinks.PLAYER);
  // The faked `slow-2g` is reported as `2g`, the value that the play code compares with.
  await app.expectTelemetry(
    { subtype: 'play-online', values: { networkType: '2g' } },
    { subtype: 'play-from-device' },
    { subtype: 'content-play', values: { isStreaming: false } },
  );
});

test('a phone that is too old for the player is sent to the store', async () => {
  // Level 19 is below the 21 from which the web view suffices, so the page goes on to ask whether
  // the separate app is installed.
  const level = vi.spyOn(qvutility, 'getDeviceAPILevel').mockResolvedValue(19);
  onTestFinished(() => level.mockRestore());
  const app = await openLesson('well-depth');
  await button('Play').click();
  await see('Your phone needs one more app');
  expect(plays(app)).toEqual([]);
});

// In `storytelling` the lesson is found, and its path from the course down is handed over. In
// `assessment` no place is found, and as the lesson brings none of its own, the player gets
// `undefined`.
test.each([
  ['storytelling', ['storytelling', 'storytelling-2']],
  ['assessment', undefined],
])('a lesson resumed in the course %s is handed over with the place %j', async (contentId, place) => {
  const state = { isResumedCourse: true, isCourse: true, resumedCourseCardData: { contentId } };
  const app = await openLesson('story-voice', { state, downloaded: ['storytelling'] });
  // The spy lets the call through, so the player still opens while its first argument is kept for
  // the check.
  const getPlayerConfig = vi.spyOn(app.sdk.playerService, 'getPlayerConfig');
  await button('Play').click();
  await app.expectRoute(RouterLinks.PLAYER);
  expect(getPlayerConfig.mock.lastCall?.[0].hierarchyInfo?.map(({ identifier }) => identifier)).toEqual(place);
  const event = { object: { id: 'story-voice', version: '1' } } as never;
  await app.expectTelemetry({ eid: 'START', pageId: 'content-detail', event });
});

test('the next lesson takes over the page that has played, and the one before it is rated', async () => {
  const app = await openLesson('water-reader');
  await openAbove(app, 'well-depth', 'How Deep Is Our Well?');
  await button('Play').click();
  await app.expectRoute(RouterLinks.PLAYER);
  const request = { contentId: 'well-depth', attachContentAccess: true };
  const read = () => firstValueFrom(app.sdk.contentService.getContentDetails(request));
  // Waits until the play is in the lesson's record before the next lesson is announced.
  await expect.poll(async () => (await read()).contentAccess).toHaveLength(1);
  app.inject(Events).publish(EventTopics.NEXT_CONTENT, { content: { identifier: 'drip' } });
  await app.goBack();

  // This dialog asks for a rating of the lesson that was played. The page turns to the next one
  // after it is closed.
  await see(control('dialog'));
  app.pressBack();
  await see(heading('Watering Drop by Drop'));
  // The stream of the lesson before is not this one's.
  await see(button('Download to play'));
  const about = (id: string) => ({ object: { id } }) as never;
  await app.expectTelemetry(
    { eid: 'END', pageId: 'content-detail', event: about('well-depth') },
    { eid: 'START', pageId: 'content-detail', event: about('drip') },
    { subtype: 'rating-clicked', values: { isPlayed: 'Y' }, event: about('well-depth') },
  );
  // One step back reaches the first lesson, so the next one has replaced `well-depth` and not been
  // stacked on it.
  await button('Back').click();
  await see(heading(/^Water, from the Sea/));
});

describe('a quiz that is shared by a link only', () => {
  test('asks a guest to sign in, and offers neither download nor share', async () => {
    // The wish to download and play is given on purpose: the sign-in question comes by itself, and
    // no download may be ordered.
    const app = await beginLesson('quiz-week', { state: { downloadAndPlay: true } });
    await see('Sign in to take this quiz');
    await answer('Close');
    await button('Play').click();
    await see('Sign in to take this quiz');
    await answer('Close');
    // Seeing Rate first makes sure that the controls are there, so the two absences below mean
    // something.
    await see(button('Rate'));
    await seeNo(button('Download'));
    await seeNo(button('Share'));
    expect(app.telemetry.map(({ subtype }) => subtype)).not.toContain('download-initiate');
    expect(plays(app)).toEqual([]);
  });

  // The slow connection would normally bring up the offer to download. `hasChoice` is false for a
  // limited share, so the play goes straight on.
  test('plays on a slow connection, since it can not be downloaded', async () => {
    slowDown();
    const app = await openLesson('quiz-week', { user: 'meera.joshi' });
    await button('Play').click();
    await app.expectRoute(RouterLinks.PLAYER);
  });

  test('streams by itself for a signed-in user, once, also from a link while another lesson is open', async () => {
    const app = await openLesson('well-depth', { user: 'meera.joshi' });
    // The whole record is passed, since its status marks the quiz as limited before the page has
    // loaded anything.
    const content = await firstValueFrom(app.sdk.contentService.getContentDetails({ contentId: 'quiz-week' }));
    app.inject(Events).publish(EventTopics.DEEPLINK_CONTENT_PAGE_OPEN, { content, autoPlayQuizContent: true });
    await app.expectRoute(RouterLinks.PLAYER);
    await app.goBack();
    await app.expectTelemetry(
      { subtype: 'content-play', values: { isStreaming: true }, event: { object: { id: 'quiz-week' } } as never },
      { subtype: 'rating-clicked' },
    );
    // Counted after the return and the rating, when a wish that was not used up would have started
    // the quiz again.
    expect(plays(app)).toHaveLength(1);
  });
});
