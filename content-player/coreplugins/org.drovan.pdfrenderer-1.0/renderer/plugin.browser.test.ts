/*
 * Opens PDF documents in the whole player in a browser and checks what a reader sees there, and
 * which telemetry events come of it. The documents are served by the test platform or built in
 * memory; the tests then tap, type, scroll or pinch, and poll for the outcome, since fetching and
 * drawing end at their own pace. To bring about a lost line, a silent server or an early leave,
 * they replace `fetch`, `Worker`, timers or the clock in the window of the player, not in that of
 * the test. What must be met by the first request has to be replaced before `start`.
 */
import { expect, inject, test, vi } from 'vitest';
import { album, pdfFile, pictures, scan, sheets, stream } from '../../../testing/pdf';
import { contentRecord, loadPlayer, play, type Play, type PlayOptions } from '../../../testing/play';
import { toBytes, toText } from './pdf-objects';

// Twice as long as one poll may take, so a first expectation that never comes true fails with its
// own message, not with that of the whole test.
vi.setConfig({ testTimeout: 60_000 });
/**
 * Calls `value` again and again until the matcher holds. So it has to look things up afresh each
 * time, and the result has to be awaited.
 */
const until = <T>(value: () => T) => expect.poll(value, { timeout: 30_000 });

/**
 * The identifier also names the file: `water-reader` opens `water-reader.pdf`.
 */
const pdf = (identifier: string) =>
  contentRecord({ identifier, mimeType: 'application/pdf', contentData: { artifactUrl: `${identifier}.pdf` } });
/**
 * Null until the header is there, in spite of the `!`. Callers wait for the document first, or ask
 * with `?.`.
 */
const pageBox = (app: Play) => app.document.querySelector<HTMLInputElement>('#pdf-find-text')!;
const scroller = (app: Play) => app.document.getElementById('org.drovan.pdfrenderer')!;
/**
 * One text for each END event, in their order. The list is empty as long as nothing has ended.
 */
const progress = (app: Play) => app.events('END').map(({ edata }) => JSON.stringify(edata['summary']));
/**
 * Such as "next 2": what was touched, and the page told with it. Other interactions are dropped.
 */
const touches = (app: Play) =>
  app.events('INTERACT').flatMap(({ edata }) => (edata['type'] === 'TOUCH' ? `${edata['id']} ${edata['pageid']}` : []));

/** Whether the page shows more than white paper. */
function isDrawn(app: Play, page: number): boolean {
  const canvas = app.document.querySelector<HTMLCanvasElement>(`[data-page-number="${page}"] canvas`);
  const pixels = canvas?.getContext('2d')?.getImageData(0, 0, canvas.width, canvas.height).data;
  // An empty canvas holds only 0 and white paper only 255, so any value between them proves a
  // drawing. A plain area of pure red or blue has none either; it counts by a blended edge.
  return !!pixels?.some((value) => value !== 255 && value !== 0);
}

/**
 * Fits only documents of twelve pages, since the total in the header is what tells that the
 * document is open. The percentages in the tests rest on this number, too.
 */
async function openReader(content = pdf('water-reader'), users?: PlayOptions['users']) {
  const app = await play({ content, users });
  await until(() => app.text()).toContain('/ 12');
  return app;
}

/**
 * Waits for the new number before it returns, so that several turns in a row are counted one by
 * one.
 */
async function turn(app: Play, button: string, page: number) {
  await app.tap(button);
  await until(() => pageBox(app).value).toBe(String(page));
}

function jump(app: Play, typed: string) {
  pageBox(app).value = typed;
  // A value set by a script fires no event, and the signal behind the box would keep the old text.
  pageBox(app).dispatchEvent(new Event('input'));
  // Unlike `submit()`, this fires the submit event, on which the header acts. The form has
  // `noValidate`, so numbers out of range get through as well.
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
  // The replay has begun only when there is a second START and the box can be seen again.
  await until(() => [app.events('START').length, pageBox(app).checkVisibility()]).toEqual([2, true]);
  // The same file under another identifier, so nothing but the identifier can make the count begin
  // anew.
  app.dispatch('renderer:launcher:load', undefined, { ...pdf('water-reader').contentData, identifier: 'another' });
  await until(() => app.document.querySelector('#pdf-loader[hidden]')).toBeTruthy();
  app.dispatch('renderer:telemetry:end');
  // The first summary counts pages 1 to 3 of 12, which is 25 percent. The last one counts only the
  // first page of the other document: 1 of 12, or 8 percent.
  expect([progress(app)[0], progress(app).at(-1)]).toEqual(['[{"progress":25}]', '[{"progress":8}]']);
});

test('the next reader on the same phone begins anew', async () => {
  const users = ['asha', 'bela'].map((uid) => ({ uid, handle: uid }));
  const app = await openReader(pdf('water-reader'), users);
  for (const page of [2, 3, 4]) await turn(app, 'Next', page);
  app.dispatch('event:openUserSwitchingModal');
  await app.tap(/bela/);
  await app.tap('Play');
  await until(() => [app.events('START').length, pageBox(app).checkVisibility()]).toEqual([2, true]);
  app.dispatch('renderer:telemetry:end');
  // The first reader has seen pages 1 to 4 of 12, 33 percent. The second has seen only the first
  // page, and none of the other's are added.
  expect(progress(app)).toEqual(['[{"progress":33}]', '[{"progress":8}]']);
});

test('read page by page, it ends with the arrow on the last one, complete', async () => {
  const app = await openReader();
  for (let page = 2; page <= 12; page++) await turn(app, 'Next', page);
  // Showing page 12 isn't the end yet; it takes one more tap on the arrow.
  expect(progress(app)).toEqual([]);
  await app.tap('Next');
  expect(progress(app)).toEqual(['[{"progress":100}]']);
});

test('pages that are left behind are let go, and drawn again when the reader turns back', async () => {
  const app = await openReader();
  await until(() => isDrawn(app, 1)).toBe(true);
  for (let page = 2; page <= 5; page++) await turn(app, 'Next', page);
  // After each drawing, `afterDrawing` destroys the pages that lie more than one before the first
  // visible one or more than one behind the last. With page 5 in view, page 1 is among them.
  await until(() => canvasesOf(app, 1)).toEqual([]);
  await until(() => isDrawn(app, 5)).toBe(true);
  jump(app, '1');
  await until(() => isDrawn(app, 1)).toBe(true);
});

test('the page box jumps to pages that there are', async () => {
  const app = await openReader();
  for (const typed of ['7.9', '0', '13', '']) jump(app, typed);
  // 7.9 leads to page 7. The others name no page from 1 to 12, so the reader stays there, and each
  // touch tells page 7 again.
  expect(touches(app)).toEqual(Array(4).fill('navigate 7'));
  // Unlike the touches, the impressions carry the text as it was typed.
  expect(
    app
      .events('IMPRESSION')
      .slice(0, 3)
      .map(({ edata }) => edata['pageid']),
  ).toEqual(['7.9', '0', '13']);
  const top = app.document.querySelector('[data-page-number="7"]')!.getBoundingClientRect().top;
  // The header lies over the pages, so the head of page 7 has to come out below it. One pixel is
  // left for rounding.
  expect(top).toBeGreaterThanOrEqual(app.document.getElementById('pdf-meta')!.offsetHeight - 1);
});

function streamedReader() {
  const streamingUrl = `${inject('platformUrl')}/content-files/water-reader/water-reader.pdf`;
  // The local name leads nowhere, so the document opens only if the streaming address is taken.
  const contentData = { artifactUrl: 'not-this.pdf', streamingUrl };
  return contentRecord({
    mimeType: 'application/pdf',
    basePath: streamingUrl,
    isAvailableLocally: false,
    contentData,
  });
}
const openStream = () => openReader(streamedReader());

test('a streamed document ends when it is scrolled beyond its last page', async () => {
  const app = await openStream();
  // The browser cuts this down to the largest offset there is, which lies in the empty screen
  // below the last page.
  scroller(app).scrollTop = scroller(app).scrollHeight;
  await until(() => app.events('END')).toHaveLength(1);
});

test('a page that a lost line has kept back comes when the line is there again', async () => {
  const app = await openStream();
  const { fetch, navigator } = app.window;
  const setOnline = (value: boolean) => {
    // An own property hides the browser's getter. It has to be configurable, or the second call,
    // which sets it back, would throw.
    Object.defineProperty(navigator, 'onLine', { value, configurable: true });
    app.window.fetch = value ? fetch : () => Promise.reject(new TypeError('Failed to fetch'));
  };
  setOnline(false);
  // Page 9 hasn't been looked at, so its bytes have to be fetched while the line is down.
  jump(app, '9');
  await until(() => app.text()).toContain('Internet not available.');

  setOnline(true);
  // Changing the property fires no event, so the return of the line has to be announced by hand.
  app.window.dispatchEvent(new Event('online'));
  await until(() => isDrawn(app, 9)).toBe(true);
  // The reader is still on the page that was asked for, not back on the first.
  expect(pageBox(app).value).toBe('9');
  expect(app.text()).not.toContain('Internet not available.');
});

/** Served like a stream, in parts, but taken for a file of the device. */
async function openOffline() {
  // Without its scheme the address begins with `//`. It no longer looks like one of the web, but
  // the browser completes it with the scheme of the page and still reaches the server.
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
    // Puts the real `fetch` back before it fails, so exactly one request is lost and the next one
    // gets through.
    app.window.fetch = fetch;
    // Many phones set their clock when they find a network.
    app.window.Date.now = () => Date.now() + 3_600_000;
    return Promise.reject(new TypeError('Failed to fetch'));
  };
  jump(app, '9');
  await until(() => isDrawn(app, 9)).toBe(true);
  // Proves that a request did fail. If page 9 had needed none, the replaced `fetch` would still be
  // in place and the test would have shown nothing.
  expect(app.window.fetch).toBe(fetch);
  expect(pageBox(app).value).toBe('9');
});

test('a file is asked for by the very name that it has on the device', async () => {
  // Each of these signs means something in an address: `#` and `?` would cut the path short, and
  // `%20` would turn into a blank.
  const name = 'water/Sheet #2, 50%20off?.pdf';
  const app = await loadPlayer({
    content: contentRecord({ mimeType: 'application/pdf', contentData: { artifactUrl: name } }),
  });
  const asked: string[] = [];
  // Notes each address and finds nothing, so the reader ends with the message below.
  app.window.fetch = async (address) => (asked.push(String(address)), new Response('', { status: 404 }));
  app.start();
  await until(() => app.text()).toContain('Missing PDF');
  // Decoded once, the path must give the name again. So `50%20off` has to be asked for as
  // `50%2520off`.
  expect(asked.map((address) => decodeURIComponent(new URL(address, location.href).pathname))).toContain(
    `/sample-platform/files/${name}`,
  );
});

/** Moves two fingers, which are this far from their middle, and lifts them. */
function pinch(app: Play, from: number, to: number) {
  const target = scroller(app);
  const touch = (type: string, ...places: number[]) => {
    const touches = places.map((clientX, identifier) => new Touch({ identifier, target, clientX, clientY: 300 }));
    target.dispatchEvent(new TouchEvent(type, { touches }));
  };
  touch('touchstart', 400 - from, 400 + from);
  touch('touchmove', 400 - to, 400 + to);
  // Without places the list of touches is empty: both fingers are lifted.
  touch('touchend');
}

test('a pinch zooms by one step around the spot under the fingers', async () => {
  const app = await openReader();
  // Away from the first and the last page there is room to scroll both ways, which keeping the
  // spot in place may need.
  jump(app, '9');
  const page = app.document.querySelector('[data-page-number="9"]')!;
  /** Where on the page the middle of the fingers is, down from its head. */
  const spot = () => (300 - page.getBoundingClientRect().top) / page.clientHeight;
  const pinched = (from: number, to: number) => {
    const [width, before] = [page.clientWidth, spot()];
    pinch(app, from, to);
    expect(spot()).toBeCloseTo(before, 2);
    return Math.sign(page.clientWidth - width);
  };
  // 1 is larger, 0 unchanged and -1 smaller. Moving from 50 to 52 is too little to count as a
  // pinch.
  expect([pinched(50, 100), pinched(50, 52), pinched(50, 300), pinched(100, 50)]).toEqual([1, 0, 1, -1]);
});

const streamingUrl = 'https://books.example/book.pdf';
const streamed = contentRecord({
  mimeType: 'application/pdf',
  basePath: streamingUrl,
  isAvailableLocally: false,
  contentData: { streamingUrl },
});

/** Streams a document, and answers the parts that it was asked for. With a `pause`, it comes whole, in two halves. */
async function openBook(book: Uint8Array<ArrayBuffer>, pause?: Promise<void>) {
  // Loaded but not started, so that the document's first request already meets the `fetch` below.
  const app = await loadPlayer({ content: streamed });
  const asked: string[] = [];
  app.window.fetch = async (_, init) => {
    const range = new Headers(init?.headers).get('Range') ?? '';
    asked.push(range);
    // A request without a range gets the whole book: no match gives no numbers, and the defaults
    // from 0 to its length step in.
    const [, begin, end] = /(\d+)-(\d+)/.exec(range)?.map(Number) ?? [0, 0, book.length];
    // With a `pause` the server doesn't offer parts, which makes the renderer read the answer to
    // its end.
    const headers = { 'Content-Length': String(book.length), ...(!pause && { 'Accept-Ranges': 'bytes' }) };
    const halves = new ReadableStream({
      async start(body) {
        // With an odd length both calls round the middle down in the same way, so no byte is lost
        // or doubled.
        body.enqueue(book.subarray(0, book.length / 2));
        await pause;
        body.enqueue(book.subarray(book.length / 2));
        body.close();
      },
    });
    // The end of a range is its last byte, while `subarray` stops before its end. For bytes 0 to
    // 65535 this gives all 65536.
    const body = pause ? halves : book.subarray(begin, end + 1);
    return new Response(body, { status: range ? 206 : 200, headers });
  };
  return { app: app.start(), asked };
}

/**
 * Counts the links of a page from 1. Undefined until the page has its links, so tests wait for it
 * before they click.
 */
const link = (app: Play, page: number, number = 1) =>
  app.document.querySelectorAll<HTMLAnchorElement>(`[data-page-number="${page}"] .linkAnnotation a`)[number - 1];

test.each([
  ['a long scan', scan(200)],
  ['two scans put together', scan(200, 100)],
])('neither the first page of %s nor the one behind a link waits for the others', async (_, book) => {
  const { app, asked } = await openBook(book);
  await until(() => isDrawn(app, 1)).toBe(true);
  await until(() => link(app, 1)).toBeTruthy();
  link(app, 1).click();
  await until(() => isDrawn(app, 200)).toBe(true);
  expect(pageBox(app).value).toBe('200');
  // Read one by one, 200 pages that lie far apart would take a request each. The tree from
  // `treeOfPages` spares these.
  expect(asked.length).toBeLessThan(20);
});

test('slides that were swiped to the end are read, however few the phone has drawn on the way', async () => {
  const { app } = await openBook(sheets(...Array<string>(23).fill('/MediaBox[0 0 400 225]')));
  await until(() => isDrawn(app, 1)).toBe(true);
  // Two leaps stand for the swipes. The stop on the way has to be noticed, hence the wait for a
  // page beyond 4, before the second leap goes to the end.
  scroller(app).scrollTop = scroller(app).scrollHeight / 3;
  await until(() => Number(pageBox(app).value)).toBeGreaterThan(4);
  scroller(app).scrollTop = scroller(app).scrollHeight;
  await until(() => progress(app)).toEqual(['[{"progress":100}]']);
});

test('pages that a link has leapt over are not read', async () => {
  const { app } = await openBook(scan(20));
  await until(() => link(app, 1)).toBeTruthy();
  link(app, 1).click();
  await until(() => pageBox(app).value).toBe('20');
  app.dispatch('renderer:telemetry:end');
  // Only the first page and the one behind the link count: 2 of 20 are 10 percent. Scrolling over
  // pages, as in the test before, counts them all.
  expect(progress(app)).toEqual(['[{"progress":10}]']);
});

test.each([
  ['too few rows in its table', /(?<=xref\n0 )43/, '41'],
  [
    'its table a little before the place that it names',
    /(?<=startxref\n)\d+/,
    (place: string) => `${Number(place) + 4}`,
  ],
])('a scan with %s is mended, and shows its last page', async (_, sound, damaged) => {
  const text = new TextDecoder().decode(scan(20));
  // If the pattern matched nothing, `replace` would leave the file sound and the test would pass
  // for no reason.
  expect(text).toMatch(sound);
  // With 41 instead of 43, `textTable` takes the rows left over for another section and throws at
  // a word that is no number. With the place moved by 4, `read` begins behind the word `xref` and
  // finds no table. Either way `openPdf` goes on without a tree, and the library mends the file.
  const { app } = await openBook(new TextEncoder().encode(text.replace(sound, damaged as string)));
  await until(() => isDrawn(app, 1)).toBe(true);
  jump(app, '20');
  await until(() => isDrawn(app, 20)).toBe(true);
});

test('a page of a long list whose place is wrong in the file is found', async () => {
  const text = new TextDecoder().decode(scan(20));
  // Skips the 21 rows of objects 0 to 20, each 20 bytes long, and so meets the place of object 21,
  // which is page 10.
  const placeOfPage10 = /(?<=xref\n0 43\n(.{19}\n){21})\d{10}/;
  expect(text).toMatch(placeOfPage10);
  // Ten digits for ten, so nothing else in the file moves. `treeOfPages` doesn't check where the
  // pages of a full list lie; this one is noticed when it is opened, and `openByTree` then asks
  // the document as it came.
  const { app } = await openBook(new TextEncoder().encode(text.replace(placeOfPage10, '0000000009')));
  await until(() => isDrawn(app, 1)).toBe(true);
  jump(app, '10');
  await until(() => isDrawn(app, 10)).toBe(true);
});

test('a list that holds as many entries as pages, but not only pages, shows each page once', async () => {
  // Objects 7 to 23. With the two lists, 3 and 4, the root has 19 entries, as many as its Count.
  // So `treeOfPages` takes them all for pages and doesn't look into the lists.
  const pages = Array.from({ length: 17 }, (_, i) => i + 7);
  const page = (parent: number, contents = '') =>
    `<</Type/Page/Parent ${parent} 0 R/MediaBox[0 0 300 400]/Resources<<>>${contents}>>`;
  // The true first two pages are objects 5 and 6, inside the second list; the first list is empty.
  // The dots at the end make the file longer than two parts of 65536 bytes. A shorter one would be
  // read whole, and no tree would be made.
  const { app } = await openBook(
    pdfFile([
      '<</Type/Catalog/Pages 2 0 R>>',
      `<</Type/Pages/Count 19/Kids[3 0 R 4 0 R ${pages.map((number) => `${number} 0 R`).join(' ')}]>>`,
      '<</Type/Pages/Parent 2 0 R/Count 0/Kids[]>>',
      '<</Type/Pages/Parent 2 0 R/Count 2/Kids[5 0 R 6 0 R]>>',
      page(4),
      page(4, '/Contents 24 0 R'),
      ...pages.map(() => page(2)),
      stream(`0 0 1 rg 30 100 200 200 re f\n%${'.'.repeat(200_000)}`),
    ]),
  );
  // Only object 6 has a drawing. It has to show as page 2, and page 1 has to stay white: no list
  // passes for a page, and none is shown twice.
  await until(() => isDrawn(app, 2)).toBe(true);
  expect(isDrawn(app, 1)).toBe(false);
});

const A4 = '/MediaBox[0 0 595 842]';
const POSTER = '/MediaBox[0 0 10000 10000]';
const pageOf = (app: Play, page: number) => app.document.querySelector<HTMLElement>(`[data-page-number="${page}"]`)!;
/**
 * A page may have several canvases, as when a part of it is drawn anew at a large zoom.
 */
const canvasesOf = (app: Play, page: number) => [...pageOf(app, page).querySelectorAll('canvas')];
/** In megapixels. */
const drawn = (app: Play) =>
  [...app.document.querySelectorAll('canvas')].reduce((sum, { width, height }) => sum + width * height, 0) / 1e6;

test.each([
  ['a poster', () => sheets(POSTER, A4)],
  ['a poster behind a small page', () => sheets('/MediaBox[0 0 100 100]', POSTER)],
  ['a long banner', () => sheets('/MediaBox[0 0 20000 300]', A4)],
  ['a page in large units', () => sheets(`${A4}/UserUnit 20`, A4)],
  ['a large page that is turned', () => sheets('/MediaBox[0 0 9000 4000]/Rotate 90', A4)],
  ['a page without a size', () => sheets('/MediaBox[0 0 0 0]', A4)],
  ['photos', () => album(2)],
])('a document with %s shows each page whole, also when the phone is turned', async (_, make) => {
  const { app } = await openBook(await make());
  await until(() => isDrawn(app, 1)).toBe(true);
  await turn(app, 'Next', 2);
  await until(() => isDrawn(app, 2)).toBe(true);
  // Upright, as a phone is held, after the test has begun in the frame's first shape. Both pages
  // have to fit the new width.
  Object.assign(app.frame.style, { width: '390px', height: '844px' });
  for (const page of [1, 2]) {
    await until(() => pageOf(app, page).clientWidth).toBeLessThan(390);
    expect(pageOf(app, page).clientWidth).toBeGreaterThan(300);
  }
  expect(pageBox(app).value).toBe('2');
  // All canvases together, in megapixels. A poster of 10000 by 10000 units drawn at its own size
  // would take 100.
  expect(drawn(app)).toBeLessThan(3);
  // Turning the phone shifts the pages under the place that was scrolled to. This must not pass
  // for scrolling beyond the last one.
  expect(app.events('END')).toEqual([]);
});

test('a page is as sharp as the screen at the largest zoom, and only where it is seen', async () => {
  const { app } = await openBook(sheets(A4, A4));
  await until(() => isDrawn(app, 1)).toBe(true);
  for (let step = 0; step < 25; step++) pinch(app, 50, 100);
  expect(pageOf(app, 1).clientWidth).toBeGreaterThan(7900);
  // Pixels of the canvas for each pixel of the layout, by the sharpest canvas of the page. The one
  // for the whole page may be coarser, and is stretched.
  const sharpness = () =>
    Math.max(...canvasesOf(app, 1).map((canvas) => canvas.width / canvas.getBoundingClientRect().width));
  await until(sharpness).toBeGreaterThan(0.99 * devicePixelRatio);
  // At a width of 7900 the whole page is about 11180 high, some 88 megapixels even on a plain
  // screen. So less than 8 means that only the part in view was drawn sharply.
  expect(drawn(app)).toBeLessThan(8);
});

// The new text is as long as what it replaces, twelve letters, so the places of the other objects
// still hold. The picture is made unreadable from the start; its pattern matches at once and
// changes nothing.
test.each([
  ['page', () => scan(20), /(?<=\n21 0 obj\n)<<.Type.Page/, '(not a page)', 10],
  ['picture', () => pictures(3, 400, 300, 'no picture'), /^/, '', 2],
])('a damaged %s says so, and the next one follows', async (_, make, sound, damaged, page) => {
  // One letter for each byte, so the pictures in the file come through the change unharmed.
  const text = toText(make());
  expect(text).toMatch(sound);
  const { app } = await openBook(toBytes(text.replace(sound, damaged)));
  await until(() => pageBox(app)?.checkVisibility()).toBe(true);
  jump(app, String(page));
  // The message is drawn by the style sheet and is no text of the document, so it has to be read
  // from the computed style, with its quotes.
  const message = () => app.window.getComputedStyle(pageOf(app, page), '::after').content;
  await until(message).toBe('"This page can\'t be shown."');
  await turn(app, 'Next', page + 1);
});

test('a picture for which a part of the library is missing asks for a connection', async () => {
  const text = toText(pictures(1, 400, 300, 'a scan'));
  const { app } = await openBook(toBytes(text.replace('/DCTDecode', '/CCITTFaxDecode')));
  const { fetch } = app.window;
  // Only the library's own file is lost. All else still goes to the `fetch` of `openBook`, so the
  // document itself can be read.
  app.window.fetch = (address, init) =>
    String(address).endsWith('.wasm') ? Promise.reject(new TypeError('Failed to fetch')) : fetch(address, init);
  await until(() => app.text()).toContain('The part of the app that opens this is not on your phone yet.');
});

test('a link without a place leads to the head of a page, whatever its size', async () => {
  const { app } = await openBook(
    sheets(`${A4}/Annots[<</Subtype/Link/Rect[0 0 595 842]/Dest[5 0 R/XYZ null null null]>>]`, POSTER, A4),
  );
  await until(() => link(app, 1)).toBeTruthy();
  link(app, 1).click();
  await until(() => pageBox(app).value).toBe('2');
  // From the head of the container to the head of page 2: near zero when the link has led to the
  // head and not into the middle of the poster.
  const distance = pageOf(app, 2).getBoundingClientRect().top - scroller(app).getBoundingClientRect().top;
  expect(Math.abs(distance)).toBeLessThan(20);
});

test('links of a turned page lead to a page by its name, and to the web', async () => {
  const page = '<</Type/Page/Parent 2 0 R/MediaBox[0 0 300 400]';
  const { app } = await openBook(
    pdfFile([
      '<</Type/Catalog/Pages 2 0 R/Dests<</Rain[5 0 R/XYZ null null 0]>>>>',
      '<</Type/Pages/Count 3/Kids[3 0 R 4 0 R 5 0 R]>>',
      `${page}/Rotate 90/Annots[<</Subtype/Link/Rect[0 300 300 400]/Dest/Rain>>
        <</Subtype/Link/Rect[0 0 300 100]/A<</S/URI/URI(https://rain.example/)>>>>]>>`,
      `${page}>>`,
      `${page}>>`,
    ]),
  );
  await until(() => link(app, 1, 2)).toBeTruthy();
  // Turned by 90 degrees, the upper edge of the page lies on the right. So the first link, along
  // that edge, is looked for at the right and the second at the left.
  const { right, left, top } = app.document.querySelector('.page')!.getBoundingClientRect();
  const ends = [right - 20, left + 20].map((x) => app.document.elementFromPoint(x, top + 20));
  expect(ends).toEqual([link(app, 1), link(app, 1, 2)]);
  link(app, 1, 2).click();
  await until(() => app.opened).toEqual(['https://rain.example/']);
  link(app, 1).click();
  await until(() => pageBox(app).value).toBe('3');
});

// In the annotation's flags, 20 is 16, which keeps it from turning with the page, and 4, which
// lets it be printed.
test.each([0, 90, 180, 270])('a stamp that stays upright shows on a page that is turned by %s°', async (angle) => {
  const { app } = await openBook(
    pdfFile([
      '<</Type/Catalog/Pages 2 0 R>>',
      '<</Type/Pages/Count 1/Kids[3 0 R]>>',
      `<</Type/Page/Parent 2 0 R/MediaBox[0 0 400 400]/Rotate ${angle}
        /Annots[<</Subtype/Stamp/F 20/Rect[150 150 250 200]/AP<</N 4 0 R>>>>]>>`,
      stream('1 0 0 rg 0 0 100 50 re f', '/Type/XObject/Subtype/Form/BBox[0 0 100 50]'),
    ]),
  );
  const stamp = () => app.document.querySelector('.stampAnnotation canvas');
  await until(() => stamp()?.checkVisibility()).toBe(true);
  const { width, height } = stamp()!.getBoundingClientRect();
  // The stamp is 100 by 50. Had it turned with the page, 90 and 270 degrees would give a half
  // instead of 2.
  expect(width / height).toBeCloseTo(2, 1);
});

test("a teacher's notes open by a tap, with their answers, and stamps show without drawings of their own", async () => {
  // The order matters: these become objects 4 to 8, and the drawing behind them is 9. The second
  // answers object 4 and lies on the same spot, so a button of its own could cover the first.
  const marks = [
    '/Text/Rect[50 300 70 320]/Contents(Read this twice)',
    '/Text/Rect[50 300 70 320]/Contents(I did)/IRT 4 0 R',
    '/Stamp/Rect[100 100 200 150]/Contents(Checked)',
    '/Highlight/Rect[50 200 150 220]/QuadPoints[50 220 150 220 50 200 150 200]/C[1 1 0]/Contents(By heart)',
    '/Text/Rect[300 300 320 320]/Contents(Drawn)/AP<</N 9 0 R>>',
  ];
  const { app } = await openBook(
    pdfFile([
      '<</Type/Catalog/Pages 2 0 R>>',
      '<</Type/Pages/Count 1/Kids[3 0 R]>>',
      `<</Type/Page/Parent 2 0 R/MediaBox[0 0 400 400]/Annots[${marks.map((_, i) => `${i + 4} 0 R`).join(' ')}]>>`,
      ...marks.map((mark) => `<</Subtype${mark}>>`),
      stream('1 0 0 rg 0 0 20 20 re f', '/Type/XObject/Subtype/Form/BBox[0 0 20 20]'),
    ]),
  );
  await until(() => app.button('Checked')).toBeTruthy();
  const read = (label: string) => {
    const mark = app.button(label)!;
    mark.scrollIntoView({ block: 'center' });
    const { left, top, width, height } = mark.getBoundingClientRect();
    // The mark itself has to lie on top at its middle, or a finger would hit something else.
    // `click()` alone wouldn't notice.
    expect(app.document.elementFromPoint(left + width / 2, top + height / 2)).toBe(mark);
    mark.click();
    return app.document.querySelector<HTMLElement>(':popover-open')?.innerText.trim().split(/\n+/);
  };
  expect(read('Read this twice')).toEqual(['Read this twice', 'I did']);
  expect(read('By heart')).toEqual(['By heart']);
  expect(read('Drawn')).toEqual(['Drawn']);
  // An answer is read inside the note that it belongs to and gets no button.
  expect(app.button('I did')).toBeUndefined();
});

test.each(['nothing.pdf', 'shadows.webm'])('%s is reported as missing, with a way out', async (artifactUrl) => {
  const app = await play({ content: contentRecord({ mimeType: 'application/pdf', contentData: { artifactUrl } }) });
  await until(() => app.text()).toContain('Missing PDF');
  expect(app.text()).not.toContain('Loading document');
  await app.tap('Exit');
  await until(() => app.closed).toBe(true);
});

/** Before its start, with the failures that nobody catches, and a way to leave the document for a link. */
async function watchedReader() {
  const app = await loadPlayer({ content: pdf('water-reader') });
  const { window: page } = app;
  const failures = vi.fn();
  // Listens before the player starts, so that no early failure is overlooked.
  page.addEventListener('unhandledrejection', failures);
  const link = { identifier: 'link', mimeType: 'text/x-url', artifactUrl: 'https://example.org/' };
  const leave = () => app.dispatch('renderer:launcher:load', undefined, link);
  return { app, page, failures, leave };
}

test('who leaves a document while its worker still loads leaves no failure behind', async () => {
  const { app, page, failures, leave } = await watchedReader();
  let worker: EventTarget | undefined;
  // Never answers, so the library goes on waiting for its worker. It is a plain function because
  // an arrow can't be called with `new`; the object that it returns takes the place of the new
  // one.
  page.Worker = function () {
    return (worker = Object.assign(new EventTarget(), { postMessage: () => undefined, terminate: () => undefined }));
  } as never;
  app.start();
  await until(() => worker).toBeTruthy();
  leave();
  await until(() => app.text()).toContain('No Preview available');
  // The worker fails only after the reader has left, when nothing waits for its promise any more.
  // `load` has to have caught it beforehand.
  worker?.dispatchEvent(new Event('error'));
  // The browser reports an uncaught rejection only after the running task, so the check waits for
  // a later one.
  await new Promise((done) => setTimeout(done));
  expect(failures).not.toHaveBeenCalled();
});

test('who leaves a document while its first page is read leaves no failure behind', async () => {
  const { app, page, failures, leave } = await watchedReader();
  const ended = vi.fn();
  page.Worker = class extends page.Worker {
    override postMessage(message: { action?: string }, options?: object) {
      super.postMessage(message, options);
      // Leaves as soon as the request for a page is sent, before the worker can answer it.
      if (message.action === 'GetPage') queueMicrotask(leave);
    }

    override terminate() {
      super.terminate();
      ended();
    }
  };
  app.start();
  // On leaving, `load` destroys the documents first and the worker last. Once it is terminated,
  // the steps that could fail lie behind.
  await until(() => ended.mock.calls.length).toBe(1);
  await new Promise((done) => setTimeout(done));
  expect(failures).not.toHaveBeenCalled();
});

test('a document with a password says so', async () => {
  const key = `<${'00'.repeat(32)}>`;
  const lock = `/ID[<00><00>]/Encrypt<</Filter/Standard/V 1/R 2/P -4/O${key}/U${key}>>`;
  // No pages are needed: the library asks for the password before it would show any, and
  // `messageOf` turns that into the text below.
  const { app } = await openBook(pdfFile(['<</Type/Catalog/Pages 2 0 R>>', '<</Type/Pages/Count 0/Kids[]>>'], lock));
  await until(() => app.text()).toContain('it asks for a password');
});

test('a document that has to come whole tells how much of it is there', async () => {
  let goOn = () => {};
  // The promise runs its function at once, so `goOn` is the real one before the book is opened.
  const { app } = await openBook(scan(20), new Promise((resolve) => (goOn = resolve)));
  // The first half has come and the second waits for `goOn`, so the figures stand still and can be
  // compared.
  await until(() => app.text()).toContain('1.0 / 2.0 MB');
  goOn();
  await until(() => isDrawn(app, 1)).toBe(true);
});

test('a small document has no figures, which would say nothing', async () => {
  // The pause is already over, so the document comes whole, as in the test before, but without a
  // halt.
  const { app } = await openBook(sheets('/MediaBox[0 0 400 225]'), Promise.resolve());
  await until(() => isDrawn(app, 1)).toBe(true);
  expect(app.document.getElementById('pdf-loader')!.textContent).not.toContain('MB');
});

/** From now on the server takes requests and says nothing. Answers what lets half a minute pass, and how it speaks again. */
function silence({ window }: Play) {
  const { setTimeout, fetch } = window;
  const waits: (() => void)[] = [];
  Object.assign(window, {
    // Timers of half a minute are kept instead of started; others run as usual. A kept one stays
    // in the list, even if it is cleared, until `wait` or `speak` ends it.
    setTimeout: (run: () => void, time = 0) => (time === 30_000 ? waits.push(run) : setTimeout(run, time)),
    // Never answers, but fails when its signal is aborted, as the real one does. Otherwise a
    // request that was given up would hang forever.
    fetch: (_: string, { signal }: { signal: AbortSignal }) =>
      new Promise((_, reject) => signal.addEventListener('abort', () => reject(signal.reason))),
  });
  const wait = async () => {
    await until(() => waits.length).toBeGreaterThan(0);
    // `splice` empties the list before the first timer runs, so timers that are set in reply are
    // left for the next round.
    for (const end of waits.splice(0)) end();
  };
  const speak = () => {
    // The real functions come back first: what is asked again when the waits end has to reach the
    // server.
    Object.assign(window, { setTimeout, fetch });
    for (const end of waits.splice(0)) end();
  };
  return { wait, speak };
}

const LOST_LINE = 'Internet not available.';

test('a document whose server falls silent says so after half a minute, and goes on when it speaks again', async () => {
  const app = await loadPlayer({ content: streamedReader() });
  // Before the start, so that even the first request gets no answer.
  const opening = silence(app);
  app.start();
  await until(() => app.text()).toContain('Loading document');
  // Half a minute hasn't passed yet, and a slow start must not be called a lost line.
  expect(app.text()).not.toContain(LOST_LINE);
  await opening.wait();
  await until(() => app.text()).toContain(LOST_LINE);
  opening.speak();
  await until(() => isDrawn(app, 1)).toBe(true);
  expect(app.text()).not.toContain(LOST_LINE);

  const reading = silence(app);
  jump(app, '9');
  // Longer than any limit of the page that was asked for.
  for (let minutes = 0; minutes < 3; minutes++) await reading.wait();
  await until(() => app.text()).toContain(LOST_LINE);
  reading.speak();
  await until(() => isDrawn(app, 9)).toBe(true);
  expect(app.text()).not.toContain(LOST_LINE);
});
