/*
 * Plays contents through the real player page inside the whole app, and checks what it is given,
 * what it leaves behind and what may lie above it. A test opens a screen, launches a content
 * through the handler, then acts as the user with buttons and the back key, or as the player
 * through the functions that the page puts on the window. What follows is read from the route, the
 * telemetry, the published events and the last played content, which is what the app can ask to
 * rate. The window functions answer only while the page is shown, so a test has to wait for the
 * play before it calls them.
 */
import { files } from '@platform/files';
import type { PlayerHost } from '@platform/player/types';
import { type Content, type PlayerLaunchConfig, ProfileSource, ProfileType } from '@sdk';
import { EventTopics, PreferenceKey, RouterLinks } from '@src/app/constants';
import type { ContentInfo } from '@src/services/content/content-info';
import { ContentPlayerHandler } from '@src/services/content/player/content-player-handler';
import { LinksService } from '@src/services/quorvel-splashscreen/links.service';
import { TextService } from '@src/services/text.service';
import { button, control, openScreen, see, seeNo, server, type Situation, type TestApp } from '@src/testing';
import { platformUrl } from '@src/testing/server';
import { ContentUtil } from '@src/util/content-util';
import { firstValueFrom, of, Subject } from 'rxjs';
import { describe, expect, it, onTestFinished, test, vi } from 'vitest';

const LINK = 'water-link';
const course = { identifier: 'assessment', batchId: 'assessment-now', userId: 'asha' };
/**
 * Shared by all launches here, so a launch that added its own entries to this list would change
 * the tests after it.
 */
const correlationList = [{ id: 'SC6E00', type: 'QR' }];
const question = control('alertdialog', 'Confirm');
/**
 * The cast promises more than the window holds: the page sets its callbacks when it is entered and
 * puts undefined in their place when it is left.
 */
const host = window as unknown as Required<PlayerHost>;

const details = (app: TestApp, contentId: string) =>
  firstValueFrom(app.sdk.contentService.getContentDetails({ contentId }));
const frames = () => [...document.querySelectorAll<HTMLIFrameElement>('app-player iframe')];
/**
 * Gives undefined while the frame has no document or no such button, so it can be polled, but
 * throws when there is no frame at all.
 */
const frameButton = (name: string) =>
  frames()[0].contentDocument?.querySelector<HTMLElement>(`button[aria-label="${name}"]`);
const isMenuOpen = () => !!frames()[0].contentDocument?.querySelector('nav[aria-label="Menu"]');
const handOver = (app: TestApp) => app.routes.at(-1)?.state['config'] as PlayerLaunchConfig;
/**
 * Keeps what tells how a play was left, in order: "END" for an END event, the id for ids such as
 * DEVICE_BACK_BTN or ALERT_OK. Everything else becomes an empty list, which flatMap drops.
 */
const exitEvents = (app: TestApp) =>
  app.telemetry.flatMap(({ eid, id = '' }) => (eid === 'END' ? eid : /^(DEVICE_BACK|ALERT)_/.test(id) ? id : []));

/**
 * Resolves to whether the player was opened. The course is left out of the info altogether unless
 * the play belongs to one.
 */
function launch(app: TestApp, content: Content, { isStreaming = true, isCourse = false, isFromToc = false } = {}) {
  const telemetryObject = ContentUtil.getTelemetryObject(content);
  const info: ContentInfo = { telemetryObject, rollUp: {}, correlationList, ...(isCourse && { course }) };
  return app.inject(ContentPlayerHandler).launchContentPlayer(content, isStreaming, false, info, isCourse, isFromToc);
}

/** A content plays above the tabs. */
async function playing(options?: Parameters<typeof launch>[2], user?: Situation['user']) {
  const app = await openScreen(RouterLinks.TABS, { user });
  await launch(app, await details(app, LINK), options);
  await app.expectRoute(RouterLinks.PLAYER);
  // Opening the route is not enough: a play that is closed while it still loads leaves nothing to
  // rate, and tests that expect a last played content would fail.
  await app.expectTelemetry({ eid: 'START', type: 'content' });
  return app;
}

/** No service worker serves the device's files here: requests for them get these texts, by the file's name. */
function serveFiles(texts: Record<string, string>): void {
  // Taken before the spy is set, because a call to window.fetch from within the mock would come
  // back to the mock.
  const { fetch } = window;
  const spy = vi.spyOn(window, 'fetch').mockImplementation(async (address, init) => {
    if (!String(address).startsWith('/_app_file_/device/')) return fetch(address, init);
    // Only the last part of the path counts, so a path that ends in /index.json gets the text for
    // "index.json". A name without a text is answered with 404.
    const text = texts[String(address).split('/').at(-1) ?? ''];
    return new Response(text, { status: text ? 200 : 404 });
  });
  onTestFinished(() => spy.mockRestore());
}

describe('the hand-over', () => {
  // The entries in "between" stand after the QR entry and before the streaming one. Arrays must
  // match in length, so an empty "between" also proves that no AttemptId was added: two entries in
  // all for the first three cases, three for the exam.
  test.each([
    { id: LINK, isCourse: false, enableUserSwitcher: true, between: [] },
    { id: 'quiz-week', isCourse: false, enableUserSwitcher: false, between: [] },
    { id: LINK, isCourse: true, enableUserSwitcher: false, between: [] },
    { id: 'water-exam', isCourse: true, enableUserSwitcher: false, between: [{ type: 'AttemptId' }] },
  ])('of $id, in a course: $isCourse', async ({ id, isCourse, enableUserSwitcher, between }) => {
    const app = await openScreen(RouterLinks.TABS);
    expect(await launch(app, await details(app, id), { isCourse })).toBe(true);
    expect(handOver(app)).toMatchObject({
      config: { overlay: { enableUserSwitcher } },
      context: { cdata: [{ type: 'QR' }, ...between, { id: 'streaming' }] },
    });
    expect(handOver(app).data).toEqual({});
    // The launch hands over two or three entries, yet the list it was given must still have its
    // one.
    expect(correlationList).toHaveLength(1);
    expect(app.inject(ContentPlayerHandler).getLastPlayedContentId()).toBe(id);
    await app.expectTelemetry({ subtype: 'content-play', values: { autoAfterDownload: false, isStreaming: true } });
  });

  // Markup arrives as a JSON string, a JSON lesson as an object. Both files are served in both
  // cases, so the id of the theme tells which of them was read.
  test.each([
    ['magnets', '{"theme":{"id":"markup"}}'],
    ['light-check', { theme: { id: 'json' } }],
  ])('of the lesson %s on the device has its document, and leaves the record alone', async (id, data) => {
    const app = await openScreen(RouterLinks.TABS, { downloaded: [id] });
    serveFiles({ 'index.vkml': '<theme id="markup"/>', 'index.json': '{"theme":{"id":"json"}}' });
    const content = await details(app, id);
    // A copy, since the launch gets this very object: compared with itself it would look unchanged
    // whatever was done to it.
    const before = structuredClone(content);
    await launch(app, content, { isStreaming: false });
    expect(handOver(app).data).toEqual(data);
    expect(content).toEqual(before);
  });

  it('says so when a lesson is broken, and forgets the launch', async () => {
    const app = await openScreen(RouterLinks.TABS, { downloaded: ['magnets'] });
    // The tag is never closed, so the markup can't be parsed.
    serveFiles({ 'index.vkml': '<theme' });
    const handler = app.inject(ContentPlayerHandler);
    // Set beforehand, so that the false at the end shows a reset and not merely the initial value.
    handler.setContentPlayerLaunchStatus(true);
    expect(await launch(app, await details(app, 'magnets'), { isStreaming: false })).toBe(false);
    await app.expectToast('This content is not available');
    expect([handler.isContentPlayerLaunched(), handler.getLastPlayedContentId()]).toEqual([false, '']);
  });

  it('gives the player its labels in the language of the user', async () => {
    const app = await openScreen(RouterLinks.TABS, { preferences: { [PreferenceKey.SELECTED_LANGUAGE_CODE]: 'hi' } });
    await launch(app, await details(app, LINK));
    // The global is looked up under exactly this spelling. Without a frame the lookup falls on an
    // empty object and gives undefined, so polling goes on.
    const labels = () => Reflect.get(frames()[0]?.contentWindow ?? {}, 'AppLables');
    const incompleteLesson = expect.stringContaining('यह पाठ नहीं चल सकता');
    // "home" is not among the labels that the app translates, so it stays English even for a user
    // who reads Hindi.
    await expect.poll(labels).toMatchObject({ incompleteLesson, tryAgain: 'फिर कोशिश करें', home: 'Home' });
  });

  it.each(['hi', 'ta', 'ur'])('has no English word left in the menu of the player for "%s"', async (language) => {
    const preferences = { [PreferenceKey.SELECTED_LANGUAGE_CODE]: language };
    const app = await openScreen(RouterLinks.TABS, { preferences });
    await launch(app, await details(app, LINK));
    const find = (selector: string) => frames()[0]?.contentDocument?.querySelector<HTMLElement>(selector);
    const opener = await vi.waitUntil(() => find('.pc-menu-button'));
    opener.click();
    const menu = await vi.waitUntil(() => find('.pc-menu nav'));
    const entries = [...menu.querySelectorAll('button')].map(({ innerText }) => innerText);
    // An empty menu would pass the check for Latin letters below, so there must be entries first.
    expect(entries.length).toBeGreaterThan(2);
    expect([opener.ariaLabel, menu.ariaLabel, ...entries].join()).not.toMatch(/[a-z]/i);
  });

  it('opens nothing over a page that the user has gone to meanwhile', async () => {
    const app = await openScreen(RouterLinks.TABS);
    const content = await details(app, LINK);
    // Fetched before the method is replaced, to have a genuine configuration to deliver late.
    const config = await firstValueFrom(app.sdk.playerService.getPlayerConfig(content, {}));
    const late = new Subject<PlayerLaunchConfig>();
    vi.spyOn(app.sdk.playerService, 'getPlayerConfig').mockReturnValueOnce(late);
    const opened = launch(app, content);
    await app.openPage('language-setting/true');
    // A Subject keeps nothing for those who subscribe later, so the launch must already be waiting
    // here. The other page is open by now, which is what has to make the launch resolve to false.
    late.next(config);
    expect(await opened).toBe(false);
  });

  it('leaves nothing to rate when the user goes on before the player is there', async () => {
    const app = await openScreen(RouterLinks.TABS);
    const content = await details(app, LINK);
    // Subscribed before the launch, so that the first departure it causes already sends the user
    // elsewhere.
    void firstValueFrom(app.navigation.leaving$).then(() => app.navigation.open(RouterLinks.SETTINGS));
    expect(await launch(app, content)).toBe(false);
    expect(app.inject(ContentPlayerHandler).getLastPlayedContentId()).toBe('');
  });
});

describe('leaving', () => {
  it('back closes the menu, then asks; only OK ends the play', async () => {
    const app = await playing();
    const closed = app.listen(EventTopics.PLAYER_CLOSED);
    (await vi.waitUntil(() => frameButton('Menu'))).click();
    await expect.poll(isMenuOpen).toBe(true);
    // The frame uses this press up for its menu, so no question appears and no exit event is
    // recorded.
    app.pressBack();
    await expect.poll(isMenuOpen).toBe(false);

    // Two quick presses raise one question, as only one may be open at a time. That is why the
    // list below has a single DEVICE_BACK_BTN before ALERT_CANCEL.
    app.pressBack();
    app.pressBack();
    await button('Cancel').click();
    await seeNo(question);
    // A key pressed inside the frame doesn't reach the app's own window, yet Escape there has to
    // count as back: it accounts for the second DEVICE_BACK_BTN.
    frames()[0].contentWindow?.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape' }));
    await button('OK').click();
    await app.expectRoute(RouterLinks.TABS);
    await expect
      .poll(() => exitEvents(app))
      .toEqual(['DEVICE_BACK_BTN', 'ALERT_CANCEL', 'DEVICE_BACK_BTN', 'ALERT_OK', 'END']);
    expect(closed).toEqual([{ selectedUser: undefined }]);
    expect(frames()).toEqual([]);
    expect(app.inject(ContentPlayerHandler).getLastPlayedContentId()).toBe(LINK);
  });

  it('happens once, and takes an open question along', async () => {
    const app = await playing();
    const closed = app.listen(EventTopics.PLAYER_CLOSED);
    host.handleAction('showExitConfirmPopup');
    await see(question);
    // The first call clears the play before anything is awaited, so the second finds none and
    // returns. The end of the visit dismisses the question.
    host.handleAction('endPelmaCanvas');
    host.handleAction('endPelmaCanvas');
    await app.expectRoute(RouterLinks.TABS);
    await seeNo(question);
    expect(closed).toHaveLength(1);
  });

  it.each([
    ['in front', false],
    ['below what a link has opened', true],
  ])('%s comes before the sign-out of a user whose session has run out meanwhile', async (_, isCovered) => {
    const app = await playing({}, 'meera.joshi');
    if (isCovered) {
      await app.inject(LinksService).openLink('https://learn.example/play/collection/evs3');
      await app.expectRoute(RouterLinks.COLLECTION_DETAIL_QRX);
    }
    server.answer('/auth/v1/refresh/token', { params: { err: 'INVALID_GRANT' } }, 400);
    // The refresh is meant to fail, and its error is dropped because only the sign-out that
    // follows from it matters.
    await firstValueFrom(app.sdk.authService.refreshSession()).catch(() => undefined);
    // The player has to be in front again before the back key can reach it and ask its question.
    if (isCovered) await app.goBack();
    app.pressBack();
    await question.getByRole('button', { name: 'OK' }).click();
    await app.expectToast('Your sign-in has run out. Please sign in again.');
    await app.expectTelemetry({ eid: 'END', type: 'content' }, { subtype: 'logout-initiate' });
  });

  it('names the user who was picked in the player', async () => {
    const app = await playing();
    const closed = app.listen(EventTopics.PLAYER_CLOSED);
    const asha = { uid: '', handle: 'Asha', profileType: ProfileType.STUDENT, source: ProfileSource.LOCAL };
    const { uid } = await firstValueFrom(app.sdk.profileService.createProfile(asha, asha.source));
    await host.handleAction('setUser', [uid]);
    // This is what the page remembers as the selected user, and closing publishes it with
    // PLAYER_CLOSED.
    host.onUserSwitch({ uid });
    host.handleAction('endPelmaCanvas');
    // No polling is needed, since the page publishes this before it waits for any navigation.
    expect(closed).toEqual([{ selectedUser: { uid } }]);
    expect(await host.handleAction('getCurrentUser')).toMatchObject({ handle: 'Asha' });
  });

  it('a play from a table of contents for a content that is not there ends on its page', async () => {
    const app = await playing({ isFromToc: true });
    const next = app.listen(EventTopics.NEXT_CONTENT);
    const content = { identifier: 'well-depth', hierarchyInfo: [{ identifier: 'water7', contentType: 'textbook' }] };
    host.onContentNotFound(content.identifier, content.hierarchyInfo);
    // Ignored, because the first call has marked the play as ending. The event goes out at once,
    // while the page closes a second later, so the route is awaited only after this check.
    host.onContentNotFound('a-second-tap');
    expect(next).toEqual([{ content, course: undefined }]);
    const state = {
      content,
      corRelation: correlationList,
      shouldNavigateBack: true,
      trail: [{ url: '/tabs/resources' }],
    };
    await app.expectRoute(RouterLinks.CONTENT_DETAILS, state);
  });

  // A failure falls back to the content that opened before. Water-cycle, well-depth, fails:
  // well-depth came with water-cycle as its former, so water-cycle is left. Fails, well-depth,
  // fails: the first content failed with no former, so well-depth has none either, and nothing is
  // left to rate.
  test.each([
    ['the next one', ['water-cycle'], 'water-cycle'],
    ['the one after that', ['water-cycle', 'well-depth'], 'well-depth'],
    ['the one before one that never opened', ['water-cycle', 'well-depth', 'fails'], 'water-cycle'],
    ['the next one after one that never opened', ['fails', 'water-cycle'], 'water-cycle'],
    ['none when none has opened', ['fails', 'well-depth', 'fails'], ''],
  ])('after "next" in the player leaves to rate %s', async (_, steps, lastPlayed) => {
    const app = await playing();
    for (const step of steps) {
      if (step !== 'fails') host.onContentChange(step);
      // The player may say so more than once.
      else [1, 2].forEach(() => host.onPlayFailed());
    }
    host.handleAction('endPelmaCanvas');
    await app.expectRoute(RouterLinks.TABS);
    expect(app.inject(ContentPlayerHandler).getLastPlayedContentId()).toBe(lastPlayed);
  });

  it('a play from a table of contents ends on the page of what was in front', async () => {
    const app = await playing({ isFromToc: true });
    const content = { identifier: 'well-depth', hierarchyInfo: [{ identifier: 'water7', contentType: 'textbook' }] };
    host.onContentChange(content.identifier, content.hierarchyInfo);
    // Closing names no content here, so the page opened is that of the last content that came to
    // the front, not of the one first launched.
    host.handleAction('endPelmaCanvas');
    await app.expectRoute(RouterLinks.CONTENT_DETAILS, { content, shouldNavigateBack: true });
  });

  it('is possible while the player still loads, and leaves nothing to rate', async () => {
    const app = await openScreen(RouterLinks.TABS);
    const unheard = (message: MessageEvent) =>
      message.data === 'renderer:player:ready' && message.stopImmediatePropagation();
    // Listeners on one target run in the order they were added. This one is there before the
    // launch, so it can stop the message ahead of later ones, and the page goes on loading with
    // its Close button in view.
    window.addEventListener('message', unheard);
    onTestFinished(() => window.removeEventListener('message', unheard));
    await launch(app, await details(app, LINK));
    await button('Close').click();
    await app.expectRoute(RouterLinks.TABS);
    expect(app.inject(ContentPlayerHandler).getLastPlayedContentId()).toBe('');
  });

  test.each(['application/x-unknown', 'application/vnd.drovan.vkml-archive'])(
    'a content of the type %s that fails to start says so, and leaves nothing to rate',
    async (mimeType) => {
      const app = await openScreen(RouterLinks.TABS);
      const content = await details(app, LINK);
      const missing = `${platformUrl}/missing`;
      // Both addresses are replaced, so that neither of them can still lead to the real content.
      const contentData = { ...content.contentData, mimeType, streamingUrl: missing, artifactUrl: missing };
      await launch(app, { ...content, mimeType, contentData });
      await expect.poll(() => frames()[0]?.contentDocument?.body?.textContent).toContain("This can't be opened.");
      host.handleAction('endPelmaCanvas');
      await app.expectRoute(RouterLinks.TABS);
      expect(app.inject(ContentPlayerHandler).getLastPlayedContentId()).toBe('');
    },
  );

  it('says so when the frame gets another page than the player', async () => {
    const app = await playing();
    // The page has to notice that its frame no longer holds the player, say so and close by
    // itself.
    frames()[0].contentWindow?.location.replace('about:blank');
    await app.expectToast(app.inject(TextService).translateMessage('PLAYER_PART_MISSING'));
    await app.expectRoute(RouterLinks.TABS);
  });

  it('before the page has opened begins no play', async () => {
    const app = await playing();
    // Kept from before the exit, since the element can't be found in the document once the page is
    // gone.
    const page = document.querySelector('app-player')!;
    host.handleAction('endPelmaCanvas');
    await app.expectRoute(RouterLinks.TABS);
    await expect.poll(() => page.isConnected).toBe(false);
    // An entering event that comes after the page was removed must not build a frame that nobody
    // would take away again.
    page.dispatchEvent(new Event('ionViewWillEnter'));
    expect(page.querySelector('iframe')).toBeNull();
  });

  it('takes the recordings of lessons along, and no other file', async () => {
    const app = await playing();
    const folder = files.externalDataDirectory;
    // The second recording was not made by this play: the whole stock is cleared, not just what
    // the play added. The text file shows that other files stay.
    const names = ['take.wav', 'left-by-a-crash.wav', 'notes.txt'];
    for (const name of names) await files.write(folder + name, 'la');
    host.handleAction('endPelmaCanvas');
    await app.expectRoute(RouterLinks.TABS);
    const left = async () =>
      (await files.readEntries(folder)).flatMap(({ name }) => (names.includes(name) ? name : []));
    // Polled, because the page closes without waiting for the removal.
    await expect.poll(left).toEqual(['notes.txt']);
  });

  it('a reload leads to the page below', async () => {
    const app = await openScreen(RouterLinks.TABS);
    await app.openPage(RouterLinks.CONTENT_DETAILS, { content: { identifier: LINK } });
    await launch(app, await details(app, LINK));
    await app.expectRoute(RouterLinks.PLAYER);
    // The hand-over doesn't outlive a reload, so the player page finds no configuration and goes
    // back. The page below must still know its content.
    await app.reload();
    await app.expectRoute(RouterLinks.CONTENT_DETAILS, { content: { identifier: LINK } });
  });
});

describe('a link that comes meanwhile', () => {
  it('opens over the play, which waits as it is', async () => {
    const app = await playing();
    const [frame] = frames();
    // The open menu serves as a mark: a frame that was loaded afresh on the way back would have it
    // closed.
    (await vi.waitUntil(() => frameButton('Menu'))).click();
    await expect.poll(isMenuOpen).toBe(true);
    frame.focus();
    await app.inject(LinksService).openLink('https://learn.example/play/collection/evs3');
    await app.expectRoute(RouterLinks.COLLECTION_DETAIL_QRX);
    await expect.poll(() => frame.checkVisibility()).toBe(false);
    expect([frames(), frame.matches(':focus')]).toEqual([[frame], false]);
    // A covered play has not been closed, so there is nothing to rate yet. Only the exit at the
    // end of this test sets the content.
    expect(app.inject(ContentPlayerHandler).getLastPlayedContentId()).toBe('');

    await app.goBack();
    await expect.poll(() => frame.checkVisibility()).toBe(true);
    expect([frames(), isMenuOpen()]).toEqual([[frame], true]);
    expect(exitEvents(app)).toEqual([]);
    host.handleAction('endPelmaCanvas');
    await app.expectRoute(RouterLinks.TABS);
    expect(app.inject(ContentPlayerHandler).getLastPlayedContentId()).toBe(LINK);
  });

  it("opens an organisation's courses above the play, too", async () => {
    const app = await playing();
    const [frame] = frames();
    await app.inject(LinksService).openLink('https://learn.example/explore-course?channel=suryagarh');
    await app.expectRoute(RouterLinks.COURSES);
    await expect.poll(() => frame.checkVisibility()).toBe(false);
    await app.goBack();
    await expect.poll(() => frame.checkVisibility()).toBe(true);
    expect([frames(), exitEvents(app)]).toEqual([[frame], []]);
  });
});

it('sends the answers when the player asks for it, and only the player itself', async () => {
  const app = await playing({ isCourse: true });
  // It has to emit a value, because the page takes the first one and would get an error from a
  // stream that ends empty.
  const sync = vi.spyOn(app.sdk.courseService, 'syncAssessmentEvents').mockReturnValue(of(undefined));
  const player = frames()[0].contentWindow!;
  // The sender of a message event can only be set when it is created, so the same text is built
  // once for each window.
  const announce = (source: Window) =>
    player.dispatchEvent(new MessageEvent('message', { data: 'renderer:question:submitscore', source }));
  // Tried first, so that the single call counted at the end can only come from the player's own
  // message. Listeners run during the dispatch, which lets the check follow at once.
  announce(window);
  expect(sync).not.toHaveBeenCalled();
  announce(player);
  expect(sync).toHaveBeenCalledOnce();
});
