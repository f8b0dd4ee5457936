import type { SAHPoolUtil } from '@sqlite.org/sqlite-wasm';
import { startInReserve } from '../files/reserve';

// A database that is damaged stays as it is, and a new one begins beside it: "/name", then "/name.1", "/name.2" …

const numberOf = (file: string) => Number(/\.(\d+)(-wal)?$/.exec(file)?.[1] ?? 0);
const filesOf = (name: string, files: SAHPoolUtil) =>
  files.getFileNames().filter((file) => file.startsWith(`/${name}`));

/** The file in which the database lies now. */
export function fileOf(name: string, files: SAHPoolUtil): string {
  const last = Math.max(0, ...filesOf(name, files).map(numberOf));
  return last ? `/${name}.${last}` : `/${name}`;
}

/** Sets the database's file aside. Only one is kept, or a phone that damages its files would fill up with them. */
export async function beginAnew(name: string, files: SAHPoolUtil): Promise<void> {
  const damaged = numberOf(fileOf(name, files));
  for (const file of filesOf(name, files)) if (numberOf(file) < damaged) files.unlink(file);
  // A full phone needs a new database, too.
  await startInReserve(async () => {
    await files.reserveMinimumCapacity(files.getFileCount() + 2);
    new files.OpfsSAHPoolDb(`/${name}.${damaged + 1}`).close();
  });
}
