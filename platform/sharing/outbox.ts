import { files } from '../files';
import { hasCode } from '../files/opfs';

const NAME = 'outbox';

/**
 * Answers an empty folder for a file that is made only to be passed on. The browser doesn't tell when it has read such a
 * file, so that stays until the next call.
 */
export async function emptyOutbox(): Promise<string> {
  await removeOutbox();
  return (await files.getDirectory(files.externalCacheDirectory, NAME, { create: true })).nativeURL;
}

/** Frees the space of what was passed on last. */
export async function removeOutbox(): Promise<void> {
  try {
    await files.removeRecursively(files.externalCacheDirectory + NAME);
  } catch (error) {
    if (!hasCode(error, 'NOT_FOUND')) throw error;
  }
}
