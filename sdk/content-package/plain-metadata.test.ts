/*
 * Sends metadata through `parseManifest` as JSON text and compares the single item that comes
 * back. The rows cover values that stay, values that are turned into texts and values that are
 * dropped.
 */
import { expect, test } from 'vitest';
import type { ContentData } from '../content/types';
import { parseManifest } from './read-manifest';

const USUAL = {
  ...{ name: 'Sums', board: 'State', gradeLevel: ['Class 1'], pkgVersion: 2, size: '1024.0' },
  ...{ author: null, own: { a: 1 } },
};
const PDF = { identifier: 'a', mimeType: 'application/pdf' };

function read(metadata: object): ContentData {
  return parseManifest(JSON.stringify({ ver: '1.1', archive: { items: [{ ...PDF, ...metadata }] } })).archive.items[0];
}

// `toEqual` takes a key that is undefined for a missing one, so the dropped `pkgVersion` and
// `size` need no entry in what is expected.
test.each<[string, object, object]>([
  ['what the platform writes stays', USUAL, USUAL],
  [
    'what is written otherwise becomes a text',
    { name: 2024, creators: ['Asha', 'Ravi'], board: 7, gradeLevel: [1, 2] },
    { name: '2024', creators: 'Asha, Ravi', board: '7', gradeLevel: ['1', '2'] },
  ],
  [
    'what is no text is left out',
    {
      name: { a: 1 },
      courseLogoUrl: true,
      medium: { a: 1 },
      subject: [null, 'Maths', {}],
      pkgVersion: {},
      size: 'big',
    },
    { name: '', courseLogoUrl: '', medium: [], subject: ['Maths'] },
  ],
])('%s', (_, written, expected) => expect(read(written)).toEqual({ ...PDF, ...expected }));
