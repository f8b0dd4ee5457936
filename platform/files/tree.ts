import { inLanes } from './in-lanes';
import { explained, folderAt, on } from './opfs';

export interface TreeEntry {
  /** Begins below the folder that was read. */
  path: string;
  handle: FileSystemFileHandle | FileSystemDirectoryHandle;
}

/** What lies in a folder. Leaves out the browser's own file for a write that goes on or was cut off. */
export async function list(place: string): Promise<TreeEntry[]> {
  const folder = await folderAt(place);
  return explained(place, () =>
    on(folder, async (handle) => {
      const entries: TreeEntry[] = [];
      for await (const [path, child] of handle.entries()) {
        if (!path.endsWith('.crswap')) entries.push({ path, handle: child as TreeEntry['handle'] });
      }
      return entries;
    }),
  );
}

/** Everything below a folder; a folder stands before what it holds. */
export async function walk(place: string): Promise<TreeEntry[]> {
  const entries = await list(place);
  const below: TreeEntry[] = [];
  await inLanes(entries, async ({ path, handle }) => {
    if (handle.kind === 'file') return;
    for (const entry of await walk(`${place}/${path}`)) below.push({ ...entry, path: `${path}/${entry.path}` });
  });
  return [...entries, ...below];
}
