import { files } from '../files';
import { knownSpace } from '../files/fullness';
import { isWithin, locate } from '../files/opfs';
import type { StorageVolumeInfo } from './types';

const SD_CARD = 'device/sdcard';
const GB = 1024 ** 3;

/** A browser's card can't be pulled out. Tests and developers do it with `localStorage.sdCard = 'out'`. */
const hasSdCard = () => localStorage.getItem('sdCard') !== 'out';

/** The browser gives both volumes one space. */
export async function readVolumes(): Promise<StorageVolumeInfo[]> {
  const { total, free } = await knownSpace();
  const space = { availableSize: free, totalSize: `${(total / GB).toFixed(2)} GB` };
  const internal = { isRemovable: false, ...space, contentStoragePath: files.externalDataDirectory };
  const card = { isRemovable: true, ...space, contentStoragePath: `file:///${SD_CARD}/files/` };
  return hasSdCard() ? [internal, card] : [internal];
}

/** Throws for a path on a card that isn't there. */
export function demandVolume(path: string): void {
  if (!hasSdCard() && isWithin(locate(path), SD_CARD)) throw new Error('There is no SD card in this device.');
}
