/*
 * Plays films and streams in the whole player and checks what the viewer sees and what telemetry
 * reports. Most tests start with a muted film that is already running, then cause one thing, such
 * as a jump, a failure or a cover, and poll until its events arrive. Damaged or unusual media are
 * made on the spot by changing bytes of the sample files.
 */
import { expect, inject, test, vi } from 'vitest';
import { contentRecord, loadPlayer, play, type Play } from '../../../testing/play';

vi.setConfig({ testTimeout: 60_000 });
/**
 * Films load and play in real time, so most checks are repeated for up to thirty seconds.
 */
const until = <T>(value: () => T) => expect.poll(value, { timeout: 30_000 });

const file = (artifactUrl: string) => contentRecord({ mimeType: 'video/mp4', contentData: { artifactUrl } });
/**
 * Marked as not available locally, since the player takes the stream only for content that isn't
 * on the device.
 */
function stream(id: string) {
  const streamingUrl = `${inject('platformUrl')}/content-files/${id}/${id}.m3u8`;
  return contentRecord({
    mimeType: 'video/mp4',
    basePath: streamingUrl,
    isAvailableLocally: false,
    contentData: { streamingUrl },
  });
}
const videoOf = (app: Play) => app.document.querySelector('video')!;
/**
 * The subtypes of the interactions in the order they were reported; those without one are left
 * out.
 */
const doings = (app: Play) => app.events('INTERACT').flatMap(({ edata }) => edata['subtype'] || []);
/**
 * Read from the first END event, so a test has to end the content before it asks.
 */
const progress = (app: Play) => (app.events('END')[0].edata['summary'] as [{ progress: number }])[0].progress;

/** Muted, a film may play without a tap. */
async function watch(content: ReturnType<typeof file>) {
  const app = await play({ content });
  // Above 2 the browser has data beyond the current frame, so the film can advance.
  await until(() => videoOf(app)?.readyState).toBeGreaterThan(2);
  app.dispatch('renderer:overlay:mute');
  await videoOf(app).play();
  return app;
}

test('skipping to the end ends a film without completing it, and a replay has its sound back', async () => {
  const app = await watch(file('water-cycle.mp4'));
  // A jump close to the end lets the film run out by itself soon after.
  videoOf(app).currentTime = 59.5;
  await until(() => app.events('END')).toHaveLength(1);
  // The browser fires pause before ended when a film runs out, hence PAUSE before STOP.
  expect(doings(app).slice(0, 4)).toEqual(['PLAY', 'DRAG', 'PAUSE', 'STOP']);
  // The part that was jumped over must not count as watched.
  expect(progress(app)).toBeLessThan(20);
  expect(videoOf(app).checkVisibility()).toBe(false);

  app.dispatch('renderer:content:replay');
  await until(() => app.events('START')).toHaveLength(2);
  const films = [...app.document.querySelectorAll('video')];
  // One film in all shows that the first was removed, and its sound is on although the first had
  // been muted.
  expect(films.map((video) => [video.checkVisibility(), video.muted])).toEqual([[true, false]]);
});

test('it pauses when the app goes to the background, and reports the seconds watched', async () => {
  const app = await watch(file('drip.mp4'));
  await until(() => videoOf(app).currentTime).toBeGreaterThan(2.5);
  // The app sends this message for any film, not only for those of YouTube.
  app.window.postMessage('pause.youtube', '*');
  await until(() => doings(app)).toEqual(['PLAY', 'PAUSE']);
  // Brings about the END event from which the progress is read.
  app.dispatch('renderer:telemetry:end');
  expect(progress(app)).toBeGreaterThanOrEqual(25);
});

/** The address of a file whose text was changed, letter by letter a byte. */
async function changed(url: string, change: (text: string) => string): Promise<string> {
  // Each byte becomes the character of the same code, so the way back restores all that was not
  // replaced. A latin1 TextDecoder would turn codes 128 to 159 into other characters.
  const bytes = new Uint8Array(await (await fetch(url)).arrayBuffer());
  const text = change(Array.from(bytes, (byte) => String.fromCharCode(byte)).join(''));
  return URL.createObjectURL(new Blob([Uint8Array.from(text, (letter) => letter.charCodeAt(0))]));
}

const NO_PICTURE = "This phone can't show the picture of this video.";
/** No browser knows this picture. */
const strange = (film: string) => film.replace('vp09', 'zz09').replace('V_VP9', 'V_ZZ9');
/** A box of 100,000 bytes. */
const gap = `\0\x01\x86\xa0free${'\0'.repeat(99_992)}`;

// The renamed codecs are as long as the real ones, so the sizes of the boxes around them still
// hold. The gap goes in front of the size that precedes "moov", so the search for the tracks has
// to step over one more box. For sound alone the first track becomes a box that players skip, and
// String leaves a file as it is.
test.each([
  ['an mp4 with a strange picture', 'drip.mp4', strange, true],
  [
    'an mp4 that names its tracks late',
    'drip.mp4',
    (film: string) => strange(film).replace(/....moov/s, `${gap}$&`),
    true,
  ],
  ['a webm with a strange picture', 'birds.webm', strange, true],
  ['sound alone', 'drip.mp4', (film: string) => film.replace('trak', 'free').replace('vide', 'none'), false],
  ['sound in a file of its own kind', 'lesson-media/birdsong.mp3', String, false],
])('%s plays as sound, and a message comes only if a picture is missing', async (_, name, change, isMissing) => {
  // The first group is greedy and so splits at the last slash: the id of the blob becomes the file
  // name, and what stands before it the base path.
  const [, basePath, artifactUrl] = /(.*)\/(.*)/.exec(await changed(`/sample-platform/files/${name}`, change))!;
  const app = await watch(contentRecord({ mimeType: 'video/mp4', basePath, contentData: { artifactUrl } }));
  // Time that advances shows that the sound plays, even where the picture can't be decoded.
  await until(() => videoOf(app).currentTime).toBeGreaterThan(0.5);
  expect(getComputedStyle(videoOf(app)).backgroundImage).toContain('svg');
  if (isMissing) await until(() => app.text()).toContain(NO_PICTURE);
  else expect(app.text()).not.toContain(NO_PICTURE);
});

/** A stream that doesn't say of what kind its pictures are. */
async function streamOf(levels: [height: number, change: (film: string) => string][]) {
  const folder = `${inject('platformUrl')}/content-files/water-cycle/`;
  // Each level gets a changed copy of its film and a playlist in which the film's name is replaced
  // by the address of that copy.
  const playlists = levels.map(async ([height, change]) => {
    const film = `water-cycle-${height}.mp4`;
    const address = await changed(folder + film, change);
    const playlist = await changed(`${folder}${height}.m3u8`, (text) => text.replaceAll(film, address));
    return `#EXT-X-STREAM-INF:BANDWIDTH=${height}00\n${playlist}\n`;
  });
  // The levels state only a bandwidth, 24000 for 240 and 36000 for 360, so the player learns of a
  // strange picture only from the film itself.
  const body = `#EXTM3U\n${(await Promise.all(playlists)).join('')}`;
  // A new id for each stream keeps two of them in one test apart.
  const id = crypto.randomUUID();
  // The test platform is told to answer with this playlist at the very address that stream()
  // builds from the id.
  const fault = { path: `/content-files/${id}/${id}.m3u8`, status: 200, body, times: 9 };
  await fetch(`${inject('platformUrl')}/_test/faults`, { method: 'POST', body: JSON.stringify(fault) });
  return stream(id);
}

// The level with the greater bandwidth is the one that can't be shown, so the player has to settle
// on the lesser one.
test('a stream plays the level whose picture shows, and says when there is none', async () => {
  const app = await watch(
    await streamOf([
      [240, String],
      [360, strange],
    ]),
  );
  await until(() => videoOf(app).videoHeight).toBe(240);
  expect(app.text()).not.toContain(NO_PICTURE);
  const other = await play({ content: await streamOf([[240, strange]]) });
  await until(() => other.text()).toContain(NO_PICTURE);
});

test('a film that breaks off in the middle counts no further', async () => {
  const app = await watch(file('drip.mp4'));
  // The film itself is sound and would play on, so the PAUSE below can come only from the player's
  // answer to the error.
  videoOf(app).dispatchEvent(new Event('error'));
  await until(() => app.text()).toContain('This video could not be played.');
  await until(() => doings(app)).toEqual(['PLAY', 'PAUSE']);
});

test('a film that is covered goes on when it is seen again, unless its viewer had paused it', async () => {
  const app = await watch(file('drip.mp4'));
  // Covers the player and uncovers it again, with or without the app's message beforehand. Waiting
  // for BACKGROUND and then RESUME as the latest interruption makes sure that the player noticed
  // both.
  const coverAndReturn = async (isTold = true) => {
    if (isTold) app.window.postMessage('pause.youtube', '*');
    app.frame.hidden = true;
    await until(() => app.events('INTERRUPT').at(-1)?.edata['type']).toBe('BACKGROUND');
    app.frame.hidden = false;
    await until(() => app.events('INTERRUPT').at(-1)?.edata['type']).toBe('RESUME');
  };
  await coverAndReturn();
  await until(() => doings(app)).toEqual(['PLAY', 'PAUSE', 'PLAY']);
  // The browser stops it before the app has said so.
  await coverAndReturn(false);
  // The second cover adds a PAUSE and a PLAY of its own, though no message announced it.
  await until(() => doings(app)).toEqual(['PLAY', 'PAUSE', 'PLAY', 'PAUSE', 'PLAY']);
  // This stands for the viewer's own pause. The film is no longer playing when it is covered, so
  // there is nothing to go on with.
  videoOf(app).pause();
  await until(() => doings(app).at(-1)).toBe('PAUSE');
  await coverAndReturn();
  expect(videoOf(app).paused).toBe(true);
});

test('a stream offers its heights and reports the one that is chosen', async () => {
  const app = await watch(stream('water-cycle'));
  const menu = app.document.querySelector('select')!;
  expect([...menu.options].map(({ text }) => text)).toEqual(['Auto', '720p', '360p', '240p']);
  // Entry 0 is Auto, so 3 is 240p. Setting the index from a script fires no change event, which is
  // why one is dispatched.
  menu.selectedIndex = 3;
  menu.dispatchEvent(new Event('change'));
  await until(() => videoOf(app).videoHeight).toBe(240);
  await until(() => app.events('INTERACT').flatMap(({ context }) => context.cdata)).toContainEqual({
    type: 'Resolution',
    id: '240',
  });
});

test('a stream shows that it waits while its engine is loaded', async () => {
  // Only loaded, not started, so that the observer is in place before the first change.
  const app = await loadPlayer({ content: stream('water-cycle') });
  const shown: string[] = [];
  // Notes the animation that is in force at each change of aria-busy: the waiting sign first, then
  // none.
  const note = (changes: MutationRecord[]) =>
    shown.push(...changes.map(({ target }) => getComputedStyle(target as Element, '::after').animationName));
  new MutationObserver(note).observe(app.document.body, { subtree: true, attributeFilter: ['aria-busy'] });
  app.start();
  await until(() => shown).toEqual(['qv-video-wait', 'none']);
});

// One content names a stream that can't be played, the other a file that is no film.
test.each([
  ['stream', () => stream('nothing'), 'Video URL not accessible'],
  ['file', () => file('leaves.pdf'), 'This video could not be played.'],
])('a %s that fails says so, also to the app, and leaving completes nothing', async (_, content, message) => {
  const onPlayFailed = vi.fn();
  // The callback is put on the window of the test, which hosts the player's frame.
  Object.assign(window, { onPlayFailed });
  const app = await play({ content: content() });
  await until(() => app.text()).toContain(message);
  expect(onPlayFailed).toHaveBeenCalled();
  await app.tap('Exit');
  await until(() => app.closed).toBe(true);
  // The film never ran, and still the END event reports 1 rather than 0.
  expect(progress(app)).toBe(1);
});

test('without a network a stream closes the player, and the app tells why', async () => {
  const app = await loadPlayer({ content: stream('water-cycle') });
  // Has to come before the start, which asks at once whether there is a network.
  Object.defineProperty(app.window.navigator, 'onLine', { value: false });
  app.start();
  await until(() => app.closed).toBe(true);
  expect(app.toasts).toEqual(['Internet not available. Please connect and try again.']);
  expect(app.events('ERROR').map(({ edata }) => edata['err'])).toEqual(['No internet']);
});

test('a stream that loses its line goes on when it is there again', async () => {
  const app = await loadPlayer({ content: stream('water-cycle') });
  const { XMLHttpRequest, navigator } = app.window;
  const { open } = XMLHttpRequest.prototype;
  let isOnline = true;
  Object.defineProperty(navigator, 'onLine', { get: () => isOnline });
  // The player starts online and loses its line with the first request, which is sent to a local
  // port where no answer is expected.
  XMLHttpRequest.prototype.open = function (method: string) {
    isOnline = false;
    open.call(this, method, 'http://127.0.0.1:1/', true);
  };
  app.start();
  await until(() => app.text()).toContain('Internet not available.');

  // Both are restored before the online event, as the player may try again as soon as it hears it.
  isOnline = true;
  XMLHttpRequest.prototype.open = open;
  app.window.dispatchEvent(new Event('online'));
  await until(() => videoOf(app).readyState).toBeGreaterThan(2);
  expect(app.text()).not.toContain('Internet not available.');
});

test('the next content gets its arrows back, and the film is gone', async () => {
  const app = await watch(file('drip.mp4'));
  // The arrow is missing while a film is open, which makes its return below meaningful.
  await until(() => app.button('Next')).toBeUndefined();
  const next = { identifier: 'leaves', mimeType: 'application/pdf', artifactUrl: 'leaves.pdf' };
  app.dispatch('renderer:launcher:load', undefined, next);
  await until(() => app.button('Next')).toBeDefined();
  expect(videoOf(app)).toBeNull();
});

test('a YouTube film that it is asked to play goes to the launcher of those', async () => {
  const app = await watch(file('drip.mp4'));
  // Replaces the current content first, because the launch event carries none and the launcher
  // looks at the shared one.
  Object.assign(app.window, { content: { identifier: 'film', mimeType: 'video/x-youtube', artifactUrl: 'abc' } });
  app.dispatch('renderer:launch:video');
  await until(() => app.document.querySelector<HTMLIFrameElement>('#gameArea iframe')?.src).toContain('id=abc');
  expect(videoOf(app)).toBeNull();
});
