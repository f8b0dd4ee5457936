/*
 * Sends links through the links service of a running test app and reads the outcome from its
 * pages, toasts, preferences, profile and telemetry. The groups follow the state of the user: in
 * the library, before the first start is done, and with a channel's link that can answer the first
 * questions. Answers of the test server are held, failed or replaced to bring about a certain
 * order of events. Kept links outlast a reload of the app, so the stored splash data is cleared
 * after each test.
 */
import { keepLink, splashScreen, takeKeptLink, takeLaunchLink } from '@platform/splash';
import type { QuorvelSdk } from '@sdk';
import { passFirstStart } from '@sdk/testing/situations';
import { PreferenceKey, RouterLinks } from '@src/app/constants';
import { button, control, openScreen, radio, see, seeNo, server, type TestApp } from '@src/testing';
import type { TextKey } from '@src/texts';
import { activeProfile } from '@src/util/active-profile';
import { firstValueFrom, throwError } from 'rxjs';
import { afterEach, describe, expect, it, onTestFinished, vi } from 'vitest';
import { AppGlobalService } from '../app-global.service';
import { FormAndFrameworkUtilService } from '../form-and-framework-util.service';
import { QuestionService } from '../question.service';
import { TextService } from '../text.service';
import { SplaschreenDeeplinkActionHandlerDelegate } from './deeplink-action-handler-delegate';
import { LinksService } from './links.service';

/**
 * Put before links that start with a slash. Others, such as `javascript:alert(1)`, go to the app
 * unchanged.
 */
const SITE = 'https://learn.example';
/**
 * What `getCorrelationList` has to give for a link from this site: the origin alone, without path
 * or query.
 */
const FROM_SITE = [{ id: SITE, type: 'Source' }];
const CHANNEL_COURSE = '/explore-course/course/storytelling?channel=vasantpur';
const COURSE = RouterLinks.ENROLLED_COURSE_DETAILS;
const SIGN_IN_PROMPT = 'Sign in to take this quiz';

/** Settles when the app has done with the link. */
const follow = (app: TestApp, link: string) =>
  app.inject(LinksService).openLink(link.startsWith('/') ? SITE + link : link);
/**
 * The paths gone to, in order. This is a record and not the stack: a page that replaced another is
 * listed beside it, so going back has to be tested separately.
 */
const paths = (app: TestApp) => app.routes.map(({ path }) => path);
/**
 * A newcomer at the language question, who has not entered the library yet. Links that need the
 * library have to wait here.
 */
const firstStart = () => openScreen(RouterLinks.LANGUAGE_SETTING, { user: 'newcomer' });
/**
 * Language code, language name and user type, in this order. The expected arrays below depend on
 * it.
 */
const choicesOf = (app: TestApp) =>
  Promise.all(
    [PreferenceKey.SELECTED_LANGUAGE_CODE, PreferenceKey.SELECTED_LANGUAGE, PreferenceKey.SELECTED_USER_TYPE].map(
      (key) => app.preference(key),
    ),
  );

// A link left waiting by one test would otherwise open in the next one that enters the library.
afterEach(() => splashScreen.clearPrefs());

// In the last row the link names a lesson and a code as well. The code wins: the search opens, not
// the lesson.
describe('in the library', () => {
  it.each([
    ['/play/content/food-groups?referrer=x', RouterLinks.CONTENT_DETAILS, { content: { identifier: 'food-groups' } }],
    ['/play/collection/evs3?vCode=10', RouterLinks.COLLECTION_DETAIL_QRX, { content: { identifier: 'evs3' } }],
    ['/play/collection/inclusive', RouterLinks.ENROLLED_COURSE_DETAILS, { content: { identifier: 'inclusive' } }],
    ['/play/content/birds/zorv/SHARED', RouterLinks.SEARCH, { zorvCode: 'SHARED', source: 'home' }],
  ] as const)('%s opens %s', async (link, route, state) => {
    const app = await openScreen(RouterLinks.LIBRARY_TAB);
    await follow(app, link);
    await app.expectRoute(route, { ...state, corRelation: FROM_SITE });
    await app.expectTelemetry(
      { subtype: 'utm-info', correlation: expect.arrayContaining([{ id: 'Deeplink', type: 'AccessType' }]) },
      { type: 'deeplink', id: 'app-launch', values: { source: SITE + link } },
    );
  });

  // The texts tell three cases apart: a link that is malformed or far too long, a read that fails
  // on the server, and a content that doesn't exist. The path with `%2F` must not reach another
  // address of the server.
  it('says why a link opens nothing', async () => {
    const app = await openScreen(RouterLinks.LIBRARY_TAB);
    server.fail('/api/content/v1/read/birds');
    const refusals = [
      ['javascript:alert(1)', "The app can't open this link"],
      ['/play/content/..%2F..%2Fuser', "The app can't open this link"],
      [`/play/content/${'a'.repeat(1_000_000)}`, "The app can't open this link"],
      ['/play/content/birds', app.inject(TextService).translateMessage('ERROR_FETCHING_DATA')],
      ['/play/content/no-such', app.inject(TextService).translateMessage('ERROR_CONTENT_NOT_AVAILABLE')],
    ];
    // The index ties each link to its own toast. A link that showed two toasts, or none, would put
    // the next comparison out of step.
    for (const [i, [link, text]] of refusals.entries()) {
      await follow(app, link);
      await expect.poll(() => app.toasts[i]).toBe(text);
    }
    expect(paths(app)).toEqual(['tabs/resources']);
  });

  // The table above opens the same collection with `vCode=10`, so 11 is the first value that is
  // too high. A value that is no number asks for an update too.
  it.each(['11', 'abc'])('asks for an update when a link needs the version %s', async (vCode) => {
    const app = await openScreen(RouterLinks.LIBRARY_TAB);
    await follow(app, `/play/collection/evs3?vCode=${vCode}`);
    await see('This link needs a newer version of Quorvel');
    await app.expectTelemetry({ subtype: 'deep-link-upgrade', values: { requiredVersionCode: vCode } });
    expect(paths(app)).toEqual(['tabs/resources']);
  });

  // The older link is held in its look-up while the newer one opens. When its answer comes at
  // last, it must find itself outdated and open nothing.
  it('opens the newer of two links, though the older is answered last', async () => {
    const app = await openScreen(RouterLinks.LIBRARY_TAB);
    const release = server.hold('/api/content/v1/read/birds');
    const older = follow(app, '/play/content/birds');
    // Waits until the older look-up has reached the server. Otherwise the newer link could come
    // before the older one has begun to read.
    await vi.waitUntil(() => server.requests('/api/content/v1/read/birds').length);
    await follow(app, '/play/collection/evs3');
    release();
    await older;
    expect(paths(app)).toEqual(['tabs/resources', 'collection-detail-qrx']);
  });

  // Here the older link has its answer already and is closing the question over the page. The
  // newer one comes in the middle of that step, so a check made before the closing alone would not
  // be enough.
  it('opens only the newer of two links, also when the older has just begun to clear the page', async () => {
    const app = await openScreen(RouterLinks.LIBRARY_TAB);
    await app.inject(QuestionService).show({ heading: 'CONFIRM', yes: 'OKAY' });
    const links = app.inject(SplaschreenDeeplinkActionHandlerDelegate);
    let newer: Promise<void> | undefined;
    // Goes straight to the delegate, as `ionPopoverWillDismiss` fires while the older link is
    // still at work. The promise is kept so that the test can wait for both.
    const comes = () => (newer = links.checkDeeplinkMatch(`${SITE}/play/collection/evs3`));
    document.addEventListener('ionPopoverWillDismiss', comes, { once: true });
    await follow(app, '/play/content/birds');
    await newer;
    expect(paths(app)).toEqual(['tabs/resources', 'collection-detail-qrx']);
  });

  // `openLink` drops the kept link in its first statement, before anything is awaited. So
  // `libraryEntered`, called right after without waiting for the tap, no longer finds the lesson.
  it('opens the link that was just tapped, and not one that has waited since an earlier start', async () => {
    const app = await openScreen(RouterLinks.LIBRARY_TAB);
    keepLink(`${SITE}/play/content/birds`);
    const tapped = follow(app, '/play/collection/evs3');
    app.inject(LinksService).libraryEntered();
    await tapped;
    expect(paths(app)).toEqual(['tabs/resources', 'collection-detail-qrx']);
  });

  it.each([
    ['/play/content/birds', RouterLinks.CONTENT_DETAILS],
    ['/explore-course/course/storytelling', COURSE],
    ['/explore-course/course/storytelling?channel=vasantpur', COURSE],
    ['/zorv/WA7E03', RouterLinks.QRCODERESULT],
  ] as const)('one step back leads out of %s, however often it was tapped', async (link, route) => {
    const app = await openScreen(RouterLinks.LIBRARY_TAB);
    // Waits for one more entry of the route after each tap, so the second tap has really been
    // followed before the way back is tried.
    for (let taps = 1; taps <= 2; taps++) {
      await follow(app, link);
      await expect.poll(() => paths(app).filter((path) => path === route)).toHaveLength(taps);
    }
    await app.expectRoute(route);
    // A single step: if the second tap had laid its page over the first, this would lead to the
    // first page and not to the library.
    await app.goBack();
    await app.expectRoute(RouterLinks.LIBRARY_TAB);
  });

  // The page is opened by the app itself, not by a link, so the match has to rest on route and
  // identifier. The last row adds a channel to the course.
  it.each([
    [RouterLinks.CONTENT_DETAILS, 'birds', '/play/content/birds'],
    [RouterLinks.COLLECTION_DETAIL_QRX, 'evs3', '/play/collection/evs3'],
    [COURSE, 'storytelling', '/explore-course/course/storytelling'],
    [COURSE, 'storytelling', CHANNEL_COURSE],
  ] as const)('a link to the page in front takes its place: %s, %s, %s', async (route, identifier, link) => {
    const app = await openScreen(RouterLinks.LIBRARY_TAB);
    await app.openPage(route, { content: { identifier } });
    // The extra parameter makes the link differ from a plain one, and must not keep it from
    // matching the page. `CHANNEL_COURSE` has a query already, so it gets `&` where the others get
    // `?`.
    await follow(app, `${link}${link.includes('?') ? '&' : '?'}utm_source=message`);
    // Two entries of the route, the first from `openPage` and the second from the link. The step
    // back below shows that they were not stacked.
    await expect.poll(() => paths(app)).toEqual(['tabs/resources', route, route]);
    await app.expectRoute(route);
    await app.goBack();
    await app.expectRoute(RouterLinks.LIBRARY_TAB);
  });

  // Plays a start of the app twice: once after a link has opened, when nothing may be queued, and
  // once while a look-up is held, when the link must come back with its full address.
  it('queues a link again for a start that interrupts its look-up, but not once it has opened', async () => {
    const app = await openScreen(RouterLinks.SETTINGS);
    const queuedByStart = async () => {
      takeLaunchLink(() => true);
      return JSON.parse(await splashScreen.getActions());
    };
    await follow(app, '/play/collection/evs3');
    expect(await queuedByStart()).toEqual([]);
    const release = server.hold('/api/content/v1/read/birds');
    const opening = follow(app, '/play/content/birds');
    // The look-up has to be under way, or the second start would not interrupt anything.
    await vi.waitUntil(() => server.requests('/api/content/v1/read/birds').length);
    expect(await queuedByStart()).toEqual([{ type: 'DEEPLINK', payload: { url: `${SITE}/play/content/birds` } }]);
    // Lets the held link finish within this test, so that it doesn't run on into the next.
    release();
    await opening;
  });

  // The two questions differ in `backdropDismiss`. The one that a tap beside it could close gives
  // way to the link, the other stays open over the new page.
  it('closes what lies over the page, but for what has to be answered', async () => {
    const app = await openScreen(RouterLinks.LIBRARY_TAB);
    const ask = (heading: TextKey, backdropDismiss: boolean) =>
      app.inject(QuestionService).show({ heading, yes: 'OKAY' }, { backdropDismiss });
    await ask('CONFIRM', true);
    await ask('OVERLAY_SIGN_IN', false);
    await follow(app, '/play/collection/evs3');
    await app.expectRoute(RouterLinks.COLLECTION_DETAIL_QRX);
    await seeNo(control('dialog', 'Confirm'));
    await see(control('dialog', 'Sign in'));
  });

  // The lesson `birds` is not on the device and ends in a toast. `food-groups` was downloaded, so
  // `isAvailableLocally` lets it through although there is no network.
  it('opens a lesson of the device without a connection, and no other', async () => {
    const app = await openScreen(RouterLinks.LIBRARY_TAB, { downloaded: ['food-groups'] });
    await app.inject(FormAndFrameworkUtilService).init();
    app.setOnline(false);
    await follow(app, '/play/content/birds');
    await app.expectToast('Connect to the internet to open this content');
    await follow(app, '/play/content/food-groups');
    await app.expectRoute(RouterLinks.CONTENT_DETAILS, { content: { identifier: 'food-groups' } });
  });

  // An empty `channel=` counts as no channel. In the last row the link has the form of a course,
  // but the content is a lesson, and the page follows the content.
  it.each([
    ['/explore-course', RouterLinks.COURSE_TAB],
    ['/explore-course/?channel=', RouterLinks.COURSE_TAB],
    ['/explore-course/course/birds?channel=vasantpur', RouterLinks.CONTENT_DETAILS],
  ] as const)('%s, which names no course of an organisation, opens %s', async (link, route) => {
    const app = await openScreen(RouterLinks.SETTINGS);
    await follow(app, link);
    await app.expectRoute(route);
  });

  it("opens a certificate's page on a tap, when there is a connection", async () => {
    // Keeps the test from opening a real window. It is restored when the test finishes, also after
    // a failure.
    const opened = vi.spyOn(window, 'open').mockReturnValue(null);
    onTestFinished(() => opened.mockRestore());
    const app = await openScreen(RouterLinks.SETTINGS, { offline: true });
    await follow(app, '/certs/42');
    await see(control('dialog', 'A certificate'));
    await button('Open the page').click();
    await app.expectToast('You are offline. Connect to the internet and try again.');
    // The tap without a connection shows the toast and nothing else. The dialog stays, so the same
    // button works once the connection is back.
    expect(opened).not.toHaveBeenCalled();
    app.setOnline(true);
    await button('Open the page').click();
    await expect.poll(() => opened.mock.calls.map(([address]) => address)).toEqual([`${SITE}/certs/42`]);
  });

  // Two reasons with two texts: without a connection the user can try again, whereas a channel
  // that nobody has is a link that can't be opened.
  it("says why an organisation's courses don't open", async () => {
    const app = await openScreen(RouterLinks.LIBRARY_TAB, { offline: true });
    await follow(app, '/explore-course?channel=vasantpur');
    await app.expectToast('Connect to the internet to open this content');
    app.setOnline(true);
    await follow(app, '/explore-course?channel=nobody');
    await app.expectToast("The app can't open this link");
  });

  it("keeps a quiz until a signed-in user's checks are done, opens it, and forgets it", async () => {
    // Holding the read of the user keeps the checks unfinished, so the quiz is stored by its
    // identifier instead of being opened.
    const release = server.hold('/api/user/v2/read');
    const app = await openScreen(RouterLinks.SETTINGS, { user: 'meera.joshi' });
    await follow(app, '/play/quiz/quiz-week');
    expect(paths(app)).toEqual(['settings']);
    release();
    const opened = { path: 'content-details', state: { autoPlayQuizContent: true } };
    // Index 1 is the first page after the settings. The quiz comes by itself once the checks are
    // done, without a second tap.
    await expect.poll(() => app.routes[1]).toMatchObject(opened);
    await app.expectTelemetry({ type: 'quiz-deeplink', id: 'deeplink-clicked' });
    // If the identifier stayed, the quiz could open again at a later check.
    expect(app.inject(AppGlobalService).limitedShareQuizContent()).toBeUndefined();
  });
});

describe('before the first start is done', () => {
  // The second link takes the place of the first, so after the reload the collection opens and the
  // lesson doesn't.
  it('the last link waits, also over a reload, and opens with the library', async () => {
    const app = await firstStart();
    await follow(app, '/play/content/birds');
    await follow(app, '/play/collection/evs3');
    expect(paths(app)).toEqual(['language-setting']);
    // Answers the questions through the SDK and not on the screen. The reload then starts the app
    // as for a user who has finished.
    await passFirstStart(app.sdk, 'teacher');
    await app.reload();
    await app.expectRoute(RouterLinks.COLLECTION_DETAIL_QRX, { content: { identifier: 'evs3' } });
    // The kept link is used up by opening, so the next start doesn't bring it back.
    expect(takeKeptLink()).toBeUndefined();
  });

  // Each row breaks a different read on the way from link to page. None of these failures is
  // final, so the link has to be kept and not thrown away.
  it.each([
    ['the lesson', '/api/content/v1/read/birds', '/play/content/birds', RouterLinks.CONTENT_DETAILS],
    ['the course', '/api/content/v1/read/storytelling', '/explore-course/course/storytelling', COURSE],
    ['the kinds of links', '/api/data/v1/form/read', '/play/collection/evs3', RouterLinks.COLLECTION_DETAIL_QRX],
    ['the organisation', '/api/org/v1/search', '/explore-course?channel=suryagarh', RouterLinks.COURSE_TAB],
  ] as const)('a link waits for the library when %s can not be read on a bad line', async (_, path, link, route) => {
    const app = await firstStart();
    const recover = server.fail(path);
    await follow(app, link);
    expect(paths(app)).toEqual(['language-setting']);
    // From here on the server answers again, so the waiting link can be read after the reload.
    recover();
    await passFirstStart(app.sdk, 'teacher');
    await app.reload();
    await app.expectRoute(route);
  });

  // The counterpart to the bad line: a content that doesn't exist and a path of no known kind
  // would get the same answer later, so keeping them would only repeat the refusal.
  it('a link that the platform refuses does not', async () => {
    const app = await firstStart();
    await follow(app, '/play/content/no-such');
    await follow(app, '/elsewhere');
    expect(takeKeptLink()).toBeUndefined();
  });

  // Without a channel the user type becomes `other` and not `teacher`, and the first start is
  // skipped, not completed.
  it('a course opens at once, for a user of no certain kind', async () => {
    const app = await firstStart();
    await follow(app, '/explore-course/course/storytelling');
    await app.expectRoute(RouterLinks.ENROLLED_COURSE_DETAILS, { isOnboardingSkipped: true, corRelation: FROM_SITE });
    expect(await choicesOf(app)).toEqual(['en', 'English', 'other']);
  });

  // The first row has no channel and ends as `other`. The second has one but names no role, so it
  // ends as `teacher`, and its `lang=hi` gives way to the English that the user has picked.
  it.each([
    ['اردو', '/explore-course/course/storytelling', ['ur', 'Urdu', 'other']],
    ['English', `${CHANNEL_COURSE}&lang=hi`, ['en', 'English', 'teacher']],
  ])('a course opens in the language that was just being chosen, which stays: %s', async (name, link, choices) => {
    const app = await firstStart();
    await radio(name).click();
    await expect.element(radio(name)).toBeChecked();
    // The choice takes effect a moment after the tap. Without this wait the link could come first
    // and find no language chosen.
    await expect.poll(() => document.documentElement.lang).toBe(choices[0]);
    await follow(app, link);
    await app.expectRoute(COURSE);
    expect(await choicesOf(app)).toEqual(choices);
    expect(document.documentElement.lang).toBe(choices[0]);
  });

  it('a quiz asks to sign in, which needs a connection; a newer link takes the question away', async () => {
    const app = await firstStart();
    // Not awaited here: this link is done only when the question is gone, and it is the newer link
    // that takes it away.
    const asked = follow(app, '/play/quiz/quiz-week');
    await see(SIGN_IN_PROMPT);
    app.setOnline(false);
    await control('dialog').getByRole('button', { name: 'Sign in' }).click();
    await app.expectToast('Connect to the internet to open this content');
    app.setOnline(true);
    await follow(app, '/play/collection/evs3');
    // The older link must settle as well and not hang on a question that no one can answer any
    // more.
    await asked;
    await seeNo(SIGN_IN_PROMPT);
    // The quiz was given up, so it must not open after some later sign-in.
    expect(app.inject(AppGlobalService).limitedShareQuizContent()).toBeUndefined();
  });
});

describe("a channel's link", () => {
  // The second row has a role and a language that the app doesn't know. Both count as none: no
  // known type equals `admin`, so the type falls back to `teacher`, and `xx` falls back to
  // English.
  it.each([
    ['&role=student&lang=hi', ['hi', 'Hindi', 'student']],
    ['&role=admin&lang=xx', ['en', 'English', 'teacher']],
  ])('with %s answers the questions of the first start', async (hints, choices) => {
    const app = await firstStart();
    await follow(app, CHANNEL_COURSE + hints);
    await app.expectRoute(RouterLinks.ENROLLED_COURSE_DETAILS, { isFromChannelDeeplink: true });
    expect(await choicesOf(app)).toEqual(choices);
    expect(await app.preference(PreferenceKey.IS_ONBOARDING_COMPLETED)).toBe('true');
    // The profile of a newcomer has no name, so it gets the guest name and the type just stored.
    // The syllabus is the default framework of the channel.
    const profile = { handle: 'Guest1', profileType: choices[2], syllabus: ['vasantpur-board'] };
    expect(await activeProfile(app.sdk.profileService)).toMatchObject(profile);
  });

  // The first medium is `english` and the first class `class1`, but neither goes with the term
  // chosen before it. The board `state` leads only to `urdu`, and `urdu` only to `class9`. Taking
  // the first term of each category by itself would fail here.
  it('chooses a medium of the board and a class of that medium', async () => {
    const term = (category: string, code: string, index: number, associations?: object[]) => ({
      ...{ identifier: code, code, name: code, category, index, status: 'Live', associations },
    });
    // Declared ahead because each is used twice: as a term of its own category and as an
    // association of the term above it.
    const [urdu, class9] = [term('medium', 'urdu', 2), term('gradeLevel', 'class9', 9)];
    const categories = [
      { code: 'board', terms: [term('board', 'state', 1, [urdu])] },
      { code: 'medium', terms: [term('medium', 'english', 1), { ...urdu, associations: [class9] }] },
      { code: 'gradeLevel', terms: [term('gradeLevel', 'class1', 1), class9] },
    ].map((category, index) => ({ ...category, index }));
    server.answer('/api/framework/v1/read/narrow', { result: { framework: { identifier: 'narrow', categories } } });
    // The three answers form a chain: the search gives the organisation `elsewhere`, its channel
    // names the framework `narrow`, and that holds the terms above.
    server.answer('/api/org/v1/search', { result: { response: { content: [{ identifier: 'elsewhere' }] } } });
    server.answer('/api/channel/v1/read/elsewhere', { result: { channel: { defaultFramework: 'narrow' } } });
    const app = await firstStart();
    await follow(app, '/explore-course?channel=elsewhere');
    await app.expectRoute(RouterLinks.COURSE_TAB);
    const chosen = { board: ['state'], medium: ['urdu'], grade: ['class9'] };
    expect(await activeProfile(app.sdk.profileService)).toMatchObject(chosen);
  });

  // Fails the first write of the profile only. The course still opens, but as with a link without
  // a channel, so `isOnboardingSkipped` is set.
  it('goes the way of any link when the profile cannot be written', async () => {
    const app = await firstStart();
    vi.spyOn(app.sdk.profileService, 'updateProfile').mockReturnValueOnce(throwError(() => new Error('No room')));
    await follow(app, CHANNEL_COURSE);
    await app.expectRoute(RouterLinks.ENROLLED_COURSE_DETAILS, { isOnboardingSkipped: true });
    await seeNo('Initilizing profile...');
    // `setCourseOnboardingFlow` writes the profile before it marks the first start as done, so a
    // failed write leaves the questions open.
    expect(await app.preference(PreferenceKey.IS_ONBOARDING_COMPLETED)).not.toBe('true');
  });

  it('fills in only what the user has not answered yet', async () => {
    // Empty values make a user with a complete profile count as one whose first start isn't done,
    // which brings her back to the language question.
    const preferences = { [PreferenceKey.IS_ONBOARDING_COMPLETED]: '', [PreferenceKey.DEVICE_LOCATION]: '' };
    // With a name in the profile, `setCourseOnboardingFlow` doesn't treat her as a newcomer and
    // leaves both name and type alone.
    const rename = async ({ profileService }: QuorvelSdk) =>
      firstValueFrom(profileService.updateProfile({ ...(await activeProfile(profileService)), handle: 'Asha' }));
    const user = 'guest student';
    const app = await openScreen(RouterLinks.LANGUAGE_SETTING, { user, preferences, arrange: rename });
    const { board, medium, grade } = await activeProfile(app.sdk.profileService);
    await follow(app, `${CHANNEL_COURSE}&role=teacher`);
    await app.expectRoute(COURSE);
    // The link says `teacher`, but the profile stays `student`. Board, medium and class are
    // compared with the values read before the link came.
    const known = { handle: 'Asha', profileType: 'student', board, medium, grade };
    expect(await activeProfile(app.sdk.profileService)).toMatchObject(known);
  });

  it("changes the courses tab and nothing of a known user's profile; the next link opens without the library", async () => {
    const app = await openScreen(RouterLinks.SETTINGS);
    // Compared as a whole at the end with `toEqual`, so a change in a field that nobody thought of
    // would show too, as would the role from the link.
    const before = await activeProfile(app.sdk.profileService);
    const changes = app.listen('COURSE_PAGE_ASSEMBLE_CHANNEL_CHANGE');
    await follow(app, '/explore-course?channel=suryagarh&role=student');
    await app.expectRoute(RouterLinks.COURSE_TAB);
    await expect.poll(() => changes).toHaveLength(1);
    // What is stored is the identifier found for the organisation, `suryagarh-channel`, and not
    // the name `suryagarh` from the link.
    expect(await app.preference(PreferenceKey.PAGE_ASSEMBLE_ORGANISATION_ID)).toBe('suryagarh-channel');
    expect(await activeProfile(app.sdk.profileService)).toEqual(before);
    // The app was opened on the settings and has not shown the library tab so far. The link must
    // open all the same and not wait for it.
    await follow(app, '/play/collection/evs3');
    await app.expectRoute(RouterLinks.COLLECTION_DETAIL_QRX);
  });
});
