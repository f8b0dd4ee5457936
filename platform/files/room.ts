import { askFiles } from './client';
import { FileError } from './types';

/** So long, in milliseconds, a phone that was just found full is taken for full. */
const FULL_FOR = 5000;

/** Since the reserve was taken, or found no room, until all of it is there again. */
let isReserveMissing = false;
let fullSince = -Infinity;
let refilling: Promise<void> | undefined;

/** Whether this, or what has caused it, was a lack of room. */
export const isOutOfRoom = (error: unknown): boolean =>
  error instanceof Error &&
  (error.name === 'QuotaExceededError' || (error as Partial<FileError>).code === 'QUOTA' || isOutOfRoom(error.cause));

/** Sets a few megabytes aside, or as many of them as fit. Fails with `QUOTA` when none does. */
export async function keepReserve(): Promise<void> {
  try {
    isReserveMissing = !(await askFiles('keepReserve'));
  } catch (error) {
    isReserveMissing = true;
    throw error;
  }
}

/** Does what the user wants to be kept: when the phone is full, with a second try in the room of the reserve. */
export async function withReserve<T>(work: () => Promise<T>): Promise<T> {
  try {
    return await work();
  } catch (error) {
    if (!isOutOfRoom(error)) throw error;
    isReserveMissing = true;
    await askFiles('releaseReserve');
    return work();
  }
}

/** Does what the user can do without. Room that comes back is for the reserve first: until it is whole, this fails with `QUOTA`. */
export async function afterReserve<T>(work: () => Promise<T>): Promise<T> {
  if (isReserveMissing) await refill();
  return work();
}

async function refill(): Promise<void> {
  if (performance.now() - fullSince > FULL_FOR) refilling ??= tryRefill();
  await refilling;
  if (isReserveMissing) throw new FileError('QUOTA', 'The free space on this device is kept for the user.');
}

async function tryRefill(): Promise<void> {
  await keepReserve().catch(() => undefined);
  if (isReserveMissing) fullSince = performance.now();
  refilling = undefined;
}
