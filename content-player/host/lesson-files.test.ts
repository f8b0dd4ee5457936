/*
 * Checks where a path that a foreign page asks for leads, and what is put into a page before it is
 * handed on. The first two tables call `addressInside` directly, with paths that stay in the
 * folder and with paths that must give nothing. The last one sends requests through `serveFiles`
 * over real message channels and compares the bytes that come back.
 */
import { expect, test } from 'vitest';
import type { FileAnswer, FileRequest } from '@platform/content-origin/types';
import { addressInside, serveFiles } from './lesson-files';

const FOLDER = '/_app_file_/content/lesson/';

// A "%" that begins no valid code is taken as a plain character and goes out as "%25", while valid
// codes beside it keep their meaning.
test.each([
  ['js/main.js', 'js/main.js'],
  ['my%20film%23.mp4', 'my%20film%23.mp4'],
  ['100%.png', '100%25.png'],
  ['100%%20%E0%A4%AA%20a%20100%zz.png', '100%25%20%E0%A4%AA%20a%20100%25zz.png'],
  ['chapter/', 'chapter/index.html'],
  ['a..b', 'a..b'],
  // What is encoded twice stays a name.
  ['%252e%252e/secret', '%252e%252e/secret'],
  ['.\t./secret', '.%09./secret'],
  ['..?/secret', '..%3F/secret'],
])('%s is a file of the folder', (path, address) => {
  expect(addressInside(FOLDER, FOLDER + path)).toBe(FOLDER + address);
});

// The neighbour "lesson-2" is refused because the folder's closing slash belongs to the
// comparison.
test.each([
  `${FOLDER}../other/secret`,
  `${FOLDER}js/../../secret`,
  `${FOLDER}..%2fsecret`,
  `${FOLDER}%2E%2e/secret`,
  `${FOLDER}%2e%2e/%/secret`,
  `${FOLDER}..\\secret`,
  '/_app_file_/content/lesson-2/secret',
  '/build-config.json',
  `//elsewhere.example${FOLDER}`,
  undefined,
])('%s is refused', (path) => expect(addressInside(FOLDER, path)).toBeUndefined());

/** What a frame gets of a page with this text, whose characters stand for bytes. */
async function served(text: string, isPage = true): Promise<string> {
  const { port1, port2 } = new MessageChannel();
  const answer = new MessageChannel();
  // The "#" makes the appended "index.html" a fragment, which fetching a data address ignores, so
  // the text arrives whole.
  serveFiles({ folders: [['', `data:text/html;base64,${btoa(text)}#`]] }, '/play/', port1);
  const request: FileRequest = { path: '/play/index.html', range: null, isPage };
  port2.postMessage(request, [answer.port2]);
  const { data } = await new Promise<MessageEvent<FileAnswer>>((done) => (answer.port1.onmessage = done));
  for (const port of [port1, port2, answer.port1]) port.close();
  // Latin-1 gives one character for each byte, the reverse of `btoa` above.
  return Buffer.from(await new Response(data.body).arrayBuffer()).toString('latin1');
}

const UTF_16 = '\xff\xfe<\0p\0>\0';
const start = (encoding: string) => `<meta charset="${encoding}"><script src="/page.js"></script>`;

test.each([
  ['<!DOCTYPE html><p>', `<!DOCTYPE html>${start('utf-8')}<p>`],
  [
    '\xef\xbb\xbf<!-- saved -->\n<!doctype html>\n<p>',
    `\xef\xbb\xbf<!-- saved -->\n<!doctype html>${start('utf-8')}\n<p>`,
  ],
  ['<?xml version="1.0"?>\n<!DOCTYPE html><p>', `<?xml version="1.0"?>\n<!DOCTYPE html>${start('utf-8')}<p>`],
  ['<p>Hello', `${start('utf-8')}<p>Hello`],
  ['<meta charset=big5><p>', `${start('big5')}<meta charset=big5><p>`],
  [
    `<meta http-equiv="Content-Type" content='text/html; charset=windows-1252'>`,
    `${start('windows-1252')}<meta http-equiv="Content-Type" content='text/html; charset=windows-1252'>`,
  ],
  [UTF_16, UTF_16],
])('the script stands where it changes nothing else of %j', async (text, page) => {
  expect(await served(text)).toBe(page);
  // The same text, not asked for as a page, must come through untouched.
  expect(await served(text, false)).toBe(text);
});
