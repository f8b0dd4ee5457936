import { files } from '@platform/files';
import { unzip, zip } from '@platform/zip';
import type { SdkConfig } from '@sdk/config';
import { Device } from '@sdk/content-package/testing';
import { type ContentData, ContentDisposition, ContentEncoding, MimeType } from '@sdk/content/types';
import { firstValueFrom } from 'rxjs';
import { memoryInUse, timesOf } from './measuring';

const MB = 1024 * 1024;
const LESSON = 16 * MB;
/** `VITE_PACKAGE_MB=1024 npm run bench import` takes in a package of another size. */
const { VITE_PACKAGE_MB = '128' } = (import.meta as unknown as { env: Record<string, string | undefined> }).env;

const ROOT = `${files.externalCacheDirectory}import/`;
const PACKAGE = `${ROOT}book.vkar`;

/** A film, which nothing makes smaller, as it is and in a zip file. */
async function makeFilm(): Promise<void> {
  const film = new Uint8Array(LESSON);
  for (let at = 0; at < LESSON; at += 65_536) crypto.getRandomValues(film.subarray(at, at + 65_536));
  await files.write(`${ROOT}film/film.mp4`, film);
  await zip(`${ROOT}film`, { target: `${ROOT}film.zip` });
}

/** A book of films: every other one lies in a zip file of its own, as lessons of several files do. */
async function pack(megabytes: number): Promise<void> {
  await makeFilm();
  await files.getDirectory(ROOT, 'book', { create: true });
  const lessons = Array.from({ length: Math.ceil((megabytes * MB) / LESSON) }, (_, i) => `lesson-${i}`);
  const root = { identifier: 'book', mimeType: MimeType.COLLECTION, pkgVersion: 1, childNodes: lessons };
  const items: Partial<ContentData>[] = [root];
  for (const [i, identifier] of lessons.entries()) {
    const [film, contentEncoding] =
      i % 2 ? ['film.zip', ContentEncoding.GZIP] : ['film/film.mp4', ContentEncoding.IDENTITY];
    const { nativeURL } = await files.getDirectory(`${ROOT}book`, identifier, { create: true });
    const { name } = await files.copy(ROOT + film, nativeURL);
    const payload = {
      contentDisposition: ContentDisposition.INLINE,
      contentEncoding,
      artifactUrl: `${identifier}/${name}`,
    };
    items.push({ identifier, mimeType: MimeType.VIDEO, visibility: 'Parent', pkgVersion: 1, ...payload });
  }
  await files.write(`${ROOT}book/manifest.json`, JSON.stringify({ ver: '1.1', archive: { items } }));
  await zip(`${ROOT}book`, { target: PACKAGE });
  await files.removeRecursively(`${ROOT}book`);
}

/** The most memory that is in use while some work goes on. */
async function peakOf(work: () => Promise<unknown>): Promise<number> {
  let most = 0;
  let isDone = false;
  const done = work().finally(() => (isDone = true));
  while (!isDone) most = Math.max(most, await memoryInUse());
  await done;
  return most;
}

/** Taking a package in, beside unpacking it and no more. */
export async function benchImport(): Promise<Record<string, number>> {
  const offline = { apiConfig: { host: '', api_authentication: {} }, eventsBusConfig: { debugMode: false } };
  const device = await Device.start(offline as SdkConfig);
  const idle = await memoryInUse();
  await pack(Number(VITE_PACKAGE_MB));

  const takeIn = async () => {
    const request = { sourceFilePath: PACKAGE, destinationFolder: device.home, isChildContent: false };
    const failures = await firstValueFrom(device.contents.importVkar(request));
    if (failures.length) throw new Error(`The package was not taken in: ${JSON.stringify(failures)}`);
  };
  const unpack = () => unzip(PACKAGE, { target: `${device.home}plain` });
  const [takingIn, unpacking] = await timesOf([takeIn, unpack], () => device.empty());
  const peak = await peakOf(takeIn);
  await device.empty();
  await files.removeRecursively(ROOT);
  return {
    [`taking in a package of ${VITE_PACKAGE_MB} MB : unpacking it`]: takingIn / unpacking,
    'MB of memory more than before, while it is taken in': (peak - idle) / MB,
  };
}
