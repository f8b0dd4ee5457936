/*
 * Turns folder paths and names into calls on the platform's file plugin. Work on a named file or
 * folder first looks up its entry and then passes the entry's `nativeURL` on, while methods that
 * take a whole path hand it over directly. The one piece of state is the file system that `init`
 * asks for; it feeds `initialised` and no other method consults it. Errors of the plugin reach the
 * caller, except in `init` and `getDirectorySize`.
 */
import { files, FileSystemType } from '@platform/files';
import { qvutility } from '@platform/utility';
import { strFromU8 } from 'fflate';
import { FileUtil } from '../util/paths';
import type { FileEntry, FileMetadata, FileService, RemoveResult, WriteOptions } from './types';

export class FileServiceImpl implements FileService {
  private fileSystem?: FileEntry;

  get initialised(): boolean {
    return !!this.fileSystem;
  }

  async init(): Promise<void> {
    // A refusal becomes undefined, so `init` still resolves and `initialised` is what tells the
    // outcome.
    this.fileSystem = await files.requestFileSystem(FileSystemType.PERSISTENT, 0).catch(() => undefined);
  }

  async readAsText(directory: string, name: string): Promise<string> {
    return files.readAsText((await files.getFile(directory, name)).nativeURL);
  }

  async readAsBinaryString(directory: string, name: string): Promise<string> {
    // `true` selects Latin-1: the bytes C3 A9 become two characters, 195 and 169, where UTF-8
    // decoding would give a single "é".
    return strFromU8(await files.readAsBytes((await files.getFile(directory, name)).nativeURL), true);
  }

  readFileFromAssets(path: string): Promise<string> {
    return qvutility.readFromAssets(path);
  }

  async writeFile(
    directory: string,
    name: string,
    data: string | Uint8Array,
    { append = false, replace = false, truncate }: WriteOptions = {},
  ): Promise<FileEntry> {
    // Appending never creates, so the file must already be there. Otherwise it is created, and
    // `exclusive` refuses an existing one unless `replace` is set.
    const file = await files.getFile(directory, name, { create: !append, exclusive: !replace });
    await files.write(file.nativeURL, data, { append, truncate });
    return file;
  }

  createFile(directory: string, name: string, replace: boolean): Promise<FileEntry> {
    return files.getFile(directory, name, { create: true, exclusive: !replace });
  }

  async removeFile(path: string): Promise<RemoveResult> {
    // The entry has to be fetched first, because after the removal the path no longer leads to
    // one.
    const fileRemoved = await files.resolve(path);
    await files.remove(path);
    return { success: true, fileRemoved };
  }

  createDir(path: string): Promise<FileEntry> {
    // One trailing slash goes before the split: "/data/content/" is treated as "/data/content",
    // with "content" as the name.
    const directory = path.replace(/\/$/, '');
    return files.getDirectory(FileUtil.getParentDir(directory), FileUtil.getFileName(directory), { create: true });
  }

  listDir(path: string): Promise<FileEntry[]> {
    return files.readEntries(path);
  }

  async removeDir(parent: string, name: string): Promise<RemoveResult> {
    // The lookup doesn't create the folder, and `removeFile` then answers with the folder's entry.
    return this.removeFile((await files.getDirectory(parent, name)).nativeURL);
  }

  async removeRecursively(path: string): Promise<RemoveResult> {
    const fileRemoved = await files.resolve(path);
    await files.removeRecursively(path);
    return { success: true, fileRemoved };
  }

  async copyDir(path: string, name: string, target: string, newName: string): Promise<FileEntry> {
    return files.copy((await files.getDirectory(path, name)).nativeURL, target, newName);
  }

  async copyFile(directory: string, name: string, target: string, newName = name): Promise<FileEntry> {
    return files.copy((await files.getFile(directory, name)).nativeURL, target, newName);
  }

  exists(path: string): Promise<FileEntry> {
    // The answer is the entry and not a boolean, so a caller has to treat a rejection as "no".
    return files.resolve(path);
  }

  getTempLocation(path: string): Promise<FileEntry> {
    return files.getDirectory(path, 'tmp', { create: true });
  }

  getFreeDiskSpace(): Promise<number> {
    return files.freeSpace();
  }

  getExternalApplicationStorageDirectory(): string {
    return files.externalApplicationStorageDirectory;
  }

  getMetaData(path: string): Promise<FileMetadata> {
    return files.getMetadata(path);
  }

  async getDirectorySize(path: string): Promise<number> {
    try {
      // The await must stay inside the `try`: a promise returned as it is would reject past the
      // `catch`.
      const [size] = await files.sizes([path]);
      return size;
    } catch {
      return 0;
    }
  }
}
