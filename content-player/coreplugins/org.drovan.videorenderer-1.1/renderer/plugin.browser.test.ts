import { expect, inject, test, vi } from 'vitest';
import { contentRecord, loadPlayer, play, type Play } from '../../../testing/play';

vi.setConfig({ testTimeout: 60_000 });
const until = <T>(value: () => T) => expect.poll(value, { timeout: 30_000 });

const file = (artifactUrl: string) => contentRecord({ mimeType: 'video/mp4', contentData: { artifactUrl } });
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
const doings = (app: Play) => app.events('INTERACT').flatMap(({ edata }) => edata['subtype'] || []);
const progress = (app: Play) => (app.events('END')[0].edata['summary'] as [{ progress: number }])[0].progress;

/** Muted, a film may play without a tap. */
async function watch(content: ReturnType<typeof file>) {
  const app = await play({ content });
  await until(() => videoOf(app)?.readyState).toBeGreaterThan(2);
  app.dispatch('renderer:overlay:mute');
  await videoOf(app).play();
  return app;
}

test('skipping to the end ends a film without completing it, and a replay has its sound back', async () => {
  const app = await watch(file('water-cycle.mp4'));
  videoOf(app).currentTime = 59.5;
  await until(() => app.events('END')).toHaveLength(1);
  expect(doings(app).slice(0, 4)).toEqual(['PLAY', 'DRAG', 'PAUSE', 'STOP']);
  expect(progress(app)).toBeLessThan(20);
  expect(videoOf(app).checkVisibility()).toBe(false);

  app.dispatch('renderer:content:replay');
  await until(() => app.events('START')).toHaveLength(2);
  const films = [...app.document.querySelectorAll('video')];
  expect(films.map((video) => [video.checkVisibility(), video.muted])).toEqual([[true, false]]);
});

test('it pauses when the app goes to the background, and reports the seconds watched', async () => {
  const app = await watch(file('drip.mp4'));
  await until(() => videoOf(app).currentTime).toBeGreaterThan(2.5);
  app.window.postMessage('pause.youtube', '*');
  await until(() => doings(app)).toEqual(['PLAY', 'PAUSE']);
  app.dispatch('renderer:telemetry:end');
  expect(progress(app)).toBeGreaterThanOrEqual(25);
});

test('a film that breaks off in the middle counts no further', async () => {
  const app = await watch(file('drip.mp4'));
  videoOf(app).dispatchEvent(new Event('error'));
  await until(() => app.text()).toContain('This video could not be played.');
  await until(() => doings(app)).toEqual(['PLAY', 'PAUSE']);
});

test('a film that is covered goes on when it is seen again, unless its viewer had paused it', async () => {
  const app = await watch(file('drip.mp4'));
  const coverAndReturn = async () => {
    app.window.postMessage('pause.youtube', '*');
    app.frame.hidden = true;
    await until(() => app.events('INTERRUPT').at(-1)?.edata['type']).toBe('BACKGROUND');
    app.frame.hidden = false;
    await until(() => app.events('INTERRUPT').at(-1)?.edata['type']).toBe('RESUME');
  };
  await coverAndReturn();
  await until(() => doings(app)).toEqual(['PLAY', 'PAUSE', 'PLAY']);
  videoOf(app).pause();
  await coverAndReturn();
  expect(videoOf(app).paused).toBe(true);
});

test('a stream offers its heights and reports the one that is chosen', async () => {
  const app = await watch(stream('water-cycle'));
  const menu = app.document.querySelector('select')!;
  expect([...menu.options].map(({ text }) => text)).toEqual(['Auto', '720p', '360p', '240p']);
  menu.selectedIndex = 3;
  menu.dispatchEvent(new Event('change'));
  await until(() => videoOf(app).videoHeight).toBe(240);
  await until(() => app.events('INTERACT').flatMap(({ context }) => context.cdata)).toContainEqual({
    type: 'Resolution',
    id: '240',
  });
});

test('a stream shows that it waits while its engine is loaded', async () => {
  const app = await loadPlayer({ content: stream('water-cycle') });
  const shown: string[] = [];
  const note = (changes: MutationRecord[]) =>
    shown.push(...changes.map(({ target }) => getComputedStyle(target as Element, '::after').animationName));
  new MutationObserver(note).observe(app.document.body, { subtree: true, attributeFilter: ['aria-busy'] });
  app.start();
  await until(() => shown).toEqual(['qv-video-wait', 'none']);
});

test.each([
  ['stream', () => stream('nothing'), 'Video URL not accessible'],
  ['file', () => file('leaves.pdf'), 'This video could not be played.'],
])('a %s that fails says so, also to the app, and leaving completes nothing', async (_, content, message) => {
  const onPlayFailed = vi.fn();
  Object.assign(window, { onPlayFailed });
  const app = await play({ content: content() });
  await until(() => app.text()).toContain(message);
  expect(onPlayFailed).toHaveBeenCalled();
  await app.tap('Exit');
  await until(() => app.closed).toBe(true);
  expect(progress(app)).toBe(1);
});

test('without a network a stream closes the player, and the app tells why', async () => {
  const app = await loadPlayer({ content: stream('water-cycle') });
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
  XMLHttpRequest.prototype.open = function (method: string) {
    isOnline = false;
    open.call(this, method, 'http://127.0.0.1:1/', true);
  };
  app.start();
  await until(() => app.text()).toContain('Internet not available.');

  isOnline = true;
  XMLHttpRequest.prototype.open = open;
  app.window.dispatchEvent(new Event('online'));
  await until(() => videoOf(app).readyState).toBeGreaterThan(2);
  expect(app.text()).not.toContain('Internet not available.');
});

test('the next content gets its arrows back, and the film is gone', async () => {
  const app = await watch(file('drip.mp4'));
  await until(() => app.button('Next')).toBeUndefined();
  const next = { identifier: 'leaves', mimeType: 'application/pdf', artifactUrl: 'leaves.pdf' };
  app.dispatch('renderer:launcher:load', undefined, next);
  await until(() => app.button('Next')).toBeDefined();
  expect(videoOf(app)).toBeNull();
});

test('a YouTube film that it is asked to play goes to the launcher of those', async () => {
  const app = await watch(file('drip.mp4'));
  Object.assign(app.window, { content: { identifier: 'film', mimeType: 'video/x-youtube', artifactUrl: 'abc' } });
  app.dispatch('renderer:launch:video');
  await until(() => app.document.querySelector<HTMLIFrameElement>('#gameArea iframe')?.src).toContain('id=abc');
  expect(videoOf(app)).toBeNull();
});
