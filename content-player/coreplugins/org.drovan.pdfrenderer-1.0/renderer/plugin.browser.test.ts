import { expect, inject, test, vi } from 'vitest';
import { contentRecord, loadPlayer, play, type Play } from '../../../testing/play';

vi.setConfig({ testTimeout: 60_000 });
const until = <T>(value: () => T) => expect.poll(value, { timeout: 30_000 });

const pdf = (identifier: string) =>
  contentRecord({ identifier, mimeType: 'application/pdf', contentData: { artifactUrl: `${identifier}.pdf` } });
const pageBox = (app: Play) => app.document.querySelector<HTMLInputElement>('#pdf-find-text')!;
const scroller = (app: Play) => app.document.getElementById('org.drovan.pdfrenderer')!;
const progress = (app: Play) => app.events('END').map(({ edata }) => JSON.stringify(edata['summary']));
const touches = (app: Play) =>
  app.events('INTERACT').flatMap(({ edata }) => (edata['type'] === 'TOUCH' ? `${edata['id']} ${edata['pageid']}` : []));

/** Whether the page shows more than white paper. */
function isDrawn(app: Play, page: number): boolean {
  const canvas = app.document.querySelector<HTMLCanvasElement>(`[data-page-number="${page}"] canvas`);
  const pixels = canvas?.getContext('2d')?.getImageData(0, 0, canvas.width, canvas.height).data;
  return !!pixels?.some((value) => value !== 255 && value !== 0);
}

async function openReader(content = pdf('water-reader')) {
  const app = await play({ content });
  await until(() => app.text()).toContain('/ 12');
  return app;
}

async function turn(app: Play, button: string, page: number) {
  await app.tap(button);
  await until(() => pageBox(app).value).toBe(String(page));
}

function jump(app: Play, typed: string) {
  pageBox(app).value = typed;
  pageBox(app).dispatchEvent(new Event('input'));
  pageBox(app).form!.requestSubmit();
}

test('the arrows turn pages, a replay adds to the pages seen, and another document begins anew', async () => {
  const app = await openReader();
  await turn(app, 'Next', 2);
  await turn(app, 'Next', 3);
  await turn(app, 'Previous', 2);
  expect(touches(app).filter((touch) => /^(next|previous) \d/.test(touch))).toEqual(['next 2', 'next 3', 'previous 2']);
  expect(app.button('Download')).toBeUndefined();

  app.dispatch('renderer:content:replay');
  await until(() => [app.events('START').length, pageBox(app).checkVisibility()]).toEqual([2, true]);
  app.dispatch('renderer:launcher:load', undefined, { ...pdf('water-reader').contentData, identifier: 'another' });
  await until(() => app.document.querySelector('#pdf-loader[hidden]')).toBeTruthy();
  app.dispatch('renderer:telemetry:end');
  expect([progress(app)[0], progress(app).at(-1)]).toEqual(['[{"progress":25}]', '[{"progress":8}]']);
});

test('read page by page, it ends with the arrow on the last one, complete', async () => {
  const app = await openReader();
  for (let page = 2; page <= 12; page++) await turn(app, 'Next', page);
  expect(progress(app)).toEqual([]);
  await app.tap('Next');
  expect(progress(app)).toEqual(['[{"progress":100}]']);
});

test('the page box jumps to pages that there are', async () => {
  const app = await openReader();
  for (const typed of ['7.9', '0', '13', '']) jump(app, typed);
  expect(touches(app)).toEqual(Array(4).fill('navigate 7'));
  expect(
    app
      .events('IMPRESSION')
      .slice(0, 3)
      .map(({ edata }) => edata['pageid']),
  ).toEqual(['7.9', '0', '13']);
  const top = app.document.querySelector('[data-page-number="7"]')!.getBoundingClientRect().top;
  expect(top).toBeGreaterThanOrEqual(app.document.getElementById('pdf-meta')!.offsetHeight - 1);
});

function openStream() {
  const streamingUrl = `${inject('platformUrl')}/content-files/water-reader/water-reader.pdf`;
  const contentData = { artifactUrl: 'not-this.pdf', streamingUrl };
  return openReader(
    contentRecord({ mimeType: 'application/pdf', basePath: streamingUrl, isAvailableLocally: false, contentData }),
  );
}

test('a streamed document ends when it is scrolled beyond its last page', async () => {
  const app = await openStream();
  scroller(app).scrollTop = scroller(app).scrollHeight;
  await until(() => app.events('END')).toHaveLength(1);
});

test('a page that a lost line has kept back comes when the line is there again', async () => {
  const app = await openStream();
  const { fetch, navigator } = app.window;
  const setOnline = (value: boolean) => {
    Object.defineProperty(navigator, 'onLine', { value, configurable: true });
    app.window.fetch = value ? fetch : () => Promise.reject(new TypeError('Failed to fetch'));
  };
  setOnline(false);
  jump(app, '9');
  await until(() => app.text()).toContain('Internet not available.');

  setOnline(true);
  app.window.dispatchEvent(new Event('online'));
  await until(() => isDrawn(app, 9)).toBe(true);
  expect(pageBox(app).value).toBe('9');
  expect(app.text()).not.toContain('Internet not available.');
});

/** Served like a stream, in parts, but taken for a file of the device. */
async function openOffline() {
  const basePath = `${inject('platformUrl').replace('http:', '')}/content-files/water-reader`;
  const contentData = { artifactUrl: 'water-reader.pdf' };
  const app = await openReader(contentRecord({ mimeType: 'application/pdf', basePath, contentData }));
  Object.defineProperty(app.window.navigator, 'onLine', { value: false });
  return app;
}

test.each([
  ['a stream', openStream],
  ['a downloaded document, without a connection,', openOffline],
])('a page of %s that failed once is asked for once more', async (_, open) => {
  const app = await open();
  const { fetch } = app.window;
  app.window.fetch = () => {
    app.window.fetch = fetch;
    return Promise.reject(new TypeError('Failed to fetch'));
  };
  jump(app, '9');
  await until(() => isDrawn(app, 9)).toBe(true);
  expect(app.window.fetch).toBe(fetch);
  expect(pageBox(app).value).toBe('9');
});

test('a file is asked for by the very name that it has on the device', async () => {
  const name = 'water/Sheet #2, 50%20off?.pdf';
  const app = await loadPlayer({
    content: contentRecord({ mimeType: 'application/pdf', contentData: { artifactUrl: name } }),
  });
  const asked: string[] = [];
  app.window.fetch = async (address) => (asked.push(String(address)), new Response('', { status: 404 }));
  app.start();
  await until(() => app.text()).toContain('Missing PDF');
  expect(asked.map((address) => decodeURIComponent(new URL(address).pathname))).toContain(
    `/sample-platform/files/${name}`,
  );
});

test('a pinch zooms by one step', async () => {
  const app = await openReader();
  const target = scroller(app);
  const width = () => app.document.querySelector('.page')!.clientWidth;
  const touch = (type: string, ...places: number[]) => {
    const touches = places.map((clientX, identifier) => new Touch({ identifier, target, clientX }));
    target.dispatchEvent(new TouchEvent(type, { touches }));
  };
  const pinched = (from: number, to: number) => {
    const before = width();
    touch('touchstart', 0, from);
    touch('touchmove', 0, to);
    touch('touchend');
    return Math.sign(width() - before);
  };
  expect([pinched(100, 200), pinched(100, 105), pinched(200, 100)]).toEqual([1, 0, -1]);
});

test.each(['nothing.pdf', 'shadows.webm'])('%s is reported as missing, with a way out', async (artifactUrl) => {
  const app = await play({ content: contentRecord({ mimeType: 'application/pdf', contentData: { artifactUrl } }) });
  await until(() => app.text()).toContain('Missing PDF');
  expect(app.text()).not.toContain('Loading document');
  await app.tap('Exit');
  await until(() => app.closed).toBe(true);
});
