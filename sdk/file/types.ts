import type { FileEntry, FileMetadata, WriteOptions as WriteTo } from '@platform/files';

export type { FileEntry, FileMetadata };

export interface WriteOptions extends WriteTo {
  replace?: boolean;
}

export interface RemoveResult {
  success: true;
  fileRemoved: FileEntry;
}

/** The device's files. A failure is the device's own error. */
export interface FileService {
  /** True once `init` was granted storage that the phone doesn't clear by itself. */
  readonly initialised: boolean;
  /** Asks for such storage. A refusal changes nothing. */
  init(): Promise<void>;
  readAsText(directory: string, name: string): Promise<string>;
  /** The file's bytes, one character for each. */
  readAsBinaryString(directory: string, name: string): Promise<string>;
  /** Text of a file shipped with the app, by its full path below `FilePathUtil.ASSETS_PATH`. */
  readFileFromAssets(path: string): Promise<string>;
  /** Without options the file must be new; `replace` replaces all of it, or what `truncate` doesn't spare. */
  writeFile(directory: string, name: string, data: string | Uint8Array, options?: WriteOptions): Promise<FileEntry>;
  createFile(directory: string, name: string, replace: boolean): Promise<FileEntry>;
  removeFile(path: string): Promise<RemoveResult>;
  /** An existing folder is answered as it is; the parent must exist. */
  createDir(path: string): Promise<FileEntry>;
  listDir(path: string): Promise<FileEntry[]>;
  /** The folder must be empty. */
  removeDir(parent: string, name: string): Promise<RemoveResult>;
  removeRecursively(path: string): Promise<RemoveResult>;
  copyDir(path: string, name: string, target: string, newName: string): Promise<FileEntry>;
  copyFile(directory: string, name: string, target: string, newName?: string): Promise<FileEntry>;
  exists(path: string): Promise<FileEntry>;
  getTempLocation(path: string): Promise<FileEntry>;
  getFreeDiskSpace(): Promise<number>;
  /** Holds the app's own folders on the phone's storage. */
  getExternalApplicationStorageDirectory(): string;
  getMetaData(path: string): Promise<FileMetadata>;
  /** Never fails: 0 for what can't be measured. */
  getDirectorySize(path: string): Promise<number>;
}
