/** A file or a folder of the device. `nativeURL` begins with "file:///" and ends in "/" for a folder. */
export interface FileEntry {
  name: string;
  isDirectory: boolean;
  nativeURL: string;
}

export interface FileMetadata {
  size: number;
  modificationTime: number;
}

/** Whether the phone may remove the files when its space runs short. */
export enum FileSystemType {
  TEMPORARY = 0,
  PERSISTENT = 1,
}

export interface WriteOptions {
  /** Continues an existing file. */
  append?: boolean;
  /** Leaves only so many bytes of what is there, and writes over their beginning, or after them with `append`. */
  truncate?: number;
}

export interface FileOptions {
  create?: boolean;
  /** With `create`: fails when the entry exists. */
  exclusive?: boolean;
}

export type FileErrorCode =
  'NOT_FOUND' | 'EXISTS' | 'TYPE_MISMATCH' | 'NOT_EMPTY' | 'OUTSIDE' | 'QUOTA' | 'NOT_READABLE';

/** Why a file operation failed: `code` tells the cases apart, `message` says it in words that a screen can show. */
export class FileError extends Error {
  constructor(
    readonly code: FileErrorCode,
    message: string,
  ) {
    super(message);
  }
}

/**
 * The device's files. A path may be given with or without "file://", a folder with or without a closing "/".
 * Paths that leave the device's volumes fail with `OUTSIDE`.
 */
export interface Files {
  /** Answers the folder for files of this type, with room for `size` bytes. Fails when the browser doesn't grant it. */
  requestFileSystem(type: FileSystemType, size: number): Promise<FileEntry>;

  /** Folders of the app, each ending in "/". The first is its private one, which holds no content and never moves. */
  readonly dataDirectory: string;
  /** Holds the app's other folders on the phone's own storage. */
  readonly externalApplicationStorageDirectory: string;
  readonly externalDataDirectory: string;
  readonly externalCacheDirectory: string;
  readonly downloadDirectory: string;
  resolve(path: string): Promise<FileEntry>;
  getFile(directory: string, name: string, options?: FileOptions): Promise<FileEntry>;
  getDirectory(directory: string, name: string, options?: FileOptions): Promise<FileEntry>;
  readEntries(directory: string): Promise<FileEntry[]>;
  readAsText(path: string): Promise<string>;
  readAsBytes(path: string): Promise<Uint8Array>;
  /** Writes all of the data or changes nothing. */
  write(path: string, data: string | Uint8Array | Blob, options?: WriteOptions): Promise<void>;
  /** Copies a file or a whole folder into `targetDirectory`. */
  copy(path: string, targetDirectory: string, newName?: string): Promise<FileEntry>;
  move(path: string, targetDirectory: string, newName?: string): Promise<FileEntry>;
  /** Removes a file or an empty folder. */
  remove(path: string): Promise<void>;
  removeRecursively(directory: string): Promise<void>;
  getMetadata(path: string): Promise<FileMetadata>;
  /** Size of all files below each folder (or of each file), in one call; 0 for what doesn't exist. */
  sizes(paths: string[]): Promise<number[]>;
  freeSpace(): Promise<number>;
  /** Sets a few megabytes aside, or as many of them as fit. Fails with `QUOTA` when none does. */
  keepReserve(): Promise<void>;
}
