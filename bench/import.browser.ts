/*
 * Compares taking a content package into an offline device with merely unzipping it, and finds how
 * much memory the import needs at its peak. It first builds the package from copies of one random
 * film, some bare and some zipped, with a manifest that lists them under a book. Time and memory
 * are measured in separate runs, and the device is emptied after each, so that every import meets
 * a device without the book.
 */
import { files } from '@platform/files';
import { unzip, zip } from '@platform/zip';
import { type ContentData, ContentDisposition, ContentEncoding, MimeType } from '@sdk/content/types';
import { firstValueFrom } from 'rxjs';
import { memoryInUse, peakOf, timesOf } from './measuring';
import { randomFilm, startOfflineDevice } from './offline-device';

const MB = 1024 * 1024;
const LESSON = 16 * MB;
/** `VITE_PACKAGE_MB=1024 npm run bench import` takes in a package of another size. */
const { VITE_PACKAGE_MB = '128' } = (import.meta as unknown as { env: Record<string, string | undefined> }).env;

const ROOT = `${files.externalCacheDirectory}import/`;
const PACKAGE = `${ROOT}book.vkar`;

/** A film, which nothing makes smaller, as it is and in a zip file. */
async function makeFilm(): Promise<void> {
  // The folder is zipped after the film is written into it; the zip file lies beside the folder,
  // not inside.
  await files.write(`${ROOT}film/film.mp4`, randomFilm(LESSON));
  await zip(`${ROOT}film`, { target: `${ROOT}film.zip` });
}

/** A book of films: every other one lies in a zip file of its own, as lessons of several files do. */
async function pack(megabytes: number): Promise<void> {
  await makeFilm();
  await files.getDirectory(ROOT, 'book', { create: true });
  // Rounded up to whole films: 128 MB gives 8 lessons, 20 MB gives 2.
  const lessons = Array.from({ length: Math.ceil((megabytes * MB) / LESSON) }, (_, i) => `lesson-${i}`);
  const root = { identifier: 'book', mimeType: MimeType.COLLECTION, pkgVersion: 1, childNodes: lessons };
  const items: Partial<ContentData>[] = [root];
  for (const [i, identifier] of lessons.entries()) {
    // Lesson 0 gets the bare film, lesson 1 the zipped one, with the encoding that tells the
    // import which it is.
    const [film, contentEncoding] =
      i % 2 ? ['film.zip', ContentEncoding.GZIP] : ['film/film.mp4', ContentEncoding.IDENTITY];
    const { nativeURL } = await files.getDirectory(`${ROOT}book`, identifier, { create: true });
    const { name } = await files.copy(ROOT + film, nativeURL);
    const payload = {
      contentDisposition: ContentDisposition.INLINE,
      contentEncoding,
      artifactUrl: `${identifier}/${name}`,
    };
    // The path is relative to the book's folder, such as lesson-1/film.zip.
    items.push({ identifier, mimeType: MimeType.VIDEO, visibility: 'Parent', pkgVersion: 1, ...payload });
  }
  await files.write(`${ROOT}book/manifest.json`, JSON.stringify({ ver: '1.1', archive: { items } }));
  await zip(`${ROOT}book`, { target: PACKAGE });
  // The package holds all of it now; the unzipped copy would only take up storage.
  await files.removeRecursively(`${ROOT}book`);
}

/** Taking a package in, beside unpacking it and no more. */
export async function benchImport(): Promise<Record<string, number>> {
  const device = await startOfflineDevice();
  // Taken before the package is made, so that what packing leaves in memory counts towards the
  // peak.
  const idle = await memoryInUse();
  await pack(Number(VITE_PACKAGE_MB));

  const takeIn = async () => {
    const request = { sourceFilePath: PACKAGE, destinationFolder: device.home, isChildContent: false };
    const failures = await firstValueFrom(device.contents.importVkar(request));
    // The import reports failures as a list, without throwing. Unchecked, a failed import would
    // pass for a fast one.
    if (failures.length) throw new Error(`The package was not taken in: ${JSON.stringify(failures)}`);
  };
  const unpack = () => unzip(PACKAGE, { target: `${device.home}plain` });
  // The plain copy lies in the device's home too, so emptying the device clears the way for both
  // works.
  const [takingIn, unpacking] = await timesOf([takeIn, unpack], () => device.empty());
  const peak = await peakOf(takeIn);
  await device.empty();
  await files.removeRecursively(ROOT);
  return {
    [`taking in a package of ${VITE_PACKAGE_MB} MB : unpacking it`]: takingIn / unpacking,
    'MB of memory more than before, while it is taken in': (peak - idle) / MB,
  };
}
