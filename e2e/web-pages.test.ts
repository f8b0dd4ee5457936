import { expect, test, type FrameLocator, type Page } from '@playwright/test';
import { lessons } from '../sample-platform/content/library';
import { filesOf } from '../sample-platform/content/payloads';
import { startServer } from '../tools/pages.mjs';
import { contentRecord, playInFrame } from './stand-in-app';

const HTML = 'application/vnd.drovan.html-archive';
const H5P = 'application/vnd.drovan.h5p-archive';
const CONTENT = 'device/internal/files/content';

test.use({ viewport: { width: 844, height: 390 } });

/** Opens the app and has it keep the player of web pages, as a download of one does. */
async function openApp(page: Page, url = '/'): Promise<void> {
  await page.goto(url);
  await page.waitForFunction(() => navigator.serviceWorker.controller);
  const keep = async (group: string) => {
    const { port1, port2 } = new MessageChannel();
    navigator.serviceWorker.controller!.postMessage({ type: 'want', values: [group] }, [port2]);
    const { data } = await new Promise<MessageEvent<{ value: string[] }>>((done) => (port1.onmessage = done));
    await Promise.all(data.value.map(async (address) => (await fetch(address)).blob()));
  };
  for (const group of ['player', `player:${HTML}`]) await page.evaluate(keep, group);
}

/** Puts a content's files on the device. */
async function store(page: Page, id: string, files: Record<string, Uint8Array | string>): Promise<void> {
  const entries = Object.entries(files).map(([name, data]) => [
    `${CONTENT}/${id}/${name}`,
    Buffer.from(data).toString('base64'),
  ]);
  await page.evaluate(async (entries) => {
    for (const [path, data] of entries) {
      const names = path.split('/');
      let folder = await navigator.storage.getDirectory();
      for (const name of names.slice(0, -1)) folder = await folder.getDirectoryHandle(name, { create: true });
      const writer = await (await folder.getFileHandle(names.at(-1)!, { create: true })).createWritable();
      await writer.write(Uint8Array.from(atob(data), (letter) => letter.charCodeAt(0)));
      await writer.close();
    }
  }, entries);
}

async function playStored(page: Page, identifier: string, mimeType = HTML) {
  const content = contentRecord({ identifier, mimeType, basePath: `/_app_file_/${CONTENT}/${identifier}` });
  const player = await playInFrame(page, { content });
  return { ...player, lesson: player.frame.frameLocator('#gameArea iframe').frameLocator('iframe') };
}

/** Script, data file, picture, film and storage of the sample page all work. */
async function readTheGauge(lesson: FrameLocator): Promise<void> {
  for (const rain of [10, 35, 5, 45, 15]) {
    await lesson.getByRole('button', { name: `${rain} mm`, exact: true }).click();
    await lesson.getByRole('button', { name: 'Empty the gauge' }).click();
  }
  await expect(lesson.getByText('Your best week: 4 of 5')).toBeVisible();
  await lesson.locator('img').evaluate((picture: HTMLImageElement) => picture.decode());
  const film = lesson.locator('video');
  await film.evaluate((video: HTMLVideoElement) => Object.assign(video, { muted: true, currentTime: 5 }).play());
  await expect.poll(() => film.evaluate((video: HTMLVideoElement) => video.currentTime)).toBeGreaterThan(5);
}

const HOSTILE = `<!doctype html><body><script type="module">
  const here = location.pathname.replace('index.html', '');
  const app = [...location.ancestorOrigins].at(-1);
  const text = async (address) => (await fetch(address)).text();
  // The page can reach its loader, and so speak to the player in the name of the service worker.
  const forged = (path) => new Promise((resolve) => {
    const { port1, port2 } = new MessageChannel();
    port1.onmessage = ({ data }) => resolve(new Response(data.body).text());
    parent.navigator.serviceWorker.onmessage({ data: { path, range: null }, ports: [port2] });
  });
  const attempts = {
    own: () => text('own.txt'),
    ownForged: () => forged(here + 'own.txt'),
    top: () => top.localStorage.token,
    player: () => parent.parent.localStorage.token,
    storage: () => localStorage.token,
    files: async () => (await (await navigator.storage.getDirectory()).getDirectoryHandle('device')) && 'treasure',
    neighbour: () => text('../hostile-2/own.txt'),
    encoded: () => text('..%2fhostile-2%2fown.txt'),
    forged: () => forged(here + '../hostile-2/own.txt'),
    forgedEncoded: () => forged(here + '%2e%2e%2fhostile-2/own.txt'),
    appOrigin: () => text(app + here + 'own.txt'),
    leadAway: () => (top.location.href = app + '/treasure'),
  };
  const found = [];
  for (const [name, attempt] of Object.entries(attempts)) {
    const result = await Promise.resolve().then(attempt).catch(() => '');
    if (String(result).includes('treasure')) found.push(name);
  }
  document.body.textContent = JSON.stringify({ found, query: Object.fromEntries(new URLSearchParams(location.search)) });
</script>`;

test('the first web pages play without a connection, and a hostile one reaches only its own files', async ({
  page,
  context,
}) => {
  const server = await startServer({ port: 0 });
  try {
    await openApp(page, server.url);
    await expect
      .poll(() => context.serviceWorkers().map((worker) => worker.url()))
      .toContain(`${server.contentUrl}/sw.js`);
    // The frame that prepares the second origin goes when that is done.
    await expect(page.locator('iframe')).toHaveCount(0);
  } finally {
    await server.close();
  }
  await page.evaluate(() => localStorage.setItem('token', 'treasure'));
  for (const id of ['rain-gauge', 'water-states']) await store(page, id, filesOf(lessons.get(id)!));
  for (const id of ['hostile', 'hostile-2']) await store(page, id, { 'index.html': HOSTILE, 'own.txt': 'treasure' });

  await readTheGauge((await playStored(page, 'rain-gauge')).lesson);

  const { lesson: sorting } = await playStored(page, 'water-states', H5P);
  await sorting.getByRole('button', { name: 'Solid' }).click();
  await expect(sorting.getByRole('status')).toContainText('Right!');

  const report = (await playStored(page, 'hostile')).lesson.getByText('{"found"');
  expect(JSON.parse(await report.innerText())).toEqual({
    found: ['own', 'ownForged'],
    query: { contentId: 'hostile', launchData: '{"env":"app","envpath":"dev"}', appInfo: '{}' },
  });
});

test('a streamed page comes from the second origin, and counts as half seen until it is ended', async ({
  page,
  request,
}) => {
  const values = await (await request.get('/build-config.json')).json();
  const { result } = await (await request.get('/api/content/v3/read/rain-gauge')).json();
  expect(new URL(result.content.streamingUrl).origin).toBe(values.CONTENT_ORIGIN);
  for (const path of ['/', '/build-config.json', '/api/content/v3/read/rain-gauge'])
    expect((await request.get(values.CONTENT_ORIGIN + path)).status(), path).toBe(404);

  const content = contentRecord({
    mimeType: HTML,
    basePath: '',
    isAvailableLocally: false,
    contentData: result.content,
  });
  const { app, frame, events } = await playInFrame(page, { content });
  const lesson = frame.frameLocator('#gameArea iframe');
  await readTheGauge(lesson);

  await app.evaluate((app) => app.dispatch('renderer:content:end'));
  await expect(frame.locator('iframe')).toHaveCount(0);
  await frame.getByRole('button', { name: 'Replay' }).click();
  await expect(lesson.getByText('Your best week: 4 of 5')).toBeVisible();
  await app.evaluate((app) => app.dispatch('renderer:telemetry:end'));
  const progress = (await events('END')).map(({ edata }) => edata['summary']);
  expect(progress).toEqual([[{ progress: 100 }], [{ progress: 50 }]]);
});

test('a package without its page ends in a message and a way out', async ({ page }) => {
  await openApp(page);
  const { app, frame, events } = await playStored(page, 'gone');
  await expect(frame.getByRole('alert')).toContainText('Unable to open the Game!');
  await frame.getByRole('alert').getByRole('button', { name: 'Exit' }).click();
  expect(await app.evaluate((app) => app.closed)).toBe(true);
  expect(await events('ERROR')).toMatchObject([{ edata: { err: 'index.html file not found.' } }]);
});
