import type { FileEntry, FileMetadata } from '@platform/files';

export type { FileEntry, FileMetadata };

export interface WriteOptions {
  append?: boolean;
  replace?: boolean;
}

/** The device's files. A failure is the device's own error. */
export interface FileService {
  readAsText(directory: string, name: string): Promise<string>;
  readAsBytes(directory: string, name: string): Promise<Uint8Array>;
  /** Text of a file shipped with the app, by its full path below `FilePathUtil.ASSETS_PATH`. */
  readFileFromAssets(path: string): Promise<string>;
  /** Without options the file must be new; `replace` replaces all of it. */
  writeFile(directory: string, name: string, data: string | Uint8Array, options?: WriteOptions): Promise<FileEntry>;
  createFile(directory: string, name: string, replace: boolean): Promise<FileEntry>;
  removeFile(path: string): Promise<void>;
  /** An existing folder is answered as it is; the parent must exist. */
  createDir(path: string): Promise<FileEntry>;
  listDir(path: string): Promise<FileEntry[]>;
  /** The folder must be empty. */
  removeDir(parent: string, name: string): Promise<void>;
  removeRecursively(path: string): Promise<void>;
  copyDir(path: string, name: string, target: string, newName: string): Promise<FileEntry>;
  copyFile(directory: string, name: string, target: string, newName?: string): Promise<FileEntry>;
  exists(path: string): Promise<FileEntry>;
  getTempLocation(path: string): Promise<FileEntry>;
  getFreeDiskSpace(): Promise<number>;
  getMetaData(path: string): Promise<FileMetadata | undefined>;
  /** Never fails: 0 for what can't be measured. */
  getDirectorySize(path: string): Promise<number>;
}
