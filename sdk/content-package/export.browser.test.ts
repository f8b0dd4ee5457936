/*
 * Tests the export on a device with real files and rows, by packing contents and reading the
 * packages back. All tests share one device, which gets a science book once at the start. The
 * first test empties that device and imports its own package, so the later ones depend on the
 * round trip having restored the book.
 */
import { files } from '@platform/files';
import { readZipEntry } from '@platform/zip';
import { firstValueFrom } from 'rxjs';
import { afterEach, beforeAll, beforeEach, expect, inject, it, test, vi } from 'vitest';
import { createServices } from '../api/testing/scripted-platform';
import { Device, qvutility } from './testing';
import type { VkarManifest } from './types';

const server = inject('platformUrl');
const { sdkConfig } = createServices(server);
const DOWNLOADS = 'file:///device/internal/Download/';

let device: Device;
beforeAll(async () => {
  device = await Device.start(sdkConfig);
  const response = await fetch(`${server}/packages/science6/1/science6.vkar`);
  await device.import(new Uint8Array(await response.arrayBuffer()));
});
beforeEach(() => vi.spyOn(console, 'error').mockReturnValue());
afterEach(() => vi.restoreAllMocks());

/**
 * Goes through the public contents service. Without saveLocally the destination passed here has no
 * effect, and the package ends up in the cache.
 */
async function send(contentId: string, saveLocally?: boolean): Promise<string> {
  const destinationFolder = saveLocally ? DOWNLOADS : device.home;
  const request = { contentIds: [contentId], destinationFolder, saveLocally };
  const { exportedFilePath } = await firstValueFrom(device.contents.exportContent(request));
  return exportedFilePath;
}
const manifestOf = async (path: string): Promise<VkarManifest> =>
  JSON.parse(new TextDecoder().decode(await readZipEntry(path, 'manifest.json')));

/** All files with their sizes, and the rows without what counts the passing on. */
async function stateOf() {
  // Manifests are left out because an import writes them anew, so their text and size may differ
  // although the content is the same.
  const tree = (await device.tree()).filter((path) => !path.endsWith('manifest.json'));
  const sizes = await files.sizes(tree.map((path) => device.home + path));
  const rows = Object.values(await device.rows()).map(({ identifier, visibility, content_state, ref_count }) =>
    [identifier, visibility, content_state, ref_count].join(' '),
  );
  return { files: tree.map((path, i) => `${path} ${sizes[i]}`), rows: rows.sort() };
}

it('packs a book so that another device has all of it', async () => {
  const before = await stateOf();
  const path = await send('science6');
  expect(path).toBe(`${files.externalCacheDirectory}quorvel_Exploring Science-v1.vkar`);
  expect(await device.tree('tmp')).toEqual([]);
  const bytes = await files.readAsBytes(path);
  // The bytes have to be read before this, so that the package doesn't depend on what the emptying
  // leaves.
  await device.empty();
  expect(await device.import(bytes)).toEqual([]);
  expect(await stateOf()).toEqual(before);
});

test('a lesson of a book goes on its own, to a place of the user', async () => {
  const path = await send('compass', true);
  expect(path).toBe(`${DOWNLOADS}quorvel_${JSON.parse((await device.rows())['compass'].local_data!).name}-v1.vkar`);
  const { archive } = await manifestOf(path);
  // On the device the lesson is part of a book; in its own package it has to be Default, or the
  // receiver would not list it.
  expect(archive.items).toMatchObject([{ identifier: 'compass', visibility: 'Default' }]);
  await files.remove(path);
});

it('fails with a reason, and leaves nothing behind', async () => {
  await expect(send('unknown')).rejects.toMatchObject({ errorMesg: 'NO_DATA_FOUND' });
  // Below the floor of 1,048,576 bytes, so the export is refused however small the lesson is.
  device.freeMemory = 500_000;
  await expect(send('compass')).rejects.toMatchObject({ errorMesg: 'EXPORT_FAILED_MEMORY_NOT_SUFFICIENT' });
  // 0 means that the device can't tell, which switches the memory check off again for the next
  // test.
  device.freeMemory = 0;
  expect(await files.readEntries(`${files.externalCacheDirectory}tmp`)).toEqual([]);
});

it('packs what there was when it began, although that is removed meanwhile', async () => {
  const steps: string[] = [];
  // Bound before the spy is set, or the mock would call itself.
  const copyFile = qvutility.copyFile.bind(qvutility);
  let removal: Promise<unknown> | undefined;
  vi.spyOn(qvutility, 'copyFile').mockImplementation((...file) => {
    // Starts the removal once, at the first copied file, and doesn't wait for it. Waiting would
    // block for good, as the removal can begin only after the export has ended.
    removal ??= device.delete('science6').then(() => steps.push('removed'));
    return copyFile(...file);
  });
  await send('science6').then(() => steps.push('packed'));
  await removal;
  // The order shows that the removal waited for the export, although it was ordered in the middle
  // of it.
  expect(steps).toEqual(['packed', 'removed']);
});
