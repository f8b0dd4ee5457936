import type { PlayerContent } from '@platform/player/types';
import { describe, expect, test } from 'vitest';
import { contentRecord, loadPlayer, play, type Play, type PlayOptions } from '../../testing/play';

type Options = Partial<PlayOptions>;

/** A link is the quickest content to open. */
const lesson = (identifier: string, fields: object = {}, record: Partial<PlayerContent> = {}) =>
  contentRecord({
    identifier,
    mimeType: 'text/x-url',
    isAvailableLocally: true,
    hierarchyInfo: [{ identifier: 'book', contentType: 'textbook' }],
    contentData: { name: identifier, artifactUrl: 'https://example.org/', ...fields },
    ...record,
  });

/**
 * Ends the play that is open. It first waits for one START more than there are ENDs: after a
 * replay that means two against one, so no answer reaches the player before the new play has
 * begun. The ENDs are counted once, at the call, so the play before must have ended by then.
 */
async function end(app: Play, answers: [question: string, score: number][] = []): Promise<void> {
  await expect.poll(() => app.events('START').length).toBe(app.events('END').length + 1);
  for (const [id, score] of answers)
    app.dispatch('telemetryEvent', { eid: 'ASSESS', edata: { score, item: { id, maxscore: 1 } } });
  app.dispatch('renderer:content:end');
}

/**
 * Resolves when the end has been dispatched, not when the page is drawn. An option named `content`
 * replaces the default lesson.
 */
async function ended(options: Options, answers?: [string, number][]): Promise<Play> {
  const app = await play({ content: lesson('first'), ...options });
  await end(app, answers);
  return app;
}

/**
 * Runs of white space become one space, so the patterns don't depend on how the markup is broken
 * into lines.
 */
const shown = (app: Play) => expect.poll(() => app.text().replace(/\s+/g, ' '));
const taps = (app: Play) => app.events('INTERACT').map(({ edata }) => edata['id']);
/**
 * Pairs of content and user, one for each play begun, in order.
 */
const starts = (app: Play) => expect.poll(() => app.events('START').map(({ object, actor }) => [object.id, actor.id]));
/**
 * An app that knows a following content but none before.
 */
const withNext = (content: PlayerContent) => ({ getRelevantContent: async () => ({ next: { content } }) });

/**
 * Only the first has grades, and it is the one that plays begin with. The list isn't in
 * alphabetical order, so the switcher's own order shows.
 */
const users = [
  {
    uid: 'meera',
    handle: 'Meera',
    grade: ['class6', 'class7'],
    gradeValueMap: { class6: 'Class 6', class7: 'Class 7' },
  },
  { uid: 'zoya', handle: 'Zoya' },
  { uid: 'arjun', handle: 'Arjun' },
];

// The second question is answered twice.
const ANSWERS: [string, number][] = [
  ['q1', 1],
  ['q2', 0],
  ['q3', 0],
  ['q2', 1],
];

// The answers give 2 of 3: q1 counts 1, q3 counts 0, and q2 counts 1 because its later answer
// takes the place of the 0. Four events thus make three questions, each worth 1 at most.
test.each([
  [{ owner: 'Meera' }, /^You just completed first Author: Meera SCORE 2 \/ 3 TIME 00:\d\d Replay .*Exit$/],
  [{ scoreDisplayConfig: 'ScoreObtained' }, /first SCORE 2 TIME/],
  [{ scoreDisplayConfig: 'No' }, /first TIME/],
  [{ contentType: 'SelfAssess' }, /^Your score is 2\/3 You can redo the assessment to improve your score. Redo Exit$/],
  [{ contentType: 'SelfAssess', displayScore: false }, /^Your responses have been recorded. Redo Exit$/],
])('a content with %j ends with %s', async (fields, text) => {
  await shown(await ended({ content: lesson('first', fields) }, ANSWERS)).toMatch(text);
});

// The name has 41 letters, one more than the button shows, so it is cut to 40 and gets dots.
test('the next content plays in place, under its own id and rollup, and gets an end page of its own', async () => {
  const next = lesson('second', { name: 'n'.repeat(41) }, { rollup: { l1: 'book', l2: 'chapter-2' } });
  const content = lesson('first', { contentType: 'SelfAssess', displayScore: false });
  const app = await ended({ content, actions: withNext(next) }, ANSWERS);
  await shown(app).toContain(`Go to Next ${'n'.repeat(40)}...`);
  expect(app.text()).not.toContain('Previous');

  await app.tap(/^Go to Next/);
  await shown(app).toContain('No Preview available');
  await end(app);
  // TIME follows the name directly: the second content had no answers, and those of the first
  // aren't counted for it.
  await shown(app).toMatch(/You just completed n+ TIME/);
  expect(app.events('END')[1]!.object).toMatchObject({ id: 'second', rollup: next.rollup });
  // One request for each content, although both `renderer:content:end` and `renderer:endpage:show`
  // fill the page.
  expect(app.calls.filter(({ name }) => name === 'getRelevantContent')).toHaveLength(2);
  expect(app.notFound).toEqual([]);
});

// Each row breaks one of the conditions under which `contentLaunch` plays a content in place: it
// is on the device, its type isn't one that the app opens, and neither the context nor the first
// entry of the hierarchy belongs to a course.
test.each<[string, Partial<PlayerContent>, Options]>([
  ['is only on the server', { isAvailableLocally: false }, {}],
  ['is a YouTube film', { mimeType: 'video/x-youtube' }, {}],
  ['follows in a batch', {}, { context: { cdata: [{ id: 'batch', type: 'CourseBatch' }] } }],
  [
    'follows in a course',
    {},
    { content: lesson('first', {}, { hierarchyInfo: [{ identifier: 'c', contentType: 'course' }] }) },
  ],
])('a next content that %s goes to the app', async (_, record, options) => {
  const app = await ended({ ...options, actions: withNext(lesson('second', {}, record)) });
  await app.tap(/^Go to Next/);
  expect(app.notFound).toEqual([{ identifier: 'second', hierarchyInfo: lesson('second').hierarchyInfo }]);
  // The tap is logged before it is decided who opens the content.
  expect(taps(app)).toContain('pc_nextcontentContent');
  await shown(app).toContain('You just completed first');
});

// `inert` keeps focus and taps from the player's element while the page covers it.
test('the end page takes the focus, and keeps it from the lesson below until a replay', async () => {
  const app = await ended({}, ANSWERS);
  const reach = () => [app.document.activeElement?.className, app.document.getElementById('player')?.inert];
  await expect.poll(reach).toEqual(['pc-end-page', true]);
  await app.tap('Replay');
  await expect.poll(() => reach()[1]).toBe(false);
});

// Without the overlay's switcher, Replay starts at once, although there are several users. The
// second play gets no answers, so a SCORE in its text could only come from the first.
test('Replay starts again without the score before, and Exit leaves once', async () => {
  const app = await ended({ users, config: { overlay: { showUser: false, enableUserSwitcher: false } } }, ANSWERS);
  await app.tap('Replay');
  await end(app);
  await shown(app).toContain('first TIME');
  await app.tap('Exit');
  expect(app.closed).toBe(true);
  // Two plays, two ENDs: leaving from the end page adds no third.
  expect(app.events('END')).toHaveLength(2);
  expect(taps(app).filter((id) => id === 'redo_btn' || id === 'pc_pelma')).toHaveLength(2);
});

// The content has no `contentType`, so the layout can come only from the plugin.
test('the end page for assessments has its layout for every content', async () => {
  const plugins = [{ id: 'org.quorvel.assess.endpage', ver: '1.0', type: 'plugin' }];
  const app = await ended({ config: { plugins } }, ANSWERS);
  await shown(app).toContain('Your score is 2/3');
  await app.tap('Redo');
  await starts(app).toHaveLength(2);
});

/**
 * The names on the switcher's cards, with a star at the picked one. The list is empty while no
 * dialog is open.
 */
const cards = (app: Play) =>
  expect.poll(() =>
    [...app.document.querySelectorAll('dialog [aria-pressed]')].map(
      (card) => card.textContent.match(/Meera|Zoya|Arjun/)?.[0] + (card.ariaPressed === 'true' ? '*' : ''),
    ),
  );

describe('the user switcher', () => {
  test('replays for the picked user, who then heads the list', async () => {
    const app = await ended({ users });
    await app.tap('Replay');
    await cards(app).toEqual(['Arjun', 'Meera*', 'Zoya']);
    expect(app.text()).toContain('Class 6, Class 7');
    await app.tap(/Zoya/);
    await app.tap('Play');
    await starts(app).toEqual([
      ['first', 'meera'],
      ['first', 'zoya'],
    ]);
    expect(app.switchedTo).toEqual(['zoya']);
    // In the order in which they are expected: the popup opens, a card is picked, the replay is
    // chosen, the user is switched. The comparison below checks this order as well as the page
    // that each is logged under.
    const ofSwitcher = ['pc_qv_userswitch_popup_open', 'zoya', 'pc_qv_userswitch_replayContent', 'pc_userswitch'];
    const pages = app.events('INTERACT').map(({ edata }) => [edata['id'], edata['pageid']]);
    expect(pages.filter(([id]) => ofSwitcher.includes(String(id)))).toEqual(
      ofSwitcher.map((id) => [id, 'quorvel-player-Endpage']),
    );
    expect(app.events('INTERRUPT').map(({ edata }) => edata['type'])).toEqual(['SWITCH']);
    expect(app.window).toMatchObject({ GlobalContext: { user: { uid: 'zoya' } } });

    // The new user now comes first, and the others follow by name.
    await end(app);
    await app.tap('Replay');
    await cards(app).toEqual(['Zoya*', 'Arjun', 'Meera']);
  });

  test('forgets a pick when the back key closes it', async () => {
    const app = await ended({ users });
    await app.tap('Replay');
    await app.tap(/Zoya/);
    app.back();
    await cards(app).toEqual([]);
    // With the popup gone, the end page leaves the back key to others.
    expect(app.back()).toBe(false);
    await app.tap('Replay');
    await cards(app).toEqual(['Arjun', 'Meera*', 'Zoya']);
    // Replays with the current user still picked, so two plays begin for the same user and no
    // SWITCH is logged.
    app.document.querySelector<HTMLElement>('dialog footer button')!.click();
    await starts(app).toEqual([
      ['first', 'meera'],
      ['first', 'meera'],
    ]);
    expect(app.events('INTERRUPT')).toEqual([]);
  });

  test('says so when the app refuses the switch, and nothing replays', async () => {
    const app = await ended({ users, actions: { setUser: () => Promise.reject(new Error('No such profile.')) } });
    await app.tap('Replay');
    await app.tap(/Zoya/);
    await app.tap('Play');
    await shown(app).toContain('Something went wrong.');
    // The end page still stands and names the user from before the attempt.
    await shown(app).toMatch(/You just completed.*Meera/);
    expect(app.events('START')).toHaveLength(1);
  });
});

// No plugin brings an end page here, and `showEndPage` asks for the player's own.
describe('the older layouts', () => {
  const config = { showEndPage: true, plugins: [], overlay: { showUser: true, enableUserSwitcher: true } };
  // The label of the open popup, or undefined when there is none.
  const popup = (app: Play) => expect.poll(() => app.document.querySelector('dialog')?.ariaLabel);

  test('the end page asks for a rating, sends it, and back closes its popups', async () => {
    const app = await ended({ config, content: lesson('first', { imageCredits: ['A', 'B'], voiceCredits: '' }) });
    await popup(app).toBe('Feedback');
    app.back();
    await popup(app).toBeUndefined();
    await shown(app).toMatch(/Congratulations! You just completed first .*00:\d\d .*License: CC BY 4.0$/);

    await app.tap('4 of 5 stars');
    await popup(app).toBe('Feedback');
    const comment = app.document.querySelector('textarea')!;
    comment.value = 'c'.repeat(140);
    // Setting `value` from a script fires no event, so the player has to be told.
    comment.dispatchEvent(new Event('input'));
    await shown(app).toContain(' 0 SUBMIT');
    await app.tap('SUBMIT');
    // Of the 140 letters typed, 130 are sent, which is why the counter stood at 0.
    expect(app.events('FEEDBACK')).toMatchObject([{ edata: { rating: 4, comments: 'c'.repeat(130) } }]);

    await app.tap('Credits');
    // The pattern ends after the image credits: the empty voice credits get no entry.
    await shown(app).toMatch(/Image A, B$/);
    app.back();
    await popup(app).toBeUndefined();
    await app.tap('Replay');
    await starts(app).toHaveLength(2);
  });

  test("the comment stays above the phone's keyboard", async () => {
    const app = await loadPlayer({ config, content: lesson('first') });
    let setHeight = (_height: number): void => undefined;
    // Must be in place before `app.start()`. It keeps the player's listener, so the test can raise
    // and lower a keyboard itself.
    app.window.nativeBridge!.onKeyboardHeight = (listener) => ((setHeight = listener), () => undefined);
    await end(app.start());
    await popup(app).toBe('Feedback');
    const bottom = () => app.document.querySelector('textarea')!.getBoundingClientRect().bottom;
    const rest = bottom();
    setHeight(190);
    // The keyboard takes the lowest 190 pixels, so the comment field has to end above them.
    await expect.poll(bottom).toBeLessThan(app.window.innerHeight - 190);
    setHeight(0);
    await expect.poll(bottom).toBe(rest);
  });

  test('related content plays when it is on the device, and goes to the app when not', async () => {
    const contents = ['far', 'near', 'third'].map((identifier) => ({ identifier, name: identifier }));
    const actions = {
      getRelatedContent: async () => ({ nextContent: { contents } }),
      getContent: async (id: string) => lesson(id, {}, { isAvailableLocally: id === 'near', basePath: '/near/' }),
    };
    const app = await ended({ config, actions });
    await popup(app).toBe('Feedback');
    app.back();
    // Three contents are offered, and the text ends after the second.
    await shown(app).toMatch(/NEXT CONTENT far near$/);
    await app.tap('far');
    await expect.poll(() => app.notFound).toMatchObject([{ identifier: 'far' }]);
    await app.tap('near');
    await expect.poll(() => app.events('START')[1]?.object.id).toBe('near');
    await shown(app).not.toContain('Congratulations');
  });

  test('a replay goes on from its own folder when the chosen content comes too late', async () => {
    // Holds the app's answer back until the test calls `answer`. The promise's executor runs at
    // once, so the real function is in place before any tap.
    let answer = (_content: PlayerContent): void => undefined;
    const near = new Promise<PlayerContent>((resolve) => (answer = resolve));
    const actions = {
      getRelatedContent: async () => ({ nextContent: { contents: [{ identifier: 'near', name: 'near' }] } }),
      getContent: () => near,
    };
    const app = await ended({ config, actions });
    await popup(app).toBe('Feedback');
    app.back();
    await app.tap('near');
    await app.tap('Replay');
    await starts(app).toHaveLength(2);
    answer(lesson('near', {}, { basePath: '/near' }));
    // A timer runs after the promise callbacks that are already queued, so the late answer has had
    // its chance to change the folder.
    await new Promise((done) => setTimeout(done));
    expect(app.window).toMatchObject({ globalConfig: { basepath: '/sample-platform/files' } });
  });

  test('Continue ends the play of the user before and leaves the content where it is', async () => {
    const app = await play({ content: lesson('first'), config, users });
    // The play must be open before the switch, or there would be none to end for the first user.
    await starts(app).toHaveLength(1);
    app.dispatch('event:openUserSwitchingModal');
    await shown(app).toContain('You have not created any group');
    await app.tap('Zoya');
    await app.tap('Continue');
    await expect.poll(() => app.events('END').map(({ actor }) => actor.id)).toEqual(['meera']);
    expect(taps(app).slice(-4)).toEqual([
      'pc_userswitch_popup_open',
      'zoya',
      'pc_userswitch_continue',
      'pc_userswitch',
    ]);
    // The user changed without a second START, unlike after a replay.
    expect(app.events('START')).toHaveLength(1);

    app.dispatch('event:enableUserSwitcher', false);
    app.dispatch('event:openUserSwitchingModal');
    await shown(app).toContain('User switch is disabled');
  });
});
