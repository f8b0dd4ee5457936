import { workerCalls } from '../files/worker-calls';
import type { operations } from './operations';

const ask = workerCalls<typeof operations>(
  () => new Worker(new URL('./zip.worker', import.meta.url), { type: 'module' }),
);

/** Unpacks a zip file into a folder, which may exist and hold files. Fails, naming the entry, and then leaves the folder as it was. */
export function unzip(
  sourceFile: string,
  options: { target: string; onProgress?: (bytes: number, total: number) => void },
): Promise<void> {
  return ask('unzip', sourceFile, options.target, options.onProgress);
}

/**
 * Packs the content of a folder into the zip file `target`; entry names are relative to the folder. `stored` names extensions
 * that gain nothing from compression. What is to be skipped is named by its path below the folder.
 */
export function zip(
  sourceDirectory: string,
  options: { target: string; stored?: string[] },
  directoriesToSkip?: string[],
  filesToSkip?: string[],
): Promise<void> {
  return ask('zip', sourceDirectory, options.target, options.stored, directoriesToSkip, filesToSkip);
}

/** Reads one entry of a zip file, without unpacking the others; `undefined` when there is none. Refuses one of more than `maxSize` bytes. */
export function readZipEntry(sourceFile: string, name: string, maxSize?: number): Promise<Uint8Array | undefined> {
  return ask('readZipEntry', sourceFile, name, maxSize);
}
