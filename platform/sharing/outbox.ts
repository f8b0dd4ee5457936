import { files, ifThere, withReserve } from '../files';

const NAME = 'outbox';
/** Here former versions have left each file of users, with all their answers. */
const FORMER_NAME = 'Profile';

let freeing: ReturnType<typeof setTimeout> | undefined;
/** One removal that meets another one would fail. */
let removing: Promise<void> | undefined;

/** Answers an empty folder for a file that is made only to be passed on, and stays until `freeOutbox` or the next call. */
export async function emptyOutbox(): Promise<string> {
  clearTimeout(freeing);
  await removeOutbox();
  const make = () => files.getDirectory(files.externalCacheDirectory, NAME, { create: true });
  return (await withReserve(make)).nativeURL;
}

/** Frees the space of what was passed on last. */
export function removeOutbox(): Promise<void> {
  return (removing ??= remove().finally(() => (removing = undefined)));
}

async function remove(): Promise<void> {
  for (const folder of [files.externalCacheDirectory + NAME, files.externalDataDirectory + FORMER_NAME]) {
    await ifThere(files.removeRecursively(folder));
  }
}

/** The same after so many milliseconds, if this file lies there, and nothing else is passed on by then. */
export function freeOutbox(file: string, delay: number): void {
  if (!file.includes(`/${NAME}/`)) return;
  clearTimeout(freeing);
  freeing = setTimeout(
    () => void removeOutbox().catch((error) => console.warn('The outbox was not freed', error)),
    delay,
  );
}
