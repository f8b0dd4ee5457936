import { files, ifThere, withReserve } from '../files';

const NAME = 'outbox';
/** Here former versions have left each file of users, with all their answers. */
const FORMER_NAME = 'Profile';

/**
 * Answers an empty folder for a file that is made only to be passed on. The browser doesn't tell when it has read such a
 * file, so that stays until the next call.
 */
export async function emptyOutbox(): Promise<string> {
  await removeOutbox();
  const make = () => files.getDirectory(files.externalCacheDirectory, NAME, { create: true });
  return (await withReserve(make)).nativeURL;
}

/** Frees the space of what was passed on last. */
export async function removeOutbox(): Promise<void> {
  for (const folder of [files.externalCacheDirectory + NAME, files.externalDataDirectory + FORMER_NAME]) {
    await ifThere(files.removeRecursively(folder));
  }
}
