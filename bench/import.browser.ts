import { files } from '@platform/files';
import { unzip, zip } from '@platform/zip';
import { Device } from '@sdk/content-package/testing';
import { type ContentData, MimeType } from '@sdk/content/types';
import type { SdkConfig } from '@sdk/config';
import { firstValueFrom } from 'rxjs';
import { memoryInUse, time, timesOf } from './measuring';

const MB = 1024 * 1024;
const LESSON = 16 * MB;
const HOME = `${files.externalCacheDirectory}import/`;
const PACKAGE = `${HOME}book.vkar`;
const TARGET = `${HOME}plain`;

/** Films, which nothing makes smaller. */
const film = () => {
  const piece = new Uint8Array(MB);
  for (let at = 0; at < MB; at += 65_536) crypto.getRandomValues(piece.subarray(at, at + 65_536));
  return new Blob(Array.from({ length: LESSON / MB }, () => piece));
};

async function pack(megabytes: number, share: number): Promise<void> {
  const lessons = Array.from({ length: Math.ceil((megabytes * MB) / LESSON) }, (_, i) => `lesson-${i}`);
  const items: Partial<ContentData>[] = [
    { identifier: 'book', mimeType: MimeType.COLLECTION, contentType: 'TextBook', pkgVersion: 1, childNodes: lessons },
  ];
  for (const [i, identifier] of lessons.entries()) {
    const isZip = i / lessons.length < share;
    const artifactUrl = `${identifier}/${identifier}.${isZip ? 'zip' : 'mp4'}`;
    const payload = { contentDisposition: 'inline', contentEncoding: isZip ? 'gzip' : 'identity', artifactUrl };
    items.push({ identifier, mimeType: MimeType.VIDEO, visibility: 'Parent', pkgVersion: 1, ...payload });
    if (isZip) {
      await files.write(`${HOME}film/film.mp4`, film());
      await zip(`${HOME}film`, { target: `${HOME}package/${artifactUrl}` });
    } else await files.write(`${HOME}package/${artifactUrl}`, film());
  }
  await files.write(`${HOME}package/manifest.json`, JSON.stringify({ ver: '1.1', archive: { items } }));
  await zip(`${HOME}package`, { target: PACKAGE });
  await files.removeRecursively(`${HOME}package`);
}

export async function benchImport(): Promise<Record<string, number>> {
  const out: Record<string, number> = {};
  const sdkConfig = { apiConfig: { host: '', api_authentication: {} }, eventsBusConfig: { debugMode: false } };
  const device = await Device.start(sdkConfig as unknown as SdkConfig);
  for (const share of [0, 1]) {
    await pack(256, share);
    const imports = async () => {
      const request = { sourceFilePath: PACKAGE, destinationFolder: device.home, isChildContent: false };
      console.log(JSON.stringify(await firstValueFrom(device.contents.importVkar(request))));
    };
    for (let i = 0; i < 3; i++) {
      out[`${share} plain ${i}`] = await time(() => unzip(PACKAGE, { target: TARGET }));
      await files.removeRecursively(TARGET);
      out[`${share} import ${i}`] = await time(imports);
      await device.empty();
    }
  }
  return out;
}
