/*
 * Checks which stored notes of web lessons disappear when a content is deleted. Notes are laid
 * down under several keys before the import, and the keys that still have some afterwards are
 * compared with the expected ones.
 */
import { openPreferences } from '@platform/preferences';
import { beforeAll, beforeEach, expect, inject, test } from 'vitest';
import { createServices } from '../../api/testing/scripted-platform';
import { book, Device, lesson } from '../../content-package/testing';

let device: Device;
beforeAll(async () => {
  device = await Device.start(createServices(inject('platformUrl')).sdkConfig);
});
beforeEach(() => device.empty());

const OTHERS = 'b asha platform';
const ALL = ['a asha', 'a asha platform', 'a bela file', OTHERS];

// Without an order only "a bela file" goes. With one, all three keys of lesson a go, also when the
// book around it is what gets deleted.
test.each<[string, bytes: Uint8Array, identifier: string, isOrdered: boolean, left: string[]]>([
  ['a lesson of the platform', lesson('a').package, 'a', true, [OTHERS]],
  ['a book of the platform', book('maths', ['a']), 'maths', true, [OTHERS]],
  ['a lesson from elsewhere', lesson('a').package, 'a', false, ['a asha', 'a asha platform', OTHERS]],
])('with %s goes what its pages have stored', async (_, bytes, identifier, isOrdered, left) => {
  const kept = openPreferences('web-lessons');
  for (const key of ALL) await kept.putString(key, 'notes');
  // This one still lies on the second origin.
  await kept.putString('', 'a bela file');
  await device.import(bytes, false, isOrdered ? identifier : undefined);
  // Read before the deletion, to show that the import alone leaves the notes in place.
  expect(await kept.getString('a bela file', '')).toBe('notes');
  await device.delete(identifier);
  // A key without notes adds an empty array, which flat() drops, so only the surviving keys
  // remain, in the order of ALL.
  const notes = await Promise.all(ALL.map(async (key) => ((await kept.getString(key, '')) ? [key] : [])));
  expect([notes.flat(), await kept.getString('', '')]).toEqual([left, '']);
});
