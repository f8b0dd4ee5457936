/*
 * Packs small EPUB books in memory, plays them in the player in a browser, and checks what the
 * reader would see and what the player reports. Most tests take the same path: chapter texts go
 * through bookOf into a zip behind a blob address, play opens it, and the test waits for the
 * progress label before it touches anything. The label is the clock of these tests, since laying
 * out and counting pages takes time; turn taps a button and waits for the label that should
 * follow. What stands on the page is then read from the chapter iframes, and what was reported
 * from the telemetry events.
 */
import { strToU8, zipSync } from 'fflate';
import { expect, inject, test, vi } from 'vitest';
import { contentRecord, holdSeconds, loadPlayer, play, type Play } from '../../../testing/play';

// Longer than the 30 seconds that one poll may take, so a label that never comes fails with the
// poll's own message and not as a test that ran out of time.
vi.setConfig({ testTimeout: 60_000 });
/**
 * Takes a function, since the value has to be read again at each try. The assertion that follows
 * has to be awaited, or the test goes on at once.
 */
const until = <T>(value: () => T) => expect.poll(value, { timeout: 30_000 });

const XHTML = 'xmlns="http://www.w3.org/1999/xhtml"';
const chapter = (body: string) => `<html ${XHTML}><head><title>t</title></head><body>${body}</body></html>`;
/**
 * Each paragraph starts a new column, and a column is a page, so the count is the number of pages
 * at any screen size. The break before the first paragraph adds no empty page: two chapters of
 * pages(2) make a book of 4.
 */
const pages = (count: number) => chapter('<p style="break-before: column">A page</p>'.repeat(count));

interface Chapter {
  /** As the book's own list calls it. */
  name: string;
  /**
   * XHTML if left out. It goes into the manifest as it is, whatever the text holds, so a test can
   * list a damaged chapter under a good type.
   */
  type?: string;
  /** One that is undefined is listed but not there. */
  text?: string;
  /** The name in the package, if it differs. */
  file?: string;
}

/** Real books list outlines that they don't hold. */
const OUTLINE = '<item id="ncx" href="toc.ncx" media-type="application/x-dtbncx+xml"/>';

/** A book on the device. `change` rewrites each of its files. */
function bookOf(
  chapters: Chapter[],
  folder = '',
  listedFolder = folder,
  change = (text: string): string | Uint8Array => text,
) {
  // The ids follow the order of the chapters, c0, c1 and so on. Tests that change one entry of the
  // spine search for these ids, so both must keep the same form.
  const items = chapters.map(
    ({ name, type = 'application/xhtml+xml' }, i) => `<item id="c${i}" href="${name}" media-type="${type}"/>`,
  );
  // The container names the package by listedFolder while the zip entries use folder, so that a
  // test can write the same path in two ways. A chapter whose text is undefined or empty stays in
  // the manifest and the spine but gets no entry in the zip.
  const files = {
    'META-INF/container.xml': `<container><rootfiles><rootfile full-path="${listedFolder}book.opf"/></rootfiles></container>`,
    [`${folder}book.opf`]: `<package><metadata/><manifest>${items.join('')}${OUTLINE}</manifest><spine toc="ncx">${chapters.map((_, i) => `<itemref idref="c${i}"/>`).join('')}</spine></package>`,
    ...Object.fromEntries(chapters.flatMap(({ name, text, file = name }) => (text ? [[folder + file, text]] : []))),
  };
  // Text becomes UTF-8 and bytes stay as they are, which is how a change can store a picture or
  // another encoding.
  const pack = (content: string | Uint8Array) => (typeof content === 'string' ? strToU8(content) : content);
  // The change sees the container and the package too, not just the chapters, so it must return
  // any text that it isn't meant for.
  const zip = zipSync(Object.fromEntries(Object.entries(files).map(([name, text]) => [name, pack(change(text))])));
  const [, basePath, artifactUrl] = /(.*)\/(.*)/.exec(URL.createObjectURL(new Blob([new Uint8Array(zip)])))!;
  return contentRecord({ mimeType: 'application/epub', basePath, contentData: { artifactUrl } });
}

/**
 * The names are 0.xhtml, 1.xhtml and so on, which is what links between chapters have to use. An
 * undefined text makes a chapter that is listed but absent.
 */
const book = (...texts: (string | undefined)[]) => bookOf(texts.map((text, i) => ({ name: `${i}.xhtml`, text })));

/**
 * Undefined means that there is no label at all, as after the end of the book; an empty string
 * means that the label is there but the page has no number. Tests tell the two apart.
 */
const label = (app: Play) => app.document.querySelector('.qv-epub-progress')?.textContent;
/**
 * One string for each END event, so a comparison with a list of one also proves that the end was
 * reported once.
 */
const progress = (app: Play) => app.events('END').map(({ edata }) => JSON.stringify(edata['summary']));

/**
 * The expected label must differ from the present one, or the poll passes before the page has
 * turned and the next tap comes too early.
 */
async function turn(app: Play, button: string, expected: string) {
  await app.tap(button);
  await until(() => label(app)).toBe(expected);
}

test('a drawing that unfolds without end does not keep the reader from turning the page', async () => {
  // Each of the nine patterns is painted with ten paths that use the next one, so a few lines of
  // markup unfold to 10 to the power of 9 paths when a is drawn. The last pattern points to an id
  // that doesn't exist, which ends the chain.
  const patterns = [...'abcdefghi'].map(
    (id, i, ids) => `<pattern id="${id}">${`<path fill="url(#${ids[i + 1]})"/>`.repeat(10)}</pattern>`,
  );
  const drawing = `<svg xmlns="http://www.w3.org/2000/svg" height="50">${patterns.join('')}<rect fill="url(#a)"/></svg>`;
  const content = bookOf([
    { name: '0.xhtml', text: chapter(`${drawing}<img src="1.svg"/><p>A text</p>`) },
    { name: '1.svg', type: 'image/svg+xml', text: drawing },
  ]);
  const app = await play({ content });
  await until(() => label(app)).toBe('1 of 2');
  const shown = () => app.document.querySelector('iframe')!.contentDocument!;
  // The drawing has to be gone in both forms: no pattern is left in the chapter's own markup, and
  // the img with the same file has a natural width of 0, so it wasn't loaded.
  expect([shown().querySelector('pattern'), shown().images[0].naturalWidth]).toEqual([null, 0]);
  // The same drawing as a chapter.
  await turn(app, 'Next', '2 of 2');
  expect(shown().querySelector('pattern')).toBeNull();
});

test('pages are numbered through the chapters that there are, and the last one ends the book', async () => {
  // The two absent chapters, one in the middle and one at the end, take no page: 2 + 0 + 2 + 0
  // makes 4. The absent last one must not keep the book from ending either.
  const app = await play({ content: book(pages(2), undefined, pages(2), undefined) });
  await until(() => label(app)).toBe('1 of 4');
  for (const page of [2, 3, 4]) await turn(app, 'Next', `${page} of 4`);
  for (const page of [3, 2]) await turn(app, 'Previous', `${page} of 4`);
  for (const page of [3, 4]) await turn(app, 'Next', `${page} of 4`);
  // One digit for each turn, forward to 4, back to 2 and forward again. The page that the book
  // opens on isn't among them.
  expect(
    app
      .events('IMPRESSION')
      .map(({ edata }) => edata['pageid'])
      .join(''),
  ).toBe('2343234');
  // Next on the last page ends the book: progress is reported as 100 and the label leaves the
  // page. The replay below has to begin at page 1 again, not where the reader stopped.
  await app.tap('Next');
  expect([progress(app), label(app)]).toEqual([['[{"progress":100}]'], undefined]);

  app.dispatch('renderer:content:replay');
  await until(() => label(app)).toBe('1 of 4');
  await turn(app, 'Next', '2 of 4');
});

const declared = (text: string, encoding = 'utf-8') => `<?xml version="1.0" encoding="${encoding}"?>${text}`;
/**
 * Gives one code for each character, which holds for characters up to U+FFFF. Below 256 the codes
 * of é and the plain letters are also their bytes in windows-1252, so the old encoding needs no
 * table: é is 0xE9.
 */
const codes = (text: string) => Array.from(text, (char) => char.charCodeAt(0));
/**
 * The units are stored in the byte order of the machine, so the mark in front is what tells a
 * reader which order that is.
 */
const utf16 = (text: string) => new Uint8Array(Uint16Array.from(codes(`\uFEFF${text}`)).buffer);

// Each change runs on the container and the package as well as on the chapters, so these books are
// unusual from the first file that the player opens.
test.each([
  ['only chapters outside the reading order', (text: string) => text.replaceAll('<itemref', '<itemref linear="no"')],
  ['blank lines before its declarations', (text: string) => `\n \n${declared(text)}`],
  ['byte order marks and blank lines', (text: string) => `\uFEFF\r\n${declared(text)}`],
  ['texts in UTF-16', (text: string) => utf16(declared(text, 'utf-16'))],
  ['texts in an old encoding', (text: string) => Uint8Array.from(codes(declared(text, 'windows-1252')))],
  ['no direction of its own', (text: string) => text.replace('<spine', '<spine page-progression-direction="default"')],
])('a book with %s is read page by page', async (_, change) => {
  // Two columns and one more chapter make the 3 pages. The é in the last word is there to show a
  // wrong decoding, since the other letters look alike in UTF-8 and windows-1252.
  const texts = ['<p>One</p><p style="break-before: column">Two</p>', 'Café'];
  // A lenient parser takes the whole chapter for its title.
  const chapters = texts.map((text, i) => ({
    name: `${i}.xhtml`,
    text: chapter(text).replace('<title>t</title>', '<title/>'),
  }));
  const app = await play({ content: bookOf(chapters, '', '', change) });
  await until(() => label(app)).toBe('1 of 3');
  for (const page of [2, 3]) await turn(app, 'Next', `${page} of 3`);
  expect(shownChapters(app)[0]!.body.innerText).toBe('Café');
});

const svg = (attributes: string, content: string) =>
  `<svg xmlns="http://www.w3.org/2000/svg" xmlns:xlink="http://www.w3.org/1999/xlink" ${attributes}>${content}</svg>`;

test('chapters that are pictures are shown', async () => {
  const chapters = [
    { name: '1.png', type: 'image/png', text: 'a picture' },
    { name: '2.svg', type: 'image/svg+xml', text: svg('viewBox="0 0 300 400"', '<text y="50">Rain</text>') },
  ];
  const app = await play({ content: bookOf(chapters) });
  await until(() => label(app)).toBe('1 of 2');
  // The file holds words, not a picture, so nothing is drawn. The check is that the player made an
  // image page for it, with an address of its own.
  expect(shownChapters(app)[0]!.querySelector('img')!.src).toMatch(/^blob:/);
  await turn(app, 'Next', '2 of 2');
  expect(shownChapters(app)[0]!.querySelector('svg')!.textContent).toBe('Rain');
});

test('a picture is let go with its page, and is there again when the reader turns back', async () => {
  const app = await play({
    content: bookOf(['1.png', '2.png'].map((name) => ({ name, type: 'image/png', text: name }))),
  });
  // Reads the bytes behind the image's address. Each file holds its own name, so the answer tells
  // which picture it is, and a fetch that fails tells that the address was given back.
  const picture = async () => (await fetch(shownChapters(app)[0]!.images[0].src)).text();
  await until(() => label(app)).toBe('1 of 2');
  // Kept as a string before the turn, because the document that holds the image may be gone
  // afterwards, and the test needs the old address to show that it no longer answers.
  const { src } = shownChapters(app)[0]!.images[0];
  expect(await picture()).toBe('1.png');
  await turn(app, 'Next', '2 of 2');
  await expect(fetch(src)).rejects.toThrow();
  await turn(app, 'Previous', '1 of 2');
  expect(await picture()).toBe('1.png');
});

test('a page that is a photo keeps its size, in no more pixels than the screen shows', async () => {
  const canvas = new OffscreenCanvas(4000, 3000);
  // The context isn't used, but Chromium refuses to encode a canvas that has none.
  canvas.getContext('2d');
  const photo = await canvas.convertToBlob({ type: 'image/jpeg' });
  const bytes = new Uint8Array(await photo.arrayBuffer());
  // Puts the JPEG in place of the one file whose text is the word "photo", since a chapter can be
  // given as text alone.
  const content = bookOf([{ name: '1.jpg', type: photo.type, text: 'photo' }], '', '', (text) =>
    text === 'photo' ? bytes : text,
  );
  const app = await play({ content });
  await until(() => label(app)).toBe('1 of 1');
  const [image] = shownChapters(app)[0]!.images;
  // The natural size takes the density of the chosen source into account, so it can say 4000 for
  // an image with fewer pixels. The precision of -1 allows a difference of less than 5. The real
  // pixels are counted below, by decoding what currentSrc points to.
  expect([image.naturalWidth, image.naturalHeight]).toEqual([expect.closeTo(4000, -1), expect.closeTo(3000, -1)]);
  const { width } = await createImageBitmap(await (await fetch(image.currentSrc)).blob());
  expect(width).toBeLessThan(2000);
});

test('a chapter that cannot be read says so, and the next one can', async () => {
  // The second chapter is listed as XHTML but isn't markup, and the third has a type that can't be
  // shown as a page. Each still takes one page, which keeps the total at 4.
  const chapters = [
    { name: '1.xhtml', text: chapter('One') },
    { name: '2.json', text: 'damaged' },
    { name: '3.pdf', type: 'application/pdf', text: '%PDF' },
    { name: '4.xhtml', text: chapter('Four') },
  ];
  const app = await play({ content: bookOf(chapters) });
  await until(() => label(app)).toBe('1 of 4');
  for (const page of [2, 3]) {
    await turn(app, 'Next', `${page} of 4`);
    expect(shownChapters(app)[0]!.body.innerText).toBe('Unable to open the content.');
  }
  await turn(app, 'Next', '4 of 4');
});

test.each(['absolute', 'fixed'])('a cover with the position "%s" does not grow without end', async (position) => {
  const cover = `<div style="position: ${position}; top: 0; left: 0; width: 100%; height: 100%">Cover</div>`;
  const app = await play({ content: book(chapter(cover), chapter('Two')) });
  await until(() => label(app)).toMatch(/^1 of/);
  // A box of 100% is measured against the frame that holds it, so if the frame grew to fit its
  // content, the box would grow with it. The cover must be exactly as wide as one page.
  const { width } = shownChapters(app)[0]!.querySelector('div')!.getBoundingClientRect();
  expect(width).toBe(app.document.querySelector('.qv-epub-page')!.clientWidth);
});

test('covers keep their shape, pages of a fixed size stand in the middle, and what has none is shown whole', async () => {
  const picture = '<image width="600" height="800" xlink:href="./1.svg"/>';
  const cover = svg('width="100%" height="100%" viewBox="0 0 600 800" preserveAspectRatio="none"', picture);
  const table = '<table style="width: 2000px"><tr><td>A</td><td>B</td></tr></table>';
  const size = '<meta name="viewport" content="width=600, height=800"/>';
  // The pages are 1 for the empty drawing, 1 for the cover, 2 for the table with its column break,
  // and 1 for the page of a fixed size, 5 in all. Just the last one states a size, though the
  // package calls the whole book pre-paginated.
  const chapters = [
    { name: '1.svg', type: 'image/svg+xml', text: svg('', '') },
    { name: '2.xhtml', text: chapter(cover) },
    { name: '3.xhtml', text: chapter(`${table}<p style="break-before: column">More</p>`) },
    { name: '4.xhtml', text: chapter('<div style="width: 550px">Four</div>').replace('<title', `${size}<title`) },
  ];
  const layout = '<metadata><meta property="rendition:layout">pre-paginated</meta></metadata>';
  const app = await play({ content: bookOf(chapters, '', '', (text) => text.replace('<metadata/>', layout)) });
  await until(() => label(app)).toBe('1 of 5');
  await turn(app, 'Next', '2 of 5');
  const image = shownChapters(app)[0]!.querySelector('image')!;
  const { width, height } = image.getBoundingClientRect();
  // The drawing asks to be stretched, yet 600 by 800 must come out as 0.75. The address must be a
  // blob, since "./1.svg" means nothing outside the zip.
  expect([image.href.baseVal.slice(0, 5), width / height]).toEqual(['blob:', expect.closeTo(0.75)]);
  for (const page of [3, 4, 5]) await turn(app, 'Next', `${page} of 5`);
  const { body, defaultView } = shownChapters(app)[0]!;
  const { left, right } = body.getBoundingClientRect();
  expect(left).toBeGreaterThan(0);
  // Equal space on both sides means that the page is in the middle. The check for more than 0
  // above is needed too, because a page that fills the frame or sticks out evenly would also pass
  // this one.
  expect(left).toBeCloseTo(defaultView!.innerWidth - right, 0);
  expect(body.querySelector('div')!.offsetWidth).toBe(550);
});

test.each([
  ['a book that runs from right to left', 'page-progression-direction="rtl"', ''],
  ['a page that does', '', 'dir="rtl"'],
])('%s shows a page of a fixed size whole, in the middle', async (_, spine, root) => {
  const size = '<meta name="viewport" content="width=1200, height=1600"/>';
  const text = chapter('<div style="width: 1200px; height: 1600px">اردو</div>')
    .replace('<title', `${size}<title`)
    .replace('<html', `<html ${root}`);
  const layout = '<metadata><meta property="rendition:layout">pre-paginated</meta></metadata>';
  const change = (file: string) => file.replace('<metadata/>', layout).replace('<spine', `<spine ${spine}`);
  const chapters = ['1.xhtml', '2.xhtml'].map((name) => ({ name, text }));
  const app = await play({ content: bookOf(chapters, '', '', change) });
  await until(() => label(app)).toBe('1 of 2');
  await turn(app, 'Next', '2 of 2');
  const { body, defaultView } = shownChapters(app)[0]!;
  const { left, right, top, bottom } = body.querySelector('div')!.getBoundingClientRect();
  const { innerWidth, innerHeight } = defaultView!;
  // The box is larger than the frame, so it has to be scaled: its height must match the frame's to
  // within 5 pixels, and the space on both sides must be equal. The left edge is then checked
  // against 0, because a page that sticks out evenly would pass as well.
  expect([left, bottom - top]).toEqual([expect.closeTo(innerWidth - right, 0), expect.closeTo(innerHeight, -1)]);
  expect(left).toBeGreaterThanOrEqual(0);
});

// The furthest page counts, not the last one seen: 5 of 10 and 1 of 2 are half, and so is the
// third case, where the reader got to 2 of 4 before going back to 1.
test.each([
  ['the fifth of ten pages', 10, [2, 3, 4, 5]],
  ['the first of two pages', 2, []],
  ['the first of four pages, after a look at the second', 4, [2, 1]],
])('leaving on %s reports half', async (_, total, turns) => {
  const app = await play({ content: book(pages(total)) });
  await until(() => label(app)).toBe(`1 of ${total}`);
  // The button follows from the page before, which is 1 at the start: for [2, 1] it is Next, as 2
  // is more than 1, and then Previous.
  for (const [i, page] of turns.entries())
    await turn(app, page > (turns[i - 1] ?? 1) ? 'Next' : 'Previous', `${page} of ${total}`);
  app.dispatch('renderer:telemetry:end');
  expect(progress(app)).toEqual(['[{"progress":50}]']);
});

test('a streamed book is counted anew when the phone is turned', async () => {
  const streamingUrl = `${inject('platformUrl')}/content-files/drop-story/drop-story.epub`;
  // The artifact names a file that isn't the book, so the test passes only if the streaming
  // address is the one that is used.
  const contentData = { artifactUrl: 'not-this.epub', streamingUrl };
  const content = contentRecord({
    mimeType: 'application/epub',
    basePath: streamingUrl,
    isAvailableLocally: false,
    contentData,
  });
  const app = await play({ content });
  // Gives NaN while there is no number, and NaN fails each comparison, so the polls go on until a
  // count is there.
  const total = () => Number(label(app)?.split(' of ')[1]);
  await until(total).toBeGreaterThan(6);
  const across = total();
  Object.assign(app.frame.style, { width: '600px', height: '1000px' });
  await until(() => total() > 0 && total() < across).toBe(true);
  // Neither the counting nor the new layout is a turn by the reader, so none may be reported as
  // one.
  expect(app.events('IMPRESSION')).toEqual([]);
});

/** The documents that the reader can see, or touch. */
function shownChapters(app: Play): Document[] {
  const { left, top, width, height } = app.document.querySelector('.qv-epub-page')!.getBoundingClientRect();
  // A frame can be transparent and still lie on top and take the taps. The middle of the page
  // tells which frame that is, and it counts as shown even if it can't be seen.
  const touched = app.document.elementFromPoint(left + width / 2, top + height / 2);
  const isShown = (frame: Element) => frame.checkVisibility({ opacityProperty: true, visibilityProperty: true });
  const frames = [...app.document.querySelectorAll<HTMLIFrameElement>('.qv-epub iframe')];
  return frames.filter((frame) => isShown(frame) || frame === touched).map((frame) => frame.contentDocument!);
}

test('while the pages are counted, the reader sees the first one', async () => {
  const app = await play({ content: book(...Array.from({ length: 12 }, (_, i) => chapter(`Chapter ${i + 1}`))) });
  const seen = new Set<string>();
  // Looks at each drawn frame until the count is done, so a chapter that flashes up for a single
  // frame is noticed. A Set keeps one entry for each text, and the one entry at the end proves
  // that nothing else was visible.
  while (label(app) !== '1 of 12') {
    await new Promise(requestAnimationFrame);
    if (label(app)) for (const { body } of shownChapters(app)) seen.add(body?.innerText.trim());
  }
  expect([...seen]).toEqual(['Chapter 1']);
});

test.each(['dir="rtl"', 'style="direction: rtl"'])(
  'a chapter with %s is read from its first page',
  async (direction) => {
    const words = ['ایک', 'دو', 'تین'];
    const parts = words.map((word) => `<p style="break-before: column; height: 200px">${word}</p>`);
    const app = await play({ content: book(chapter(parts.join('')).replace('<body', `<body ${direction}`)) });
    await until(() => label(app)).toBe('1 of 3');
    for (const [i, word] of words.entries()) {
      if (i) await turn(app, 'Next', `${i + 1} of 3`);
      const page = app.document.querySelector('.qv-epub-page')!.getBoundingClientRect();
      const [text] = shownChapters(app);
      const { left } = text.defaultView!.frameElement!.getBoundingClientRect();
      // The chapter measures from the left edge of its own frame, which may begin outside the
      // page, so that offset is taken off: a page 800 wide at 0 with its frame at -800 is probed
      // at 1200. The height of 100 falls inside paragraphs that are 200 high.
      const part = text.elementFromPoint(page.left + page.width / 2 - left, 100)!;
      expect([part.textContent, getComputedStyle(part).direction]).toEqual([word, 'rtl']);
    }
  },
);

test.each(['rtl', 'ltr'])('a book that runs %s is read to its end when its text is vertical', async (direction) => {
  const words = ['春', '夏', '秋'];
  const parts = words.map((word) => `<p style="break-before: column">${word}</p>`);
  const vertical = chapter(parts.join('')).replace('<html', '<html style="writing-mode: vertical-rl"');
  // Vertical chapters stand on both sides of a horizontal one, so the reader has to cross from one
  // kind to the other in each direction. The pages are 3 + 1 + 3.
  const chapters = [vertical, chapter('<p>Rain</p>'), vertical].map((text, i) => ({ name: `${i}.xhtml`, text }));
  const change = (text: string) => text.replace('<spine', `<spine page-progression-direction="${direction}"`);
  const app = await play({ content: bookOf(chapters, '', '', change) });
  const shownWords = () => {
    const page = app.document.querySelector('.qv-epub-page')!.getBoundingClientRect();
    const [text] = shownChapters(app);
    const { top } = text.defaultView!.frameElement!.getBoundingClientRect();
    const isShown = (part: Element) => {
      const place = top + part.getBoundingClientRect().top;
      // The lower edge is left out, so a paragraph that starts exactly where the page ends belongs
      // to the next page and not to both.
      return place >= page.top && place < page.bottom;
    };
    return [...text.querySelectorAll('p')].filter(isShown).map(({ textContent }) => textContent);
  };
  await until(() => label(app)).toBe('1 of 7');
  for (const [i, word] of [...words, 'Rain', ...words].entries()) {
    if (i) await turn(app, 'Next', `${i + 1} of 7`);
    expect(shownWords()).toEqual([word]);
  }
  // Going back into the first chapter must land on its last page, the third word, and not on its
  // beginning.
  for (const page of [6, 5, 4, 3]) await turn(app, 'Previous', `${page} of 7`);
  expect(shownWords()).toEqual(['秋']);
  for (const page of [4, 5, 6, 7]) await turn(app, 'Next', `${page} of 7`);
  await app.tap('Next');
  expect(progress(app)).toEqual(['[{"progress":100}]']);
});

test('a page that never comes says so, and the arrows still work', async () => {
  const app = await play({ content: book(pages(3)) });
  await until(() => label(app)).toBe('1 of 3');
  // Kept to be put back later. Frames must be stopped before the tap, so that this turn gets no
  // answer, and given back before the next tap. That tap leads to page 3, so the turn without an
  // answer still counted as the one to page 2.
  const { requestAnimationFrame } = app.window;
  // The library tells where it stands when the next frame is drawn.
  app.window.requestAnimationFrame = () => 0;
  const pass = holdSeconds(app.window);
  await app.tap('Next');
  pass(31);
  await until(() => app.text()).toContain('Unable to open the content.');
  app.window.requestAnimationFrame = requestAnimationFrame;
  await turn(app, 'Next', '3 of 3');
});

const texts = Array.from({ length: 40 }, (_, i) => `<p>${`${i} some words that fill the lines `.repeat(30)}</p>`);
/**
 * The markup is escaped because its quotes would otherwise end the src attribute that it is put
 * into.
 */
const PICTURE = `data:image/svg+xml,${encodeURIComponent('<svg xmlns="http://www.w3.org/2000/svg" width="600" height="800"/>')}`;
const pictures = Array.from({ length: 20 }, () => `<p><img src="${PICTURE}"/></p>`);

test.each([
  ['texts', texts],
  ['pictures', ['<p>The pictures</p>', ...pictures, '<p>The end</p>']],
])('turning the phone keeps the place to which the reader of %s last turned', async (_, parts) => {
  const app = await play({ content: book(chapter(parts.join(''))) });
  // The wide size has to be the one that the player starts in, since the test expects the first
  // total to come back with it.
  const [across, upright] = [
    { width: '844px', height: '390px' },
    { width: '390px', height: '844px' },
  ];
  await until(() => label(app)).toMatch(/^1 of/);
  const total = label(app)!.split(' ').at(-1);
  for (let page = 2; page <= 8; page++) await turn(app, 'Next', `${page} of ${total}`);
  // Once would not be enough: a place that slips by a page with each new layout shows more clearly
  // after several turns of the phone.
  for (let times = 0; times < 3; times++) {
    Object.assign(app.frame.style, upright);
    // Waits for any total but the first. With a total of 30, " of 12" passes and " of 30" doesn't,
    // and neither does an empty label, so the phone isn't turned back before the count is done.
    await until(() => label(app)).toMatch(new RegExp(` of (?!${total}$)`));
    Object.assign(app.frame.style, across);
    await until(() => label(app)).toMatch(new RegExp(` of ${total}$`));
  }
  expect(label(app)).toBe(`8 of ${total}`);
});

test('a page has no number while the pages before it are counted', async () => {
  // The lengths differ, so a count that is still running would give other numbers than the
  // finished one. The chapters take the names 1 to 5, which makes the last one 6.xhtml, where the
  // link leads.
  const texts = [4, 7, 2, 9, 3].map((words) => chapter('<p>Some words that fill the lines</p>'.repeat(words * 20)));
  const contents = chapter('<a href="6.xhtml">The end</a>');
  const app = await play({ content: book(contents, ...texts, chapter('<p>The end</p>')) });
  const { document } = app;
  const labels: (string | undefined)[] = [];
  // Runs at each change of the document, so labels that stand for a moment are noted as well. A
  // poll would miss them.
  const note = () => labels.push(document.querySelector('.qv-epub-progress')?.textContent);
  new MutationObserver(note).observe(document.body, { subtree: true, childList: true, characterData: true });
  const counted = async () => {
    // The end is the last page, so its number equals the total once all is counted. The back
    // reference asks for the same digits twice, as in "31 of 31".
    await until(() => label(app)).toMatch(/^(\d+) of \1$/);
    return label(app)!;
  };
  await until(() => label(app)).toMatch(/^1/);
  shownChapters(app)[0]!.querySelector('a')!.click();
  const across = await counted();
  Object.assign(app.frame.style, { width: '390px', height: '844px' });
  // Without this wait, counted would accept the label of the old size, which has the same form.
  await until(() => label(app)).not.toBe(across);
  const upright = await counted();
  // The numbers that may appear: none, the first page, and the end in either size. Any other would
  // be a guess made before the earlier chapters were counted.
  const pages = ['', '1', across, upright].map((text) => text.split(' ')[0]);
  expect(labels.filter((text = '') => !pages.includes(text.split(' ')[0]))).toEqual([]);

  // A size that was counted before isn't counted again.
  labels.length = 0;
  // The list was emptied in place, because the observer still adds to it. This time an empty label
  // is a failure too: the number has to change from one size to the other at once.
  Object.assign(app.frame.style, { width: '844px', height: '390px' });
  await until(() => label(app)).toBe(across);
  expect(labels.filter((text) => text !== upright && text !== across)).toEqual([]);
});

// Books write names as they are or percent-encoded, and a percent sign can also be part of a name.
// In "100% wet" it starts no escape, while in "100%beautiful" the "%be" looks like one, so that
// link has to write the sign as %25. The last book lists an encoded name for a file that is stored
// without the encoding.
test.each([
  { folder: 'My rain book/', name: 'two.xhtml' },
  { folder: 'My rain book/', listedFolder: 'My%20rain%20book/', name: 'two.xhtml' },
  { folder: 'बारिश/', name: 'दो.xhtml' },
  { folder: '100% rain/', name: 'two.xhtml' },
  { name: '100% wet.xhtml' },
  { name: '100%beautiful.xhtml', link: '100%25beautiful.xhtml' },
  { name: '100%25%20wet.xhtml', file: '100% wet.xhtml' },
])('the contents page leads on in the book %j', async ({ folder, listedFolder, name, file, link = name }) => {
  const contents = chapter(`<a href="${link}#अंत">Two</a><a href="nowhere.xhtml">Nowhere</a>`);
  const text = chapter('<p>A page</p><p id="अंत" style="break-before: column">The end</p>');
  const chapters = [
    { name: 'toc.xhtml', text: contents },
    { name, text, file },
  ];
  const app = await play({ content: bookOf(chapters, folder, listedFolder) });
  await until(() => label(app)).toBe('1 of 3');
  const [two, nowhere] = shownChapters(app)[0]!.querySelectorAll('a');
  // A link to a chapter that isn't in the book comes first, to show that it gives a message,
  // leaves the reader on page 1 and doesn't stop the next link from working. That one leads to an
  // id on the second page of its chapter: 1 + 2 is page 3.
  nowhere!.click();
  await until(() => app.text()).toContain('Something went wrong.');
  expect(label(app)).toBe('1 of 3');
  two!.click();
  await until(() => label(app)).toBe('3 of 3');
});

/**
 * The slashes are kept, as they part the folders: "a b/c&d" becomes "a%20b/c%26d".
 */
const escaped = (name: string) => name.split('/').map(encodeURIComponent).join('/');

test.each([(name: string) => name, escaped])(
  'pictures are found, however chapters write their names',
  async (listed) => {
    const names = ['rain & sun.png', "it's 100% (1)+a.png", 'छवि/एक.png'];
    // An ampersand has to be written as an entity in attributes, or the chapter and the package
    // are no longer well-formed. The names in the zip stay plain.
    const inMarkup = (text: string) => text.replaceAll('&', '&amp;');
    // Each picture is asked for twice, by its plain name and by an encoded path with "./",
    // whichever way the package lists it. That makes six images, and each must get an address of
    // its own.
    const pictures = names
      .flatMap((name) => [name, `./${escaped(name)}`])
      .map((name) => `<img src="${inMarkup(name)}"/>`);
    const files = names.map((file) => ({ name: inMarkup(listed(file)), type: 'image/png', file, text: 'a picture' }));
    // An address that can't be one is left alone.
    const text = chapter(`${pictures.join('')}<audio src="http://"/>`);
    const app = await play({ content: bookOf([{ name: '1.xhtml', text }, ...files]) });
    await until(() => label(app)).toMatch(/^1/);
    expect([...shownChapters(app)[0]!.images].map(({ src }) => src.split(':')[0])).toEqual(pictures.map(() => 'blob'));
  },
);

test('a note outside the reading order leads back to where it was looked up', async () => {
  const notes = '<p>First note</p><p id="2" style="break-before: column">Second note</p>';
  const texts = [chapter('<a href="2.xhtml">1</a> <a href="2.xhtml#2">2</a>'), chapter('The end'), chapter(notes)];
  const chapters = texts.map((text, i) => ({ name: `${i}.xhtml`, text }));
  const change = (text: string) => text.replace('idref="c2"', 'idref="c2" linear="no"');
  const app = await play({ content: bookOf(chapters, '', '', change) });
  // The first link opens the first page of the notes and Previous leaves from there; the second
  // opens their last page and Next leaves. Both must lead back to page 1. The notes take no
  // number, so the label is empty and the total stays 2.
  for (const [i, button] of ['Previous', 'Next'].entries()) {
    await until(() => label(app)).toBe('1 of 2');
    shownChapters(app)[0]!.querySelectorAll('a')[i].click();
    await until(() => label(app)).toBe('');
    await app.tap(button);
  }
  await until(() => label(app)).toBe('1 of 2');
});

test.each([
  ['table', `<table><tr>${'<td>Precipitation</td>'.repeat(10)}</tr></table>`],
  ['table of very many columns', `<table><tr>${'<td>Precipitation</td>'.repeat(25)}</tr></table>`],
  [
    'formula',
    `<math xmlns="http://www.w3.org/1998/Math/MathML" display="block">${'<mi>precipitation</mi><mo>+</mo>'.repeat(12)}</math>`,
  ],
  ['block', '<div style="width: 2000px">Rain</div>'],
  ['block that is as wide as the screen', '<div style="width: 100vw">Rain</div>'],
])('a wide %s ends with its page', async (_, wide) => {
  const app = await play({ content: book(chapter(`${wide}<p style="break-before: column">More</p>`)) });
  await until(() => label(app)).toBe('1 of 2');
  const block = shownChapters(app)[0]!.body.firstElementChild!;
  // The parts inside are measured as well as the block, because cells or symbols can stick out of
  // a box that itself fits.
  const ends = [block, ...block.querySelectorAll('*')].map((part) => part.getBoundingClientRect().right);
  expect(Math.max(...ends)).toBeLessThanOrEqual(app.document.querySelector('.qv-epub-page')!.clientWidth);
});

test('a sound in a book is as loud as the menu says, and stops when nobody looks at the book', async () => {
  const sound = `<audio controls="controls" src="${inject('platformUrl')}/content-files/lesson-media/birdsong.mp3"/>`;
  const app = await play({ content: book(chapter(sound), chapter(sound)) });
  await until(() => label(app)).toBe('1 of 2');
  // Asked for anew each time, since each chapter has its own document and its own audio element.
  // The second one must start muted, though the menu was used before it was on the page.
  const audio = () => shownChapters(app)[0]!.querySelector('audio')!;
  app.dispatch('renderer:overlay:mute');
  expect(audio().muted).toBe(true);
  await turn(app, 'Next', '2 of 2');
  expect(audio().muted).toBe(true);
  app.dispatch('renderer:overlay:unmute');
  expect(audio().muted).toBe(false);

  // Without a tap the browser plays nothing.
  const pause = vi.spyOn(audio(), 'pause');
  // A posted message arrives later, so the first pause is waited for. The event after it is
  // handled before dispatch returns and can be checked at once; the 2 includes the first pause.
  app.window.postMessage('pause.youtube', '*');
  await until(() => pause.mock.calls.length).toBe(1);
  app.dispatch('renderer:content:end');
  expect(pause).toHaveBeenCalledTimes(2);
});

test('links to the web, mail and telephone open outside the player', async () => {
  const links = ['https://example.org/100%25?a=1#b', 'mailto:asha@example.org', 'tel:123'];
  const app = await play({ content: book(chapter(links.map((link) => `<a href="${link}"><b>Go</b></a>`).join(''))) });
  await until(() => label(app)).toBe('1 of 1');
  // The click lands on the element inside the link, so the player has to find the link around it.
  // The addresses must come out as written, with %25, the query and the fragment.
  for (const word of shownChapters(app)[0]!.querySelectorAll('b')) word.click();
  await until(() => app.opened).toEqual(links);
});

test('a book whose server falls silent says so, and the rest of it comes when the server speaks again', async () => {
  const path = `/silent-${crypto.randomUUID()}`;
  const streamingUrl = inject('platformUrl') + path;
  const chapters = [{ name: '1.xhtml', text: pages(2) }];
  // The book is built as usual and read back from its blob, so that the fetch below can hand it
  // out in pieces.
  const { basePath, contentData } = bookOf(chapters);
  const file = await (await fetch(`${basePath}/${(contentData as { artifactUrl: string }).artifactUrl}`)).blob();
  const record = { basePath: streamingUrl, isAvailableLocally: false, contentData: { streamingUrl } };
  // Loaded but not started, so that the timers and the fetch of its window can be replaced before
  // it uses them.
  const app = await loadPlayer({ content: contentRecord({ mimeType: 'application/epub', ...record }) });
  const limits: (() => void)[] = [];
  const ranges: (string | null)[] = [];
  const { setTimeout } = app.window;
  // Has to be less than the size of the zip, or nothing would be left for the second request.
  const HALF = 500;
  Object.assign(app.window, {
    // Time limits of 30 seconds are collected and run by hand, which spares the test the wait.
    // Other timers run as usual.
    setTimeout: (run: () => void, time = 0) => (time === 30_000 ? limits.push(run) : setTimeout(run, time)),
    fetch: async (address: string, { headers, signal }: RequestInit = {}) => {
      if (address !== streamingUrl) return fetch(address);
      const range = new Headers(headers).get('Range');
      ranges.push(range);
      // With a Range header the answer is what is left of the file from byte 500 on; without one
      // it is the whole, though just the first 500 bytes are sent.
      const rest = file.slice(range ? HALF : 0);
      const answer = {
        status: range ? 206 : 200,
        headers: { 'Accept-Ranges': 'bytes', 'Content-Length': `${rest.size}` },
      };
      if (range) return new Response(rest, answer);
      const half = new Uint8Array(await file.slice(0, HALF).arrayBuffer());
      // The stream sends the first half and is then neither closed nor fed, like a server that
      // falls silent. Aborting the request has to break it, as it does with a real fetch, or the
      // player would go on waiting for the next piece.
      const start = (body: ReadableStreamDefaultController) => {
        body.enqueue(half);
        signal!.addEventListener('abort', () => body.error(signal!.reason));
      };
      return new Response(new ReadableStream({ start }), answer);
    },
  });
  app.start();
  // One for the answer, one for the piece of the book.
  await until(() => limits.length).toBe(2);
  // Runs the later limit, the one for the piece that doesn't come. The player must then tell the
  // reader, ask again from byte 500 without loading the first half anew, and take the message away
  // once the book is there.
  limits.at(-1)!();
  await until(() => app.text()).toContain('Internet not available.');
  await until(() => label(app)).toBe('1 of 2');
  expect(ranges).toEqual([null, `bytes=${HALF}-`]);
  expect(app.text()).not.toContain('Internet not available.');
});

test.each([
  ['its fonts', 'letters.otf', '1 of 1'],
  ['its chapters', 'a%20b.xhtml', "This book can't be shown: its seller has locked it."],
])('a book whose seller has locked %s says so, or is read', async (_, file, expected) => {
  const reference = `<encryption><e:EncryptedData xmlns:e="urn:e"><e:CipherReference URI="${file}"/></e:EncryptedData></encryption>`;
  // Passed as a chapter because that is how bookOf puts a file into the zip. Its entry in the
  // spine is removed below, so it doesn't count as a page.
  const list = { name: 'list.xml', type: 'text/xml', file: 'META-INF/encryption.xml', text: reference };
  const chapters = [{ name: 'a%20b.xhtml', file: 'a b.xhtml', text: chapter('Text') }, list];
  const change = (text: string) => text.replace('<itemref idref="c1"/>', '');
  const app = await play({ content: bookOf(chapters, '', '', change) });
  await until(() => app.text()).toContain(expected);
});

test('a hostile book runs nothing and calls nobody', async () => {
  // A fault that is still waiting shows that its address was never asked for.
  const path = `/spy-${crypto.randomUUID()}`;
  const spy = inject('platformUrl') + path;
  await fetch(`${inject('platformUrl')}/_test/faults`, { method: 'POST', body: JSON.stringify({ path, status: 202 }) });
  // Each part would call the address or run a script if it were left as it is: by an image, a
  // script, a frame, a style sheet, a background and a refresh.
  const attack = `<img src="${spy}" onerror="top.wasRun = true"/><script>top.wasRun = true</script>
    <iframe src="${spy}"></iframe><link rel="stylesheet" href="${spy}"/><p style="background: url(${spy})">Text</p>
    <meta http-equiv="refresh" content="0; url=${spy}"/>`;
  // The same content comes in three shapes: in a proper body, with an image before the head, and
  // under a root that isn't html. What the player removes must not depend on where a chapter puts
  // it.
  const app = await play({
    content: book(
      chapter(attack),
      `<html ${XHTML}><img src="${spy}"/><head/><body>${attack}</body></html>`,
      `<div ${XHTML}>${attack}</div>`,
    ),
  });
  await until(() => label(app)).toMatch(/1 of [1-9]/);
  // The scripts would set their mark on the top window, which the test shares, so it can look for
  // it there.
  expect([(await fetch(spy)).status, 'wasRun' in top!]).toEqual([202, false]);
});

// The contents are functions, so each book is made when its test runs. The last one lists a
// chapter that isn't in the zip, which leaves nothing to read.
test.each([
  ['is missing', () => contentRecord({ mimeType: 'application/epub', contentData: { artifactUrl: 'nothing.epub' } })],
  ['is no zip', () => contentRecord({ mimeType: 'application/epub', contentData: { artifactUrl: 'leaves.pdf' } })],
  ['holds no chapter', () => book(undefined)],
])('a book that %s says so, with a way out', async (_, content) => {
  const app = await play({ content: content() });
  await until(() => app.text()).toContain('Unable to open the content.');
  await app.tap('Exit');
  await until(() => app.closed).toBe(true);
});
