import { FileError, type FileErrorCode } from './types';

/** The folders of the browser's private file system that stand for the phone's two storage volumes. */
const VOLUMES = ['device/internal', 'device/sdcard'];

const held = new Set<object>();

/**
 * Runs one call on an OPFS handle and keeps the handle alive until it settles: Chromium drops a pending call whose handle
 * is garbage collected, and its promise never settles.
 */
export async function on<H extends object, T>(handle: H, call: (handle: H) => Promise<T>): Promise<T> {
  const token = { handle };
  held.add(token);
  try {
    return await call(handle);
  } finally {
    held.delete(token);
  }
}

/**
 * Where a path of the device lies in the browser's private file system: "file:///device/sdcard/a/" is "device/sdcard/a".
 * Throws `OUTSIDE` for a path that leaves the volumes.
 */
export function locate(path: string): string {
  const names: string[] = [];
  for (const name of path.replace(/^file:\/\//, '').split('/')) {
    if (/[\\\0]/.test(name)) throw fileError('OUTSIDE', path);
    if (name === '..') names.pop();
    else if (name && name !== '.') names.push(name);
  }
  const place = names.join('/');
  if (!VOLUMES.some((volume) => isWithin(place, volume))) throw fileError('OUTSIDE', path);
  return place;
}

/** Where `name` lies below a folder. Throws `OUTSIDE` when it leaves that folder. */
export function locateInside(directory: string, name: string): string {
  const place = locate(`${directory}/${name}`);
  if (!isWithin(place, locate(directory))) throw fileError('OUTSIDE', name);
  return place;
}

export const isWithin = (place: string, folder: string) => place === folder || place.startsWith(`${folder}/`);

/** Splits a place into its folder and its name. */
export function split(place: string): [folder: string, name: string] {
  const end = place.lastIndexOf('/');
  return [place.slice(0, Math.max(0, end)), place.slice(end + 1)];
}

/** A handle names a place, not the folder that is there: it stays right when the folder is removed and made again. */
const folders = new Map<string, FileSystemDirectoryHandle>();

/** The folder at a place. When it was removed meanwhile, the calls on it fail. */
export async function folderAt(place: string): Promise<FileSystemDirectoryHandle> {
  return folders.get(place) ?? openFolder(place);
}

export async function openFolder(place: string, create = false): Promise<FileSystemDirectoryHandle> {
  const [parent, name] = split(place);
  const folder = await explained(place, async () =>
    name ? on(await folderAt(parent), (handle) => handle.getDirectoryHandle(name, { create })) : openRoot(),
  );
  if (folders.size > 500) folders.clear();
  folders.set(place, folder);
  return folder;
}

function openRoot(): Promise<FileSystemDirectoryHandle> {
  // Absent on plain http.
  if (!navigator.storage?.getDirectory) throw new FileError('NOT_READABLE', NO_STORAGE);
  return navigator.storage.getDirectory();
}

/** The folder at a place, made with those above it where they are missing. */
export async function makeFolder(place: string): Promise<FileSystemDirectoryHandle> {
  try {
    return await openFolder(place, true);
  } catch (error) {
    if (!hasCode(error, 'NOT_FOUND')) throw error;
    await makeFolder(split(place)[0]);
    return openFolder(place, true);
  }
}

export async function fileAt(place: string, create = false): Promise<FileSystemFileHandle> {
  const [folder, name] = split(place);
  const parent = await folderAt(folder);
  return explained(place, () => on(parent, (handle) => handle.getFileHandle(name, { create })));
}

/** What is at a place, `undefined` when nothing is. */
export async function kindOf(place: string): Promise<'file' | 'directory' | undefined> {
  try {
    await fileAt(place);
    return 'file';
  } catch (error) {
    if (hasCode(error, 'TYPE_MISMATCH')) return 'directory';
    if (hasCode(error, 'NOT_FOUND')) return undefined;
    throw error;
  }
}

/**
 * The file at a path of the device. A Mac takes apart the letters of a name that has vowel signs or accents, and finds it in
 * either form; so lessons that were made on one may write a name unlike their zip file.
 */
export async function readFile(path: string): Promise<File> {
  const place = locate(path);
  const file = await fileAt(place).catch(async (error) => {
    const otherForm = [place.normalize('NFC'), place.normalize('NFD')].find((form) => form !== place);
    if (!otherForm || !hasCode(error, 'NOT_FOUND')) throw error;
    return fileAt(otherForm);
  });
  return explained(path, () => on(file, (handle) => handle.getFile()));
}

export async function freeSpace(): Promise<number> {
  const { quota = 0, usage = 0 } = await navigator.storage.estimate();
  return Math.max(0, quota - usage);
}

/** A file that is read and written without waiting; only workers have it. */
export interface SyncFile {
  read(buffer: Uint8Array, options: { at: number }): number;
  write(buffer: Uint8Array, options: { at: number }): number;
  truncate(size: number): void;
  getSize(): number;
  flush(): void;
  close(): void;
}

/** Locks the file until it is closed. Those who only read may share it. */
export function openSync(file: FileSystemFileHandle, mode: 'readwrite' | 'read-only'): Promise<SyncFile> {
  type Opener = { createSyncAccessHandle(options: { mode: string }): Promise<SyncFile> };
  const open = () => on(file as unknown as Opener, (handle) => handle.createSyncAccessHandle({ mode }));
  return explained(file.name, open);
}

/** Writes all of the bytes and answers where they end. Fails with `QUOTA` when there is no room for them. */
export function writeAt(file: SyncFile, bytes: Uint8Array, at: number): number {
  // In a private window Chromium answers a full storage with its error code, as a huge count.
  if (file.write(bytes, { at }) !== bytes.length) throw fileError('QUOTA', '');
  return at + bytes.length;
}

const NO_STORAGE = "The browser doesn't let the app store files on this device.";
const CODES: Record<string, FileErrorCode> = {
  NotFoundError: 'NOT_FOUND',
  TypeMismatchError: 'TYPE_MISMATCH',
  InvalidModificationError: 'NOT_EMPTY',
  QuotaExceededError: 'QUOTA',
};

/** Runs work on a file or a folder; what the browser reports becomes a `FileError`. */
export async function explained<T>(path: string, work: () => Promise<T>): Promise<T> {
  try {
    return await work();
  } catch (error) {
    if (!(error instanceof DOMException)) throw error;
    if (error.name === 'SecurityError' || error.name === 'NotAllowedError') {
      throw new FileError('NOT_READABLE', NO_STORAGE);
    }
    throw fileError(CODES[error.name] ?? 'NOT_READABLE', path);
  }
}

const WORDS: Record<FileErrorCode, (path: string) => string> = {
  NOT_FOUND: (path) => `“${nameOf(path)}” isn't on this device.`,
  EXISTS: (path) => `“${nameOf(path)}” exists already.`,
  TYPE_MISMATCH: (path) => `“${nameOf(path)}” is a folder where a file is expected, or the other way round.`,
  NOT_EMPTY: (path) => `The folder “${nameOf(path)}” isn't empty.`,
  OUTSIDE: (path) => `“${path}” leaves the folder where it belongs.`,
  QUOTA: () => 'There is not enough free space on this device.',
  NOT_READABLE: (path) => `“${nameOf(path)}” is in use or damaged.`,
};
const nameOf = (path: string) => path.split('/').filter(Boolean).pop() ?? path;

export const fileError = (code: FileErrorCode, path: string) => new FileError(code, WORDS[code](path));
export const hasCode = (error: unknown, code: FileErrorCode) => error instanceof FileError && error.code === code;

/** For work on what may not be there: that answers nothing then, and doesn't fail. */
export const ifThere = <T>(work: Promise<T>): Promise<T | undefined> =>
  work.catch((error) => {
    if (!hasCode(error, 'NOT_FOUND')) throw error;
    return undefined;
  });
