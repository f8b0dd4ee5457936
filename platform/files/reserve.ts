import { fileAt, folderAt, hasCode, makeFolder, on } from './opfs';
import { writeInto } from './staging';
import { list } from './tree';

const RESERVE = 'device/reserve';
/** The browser lets the database's log grow by up to four megabytes at once, or not at all. */
const PARTS = ['1', '2', '3', '4', '5'];
const PART_SIZE = 1024 * 1024;

/** Taking and releasing must not get in each other's way. */
const alone = async (work: () => Promise<void>): Promise<void> => {
  await navigator.locks.request(RESERVE, work);
};

const remove = async (name: string) => on(await folderAt(RESERVE), (folder) => folder.removeEntry(name));

export const keepReserve = (): Promise<void> =>
  alone(async () => {
    await makeFolder(RESERVE);
    const kept = (await list(RESERVE)).map(({ path }) => path);
    for (const name of PARTS.filter((part) => !kept.includes(part))) {
      try {
        await writeInto(await fileAt(`${RESERVE}/${name}`, true), new Uint8Array(PART_SIZE));
        kept.push(name);
      } catch (error) {
        await remove(name).catch(() => undefined);
        if (kept.length && hasCode(error, 'QUOTA')) return;
        throw error;
      }
    }
  });

export const releaseReserve = (): Promise<void> =>
  alone(async () => {
    await Promise.allSettled(PARTS.map(remove));
  });
