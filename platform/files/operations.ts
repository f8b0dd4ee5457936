/*
 * Carries out the calls on files inside the worker. A path first becomes a place through `locate`
 * or `locateInside`, which refuse what lies outside the volumes; helpers such as `copy` and
 * `clear` take such places and don't check them again. Copies and whole new contents go through
 * `Staging`, so a failure leaves the old files; appending and cutting work in the file itself, and
 * a folder is moved file by file. Trees are worked on with `inLanes`, where a failure keeps
 * further items from being begun.
 */
import { copyFile } from './copy-file';
import { inLanes } from './in-lanes';
import {
  explained,
  fileAt,
  fileError,
  folderAt,
  freeSpace,
  hasCode,
  isWithin,
  kindOf,
  locate,
  locateInside,
  makeFolder,
  on,
  openFolder,
  readFile,
  split,
} from './opfs';
import { keepReserve, releaseReserve } from './reserve';
import { moveFile, Staging, writeInto } from './staging';
import { list, walk } from './tree';
import { FileError, type FileEntry, type FileMetadata, type FileOptions, type WriteOptions } from './types';

/** Folders that a phone always has. */
const STANDING = [
  'device/internal/files/Download',
  'device/internal/cache',
  'device/internal/private',
  'device/internal/Download',
  'device/sdcard/files',
];
/**
 * Can be repeated at any time: a folder that exists is opened and keeps what it holds.
 */
export const makeStandingFolders = () => Promise.all(STANDING.map(makeFolder));

const entry = (place: string, isDirectory: boolean): FileEntry => ({
  name: split(place)[1],
  isDirectory,
  nativeURL: `file:///${place}${isDirectory ? '/' : ''}`,
});

async function existing(place: string): Promise<FileEntry> {
  const kind = await kindOf(place);
  if (!kind) throw fileError('NOT_FOUND', place);
  return entry(place, kind === 'directory');
}

async function existingFolder(place: string): Promise<void> {
  if (!(await existing(place)).isDirectory) throw fileError('TYPE_MISMATCH', place);
}

/**
 * `exclusive` counts only together with `create`, and is checked before the type: a folder in the
 * way of an exclusive new file gives `EXISTS`. Only the last name is made; a missing parent gives
 * `NOT_FOUND`.
 */
async function obtain(place: string, isDirectory: boolean, { create, exclusive }: FileOptions): Promise<FileEntry> {
  const kind = await kindOf(place);
  if (kind && create && exclusive) throw fileError('EXISTS', place);
  if (kind && (kind === 'directory') !== isDirectory) throw fileError('TYPE_MISMATCH', place);
  if (!kind && !create) throw fileError('NOT_FOUND', place);
  if (!kind) await (isDirectory ? openFolder(place, true) : fileAt(place, true));
  return entry(place, isDirectory);
}

/**
 * An entry is removed through its parent. Without `recursive` a folder that still holds something
 * fails with `NOT_EMPTY`, on which `clear` relies.
 */
async function removeEntry(place: string, recursive = false): Promise<void> {
  const [parent, name] = split(place);
  const folder = await folderAt(parent);
  await explained(place, () => on(folder, (handle) => handle.removeEntry(name, { recursive })));
}

/** Removes what a folder holds, but no file or folder with a name to spare. */
async function clear(place: string, spare: string[]): Promise<void> {
  await inLanes(await list(place), async ({ path: name, handle }) => {
    // A spared folder is skipped with all it holds, whatever the names inside.
    if (spare.includes(name)) return;
    const child = `${place}/${name}`;
    // The content goes first. If "a" holds a spared "a/k", removing "a" then fails with
    // `NOT_EMPTY`, which is ignored, and so "a" stays around it.
    if (handle.kind === 'directory') await clear(child, spare);
    await removeEntry(child).catch((error) => {
      if (!hasCode(error, 'NOT_EMPTY')) throw error;
    });
  });
}

/** Copies a file or a whole folder to a place, making the folders above it. */
async function copy(source: string, target: string): Promise<void> {
  const { isDirectory } = await existing(source);
  await Staging.run(async (staging) => {
    if (!isDirectory) return copyFile(await fileAt(source), await staging.file(target));
    // The folder is named to the staging itself, and so is each one below it; otherwise empty
    // folders would be missing from the copy.
    staging.folder(target);
    return inLanes(await walk(source), async ({ path, handle }) => {
      const place = `${target}/${path}`;
      if (handle.kind === 'directory') staging.folder(place);
      else await copyFile(handle, await staging.file(place));
    });
  });
}

async function moveFolder(source: string, target: string): Promise<void> {
  // The source is removed only after all its files have moved. If a move fails, those that remain
  // are still in the source for the next attempt.
  await moveContent(source, target);
  await removeEntry(source, true);
}

async function moveContent(source: string, target: string): Promise<void> {
  const [entries] = await Promise.all([list(source), makeFolder(target)]);
  // An existing target is merged: files of the same name are replaced and others stay. Each folder
  // level has lanes of its own, so more than 16 files may be under way in a deep tree.
  await inLanes(entries, async ({ path, handle }) => {
    const place = `${target}/${path}`;
    await (handle.kind === 'file' ? moveFile(handle, place) : moveContent(`${source}/${path}`, place));
  });
}

async function sizeOf(path: string): Promise<number> {
  const place = locate(path);
  const isFile = (await kindOf(place)) === 'file';
  const handles = isFile ? [await fileAt(place)] : (await walk(place)).map(({ handle }) => handle);
  let size = 0;
  await inLanes(handles, async (handle) => {
    if (handle.kind === 'directory') return;
    // Awaited before the sum is touched. With the wait inside `size += …`, lanes would add to an
    // old sum: files of 3 and 5 bytes could give 5 instead of 8.
    const file = await on(handle, (found) => found.getFile());
    size += file.size;
  });
  return size;
}

/** What the files' worker does. */
export const operations = {
  async resolve(path: string): Promise<FileEntry> {
    return existing(locate(path));
  },

  async getFile(directory: string, name: string, options: FileOptions = {}): Promise<FileEntry> {
    return obtain(locateInside(directory, name), false, options);
  },

  async getDirectory(directory: string, name: string, options: FileOptions = {}): Promise<FileEntry> {
    return obtain(locateInside(directory, name), true, options);
  },

  async readEntries(directory: string): Promise<FileEntry[]> {
    const place = locate(directory);
    return (await list(place)).map(({ path, handle }) => entry(`${place}/${path}`, handle.kind === 'directory'));
  },

  async readAsText(path: string): Promise<string> {
    const file = await readFile(path);
    // Reading can still fail after the file was found, so it is wrapped as well.
    return explained(path, () => file.text());
  },

  async readAsBytes(path: string): Promise<Uint8Array> {
    const file = await readFile(path);
    return new Uint8Array(await explained(path, () => file.arrayBuffer()));
  },

  async write(path: string, data: string | Uint8Array | Blob, options: WriteOptions = {}): Promise<void> {
    const place = locate(path);
    const { append = false, truncate = append ? Infinity : 0 } = options;
    // Nothing of the old content is kept, so the file is replaced as a whole, and missing folders
    // are made.
    if (!append && !truncate) return Staging.run((staging) => staging.write(place, data));
    // Fails with `NOT_FOUND` when there is no file to keep anything of. For 10 bytes, a plain
    // append passes on 10 and 10, an append with `truncate` 4 passes 4 and 4, and `truncate` 4
    // without append passes 0 and 4.
    const kept = Math.min(truncate, (await readFile(path)).size);
    return writeInto(await fileAt(place), data, append ? kept : 0, kept);
  },

  /** Writes all of the files or none of them. */
  async writeAll(files: { directory: string; name: string; data: string }[]): Promise<void> {
    // All files share one staging run; a run for each would let some appear although another
    // failed.
    await Staging.run((staging) =>
      inLanes(files, ({ directory, name, data }) => staging.write(locateInside(directory, name), data)),
    );
  },

  async copy(path: string, targetDirectory: string, newName?: string): Promise<FileEntry> {
    const source = locate(path);
    const target = locateInside(targetDirectory, newName ?? split(source)[1]);
    // Has to come before the copying, which would make the missing folder instead of failing.
    await existingFolder(locate(targetDirectory));
    await copy(source, target);
    return existing(target);
  },

  /** Copies the file at `path` below one folder to the same place below another, whose missing folders are made. */
  async copyFile(source: string, target: string, path: string): Promise<void> {
    const file = locateInside(source, path);
    // `copy` would take a whole folder without complaint.
    if ((await existing(file)).isDirectory) throw fileError('TYPE_MISMATCH', file);
    await copy(file, locateInside(target, path));
  },

  /** Copies a file or a whole folder so that it is found at `target`, whose missing folders are made. */
  async copyTo(path: string, target: string): Promise<void> {
    await copy(locate(path), locate(target));
  },

  /** Moves a folder file by file: after an interruption the same call finishes the work. */
  async move(path: string, targetDirectory: string, newName?: string): Promise<FileEntry> {
    const source = locate(path);
    const target = locateInside(targetDirectory, newName ?? split(source)[1]);
    const { isDirectory } = await existing(source);
    await existingFolder(locate(targetDirectory));
    // Has to come before the next check, because `isWithin` also holds for a place and itself.
    if (target === source) return entry(source, isDirectory);
    if (isWithin(target, source)) throw new FileError('OUTSIDE', 'A folder can’t be moved into itself.');
    await (isDirectory ? moveFolder(source, target) : moveFile(await fileAt(source), target));
    return entry(target, isDirectory);
  },

  async remove(path: string): Promise<void> {
    const place = locate(path);
    const { isDirectory } = await existing(place);
    // This check is what protects the content: folders are removed recursively below.
    if (isDirectory && (await list(place)).length) throw fileError('NOT_EMPTY', place);
    await removeEntry(place, isDirectory);
  },

  /** With names to spare, the folder stays, and what has such a name at any depth. */
  async removeRecursively(directory: string, spare: string[] = []): Promise<void> {
    const place = locate(directory);
    await existingFolder(place);
    if (spare.length) return clear(place, spare);
    await removeEntry(place, true);
    // Removing "device/internal/files" takes its "Download" folder along, so the standing folders
    // are made again. Removing a folder that holds none of them skips this.
    if (STANDING.some((folder) => isWithin(folder, place))) await makeStandingFolders();
  },

  async makeDirectories(parent: string, names: string[]): Promise<string[]> {
    // All names are checked before the first folder is made, so one that leaves `parent` fails the
    // call with nothing done.
    const places = names.map((name) => locateInside(parent, name));
    await inLanes(places, makeFolder);
    return places.map((place) => entry(place, true).nativeURL);
  },

  async getMetadata(path: string): Promise<FileMetadata> {
    const place = locate(path);
    // Folders have no size or time of their own here; `sizes` adds up what they hold.
    if ((await existing(place)).isDirectory) return { size: 0, modificationTime: 0 };
    const { size, lastModified } = await readFile(path);
    return { size, modificationTime: lastModified };
  },

  async sizes(paths: string[]): Promise<number[]> {
    // A failure counts as 0 for its own path only, and the answers keep the order of the paths.
    return Promise.all(paths.map((path) => sizeOf(path).catch(() => 0)));
  },

  freeSpace,
  keepReserve,
  releaseReserve,
};
