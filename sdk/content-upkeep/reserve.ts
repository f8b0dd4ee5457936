import { files } from '@platform/files';

/** Runs work that has to succeed on a full storage too: when it fails, it gets the device's reserve and a second try. */
export async function withReserve<T>(work: () => Promise<T>): Promise<T> {
  try {
    return await work();
  } catch {
    await files.releaseReserve();
    return work();
  }
}

/** Takes the reserve back for the next time, as far as there is room. */
export const restoreReserve = () => files.keepReserve().catch(() => undefined);
