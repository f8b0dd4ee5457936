/*
 * Gives the app its view of the device's files: fixed folders, and methods that hand their
 * arguments to the files' worker and return its promise. Paths go there as they came, and the
 * worker checks them. A request for a file system is decided here, from the free space and the
 * browser's promise to keep the data.
 */
import { FILE_ADDRESS } from './address';
import { askFiles } from './client';
import { keepReserve } from './room';
import { FileError, type FileEntry, FileSystemType, type Files } from './types';

export { hasCode, ifThere } from './opfs';
export { afterReserve, isOutOfRoom, withReserve } from './room';
export * from './types';

const externalApplicationStorageDirectory = 'file:///device/internal/';
const externalDataDirectory = `${externalApplicationStorageDirectory}files/`;

export const files: Files = {
  requestFileSystem,
  dataDirectory: `${externalApplicationStorageDirectory}private/`,
  externalApplicationStorageDirectory,
  externalDataDirectory,
  externalCacheDirectory: `${externalApplicationStorageDirectory}cache/`,
  downloadDirectory: `${externalDataDirectory}Download/`,
  resolve: (path) => askFiles('resolve', path),
  getFile: (directory, name, options) => askFiles('getFile', directory, name, options),
  getDirectory: (directory, name, options) => askFiles('getDirectory', directory, name, options),
  readEntries: (directory) => askFiles('readEntries', directory),
  readAsText: (path) => askFiles('readAsText', path),
  readAsBytes: (path) => askFiles('readAsBytes', path),
  write: (path, data, options) => askFiles('write', path, data, options),
  copy: (path, targetDirectory, newName) => askFiles('copy', path, targetDirectory, newName),
  move: (path, targetDirectory, newName) => askFiles('move', path, targetDirectory, newName),
  remove: (path) => askFiles('remove', path),
  removeRecursively: (directory) => askFiles('removeRecursively', directory),
  getMetadata: (path) => askFiles('getMetadata', path),
  sizes: (paths) => askFiles('sizes', paths),
  freeSpace: () => askFiles('freeSpace'),
  keepReserve,
};

async function requestFileSystem(type: FileSystemType, size: number): Promise<FileEntry> {
  // Only a comparison: no room is set aside, so a later write can still fail with `QUOTA`.
  if (size > (await files.freeSpace())) throw new FileError('QUOTA', 'There is not enough free space on this device.');
  if (type === FileSystemType.TEMPORARY) return files.resolve(files.externalCacheDirectory);
  // The browser may refuse, and could then clear the data when space runs short; the request fails
  // instead of answering a folder that might vanish.
  if (!(await navigator.storage.persist())) throw new Error("The browser doesn't promise to keep the app's files.");
  return files.resolve(externalApplicationStorageDirectory);
}

/**
 * The address under which frames, images and videos load a file of the device: "/_app_file_" and its path. What isn't a
 * path of the device, such as an address of the web, stays as it is.
 */
export function fileAddress(path: string): string {
  const place = path.replace(/^file:\/\//, '');
  if (!place.startsWith('/device/')) return path;
  // Each name is escaped by itself, which keeps the slashes. A "#" or "?" would otherwise end the
  // path: "a #1.txt" becomes "a%20%231.txt".
  return `${FILE_ADDRESS}${place.split('/').map(encodeURIComponent).join('/')}`;
}
