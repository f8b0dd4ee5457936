import { files } from '@platform/files';
import { lesson } from '@sdk/content-package/testing';
import { firstValueFrom } from 'rxjs';
import { memoryInUse, peakOf, timesOf } from './measuring';
import { randomFilm, startOfflineDevice } from './offline-device';

const MB = 1024 * 1024;
const LESSONS = 32;

/** Moving a library to the other volume, beside copying its folder and no more. */
export async function benchTransfer(): Promise<Record<string, number>> {
  const device = await startOfflineDevice();
  await device.insertCard();
  const film = randomFilm(32 * MB);
  for (let i = 0; i < LESSONS; i++) {
    await device.import(lesson(`lesson-${i}`).package);
    await files.write(`${device.home}content/lesson-${i}/film.mp4`, film);
  }

  const here = () => device.storage.getStorageDestinationDirectoryPath()!;
  const there = () => (here() === device.home ? device.card : device.home);
  const move = () => firstValueFrom(device.storage.transferContents({ contentIds: [], destinationFolder: there() }));
  const copy = () => files.copy(`${here()}content`, there(), 'plain');
  const [moving, copying] = await timesOf([move, copy], () => files.removeRecursively(`${there()}plain`));
  // Only now: what the preparation has used is given back by then, and would hide a rise.
  const idle = await memoryInUse();
  const peak = await peakOf(move);
  for (const volume of [device.home, device.card]) await files.removeRecursively(volume);
  return {
    'moving 1 GB to the other volume : copying it': moving / copying,
    'MB of memory more than before, while it is moved': (peak - idle) / MB,
  };
}
