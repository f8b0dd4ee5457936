/*
 * Pins down which buttons a lesson's card offers and how a long name is cut in a trail.
 */
import { type Content, MimeType } from '@sdk';
import { shortName } from '@src/util/short-name';
import { expect, test } from 'vitest';
import { actionsOf } from './scanned-items';

test.each([
  [{}, 'url', ['DOWNLOAD', 'stream']],
  [{ mimeType: MimeType.H5P }, 'url', ['DOWNLOAD']],
  [{}, '', ['DOWNLOAD']],
  [{ isAvailableLocally: true }, 'url', ['PLAY']],
  [{ isAvailableLocally: true, isUpdateAvailable: true }, 'url', ['UPDATE', 'PLAY']],
  [{ isAvailableLocally: true, isUpdateAvailable: true }, '', ['UPDATE']],
])('the buttons of %j with the streaming address "%s"', (content, streamingUrl, actions) => {
  expect(actionsOf({ ...content, contentData: { streamingUrl } } as Content)).toEqual(actions);
});

// The last name has 31 code units, but its final syllable takes two of them. A plain cut at 30
// would split it, so the whole syllable goes and 29 letters remain.
test.each([
  ['a'.repeat(30), 'a'.repeat(30)],
  ['a'.repeat(31), `${'a'.repeat(30)}...`],
  [`${'a'.repeat(29)}कि`, `${'a'.repeat(29)}...`],
])('a trail shows %s as %s', (name, shown) => {
  expect(shortName(name)).toBe(shown);
});
