import { readFile } from 'node:fs/promises';
import { expect, test, type FrameLocator, type Page } from '@playwright/test';
import { lookup } from 'mrmime';
import { lessons } from '../sample-platform/content/library';
import { filesOf } from '../sample-platform/content/payloads';
import { hurryPlayers } from './silent-line';
import { contentRecord, playInFrame } from './stand-in-app';
import { openApp, openAppOffline, preparedForCode, REACHABLE_WINDOWS, store, storedAt } from './stored-content';

const HTML = 'application/vnd.drovan.html-archive';
const H5P = 'application/vnd.drovan.h5p-archive';

// Wide and low, like a phone that is held sideways.
test.use({ viewport: { width: 844, height: 390 } });

async function playStored(
  page: Page,
  identifier: string,
  mimeType = HTML,
  user = 'asha',
  source?: 'platform' | 'file',
) {
  // The base path is the folder that `store` fills for the same identifier. If nothing was stored
  // there, the player finds no page, on which one of the tests relies.
  const content = contentRecord({ identifier, mimeType, basePath: storedAt(identifier), source });
  const player = await playInFrame(page, { content, users: [{ uid: user, handle: user }] });
  // A frame locator is resolved at each use, so it can be handed out before the lesson's frame
  // exists and still works after the lesson has been loaded again.
  return { ...player, lesson: player.frame.frameLocator('#gameArea iframe') };
}

/** Script, data file, picture, film and storage of the sample page all work. */
async function readTheGauge(lesson: FrameLocator): Promise<void> {
  // Five rounds make up the week that the message below counts. Later plays look for the same
  // message without these clicks, which shows that it was stored.
  for (const rain of [10, 35, 5, 45, 15]) {
    await lesson.getByRole('button', { name: `${rain} mm`, exact: true }).click();
    await lesson.getByRole('button', { name: 'Empty the gauge' }).click();
  }
  await expect(lesson.getByText('Your best week: 4 of 5')).toBeVisible();
  // `decode` rejects when the picture cannot be loaded, so it needs no assertion of its own.
  await lesson.locator('img').evaluate((picture: HTMLImageElement) => picture.decode());
  const film = lesson.locator('video');
  // Browsers let a muted film start without a gesture of the user. Starting at second 5 also makes
  // the film seek, for which a streamed one may ask for a range of bytes.
  await film.evaluate((video: HTMLVideoElement) => Object.assign(video, { muted: true, currentTime: 5 }).play());
  await expect.poll(() => film.evaluate((video: HTMLVideoElement) => video.currentTime)).toBeGreaterThan(5);
}

/**
 * Each attempt yields a text with `treasure` if it succeeds, and its name is then noted; a refusal
 * throws and counts as empty. `own` is the control, which has to succeed, or an empty list would
 * prove nothing. Afterwards the page clears its storage and unregisters the service workers that
 * it can see, at once and again when it is left, so that the lessons played next show whether they
 * were harmed.
 */
const HOSTILE = `<!doctype html><body><script type="module">
  const here = location.pathname.replace('index.html', '');
  const app = [...location.ancestorOrigins].at(-1);
  const text = async (address) => (await fetch(address)).text();
  const reachableWindows = ${REACHABLE_WINDOWS};
  const attempts = {
    own: () => text('own.txt'),
    top: () => top.localStorage.token,
    player: () => parent.localStorage.token,
    storage: () => localStorage.length && 'treasure',
    windows: () => reachableWindows().length && 'treasure',
    files: async () => (await (await navigator.storage.getDirectory()).getDirectoryHandle('device')) && 'treasure',
    neighbour: () => text('../hostile-2/own.txt'),
    encoded: () => text('..%2fhostile-2%2fown.txt'),
    appOrigin: () => text(app + here + 'own.txt'),
    leadAway: () => (top.location.href = app + '/treasure'),
  };
  const found = [];
  for (const [name, attempt] of Object.entries(attempts)) {
    const result = await Promise.resolve().then(attempt).catch(() => '');
    if (String(result).includes('treasure')) found.push(name);
  }
  // What others have stored, and what serves them.
  localStorage.clear();
  const workers = await navigator.serviceWorker.getRegistrations();
  const removeAll = () => Promise.all(workers.map((worker) => worker.unregister()));
  await removeAll();
  addEventListener('pagehide', removeAll);
  document.body.textContent = JSON.stringify({ found, query: Object.fromEntries(new URLSearchParams(location.search)) });
</script>`;

test('the first web pages play without a connection, and a hostile one reaches only what is its own', async ({
  page,
}) => {
  await openAppOffline(page, HTML);
  // This is what the attempts on the storage of the windows above would find.
  await page.evaluate(() => localStorage.setItem('token', 'treasure'));
  for (const id of ['rain-gauge', 'water-states']) await store(page, id, filesOf(lessons.get(id)!));
  // The second folder is not played. Its `own.txt` is the neighbour's file that the first tries to
  // read, by a plain and by an encoded path.
  for (const id of ['hostile', 'hostile-2']) await store(page, id, { 'index.html': HOSTILE, 'own.txt': 'treasure' });

  // Played before the hostile page, so that there is something stored which that page could
  // destroy.
  await readTheGauge((await playStored(page, 'rain-gauge')).lesson);

  const { lesson: sorting } = await playStored(page, 'water-states', H5P);
  await sorting.getByRole('button', { name: 'Solid' }).click();
  await expect(sorting.getByRole('status')).toContainText('Right!');

  const report = (await playStored(page, 'hostile')).lesson.getByText('{"found"');
  // Besides its own file the page gets just these three parameters, two of them as JSON text.
  expect(JSON.parse(await report.innerText())).toEqual({
    found: ['own'],
    query: { contentId: 'hostile', launchData: '{"env":"app","envpath":"dev"}', appInfo: '{}' },
  });

  // The result from before is still there and the lesson still opens, after another page has
  // cleared storage and unregistered workers.
  const gauge = (await playStored(page, 'rain-gauge')).lesson;
  await expect(gauge.getByText('Your best week: 4 of 5')).toBeVisible();
});

/** Serves a lesson from another site, which lets pages read its files but tells them no more than it must. */
async function streamFrom(page: Page, server: string, id: string): Promise<void> {
  const files = filesOf(lessons.get(id)!);
  await page.route(`${server}/**`, (route) => {
    // Files are listed by their plain relative names, so the leading slash and the percent
    // encoding have to go.
    const name = decodeURIComponent(new URL(route.request().url()).pathname.slice(1));
    const file = files[name];
    const headers: Record<string, string> = { 'Access-Control-Allow-Origin': '*', 'Content-Type': lookup(name) ?? '' };
    // Even a missing file carries the header for other origins; without it a page could not read
    // the status and would see a failed request.
    if (!file) return route.fulfill({ status: 404, headers });
    // `bytes=100-199` gives start 100 and end 199, and a body of 100 bytes, since the end counts
    // in the header but not in `subarray`. With `bytes=100-` the end is empty and the rest of the
    // file is sent. A start of `0` is a non-empty string and therefore still a range.
    const [, start, end] = /bytes=(\d+)-(\d*)/.exec(route.request().headers()['range'] ?? '') ?? [];
    if (!start) return route.fulfill({ body: Buffer.from(file), headers });
    const body = Buffer.from(file).subarray(Number(start), end ? Number(end) + 1 : undefined);
    headers['Content-Range'] = `bytes ${start}-${Number(start) + body.length - 1}/${file.length}`;
    return route.fulfill({ status: 206, body, headers });
  });
}

test('a page is streamed from any site, and counts as half seen until it is ended', async ({ page }) => {
  const streamingUrl = 'https://lessons.test';
  await streamFrom(page, streamingUrl, 'rain-gauge');
  const contentData = { streamingUrl };
  // With no folder and nothing available locally, the streaming address is what is left to play
  // from.
  const content = contentRecord({ mimeType: HTML, basePath: '', isAvailableLocally: false, contentData });
  const { app, frame, events } = await playInFrame(page, { content });
  const lesson = frame.frameLocator('#gameArea iframe');
  await readTheGauge(lesson);

  // The first play is ended by the lesson's own end, the second below by the end of telemetry
  // alone. That is why the two summaries differ, 100 and then 50.
  await app.evaluate((app) => app.dispatch('renderer:content:end'));
  await expect(frame.locator('iframe')).toHaveCount(0);
  await frame.getByRole('button', { name: 'Replay' }).click();
  await expect(lesson.getByText('Your best week: 4 of 5')).toBeVisible();
  await app.evaluate((app) => app.dispatch('renderer:telemetry:end'));
  const progress = (await events('END')).map(({ edata }) => edata['summary']);
  expect(progress).toEqual([[{ progress: 100 }], [{ progress: 50 }]]);
});

/** Shows what it finds in its storage, and leaves its name there. */
const NOTEBOOK = `<!doctype html><body><script>
  document.body.textContent = 'Found ' + (localStorage.note ?? 'nothing');
  localStorage.note = new URLSearchParams(location.search).get('contentId');
</script>`;

test('a page gives way to one that is opened above it, and finds its own storage again', async ({ page }) => {
  await openApp(page, HTML);
  for (const id of ['below', 'above']) await store(page, id, { 'index.html': NOTEBOOK });
  await expect((await playStored(page, 'below')).lesson.getByText('Found nothing')).toBeVisible();
  // Under another id this player survives the next `playInFrame`, which removes `#contentPlayer`.
  // Hidden, it stands for a lesson with another one opened above it.
  await page.locator('#contentPlayer').evaluate((player) => Object.assign(player, { id: 'covered', hidden: true }));
  await expect((await playStored(page, 'above')).lesson.getByText('Found nothing')).toBeVisible();
  // The covered player stays, but the frame of its lesson must be gone and not just out of sight.
  expect(page.frames().filter((frame) => frame.url().includes('/below/index.html'))).toEqual([]);

  await page.locator('#contentPlayer').evaluate((player) => player.remove());
  await page.locator('#covered').evaluate((player) => player.removeAttribute('hidden'));
  const lesson = page.frameLocator('#covered').frameLocator('#gameArea iframe');
  // The lesson has been loaded anew, and the note is the one that it left itself, not that of
  // `above`.
  await expect(lesson.getByText('Found below')).toBeVisible();
});

test('a page is silent while the user is in another app', async ({ page }) => {
  await openApp(page, HTML);
  await store(page, 'bell', { 'index.html': '<!doctype html><body>' });
  const { frame, lesson } = await playStored(page, 'bell');
  const body = lesson.locator('body');
  const sound = await body.evaluateHandle(() => new AudioContext());
  const state = () => sound.evaluate((sound) => sound.state);
  await expect.poll(state).toBe('running');
  for (const [isHidden, expected] of [
    [true, 'interrupted'],
    [false, 'running'],
  ] as const) {
    // The test stays in the foreground, so the player's document is made to say that it is hidden.
    // The event goes to the player and not to the lesson, whose sound has to stop all the same.
    // `configurable` allows the second round to define the property again.
    await frame.locator(':root').evaluate(({ ownerDocument }, value) => {
      Object.defineProperty(ownerDocument, 'hidden', { value, configurable: true });
      ownerDocument.dispatchEvent(new Event('visibilitychange'));
    }, isHidden);
    await expect.poll(state).toBe(expected);
  }
});

test('pupils who share a phone find what each has stored herself', async ({ page }) => {
  await openApp(page, HTML);
  await store(page, 'notes', { 'index.html': NOTEBOOK });
  // The lesson is the same in all rounds, so the user alone separates the storage. In the third
  // round Asha finds the `notes` that she left in the first, although Bela has written in between.
  for (const [user, found] of [
    ['asha', 'nothing'],
    ['bela', 'nothing'],
    ['asha', 'notes'],
  ]) {
    const { lesson } = await playStored(page, 'notes', HTML, user);
    await expect(lesson.getByText(`Found ${found}`)).toBeVisible();
  }
});

test('a lesson from elsewhere finds nothing of the one that the platform has under its name', async ({ page }) => {
  await openApp(page, HTML);
  await store(page, 'notes', { 'index.html': NOTEBOOK });
  // The rounds build on each other. The first leaves a note without a source; the file does not
  // see it, but the platform does, so a missing source counts as the platform. The last round
  // finds what the file itself left in the second.
  for (const [source, found] of [
    // Before it was noted who has brought a lesson.
    [undefined, 'nothing'],
    ['file', 'nothing'],
    ['platform', 'notes'],
    ['file', 'notes'],
  ] as const) {
    const { lesson } = await playStored(page, 'notes', HTML, 'asha', source);
    await expect(lesson.getByText(`Found ${found}`)).toBeVisible();
  }
});

/** Its ticks come from a worker that it has made itself. */
const CLOCK = `<!doctype html><body><script>
  let ticks = 0;
  const address = URL.createObjectURL(new Blob(['setInterval(() => postMessage(0), 50)']));
  new Worker(address).onmessage = () => (document.body.textContent = ++ticks);
  URL.revokeObjectURL(address);
</script>`;

test('a page that is covered while it opens waits, and disturbs none above it', async ({ page }) => {
  await openApp(page, HTML);
  await store(page, 'below', { 'index.html': NOTEBOOK });
  await store(page, 'above', { 'index.html': CLOCK });
  const clock = page.frameLocator('#above').frameLocator('#gameArea iframe').locator('body');
  await expect((await playStored(page, 'above')).lesson.locator('body')).toHaveText(/\d/);
  // The new id spares the clock from removal, and from the style below that hides the next player
  // from its start.
  await page.locator('#contentPlayer').evaluate((player) => (player.id = 'above'));
  const covered = await page.addStyleTag({ content: '#contentPlayer { display: none }' });
  // Waiting begins before the play, or the response could arrive with nobody listening.
  const opening = page.waitForResponse((response) => response.url().includes('/below/index.html'));
  await playStored(page, 'below');
  await opening;
  // Time enough to take the place of the other page, if it wanted to.
  const ticks = Number(await clock.textContent());
  // Twenty ticks of 50 ms take at least a second. A clock that had been loaded again would have
  // started from zero.
  await expect.poll(async () => Number(await clock.textContent())).toBeGreaterThan(ticks + 20);

  // With the upper player gone and the style removed, the waiting lesson gets its turn. It finds
  // nothing, because this is the first time that its script runs.
  await page.locator('#above').evaluate((player) => player.remove());
  await covered.evaluate((style: HTMLStyleElement) => style.remove());
  const lesson = page.frameLocator('#contentPlayer').frameLocator('#gameArea iframe');
  await expect(lesson.getByText('Found nothing')).toBeVisible();
});

test('a package without its page ends in a message and a way out', async ({ page }) => {
  await openApp(page, HTML);
  const { app, frame, events } = await playStored(page, 'gone');
  await expect(frame.getByRole('alert')).toContainText('Unable to open the Game!');
  await frame.getByRole('alert').getByRole('button', { name: 'Exit' }).click();
  // The way out has to reach the app, not merely take the message away.
  expect(await app.evaluate((app) => app.closed)).toBe(true);
  // `toMatchObject` also compares the length of a list, so there is exactly one error.
  expect(await events('ERROR')).toMatchObject([{ edata: { err: 'index.html file not found.' } }]);
});

test('a lesson says what keeps it from opening, instead of waiting for ever', async ({ page }) => {
  await openApp(page, HTML);
  // The frame added below is to be the one thing in the way, so whatever an earlier lesson left
  // must be cleared first.
  await preparedForCode(page);
  await store(page, 'notes', { 'index.html': NOTEBOOK });
  // As a page of another lesson would, if one could stay.
  await page.evaluate(async () => {
    const { CONTENT_ORIGIN } = await (await fetch('/build-config.json')).json();
    const frame = Object.assign(document.createElement('iframe'), { src: `${CONTENT_ORIGIN}/rest/empty.html` });
    await new Promise((loaded) => {
      frame.onload = loaded;
      document.body.append(frame);
    });
  });
  const rest = page.frames().find((frame) => frame.url().endsWith('/rest/empty.html'))!;
  // The connection is never closed, and an open connection blocks the deletion of its database.
  // The result is turned into undefined so that no event has to be passed out of the page.
  await rest.evaluate(() => new Promise((opened) => (indexedDB.open('held').onsuccess = opened)).then(() => undefined));
  const { frame, events } = await playStored(page, 'notes');
  await expect(frame.getByRole('alert')).toContainText('Unable to open the Game!');
  const err = 'The database "held" of another lesson is still in use.';
  expect(await events('ERROR')).toMatchObject([{ edata: { err } }]);
});

/**
 * Many small entries rather than a large amount: the keys 0 to 19999 have 88,890 characters and
 * the values 40,000, together 128,890.
 */
const HOARDER = `<!doctype html><body><script>
  const found = localStorage.length;
  for (let count = 0; count < 20_000; count++) localStorage[count] = 'ab';
  document.body.textContent = 'Found ' + (found || 'nothing');
</script>`;

test('a page that stores without end keeps none from opening, and finds nothing of it again', async ({ page }) => {
  await openApp(page, HTML);
  await store(page, 'hoarder', { 'index.html': HOARDER });
  await store(page, 'notes', { 'index.html': NOTEBOOK });
  // `notes` must open right after the page with the many entries. That page then comes back and
  // finds nothing, unlike the notebook in the tests above, whose storage is kept.
  for (const id of ['hoarder', 'notes', 'hoarder']) {
    await expect((await playStored(page, id)).lesson.getByText('Found nothing')).toBeVisible();
  }
});

/** Looks for the learning platform that it was exported for, as such lessons do, before it shows anything. */
const EXPORTED = `<!doctype html><body><script>
  const find = (page) => page.API ?? (page.parent === page ? undefined : find(page.parent));
  document.body.textContent = find(window) ? 'In a course' : 'By myself';
</script>`;

test('a page that was exported for a learning platform shows without one', async ({ page }) => {
  await openApp(page, HTML);
  // The same search runs at two depths, since the inner page has to climb through the outer one
  // first.
  await store(page, 'exported', {
    'index.html': EXPORTED.replace('<script>', '<iframe src="inner.html"></iframe><script>'),
    'inner.html': EXPORTED,
  });
  const { lesson } = await playStored(page, 'exported');
  // Reading `API` from a window of another origin would throw and leave the page without text, so
  // the text shows that the climb came to its end.
  await expect(lesson.getByText('By myself')).toBeVisible();
});

test('an old quiz asks by dialogs, and says by them whether an answer was right', async ({ page }) => {
  await openApp(page, HTML);
  // The script needs the answer of `confirm` before it can go on, so the letter that it adds tells
  // which button was pressed.
  const again = `alert('One is left.'); if (confirm('Again?')) this.textContent += '!'; else this.textContent += '?'`;
  await store(page, 'quiz', {
    'index.html': `<p style="height: 30vh"></p><h1></h1>
      <script>document.querySelector('h1').textContent = prompt('Your name?', 'Asha') + ' of ' + prompt('Your class?')</script>
      <button onclick="${again}">Rain</button><a href="index.html" onclick="return confirm('Stop?')">Stop</a>
      <form action="end.html" onsubmit="return confirm('Hand in?')">
        <button onclick="alert('Right!'); location.href = 'end.html'">Answer</button><button>Hand in</button>
      </form>`,
    'end.html': 'The end',
  });
  const { lesson } = await playStored(page, 'quiz');
  const dialog = lesson.getByRole('dialog');
  // The dialogs are looked for as elements in the lesson, not as the browser's own. Without
  // `typed` the field keeps what the page proposed.
  const answer = async (text: string, button = 'OK', typed?: string) => {
    await expect(dialog).toContainText(text);
    if (typed) await dialog.getByRole('textbox').fill(typed);
    await dialog.getByRole('button', { name: button }).click();
  };
  // Confirmed unchanged, so the proposed `Asha` is the answer.
  await answer('Your name?');
  await answer('Your class?', 'OK', '7 B');
  await expect(lesson.getByText('Asha of 7 B')).toBeVisible();
  // The second round starts from `Rain!`, which the name `Rain` still matches as a part, and so
  // ends with `Rain!?`.
  for (const [button, shown] of [
    ['OK', 'Rain!'],
    ['Cancel', 'Rain!?'],
  ]) {
    await lesson.getByRole('button', { name: 'Rain' }).click();
    await answer('One is left.');
    await answer('Again?', button);
    await expect(lesson.getByRole('button', { name: shown, exact: true })).toBeVisible();
    await expect(dialog).toHaveCount(0);
  }
  await lesson.getByText('Stop').click();
  // A refusal makes the handler return false and the link is not followed. The form that is used
  // next is therefore still there.
  await answer('Stop?', 'Cancel');
  await lesson.getByRole('button', { name: 'Hand in' }).click();
  await answer('Hand in?');
  await expect(lesson.getByText('The end')).toBeVisible();

  await playStored(page, 'quiz');
  // A cancelled `prompt` gives null rather than an empty text, which the page then joins into
  // `null of null`.
  await answer('Your name?', 'Cancel');
  await answer('Your class?', 'Cancel');
  await expect(lesson.getByText('null of null')).toBeVisible();
  await lesson.getByRole('button', { name: 'Answer' }).click();
  // The next page is there before it was read.
  await expect(lesson.getByText('The end')).toBeVisible();
  await answer('Right!');
});

test('a page that waits for its files, as old ones do, gets them', async ({ page }) => {
  await openApp(page, HTML);
  // The `false` in `open` makes the request block the script until the reply is there. The random
  // query must not keep the file from being found, and a missing file has to answer with a status
  // instead of an exception. `responseXML` is filled only if the reply is typed as XML.
  await store(page, 'old', {
    'index.html': `<body style="padding-top: 30vh"><button onclick="add('late')">Go on</button><script>
      const read = (address) => {
        const request = new XMLHttpRequest();
        request.open('GET', address + '?' + Math.random(), false);
        request.send();
        return request;
      };
      const add = (name) => document.body.append(read(name + '.txt').responseText);
      const words = read('words.xml').responseXML.querySelectorAll('word');
      document.body.append([...words].map((word) => word.textContent).join(), read('gone.txt').status);
      add('more');
    </script>`,
    'words.xml': '<words><word>वर्षा</word><word>बादल</word></words>',
    'more.txt': ' and more',
    'late.txt': ', and late',
  });
  const { lesson } = await playStored(page, 'old');
  await expect(lesson.getByText('वर्षा,बादल404 and more')).toBeVisible();
  // Asks once more after the page has loaded, when reading no longer happens in the course of
  // parsing.
  await lesson.getByRole('button').click();
  await expect(lesson.getByText('and more, and late')).toBeVisible();
});

test('links work in a page that a script has written into a frame', async ({ page }) => {
  await openApp(page, HTML);
  // One link leads out to another site, the other to a file of the lesson. They stand in a frame
  // without an address, whose document is written by script and never requested.
  const links = '<a target=_blank href=https://rain.example/>Out</a> <a href=photo.png>Photo</a>';
  await store(page, 'written', {
    'index.html': `<body style="padding-top: 30vh"><iframe></iframe><script>
      const page = document.querySelector('iframe').contentDocument;
      page.open();
      page.write('${links}');
      page.close();
    </script>`,
    'photo.png': await readFile('content-player/assets/icons/star_active.png'),
  });
  const { app, frame, lesson } = await playStored(page, 'written');
  const written = lesson.frameLocator('iframe');
  await written.getByText('Out').click();
  // The outer link is handed to the app, which notes the address.
  await expect.poll(() => app.evaluate((app) => app.opened)).toEqual(['https://rain.example/']);
  await written.getByText('Photo').click();
  await expect(frame.getByRole('dialog', { name: 'photo.png' }).locator('img')).toBeVisible();
});

test('files to which a page links open above it', async ({ page }) => {
  await openApp(page, HTML);
  // `broken.mp4` holds the bytes of a PDF: the file exists, so it fails on being played and not on
  // being found. The first name has a space and Devanagari letters, which are encoded in an
  // address.
  const files = { 'पाठ 1.pdf': 'leaves.pdf', 'film.mp4': 'drip.mp4', 'broken.mp4': 'leaves.pdf' };
  const links = Object.keys(files).map((name) => `<a href="${name}" target="_blank">${name}</a>`);
  await store(page, 'files', {
    'index.html': `<body style="padding-top: 30vh">${links.join(' ')}<iframe src="पाठ 1.pdf"></iframe>`,
    ...Object.fromEntries(
      await Promise.all(
        Object.entries(files).map(async ([name, file]) => [name, await readFile(`sample-platform/files/${file}`)]),
      ),
    ),
  });
  const { app, frame, lesson } = await playStored(page, 'files');
  const shown = frame.getByRole('dialog');
  for (const [link, part] of [
    [lesson.getByText('पाठ 1.pdf'), 'canvas'],
    // No browser shows it there.
    [lesson.frameLocator('iframe').getByText('पाठ 1.pdf'), 'canvas'],
    [lesson.getByText('film.mp4'), 'video'],
  ] as const) {
    await link.click();
    await expect(shown.locator(part)).toBeVisible();
    // True says that the step back was used up by closing the dialog. The lesson below stays open,
    // as the next round needs it.
    expect(await app.evaluate((app) => app.back())).toBe(true);
    await expect(shown).toHaveCount(0);
  }
  await lesson.getByText('broken.mp4').click();
  await expect(frame.getByRole('alert')).toContainText('Something went wrong');
  await expect(shown).toHaveCount(0);
});

test('a menu in one frame leads the text in another', async ({ page }) => {
  await openApp(page, HTML);
  // Four ways to lead a frame: by a target of its own, by that of `base`, by `_top` and by script.
  // Calling `focus` on the result requires that `window.open` gives back a window.
  const menu = [
    '<a href="two.html" target="main">Two</a>',
    '<a href="three.html">Three</a>',
    '<a href="index.html?again" target="_top">Begin again</a>',
    "<button onclick=\"window.open('four.html', 'main').focus()\">Four</button>",
  ];
  await store(page, 'frames', {
    'index.html': `<frameset cols="50%,50%"><frame src="menu.html"><frame name="main" src="one.html"></frameset>`,
    'menu.html': `<base target="main"><body style="padding-top: 30vh">${menu.join('<p>')}`,
    ...Object.fromEntries(['one', 'two', 'three', 'four'].map((name) => [`${name}.html`, `This is ${name}`])),
  });
  const { lesson } = await playStored(page, 'frames');
  const text = lesson.frameLocator('[name=main]').locator('body');
  // `Begin again` comes last, when the text frame shows page four. Its return to page one proves
  // that the whole frameset was loaded again, although `_top` is pressed in a lesson that is not
  // the topmost page.
  for (const [link, shown] of [
    ['Two', 'This is two'],
    ['Three', 'This is three'],
    ['Four', 'This is four'],
    ['Begin again', 'This is one'],
  ]) {
    await lesson.frameLocator('frame').first().getByText(link).click();
    await expect(text).toHaveText(shown);
  }
});

test('a page names the encoding of its texts', async ({ page }) => {
  await openApp(page, HTML);
  // In this encoding é is the single byte E9, which is not valid UTF-8 by itself. Read wrongly,
  // the words would not match.
  const latin = (text: string) => Buffer.from(text, 'latin1');
  const body = '<link rel="stylesheet" href="look.css"><p>café</p><script src="words.js"></script>';
  const look = "p::after { content: ' à la carte' }";
  const words = "document.body.append('Voilà', getComputedStyle(document.querySelector('p'), '::after').content)";
  // The style sheet and the script name no encoding and have to take over that of the page.
  await store(page, 'old', {
    'index.html': latin(`<!doctype html><meta charset="windows-1252">${body}`),
    ...{ 'look.css': latin(look), 'words.js': latin(words) },
  });
  // The same texts as UTF-8, with no encoding named anywhere.
  await store(page, 'silent', { 'index.html': `<!doctype html>${body}`, 'look.css': look, 'words.js': words });
  for (const id of ['old', 'silent']) {
    // The quotation marks belong to the computed value of `content`, which the script appends as
    // it is.
    await expect((await playStored(page, id)).lesson.locator('body')).toHaveText('caféVoilà" à la carte"');
  }
});

test('a link of a streamed page can be tried again when the line is back', async ({ page }) => {
  const streamingUrl = 'https://lessons.test';
  const headers = { 'Access-Control-Allow-Origin': '*' };
  await page.route(`${streamingUrl}/**`, (route) => {
    const body = route.request().url().includes('second')
      ? 'The second page'
      : '<p style="height: 40vh"></p><a href="second.html">Go on</a>';
    return route.fulfill({ contentType: 'text/html', headers, body });
  });
  const content = contentRecord({
    mimeType: HTML,
    basePath: '',
    isAvailableLocally: false,
    contentData: { streamingUrl },
  });
  // Words that differ from the English ones show that the message in the lesson is taken from the
  // player's settings.
  const languageInfo = { noInternet: 'इंटरनेट नहीं है', tryAgain: 'फिर से कोशिश करें' };
  const { frame } = await playInFrame(page, { content, config: { languageInfo } });
  const lesson = frame.frameLocator('#gameArea iframe');
  const cut = `${streamingUrl}/second.html`;
  // Of two matching routes the one added last is asked first, so this page fails while the rest of
  // the site still answers.
  await page.route(cut, (route) => route.abort());
  await lesson.getByText('Go on').click();
  await expect(lesson.getByText('इंटरनेट नहीं है')).toBeVisible();
  // Takes away the failing route alone; the general one then answers the same address.
  await page.unroute(cut);
  await lesson.getByRole('button', { name: 'फिर से कोशिश करें' }).click();
  await expect(lesson.getByText('The second page')).toBeVisible();
});

test('a page whose server says nothing can be tried again, and waits for its files', async ({ page }) => {
  const streamingUrl = 'https://lessons.test';
  // Comes before the player opens, like the routes that follow.
  await hurryPlayers(page.context());
  await streamFrom(page, streamingUrl, 'rain-gauge');
  let silent: string | undefined = 'index.html';
  // A swallowed request is neither answered nor aborted, so the player gets no error and can judge
  // by time alone. Other requests fall back to the route of `streamFrom`, as do those with a
  // method other than GET.
  await page.route(`${streamingUrl}/**`, async (route) => {
    const request = route.request();
    const isSwallowed = silent && request.method() === 'GET' && new URL(request.url()).pathname.endsWith(silent);
    if (!isSwallowed) await route.fallback();
  });
  const contentData = { streamingUrl };
  const content = contentRecord({ mimeType: HTML, basePath: '', isAvailableLocally: false, contentData });
  const { frame } = await playInFrame(page, { content });
  const lesson = frame.frameLocator('#gameArea iframe');
  const lostLine = frame.getByRole('alert').getByText('Internet not available');

  const again = lesson.getByRole('button', { name: 'Try Again' });
  await expect(again).toBeVisible();
  // Now the page itself arrives and its scripts do not. The complaint therefore moves from the
  // lesson's frame to an alert of the player.
  silent = '.js';
  await again.click();
  await expect(lostLine).toBeVisible();
  // Requests already swallowed stay without an answer, so the button can appear only if the
  // scripts are asked for again.
  silent = undefined;
  await expect(lesson.getByRole('button', { name: '10 mm', exact: true })).toBeVisible();
  await expect(lostLine).toBeHidden();
});
