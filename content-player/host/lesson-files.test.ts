import { expect, test } from 'vitest';
import { addressInside } from './lesson-files';

const FOLDER = '/_app_file_/content/lesson/';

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
