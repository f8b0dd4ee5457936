import { strToU8, zipSync } from 'fflate';
import { expect, inject, test, vi } from 'vitest';
import { contentRecord, play, type Play } from '../../../testing/play';

vi.setConfig({ testTimeout: 60_000 });
const until = <T>(value: () => T) => expect.poll(value, { timeout: 30_000 });

const XHTML = 'xmlns="http://www.w3.org/1999/xhtml"';
const chapter = (body: string) => `<html ${XHTML}><head><title>t</title></head><body>${body}</body></html>`;
const pages = (count: number) => chapter('<p style="break-before: column">A page</p>'.repeat(count));

/** A book on the device. A chapter that is undefined is listed but not there. */
function book(...chapters: (string | undefined)[]) {
  const items = chapters.map((_, i) => `<item id="c${i}" href="${i}.xhtml" media-type="application/xhtml+xml"/>`);
  const files = {
    'META-INF/container.xml': '<container><rootfiles><rootfile full-path="book.opf"/></rootfiles></container>',
    'book.opf': `<package><metadata/><manifest>${items.join('')}</manifest><spine>${chapters.map((_, i) => `<itemref idref="c${i}"/>`).join('')}</spine></package>`,
    ...Object.fromEntries(chapters.flatMap((text, i) => (text ? [[`${i}.xhtml`, text]] : []))),
  };
  const zip = zipSync(Object.fromEntries(Object.entries(files).map(([name, text]) => [name, strToU8(text)])));
  const [, basePath, artifactUrl] = /(.*)\/(.*)/.exec(URL.createObjectURL(new Blob([new Uint8Array(zip)])))!;
  return contentRecord({ mimeType: 'application/epub', basePath, contentData: { artifactUrl } });
}

const label = (app: Play) => app.document.querySelector('.qv-epub-progress')?.textContent;
const progress = (app: Play) => app.events('END').map(({ edata }) => JSON.stringify(edata['summary']));

async function turn(app: Play, button: string, expected: string) {
  await app.tap(button);
  await until(() => label(app)).toBe(expected);
}

test('pages are numbered through the chapters that there are, and the last one ends the book', async () => {
  const app = await play({ content: book(pages(2), undefined, pages(2), undefined) });
  await until(() => label(app)).toBe('1 of 4');
  for (const page of [2, 3, 4]) await turn(app, 'Next', `${page} of 4`);
  for (const page of [3, 2]) await turn(app, 'Previous', `${page} of 4`);
  for (const page of [3, 4]) await turn(app, 'Next', `${page} of 4`);
  expect(
    app
      .events('IMPRESSION')
      .map(({ edata }) => edata['pageid'])
      .join(''),
  ).toBe('2343234');
  await app.tap('Next');
  expect([progress(app), label(app)]).toEqual([['[{"progress":100}]'], undefined]);

  app.dispatch('renderer:content:replay');
  await until(() => label(app)).toBe('1 of 4');
  await turn(app, 'Next', '2 of 4');
});

test('leaving on the fifth of ten pages reports half', async () => {
  const app = await play({ content: book(pages(10)) });
  await until(() => label(app)).toBe('1 of 10');
  for (const page of [2, 3, 4, 5]) await turn(app, 'Next', `${page} of 10`);
  app.dispatch('renderer:telemetry:end');
  expect(progress(app)).toEqual(['[{"progress":50}]']);
});

test('a streamed book is counted anew when the phone is turned', async () => {
  const streamingUrl = `${inject('platformUrl')}/content-files/drop-story/drop-story.epub`;
  const contentData = { artifactUrl: 'not-this.epub', streamingUrl };
  const content = contentRecord({
    mimeType: 'application/epub',
    basePath: streamingUrl,
    isAvailableLocally: false,
    contentData,
  });
  const app = await play({ content });
  const total = () => Number(label(app)?.split(' of ')[1]);
  await until(total).toBeGreaterThan(6);
  const across = total();
  Object.assign(app.frame.style, { width: '600px', height: '1000px' });
  await until(() => total() > 0 && total() < across).toBe(true);
  expect(app.events('IMPRESSION')).toEqual([]);
});

test('a hostile book runs nothing and calls nobody', async () => {
  // A fault that is still waiting shows that its address was never asked for.
  const path = `/spy-${crypto.randomUUID()}`;
  const spy = inject('platformUrl') + path;
  await fetch(`${inject('platformUrl')}/_test/faults`, { method: 'POST', body: JSON.stringify({ path, status: 202 }) });
  const attack = `<img src="${spy}" onerror="top.wasRun = true"/><script>top.wasRun = true</script>
    <iframe src="${spy}"></iframe><link rel="stylesheet" href="${spy}"/><p style="background: url(${spy})">Text</p>
    <meta http-equiv="refresh" content="0; url=${spy}"/>`;
  const app = await play({
    content: book(
      chapter(attack),
      `<html ${XHTML}><img src="${spy}"/><head/><body>${attack}</body></html>`,
      `<div ${XHTML}>${attack}</div>`,
    ),
  });
  await until(() => label(app)).toMatch(/1 of [1-9]/);
  expect([(await fetch(spy)).status, 'wasRun' in top!]).toEqual([202, false]);
});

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
