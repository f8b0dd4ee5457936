/*
 * Checks the string work on paths, which needs no storage: where a path lies on the device, which
 * paths are refused, and under which address a file is loaded.
 */
import { expect, test } from 'vitest';
import { fileAddress } from '.';
import { locate, locateInside } from './opfs';

test.each([
  ['file:///device/internal/files/a/b.txt', 'device/internal/files/a/b.txt'],
  ['/device/sdcard//files/./a/', 'device/sdcard/files/a'],
  ['file:///device/internal/x/../../sdcard/100% #1', 'device/sdcard/100% #1'],
])('%s lies on the device', (path, place) => expect(locate(path)).toBe(place));

// "/device/internals/a" only begins like a volume. Going up from the top does nothing, so the path
// with three ".." in a row ends as "x".
test.each([
  '',
  '/',
  '/device',
  '/device/other/a',
  '/device/internals/a',
  'file:///device/internal/../../a',
  '/device/internal/../../../device/../x',
  '/device/internal/a\\..\\b',
  '/device/internal/a\0',
  'https://example.org/device/internal/a',
])('“%s” is refused', (path) => expect(() => locate(path)).toThrow(expect.objectContaining({ code: 'OUTSIDE' })));

test('a name stays in its folder', () => {
  const folder = '/device/internal/files/a/';
  expect(locateInside(folder, 'icons/../b.png')).toBe('device/internal/files/a/b.png');
  // "x/../../ab" ends beside the folder as "files/ab"; comparing without the slash would take it
  // for a place inside "files/a".
  for (const name of ['../b', 'x/../../ab', '../../sdcard/b'])
    expect(() => locateInside(folder, name), name).toThrow(expect.objectContaining({ code: 'OUTSIDE' }));
});

// Slashes stay while the names between them are escaped; the last three aren't paths of the device
// and come back unchanged.
test.each([
  [
    'file:///device/internal/files/चित्र 1#?%.png',
    '/_app_file_/device/internal/files/%E0%A4%9A%E0%A4%BF%E0%A4%A4%E0%A5%8D%E0%A4%B0%201%23%3F%25.png',
  ],
  ['/device/sdcard/files/a/', '/_app_file_/device/sdcard/files/a/'],
  ['assets/imgs/a.png', 'assets/imgs/a.png'],
  ['https://example.org/a b.png', 'https://example.org/a b.png'],
  ['', ''],
])('the address of “%s”', (path, address) => expect(fileAddress(path)).toBe(address));
