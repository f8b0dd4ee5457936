import { fileAt, folderAt, hasCode, makeFolder, on } from './opfs';
import { writeInto } from './staging';
import { list } from './tree';

const RESERVE = 'device/reserve';
/** The browser lets the database's log grow by up to four megabytes at once, or not at all. */
const PARTS = ['2', '3', '4', '5', '6'];
/**
 * Opening the database takes some room, too. What the running app writes leaves these parts to the next start. The first one is
 * so small that a start which has needed it can put it back at once.
 */
const FOR_START = ['0', '1'];
const PART_SIZE = 1024 * 1024;
const SMALL = PART_SIZE / 16;
const SIZES: Record<string, number> = { 0: SMALL, 1: PART_SIZE - SMALL };

/** Taking and releasing must not get in each other's way. */
const alone = <T>(work: () => Promise<T>): Promise<T> => navigator.locks.request(RESERVE, work) as Promise<T>;

const write = async (name: string) =>
  writeInto(await fileAt(`${RESERVE}/${name}`, true), new Uint8Array(SIZES[name] ?? PART_SIZE));
const remove = async (name: string) => on(await folderAt(RESERVE), (folder) => folder.removeEntry(name));

/** A page that was killed while it wrote a part has left that one empty. */
async function wholeParts(): Promise<string[]> {
  const names: string[] = [];
  for (const { path, handle } of await list(RESERVE)) {
    const { size } = await on(handle as FileSystemFileHandle, (file) => file.getFile());
    if (size) names.push(path);
  }
  return names;
}

/** Answers whether all of it is there. Fails with `QUOTA` when no more than the start's part is. */
export const keepReserve = (): Promise<boolean> =>
  alone(async () => {
    await makeFolder(RESERVE);
    const kept = await wholeParts();
    for (const name of [...FOR_START, ...PARTS].filter((part) => !kept.includes(part))) {
      try {
        await write(name);
        kept.push(name);
      } catch (error) {
        await remove(name).catch(() => undefined);
        if (kept.length > FOR_START.length && hasCode(error, 'QUOTA')) return false;
        throw error;
      }
    }
    return true;
  });

export const releaseReserve = (parts = PARTS): Promise<void> =>
  alone(async () => {
    await Promise.allSettled(parts.map(remove));
  });

/** Does what a start can't do without in the room of all that is kept. */
export async function startInReserve<T>(work: () => Promise<T>): Promise<T> {
  await releaseReserve([...FOR_START, ...PARTS]);
  const result = await work();
  await alone(() => write(FOR_START[0]).catch(() => remove(FOR_START[0]))).catch(() => undefined);
  return result;
}
