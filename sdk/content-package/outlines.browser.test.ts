/*
 * Imports a book whose lessons are at first only named, and checks what is there before and after
 * their pictures arrive. The pictures are held back by a fake `readEntries` that waits for the
 * folder of kept packages until `bringPictures` is called. Each test gets a new device and a new
 * gate, and has to open the gate before it expects a picture.
 */
import { strToU8 } from 'fflate';
import { firstValueFrom } from 'rxjs';
import { afterEach, beforeEach, expect, inject, it, vi } from 'vitest';
import { createServices } from '../api/testing/scripted-platform';
import { type Content, MimeType } from '../content/types';
import { Device, files, lesson, packageOf, PARENT } from './testing';

const { sdkConfig } = createServices(inject('platformUrl'));
const LESSONS = ['film', 'shapes', 'sums'];
/**
 * The identifier appears twice because the picture's own path, such as sums/cover.png, is put
 * below the lesson's folder.
 */
const PICTURES = LESSONS.map((id) => `content/${id}/${id}/cover.png`);
const BOOK = 'content/maths/manifest.json';
const SUMS = ['content/sums/index.html', 'content/sums/manifest.json'];

/** A book as the platform sends it first: its lessons are named, and have pictures. One of them plays from the server. */
function outline(): Uint8Array {
  const root = {
    identifier: 'maths',
    name: 'Maths',
    mimeType: MimeType.COLLECTION,
    pkgVersion: 1,
    childNodes: LESSONS,
  };
  const children = LESSONS.map((identifier, index) => ({ identifier, index }));
  const items = LESSONS.map((id) => ({
    ...lesson(id, 1, PARENT).item,
    ...(id === 'film' && { contentDisposition: 'online' }),
  }));
  // Only the pictures are packed. The payloads that the lessons name are left out, which is what
  // makes this an outline.
  const pictures = LESSONS.map((id) => [`${id}/cover.png`, strToU8('picture')]);
  return packageOf([{ ...root, children }, ...items], Object.fromEntries(pictures));
}

let device: Device;
let bringPictures: () => void;
beforeEach(async () => {
  vi.spyOn(console, 'error').mockReturnValue();
  device = await Device.start(sdkConfig);
  // The real function is taken before the spy replaces it, or the fake would call itself.
  const { readEntries } = files;
  // A promise runs its function at once, so `bringPictures` is set before a test begins.
  const isTime = new Promise<void>((go) => (bringPictures = go));
  vi.spyOn(files, 'readEntries').mockImplementation(async (path) => {
    if (path.endsWith('outlines')) await isTime;
    return readEntries(path);
  });
});
afterEach(() => {
  // Whatever still waits is let go before the device stops. Opening the gate a second time does
  // nothing.
  bringPictures();
  device.stop();
  vi.restoreAllMocks();
});

const summary = () => device.summary('maths', ...LESSONS);
/**
 * The film counts as available without a file on the device, since it plays from the server. The
 * other two have only their rows.
 */
const AS_OUTLINE = [
  'maths: 1 Default ARTIFACT_AVAILABLE',
  'film: 1 Parent ARTIFACT_AVAILABLE',
  'shapes: 1 Parent ONLY_SPINE',
  'sums: 1 Parent ONLY_SPINE',
];

/**
 * The same device goes through its start and a scan again, without a new page. This has to work
 * while the gate is closed.
 */
async function restart(): Promise<void> {
  await firstValueFrom(device.storage.onInit());
  await firstValueFrom(device.storage.scanStorage());
}

/** What the page of the book loads for its lessons. */
async function picturesInBook(): Promise<string[]> {
  const { children } = await firstValueFrom(device.contents.getChildContents({ contentId: 'maths' }));
  const read = ({ basePath, contentData }: Content) => files.readAsText(basePath + contentData.appIcon);
  return Promise.all(children!.map(read));
}

it('is there before any file of its lessons, and their pictures follow', async () => {
  await device.import(outline());
  // The prefix leaves out the package that is kept for its pictures.
  expect(await device.tree('content/')).toEqual([BOOK]);
  expect(await summary()).toEqual(AS_OUTLINE);
  await restart();
  expect(await summary()).toEqual(AS_OUTLINE);

  // Nobody waits for the pictures, neither a lesson nor the deletion of one.
  await device.import(lesson('sums').package, true);
  bringPictures();
  // The tree is compared without a prefix, so the kept package has to be gone by now.
  await expect.poll(() => device.tree()).toEqual([BOOK, ...PICTURES, ...SUMS].sort());
  expect(await picturesInBook()).toEqual(LESSONS.map(() => 'picture'));

  await device.delete('maths');
  expect(await device.summary(...LESSONS)).toEqual(LESSONS.map((id) => `${id}: 0 Parent ONLY_SPINE`));
  // Deletion removes the manifests and the lesson's page but leaves the pictures.
  expect(await device.tree()).toEqual(PICTURES);
});

it('moves to the card, and is found there again when the database was lost', async () => {
  await device.import(outline());
  await device.insertCard();
  await firstValueFrom(device.storage.transferContents({ contentIds: [], destinationFolder: device.card }));
  // The gate opens only after the move, so the pictures have to find their way to the card and not
  // to the old place.
  bringPictures();
  await expect.poll(() => device.tree('', device.card)).toEqual([BOOK, ...PICTURES].sort());
  // With the rows gone, the scan has only the files on the card to rebuild them from, including
  // the holders and states.
  await device.db.execute('DELETE FROM content');
  await restart();
  expect(await summary()).toEqual(AS_OUTLINE);
  expect(await picturesInBook()).toEqual(LESSONS.map(() => 'picture'));
});

it('is passed on with the pictures that are still on their way', async () => {
  await device.import(outline());
  const request = { contentIds: ['maths'], destinationFolder: files.externalCacheDirectory };
  // Not awaited yet: an export that waits for the pictures would never end while the gate is
  // closed.
  const sent = firstValueFrom(device.contents.exportContent(request));
  bringPictures();
  const bytes = await files.readAsBytes((await sent).exportedFilePath);
  await device.empty();
  await device.import(bytes);
  await expect.poll(() => device.tree()).toEqual([BOOK, ...PICTURES].sort());
});

it('leaves a lesson that arrives beside its update as it is', async () => {
  await device.import(outline());
  let lessonCame: Promise<unknown> | undefined;
  const { copy } = files;
  vi.spyOn(files, 'copy').mockImplementation(async (...args) => {
    // The lesson is imported in the middle of the book's update, at its first copy, and ??= keeps
    // later copies from starting it again. The lesson's own import must not copy anything, or it
    // would wait for itself.
    await (lessonCame ??= device.import(lesson('sums').package, true));
    return copy(...args);
  });
  await device.import(outline());
  // The lesson sums comes last in the summary. An update that worked from the rows it read at its
  // beginning could set it back to ONLY_SPINE.
  expect((await summary()).at(-1)).toBe('sums: 1 Parent ARTIFACT_AVAILABLE');
});

it('doesn’t wait for the film of another book', async () => {
  const server = inject('platformUrl');
  const [id, pkgVersion] = ['field-to-plate', Date.now()];
  const tell = (control: string, body: object) =>
    fetch(`${server}/_test/${control}`, { method: 'POST', body: JSON.stringify(body) });
  await tell('versions', { device: device.name, id, pkgVersion });
  // At 100 bytes per second the film is still loading when the book has arrived.
  await tell('faults', { path: `/packages/${id}/${pkgVersion}`, bytesPerSecond: 100 });
  const order = (contentId: string) => {
    const contentImportArray = [{ contentId, destinationFolder: device.home, isChildContent: false }];
    return firstValueFrom(device.contents.importContent({ contentImportArray, contentStatusArray: ['Live'] }));
  };
  await order(id);
  await expect.poll(() => device.events.map(({ type }) => type)).toContain('START');
  await order('science6');
  await expect.poll(async () => (await device.rows())['science6']?.content_state).toBe(2);
  const queue = await firstValueFrom(device.downloads.getActiveDownloadRequests());
  // The film's order is still queued although the book is there, so the book did not wait for it.
  expect(queue.map(({ identifier }) => identifier)).toContain(id);
  // The slow download would otherwise go on after the test.
  await firstValueFrom(device.downloads.cancelAll());
});
