/*
 * Plays whole lessons in a real browser and judges them by what a learner or the platform would
 * notice: painted pixels, visible text, sounds, requests and telemetry events. Each test builds
 * its document as markup, hands it to the lesson helpers together with the files it may ask for,
 * and drives it by taps, commands or events. Loading, painting and telemetry come later than the
 * call that causes them, so such results are polled for up to PATIENCE. The lesson has a window of
 * its own, so spies and patches belong on `lesson.window`, not on the test's own globals.
 */
import { readLessonXml } from '@platform/player/lesson-xml';
import { beforeAll, expect, it, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import {
  FOLDER,
  LESSON,
  oneStage,
  openLesson,
  PATIENCE,
  picture,
  playLesson,
  silence,
  stageXml,
  themeXml,
  type LessonPlay,
} from '../../../testing/lesson';

/**
 * The first stage holds a picture, a Hindi text and a hidden black shape, so that numbers, flags
 * and a script with its own font all take part in the comparison of the two forms.
 */
const TWO_PAGES = themeXml(`<manifest><media id="sun" src="/assets/sun.svg" type="image"/></manifest>
  ${stageXml(
    's1',
    `<param name="next" value="s2"/><image asset="sun" x="10" y="10" w="20" h="30"/>
    <text x="40" y="10" w="50" h="30" fontsize="90">पानी ही जीवन है</text>
    <shape type="rect" x="0" y="60" w="100" h="40" fill="#000" visible="false"/>`,
  )}
  ${stageXml('s2', '<param name="previous" value="s1"/>')}`);
/**
 * The key has no leading slash although the markup's `src` has one: both mean the same file in the
 * lesson's folder.
 */
const files = { 'assets/sun.svg': picture('#fa0') };

/** The JSON form has numbers and flags where markup has texts. */
const typed = (xml: string) =>
  JSON.parse(JSON.stringify(readLessonXml(xml)).replace(/"(\d+|true|false)"/g, '$1')) as object;

/**
 * Boils telemetry down to pairs of event and detail: the summary where there is one, the page for
 * an IMPRESSION, otherwise an empty text. INTERACT is dropped because taps would put a varying
 * number of them between the events that matter.
 */
const story = (lesson: LessonPlay) =>
  lesson
    .events()
    .filter(({ eid }) => eid !== 'INTERACT')
    .map(({ eid, edata }) => [eid, edata['summary'] ?? (eid === 'IMPRESSION' ? edata['pageid'] : '')]);

// A page may play sound only after a real tap.
beforeAll(() => userEvent.click(document.documentElement));

it('plays markup and JSON alike, from the first stage to the end page', async () => {
  const pictures = [];
  for (const document of [TWO_PAGES, typed(TWO_PAGES)]) {
    const lesson = await playLesson(document, { files });
    // `fonts.check` is true only when the faces needed for the given text have loaded. The lesson
    // has Devanagari and no Tamil, so the second check proves that fonts for unused scripts aren't
    // fetched.
    expect(lesson.document.fonts.check('1em NotoSans', 'पानी')).toBe(true);
    expect(lesson.document.fonts.check('1em NotoSans', 'தண்ணீர்')).toBe(false);
    expect(lesson.pixel('sun')).toEqual([255, 170, 0, 255]);
    pictures.push(lesson.canvas.toDataURL());
    await lesson.turn('Next');
    // The second stage is the last one, so this leads to the end page; there is no further stage
    // to turn to.
    await lesson.tap('Next');
    await expect.poll(() => lesson.button(/replay/i), PATIENCE).toBeTruthy();
    expect(story(lesson).slice(0, 4)).toEqual([
      ['START', ''],
      ['IMPRESSION', 's1'],
      ['IMPRESSION', 's2'],
      ['END', [{ progress: 100 }]],
    ]);
    // A replay must paint the first stage exactly as before, with nothing left over from the first
    // play.
    await lesson.turn(() => lesson.tap(/replay/i));
    expect(lesson.canvas.toDataURL()).toBe(pictures[0]);
  }
  expect(pictures[1]).toBe(pictures[0]);
});

// The plugin's manifest names a main file for the editor and none for playing. Its element in the
// stage must not stop the lesson, and a picture from its folder must still be painted.
it('needs no second origin when its plugins are only for its author', async () => {
  const folder = 'content-plugins/org.sample.draw-1.0';
  const notes = '<org.sample.draw ver="1.0" note="A bigger sun?"/>';
  const inTheme = `<plugin-manifest><plugin id="org.sample.draw" ver="1"/></plugin-manifest>
    <manifest><media id="sun" src="${folder}/editor/assets/sun.svg" type="image"/></manifest>`;
  const lesson = await playLesson(oneStage(`${notes}<image asset="sun" x="10" y="10" w="20" h="30"/>`, inTheme), {
    files: {
      [`${folder}/manifest.json`]: { id: 'org.sample.draw', ver: '1.0', editor: { main: 'editor/plugin.js' } },
      [`${folder}/editor/assets/sun.svg`]: picture('#fa0'),
    },
  });
  expect(lesson.pixel('sun')).toEqual([255, 170, 0, 255]);
});

it('reports how far a learner came who leaves early', async () => {
  const lesson = await playLesson(themeXml(['s1', 's2', 's3'].map((id) => stageXml(id)).join('')));
  lesson.dispatch('renderer:telemetry:end');
  // The learner leaves on the first of three stages: 1 / 3 is 33.3 percent, reported as 33.
  await expect.poll(() => story(lesson).at(-1), PATIENCE).toEqual(['END', [{ progress: 33 }]]);
});

it.each([
  ['is missing', undefined, 'Unable to open the content.'],
  ['is cut off', '<theme id="theme"><stage', 'Unable to open the content.'],
  ['has no stage to begin with', `<theme>${stageXml('a')}</theme>`, 'No Stage found, existing canvas'],
  [
    'has data that cannot be read',
    oneStage('', '<controller name="a" type="data" id="a"><![CDATA[{]]></controller>'),
    'Content fails to start',
  ],
])('says so when the document %s', async (_, document, message) => {
  const lesson = await openLesson(document);
  await expect.poll(() => lesson.text(), PATIENCE).toContain(message);
  // Whatever went wrong, the learner must have a way out: the lesson has closed, or an Exit button
  // is there.
  expect(lesson.closed || !!lesson.button('Exit')).toBe(true);
});

it('runs nothing of a hostile lesson, and goes on', async () => {
  // The lesson runs in a frame, so `window.parent` is this test's window, where the flag would
  // show up.
  const attack = 'window.parent.attacked = true';
  const markup = `<![CDATA[<script>${attack}</script><img src="none" onerror="${attack}"><b>Still here</b>]]>`;
  const lesson = await playLesson(
    themeXml(`<manifest><media id="secret" src="/assets/../../secret.svg" type="image" preload="true"/>
        <media id="code" src="code.js" type="js" preload="true"/></manifest>
      <controller name="c" type="data" id="../../secret"/>
      ${stageXml(
        's1',
        `<param name="next" value="s2"/><image asset="secret" w="10" h="10"/><shape id="box" type="rect" w="9" h="9"/>
        <div id="gameCanvas" w="50" h="50">${markup}</div><div id="overlay" x="50" w="50" h="50">${markup}</div>
        <org.drovan.vkmlrenderer id="again"/><theme canvasId="gameCanvas"/>
        <event type="enter"><action command="external" href="javascript:${attack}"/>
          <action command="custom" asset="box" invoke="init"/><action command="custom" asset="box" invoke="destroy"/>
        </event>`,
      )}
      ${stageXml('s2', '<shape id="box" type="rect" w="100" h="100" fill="#00f"/>')}`),
  );
  // The harmless part of the same markup must still appear, so dropping the whole text would not
  // pass.
  await expect.poll(() => lesson.text(), PATIENCE).toContain('Still here');
  await lesson.turn('Next');
  // The stage before called `init` and `destroy` on an element with this id. A blue box here shows
  // that drawing still works afterwards.
  expect(lesson.pixel('box')).toEqual([0, 0, 255, 255]);
  expect(lesson.text()).not.toContain('Still here');
  expect([Reflect.get(window, 'attacked'), lesson.opened]).toEqual([undefined, []]);
  // Pictures and scripts can load without `fetch`, so the window's own performance entries are
  // searched as well.
  const requests = [...lesson.fetched, ...lesson.window.performance.getEntries().map(({ name }) => name)];
  expect(requests.filter((address) => /secret|code\.js/.test(address))).toEqual([]);
});

it('leaves nothing of a lesson to the document after it, nor to the next lesson', async () => {
  // `x` is a percentage of the stage's width: on a canvas 640 wide, 50 ends at 320 and 25 at 160.
  const moving = (x: number) =>
    oneStage(
      `<shape id="box" type="rect" w="10" h="10" fill="#f00"/><manifest><media assetId="song"/></manifest>
      <event type="enter"><action command="play" asset="song"/><action type="animation" asset="box">
        <tween id="tween1"><to duration="10"><![CDATA[{"x":${x},"y":0,"w":10,"h":10}]]></to></tween></action></event>`,
      '<manifest><media id="song" src="song.wav" type="audio"/></manifest>',
    );
  const song = silence(60_000);
  const lesson = await openLesson(moving(50), {
    files: { 'song.wav': song, 'next/index.vkml': moving(25), 'next/song.wav': song },
  });
  const sounds: HTMLAudioElement[] = [];
  const { prototype } = lesson.window.HTMLAudioElement;
  const play = prototype.play;
  // Keeps every audio element that is played, since these need not be in the document, and still
  // plays it with the right `this`.
  prototype.play = function () {
    sounds.push(this);
    return play.call(this);
  };
  await expect.poll(() => lesson.element('box')?._self.x, PATIENCE).toBe(320);
  expect(sounds.map(({ paused }) => paused)).toEqual([false]);

  const pdf = { mimeType: 'application/pdf', basepath: '/sample-platform/files', artifactUrl: 'leaves.pdf' };
  lesson.api('renderContent', { identifier: 'sheet', ...pdf });
  await expect.poll(() => lesson.events('START'), PATIENCE).toHaveLength(2);
  expect([lesson.renderer, lesson.api('getCurrentStageId'), lesson.canvas.hidden]).toEqual([undefined, '', true]);
  // It is the same element as above, so the lesson's sound has stopped with the lesson.
  expect(sounds.map(({ paused }) => paused)).toEqual([true]);

  await lesson.turn(() =>
    lesson.api('renderContent', { ...LESSON, identifier: 'second', basepath: `${FOLDER}/next/` }),
  );
  // With 320 here, the first lesson's movement or element would have survived into the second.
  await expect.poll(() => lesson.element('box')._self.x, PATIENCE).toBe(160);
  const parts = [...lesson.document.querySelector('#gameArea')!.children];
  expect(parts.map(({ id, className }) => id || className)).toEqual(['gameCanvas', 'pc-spoken', 'overlay']);
  // The second lesson is still playing, so only the two documents before it have ended, each once
  // and in order.
  expect(lesson.events('END').map(({ object }) => object.id)).toEqual(['do_1', 'sheet']);
});

it('stands still while another screen of the app covers it, and goes on from there', async () => {
  const lesson = await playLesson(
    oneStage(
      `<shape id="star" type="rect" w="10" h="10" visible="false"/><manifest><media assetId="song"/></manifest>`,
      '<manifest><media id="song" src="song.wav" type="audio"/></manifest>',
    ),
    { files: { 'song.wav': silence(60_000) } },
  );
  const play = vi.spyOn(lesson.window.HTMLAudioElement.prototype, 'play');
  const timers = vi.spyOn(lesson.window, 'setTimeout');
  lesson.run({ command: 'play', asset: 'song' });
  // The odd delay serves as a mark by which this timer is found among all others the lesson sets.
  lesson.run({ command: 'show', asset: 'star', delay: 54_321 });
  const [song] = play.mock.contexts as HTMLAudioElement[];
  await expect.poll(() => song.currentTime, PATIENCE).toBeGreaterThan(0);

  lesson.frame.style.display = 'none';
  await expect
    .poll(() => lesson.events('INTERRUPT').map(({ edata }) => edata['type']), PATIENCE)
    .toEqual(['BACKGROUND']);
  const [endDelay] = timers.mock.calls.find(([, delay]) => delay === 54_321)! as [() => void];
  // Runs the timer's callback by hand, as if the delay had passed while the lesson is covered. The
  // star must stay hidden until the lesson is seen again.
  endDelay();
  expect([song.paused, lesson.element('star')._self.visible]).toEqual([true, false]);
  const { currentTime } = song;

  lesson.frame.style.display = '';
  await expect.poll(() => song.paused, PATIENCE).toBe(false);
  expect(song.currentTime).toBeGreaterThanOrEqual(currentTime);
  expect(lesson.element('star')._self.visible).toBe(true);
});

it('follows a window that is turned, without beginning the stage again', async () => {
  const half = '<shape type="rect" x="0" y="0" w="50" h="100" fill="#f00"/>';
  const document = themeXml(stageXml('s1', `<param name="next" value="s2"/>${half}`) + stageXml('s2', half));
  const lesson = await playLesson(document, { size: [400, 800] });
  // Reads the opacity just left and right of the middle, where the red half ends at 50 percent:
  // 255 at 48 and 0 at 52 when the drawing fits the canvas.
  const painted = () => [48, 52].map((x) => lesson.pixel({ x, y: 95 })[3]);
  Object.assign(lesson.frame.style, { width: '800px', height: '360px' });
  // A window of 800 by 360 leaves a 16:9 stage 640 wide, with (800 - 640) / 2 = 80 free on either
  // side.
  await expect.poll(() => lesson.canvas.getBoundingClientRect(), PATIENCE).toMatchObject({ x: 80, width: 640 });
  expect([painted(), lesson.entries]).toEqual([[255, 0], 1]);
  await lesson.turn('Next');
  expect(painted()).toEqual([255, 0]);
});
