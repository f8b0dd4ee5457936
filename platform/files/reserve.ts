import { fileAt, folderAt, hasCode, makeFolder, on } from './opfs';
import { writeInto } from './staging';
import { list } from './tree';

const RESERVE = 'device/reserve';
/** The browser lets the database's log grow by up to four megabytes at once, or not at all. */
const PARTS = ['2', '3', '4', '5', '6'];
/** Opening the database takes some room, too. What the running app writes leaves this part to the next start. */
const FOR_START = '1';
const PART_SIZE = 1024 * 1024;

/** Taking and releasing must not get in each other's way. */
const alone = <T>(work: () => Promise<T>): Promise<T> => navigator.locks.request(RESERVE, work) as Promise<T>;

const remove = async (name: string) => on(await folderAt(RESERVE), (folder) => folder.removeEntry(name));

/** Answers whether all of it is there. Fails with `QUOTA` when no more than the start's part is. */
export const keepReserve = (): Promise<boolean> =>
  alone(async () => {
    await makeFolder(RESERVE);
    const kept = (await list(RESERVE)).map(({ path }) => path);
    for (const name of [FOR_START, ...PARTS].filter((part) => !kept.includes(part))) {
      try {
        await writeInto(await fileAt(`${RESERVE}/${name}`, true), new Uint8Array(PART_SIZE));
        kept.push(name);
      } catch (error) {
        await remove(name).catch(() => undefined);
        if (kept.length > 1 && hasCode(error, 'QUOTA')) return false;
        throw error;
      }
    }
    return true;
  });

export const releaseReserve = (parts = PARTS): Promise<void> =>
  alone(async () => {
    await Promise.allSettled(parts.map(remove));
  });

export const releaseForStart = (): Promise<void> => releaseReserve([FOR_START, ...PARTS]);
