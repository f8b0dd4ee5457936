/*
 * Plays small lessons in a real browser and checks what their sounds, readings, films and
 * recordings do. Each test builds its lesson through `listen`, directly or by way of `record`,
 * which adds a scripted microphone. Results are read from the media elements, from the parameters
 * of stage s1 that actions count up, and from the reported INTERACT events. Playback takes real
 * time, so what it brings about is polled for, while the direct effect of a command is checked at
 * once.
 */
import { beforeAll, expect, inject, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import {
  LESSON,
  PATIENCE,
  playLesson,
  silence,
  stageXml,
  themeXml,
  type LessonOptions,
  type LessonPlay,
} from '../../testing/lesson';
import { contentRecord } from '../../testing/play';

/**
 * `lost` has an address but no file in `listen`, so loading it fails. `two` is a stretch of
 * `long.wav` from 5 s to 5.15 s, whereas `ding` has no duration and runs to the end of its file.
 */
const MEDIA = `<manifest><media id="short" src="short.wav" type="audio"/><media id="long" src="long.wav" type="audio"/>
  <media id="lost" src="lost.wav" type="audio"/><media id="unasked" src="short.wav" type="audio"/>
  <media id="numbers" src="long.wav" type="audiosprite"><data><audioSprite id="two" startTime="5000" duration="150"/></data></media>
  <media id="chime" src="${location.origin}/content-player/assets/sounds/goodjob.mp3" type="audio"/>
  <media id="bells" src="${location.origin}/content-player/assets/sounds/goodjob.mp3" type="audiosprite"><data><audioSprite id="ding" startTime="0"/></data></media>
  <media id="film" src="${location.origin}/sample-platform/files/drip.mp4" type="video"/></manifest>`;
const WORDS = `<controller name="word" type="data" id="word"><![CDATA[{"say":"chime","all":[{"say":"chime"}]}]]></controller>`;
/**
 * `chime`, `bells` and `film` get no element here, so that a test can show how a sound is found
 * when something else names it.
 */
const SOUNDS = ['short', 'long', 'lost', 'numbers'].map((id) => `<audio asset="${id}"/>`).join('');
/**
 * Attributes of an action that adds 1 to a parameter of s1; the parameter stays absent until the
 * action has run.
 */
const count = (name: string) => `command="set" asset="s1" scope="stage" param="${name}" param-incr="1"`;

// A page may make sound only after a tap.
beforeAll(() => userEvent.click(document.documentElement));

/**
 * The spy is set after the lesson has opened, so `sounds` holds the elements started from then on,
 * in the order of their first start. The set is needed because a resumed sound calls `play` again
 * on the same element. Films stay out, since the spy sits on the prototype of audio elements
 * alone.
 */
async function listen(inner = '', options: LessonOptions = {}) {
  const files = { 'short.wav': silence(300), 'long.wav': silence(60_000) };
  const stages = stageXml('s1', `<param name="next" value="s2"/>${SOUNDS}${inner}`) + stageXml('s2');
  const lesson = await playLesson(themeXml(MEDIA + WORDS + stages), { files, ...options });
  const started = vi.spyOn(lesson.window.HTMLAudioElement.prototype, 'play');
  return { lesson, sounds: () => [...new Set(started.mock.contexts as HTMLAudioElement[])] };
}

/**
 * The child action runs when the sound has ended or failed, so the parameter tells how many plays
 * were completed. A `name` of its own keeps one play apart from others of the same asset.
 */
const playCounted = (lesson: LessonPlay, asset: string, name = asset) =>
  lesson.run({
    command: 'play',
    asset,
    children: [{ command: 'set', asset: 's1', scope: 'stage', param: name, 'param-incr': 1 }],
  });
const reported = (lesson: LessonPlay) =>
  lesson.events('INTERACT').map(({ edata }) => `${edata['subtype']} ${edata['id']}`);

/**
 * The game area is 640 by 360 here, so 180 is its middle.
 */
async function reloadCorner(lesson: LessonPlay): Promise<string> {
  const button = await vi.waitUntil(() => lesson.document.querySelector('.pc-reload'), PATIENCE);
  return button.getBoundingClientRect().top < 180 ? 'top' : 'bottom';
}

test('a sound resumes after a pause, begins again after a stop, follows the sound switch and ends with its stage', async () => {
  const { lesson, sounds } = await listen();
  lesson.run({ command: 'play', asset: 'long' });
  const [sound] = sounds();
  // Waiting until the sound is past 0.1 s makes a resume distinguishable from a new start, which
  // would be back at 0.
  await expect.poll(() => sound.currentTime).toBeGreaterThan(0.1);
  lesson.run({ command: 'togglePlay', asset: 'long' });
  expect(sound.paused).toBe(true);
  lesson.run({ command: 'togglePlay', asset: 'long' });
  expect([sound.paused, sound.currentTime > 0.1]).toEqual([false, true]);
  lesson.dispatch('renderer:overlay:mute');
  expect(sound.muted).toBe(true);
  lesson.run({ command: 'stop', asset: 'long' });
  lesson.run({ command: 'play', asset: 'long' });
  // Muting leaves the volume at 1, because the switch works on the `muted` flag.
  expect([sound.paused, sound.currentTime, sound.volume]).toEqual([false, 0, 1]);
  expect(reported(lesson)).toEqual(['PLAY', 'PAUSE', 'PLAY', 'STOP', 'PLAY'].map((doing) => `${doing} s1:long`));
  await lesson.turn('Next');
  expect(sounds().map(({ paused }) => paused)).toEqual([true]);
});

test('the next action waits for the end of a sound, and goes on without one that cannot be heard', async () => {
  const { lesson, sounds } = await listen();
  // This play is stopped before its end, so its child must not run: the exact comparison of the
  // parameters below would show a `stopped` entry.
  playCounted(lesson, 'short', 'stopped');
  lesson.run({ command: 'stop', asset: 'short', sound: 'true' });
  for (const asset of ['lost', 'unknown', 'short', 'short', 'two']) playCounted(lesson, asset);
  // Just two elements were started: `short` at 0, and `two` at 5 because its clip starts at 5000
  // ms. `lost` and `unknown` have no clip to play and fail without starting an element. Both plays
  // of `short` share one element, yet both are counted.
  expect(sounds().map(({ currentTime }) => currentTime)).toEqual([0, 5]);
  await expect
    .poll(() => ({ ...lesson.stage.params }))
    .toEqual({ next: 's2', stage: expect.anything(), lost: 1, unknown: 1, short: 2, two: 1 });
  // The file of `two` goes on long after the clip, so it is the timer of the clip that has paused
  // it.
  expect(sounds()[1].paused).toBe(true);
  expect(reported(lesson)).toContain('STOP_ALL short');
});

/**
 * `word.all` has one entry, so the grid makes a single cell in the upper left quarter, where the
 * touch at 25, 25 lands.
 */
const inCell = (inner: string) => `<grid iterate="word.all" var="each" cols="1" w="50" h="50">${inner}</grid>`;

// An empty action stands for a touch on the cell instead of a command.
test.each([
  ['a model', '', { asset_model: 'word.say' }],
  ['a parameter', '<param name="pick" model="word.say"/>', { asset_param: 'pick' }],
  ['an event of a cell', inCell('<event type="click"><action command="play" asset_model="each.say"/></event>'), {}],
  ['an element in a cell', inCell('<audio asset="chime"/>'), { asset: 'chime' }],
  ['a text in a cell', inCell('<htext id="line" timings="0" audio="chime">one</htext>'), { asset: 'line' }],
  ['an action for a text', '<htext id="line" timings="0">one</htext>', { asset: 'line', audio: 'chime' }],
  ['an action', '', { asset: 'chime' }],
  ['an action beside a thing of its name', '<shape id="chime"/>', { asset: 'chime' }],
  ['an action by a part of its file', '', { asset: 'ding' }],
  ['an element with an id of its own', '<audio id="bell" asset="chime"/>', { asset: 'bell' }],
])('a sound that only %s names is played to its end', async (_, inner, action) => {
  const { lesson, sounds } = await listen(inner);
  if (Object.keys(action).length) lesson.run({ command: 'play', ...action });
  else lesson.touch({ x: 25, y: 25 });
  expect(sounds()).toHaveLength(1);
  await expect.poll(() => sounds()[0].ended).toBe(true);
});

test('old sounds make room for new ones, but never one that plays', async () => {
  const { lesson, sounds } = await listen();
  // The manager is taken from the lesson's window, as that one owns the sounds under test; the
  // import is for its type alone.
  const { AudioManager } = lesson.window as unknown as typeof import('./audio-manager');
  // Stage 0 keeps playing while the twelve after it are stopped. Room is made by taking the source
  // from the oldest stopped sounds, so elements 1 and 2 lose theirs and element 0, though older,
  // keeps its own.
  for (let stage = 0; stage < 13; stage++) {
    const action = { stageId: `stage${stage}`, asset: 'long' };
    AudioManager.play(action);
    if (stage) AudioManager.stop(action);
  }
  expect(sounds().flatMap(({ src }, index) => (src ? [] : index))).toEqual([1, 2]);
  expect(sounds()[0].paused).toBe(false);
});

test.each([
  ['the clock', ''],
  ['a voice', 'audio="long"'],
])('words light up by %s, wait in a pause, and begin again after a stop', async (_, voice) => {
  // The second word lights up at 400 ms and the third not before 50 s, which leaves `small` lit
  // for the rest of the test. The double space and the line break must not count as words, or the
  // ids would shift.
  const { lesson } = await listen(
    `<htext id="line" timings="0,400,50000" ${voice} w="90" fontsize="72">A  small\nseed</htext>`,
  );
  const lit = () =>
    [...lesson.document.querySelectorAll<HTMLElement>('.pc-ht-word[style*=background]')].map(({ id }) => id);
  lesson.run({ command: 'play', asset: 'line' });
  await expect.poll(lit).toEqual(['s1-text-line-word-1']);
  expect(lesson.document.querySelector('#s1-text-line-word-1')?.textContent).toBe('small');

  lesson.run({ command: 'togglePlay', asset: 'line' });
  lesson.run({ command: 'togglePlay', asset: 'line' });
  lesson.theme.tick();
  // A reading that began again instead of going on would light the first word here.
  expect(lit()).toEqual(['s1-text-line-word-1']);
  lesson.run({ command: 'pause', asset: 'line' });
  lesson.run({ command: 'stop', asset: 'line' });
  expect(lit()).toEqual([]);
  lesson.run({ command: 'play', asset: 'line' });
  await expect.poll(lit).toEqual(['s1-text-line-word-1']);
});

test('tags in a reading belong to its words, and a tap on them fires their event', async () => {
  const { lesson } =
    await listen(`<htext id="line" timings="0,100"><![CDATA[2 > 1 <b data-event="say it">big  red</b> <i>drop</i>]]></htext>
    <event type="say it"><action ${count('said')}/></event>`);
  const words = [...lesson.document.querySelectorAll<HTMLElement>('.pc-ht-word[id]')];
  expect(words.map(({ textContent }) => textContent)).toEqual(['2', '>', '1', 'big', 'red', 'drop']);
  // The `b` spans two words, and both carry its event, so the taps on `big` and `red` make 2. The
  // tag of `drop` has no event, and the first three words have no tag to tap.
  for (const word of words) (word.firstElementChild as HTMLElement | null)?.click();
  expect(lesson.stage.params['said']).toBe(2);
});

test.each(['', 'audio="short"', 'audio="lost"', 'audio="unknown"'])(
  'a reading (%s) reports its end once',
  async (voice) => {
    // A reading without a voice ends by its timings. With a voice that is lost or unknown it must
    // still end, or the actions after it would never run.
    const { lesson } = await listen(`<htext id="line" timings="0,100" ${voice}>one two</htext>`);
    playCounted(lesson, 'line');
    await expect.poll(() => lesson.stage.params['line']).toBe(1);
    expect(lesson.document.querySelector('.pc-ht-word[style*=background]')).toBeNull();
  },
);

test('a film starts unreported, offers a replay at its end, and goes with its stage', async () => {
  const { lesson } = await listen('<video id="v" asset="film" type="video/mp4" x="10" y="10" w="50" h="50"/>');
  const video = lesson.document.querySelector('video')!;
  await expect.poll(() => video.currentTime).toBeGreaterThan(0);
  // The lesson gives percentages of 640 by 360: 10 and 10 become 64 and 36, and 50 by 50 becomes
  // 320 by 180.
  expect(video.getBoundingClientRect()).toMatchObject({ x: 64, y: 36, width: 320, height: 180 });
  expect(lesson.theme.htmlElements).toEqual(['film']);
  // Jumping to the end saves waiting for the film to run out.
  video.currentTime = video.duration;
  await expect.poll(() => video.style.opacity).toBe('0.4');
  lesson.document.querySelector<HTMLElement>('#replay_film')!.click();
  await expect.poll(() => video.style.opacity).toBe('1');
  lesson.run({ command: 'stop', asset: 'v' });
  // The first start is missing from the list, so this PLAY comes from the tap on the replay
  // button. The film is reported by its asset, not by its element's id `v`.
  await expect.poll(() => reported(lesson)).toEqual(['PLAY film', 'STOP film']);
  lesson.dispatch('renderer:overlay:mute');
  expect(video.muted).toBe(true);
  await lesson.turn('Next');
  expect([video.isConnected, video.src, lesson.document.querySelector('#replay_film')]).toEqual([false, '', null]);
  expect(lesson.theme.htmlElements).toEqual([]);
});

test.each([
  ['water-cycle', /^blob:/, 640],
  ['missing', /drip\.mp4$/, 320],
])('the stream "%s" fills the game area, or leaves the film to its file', async (id, source, width) => {
  // The identifier ties the stream to the media of the same id. A stream that works takes all 640
  // pixels; one that is missing leaves the film at its own 50 percent, which is 320.
  const assetsMap = [{ identifier: 'film', streamingUrl: `${inject('platformUrl')}/content-files/${id}/${id}.m3u8` }];
  const content = contentRecord({ ...LESSON, contentData: { assetsMap } });
  const { lesson } = await listen('<video asset="film" x="10" y="10" w="50" h="50"/>', { content });
  const video = lesson.document.querySelector('video')!;
  await expect.poll(() => video.currentTime).toBeGreaterThan(0);
  expect([video.src, video.offsetWidth]).toEqual([expect.stringMatching(source), width]);
  expect(await reloadCorner(lesson)).toBe(width === 640 ? 'top' : 'bottom');
});

// The groups put the film into one quarter of the area. It pushes the button up when it reaches
// the lower left corner, and not from the lower right.
test.each([
  ['top', '<video asset="film" x="0" y="0" w="100" h="100"/>'],
  ['top', '<g x="0" y="50" w="50" h="50"><video asset="film" x="0" y="0" w="100" h="100"/></g>'],
  ['bottom', '<g x="50" y="50" w="50" h="50"><video asset="film" x="0" y="0" w="100" h="100"/></g>'],
])('the reload button stands at the %s, clear of the play control of %s', async (corner, film) => {
  const { lesson } = await listen(film);
  expect(await reloadCorner(lesson)).toBe(corner);
});

/** A lesson that counts the recorder's events, on a phone whose microphone answers as told. */
async function record(...answers: (() => Promise<void>)[]) {
  const events = ['on', 'no', 'rec_stopped', 'rec_stop_failed', 'done', 'well'];
  const counters = events.map((type) => `<event type="${type}"><action ${count(type)}/></event>`).join('');
  const { lesson, sounds } = await listen(`<appEvents list="rec_stopped, rec_stop_failed"/>${counters}`);
  const takes: { address: string; isReleased: boolean }[] = [];
  // Each opened recording uses up one of the answers, and once they have run out the microphone is
  // granted at once. The file address is that of the newest take, whatever path is asked for.
  Object.assign(lesson.window.nativeBridge!, {
    fileAddress: () => takes.at(-1)?.address,
    openRecording() {
      const take = { address: URL.createObjectURL(silence(300)), isReleased: false };
      takes.push(take);
      const start = answers.shift() ?? (async () => undefined);
      return { start, stop: async () => undefined, release: () => (take.isReleased = true) };
    },
  });
  const start = (timeout: number) => lesson.run({ command: 'startRecord', timeout, success: 'on', failure: 'no' });
  // The order is that of `events`, not that in which they arrived, and events that never came are
  // left out.
  const heard = () =>
    events.flatMap((type) => (lesson.stage.params[type] ? `${type} ${lesson.stage.params[type]}` : []));
  return { lesson, sounds, takes, start, heard };
}

test('a recording stops by itself or when told, plays back its newest take, and is scored once', async () => {
  const { lesson, sounds, takes, start, heard } = await record();
  start(20);
  // A start during a running take is ignored, hence one `on` and one stop by timeout.
  start(20);
  await expect.poll(heard).toEqual(['on 1', 'rec_stopped 1']);
  lesson.run({ command: 'play', asset: 'current_rec' });
  start(60_000);
  // The stop is asked for before the start has been answered. The recorder runs them in turn, so
  // both `on` and `done` still arrive.
  lesson.run({ command: 'stopRecord', success: 'done' });
  await expect.poll(heard).toEqual(['on 2', 'rec_stopped 1', 'done 1']);
  lesson.run({ command: 'play', asset: 'current_rec' });
  // The new take replaces the old one under the same id, and the element that played the old one
  // has lost its source.
  expect(sounds().map(({ src }) => src)).toEqual(['', takes[1].address]);
  expect(takes.map(({ isReleased }) => isReleased)).toEqual([true, true]);

  // A scored take is forgotten, so a further request finds nothing to score and fires neither
  // success nor failure.
  for (const line of ['0', '1', '1']) lesson.run({ command: 'processRecord', 'data-lineindex': line, success: 'well' });
  await expect.poll(heard).toContain('well 1');
});

test('a refused microphone is one failure, and a second try works', async () => {
  const { start, heard } = await record(() => Promise.reject(new Error('refused')));
  // The timeout is armed only after a successful start, so even 1 ms brings no stop event after
  // the refusal.
  start(1);
  await expect.poll(heard).toEqual(['no 1']);
  start(20);
  await expect.poll(heard).toEqual(['on 1', 'no 1', 'rec_stopped 1']);
});

test('a microphone that is granted after the stage was left is turned off again', async () => {
  // Keeps the microphone's question open until the test answers it.
  let grant!: () => void;
  const { lesson, takes, start } = await record(() => new Promise((resolve) => (grant = resolve)));
  // The timeout is far off, so the release has to come from leaving the stage: that stop waits in
  // line behind the open start and runs once it is granted.
  start(60_000);
  await lesson.turn('Next');
  grant();
  await expect.poll(() => takes[0].isReleased).toBe(true);
});
