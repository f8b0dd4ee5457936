import { files } from '@platform/files';
import { qvutility } from '@platform/utility';
import { FileUtil } from '../util/paths';
import type { FileEntry, FileMetadata, FileService, WriteOptions } from './types';

export class FileServiceImpl implements FileService {
  async readAsText(directory: string, name: string): Promise<string> {
    return files.readAsText((await files.getFile(directory, name)).nativeURL);
  }

  async readAsBytes(directory: string, name: string): Promise<Uint8Array> {
    return files.readAsBytes((await files.getFile(directory, name)).nativeURL);
  }

  readFileFromAssets(path: string): Promise<string> {
    return qvutility.readFromAssets(path);
  }

  async writeFile(
    directory: string,
    name: string,
    data: string | Uint8Array,
    { append = false, replace = false }: WriteOptions = {},
  ): Promise<FileEntry> {
    const file = await files.getFile(directory, name, { create: !append, exclusive: !replace });
    await files.write(file.nativeURL, data, { append });
    return file;
  }

  createFile(directory: string, name: string, replace: boolean): Promise<FileEntry> {
    return files.getFile(directory, name, { create: true, exclusive: !replace });
  }

  removeFile(path: string): Promise<void> {
    return files.remove(path);
  }

  createDir(path: string): Promise<FileEntry> {
    const directory = path.replace(/\/$/, '');
    return files.getDirectory(FileUtil.getParentDir(directory), FileUtil.getFileName(directory), { create: true });
  }

  listDir(path: string): Promise<FileEntry[]> {
    return files.readEntries(path);
  }

  async removeDir(parent: string, name: string): Promise<void> {
    await files.remove((await files.getDirectory(parent, name)).nativeURL);
  }

  removeRecursively(path: string): Promise<void> {
    return files.removeRecursively(path);
  }

  async copyDir(path: string, name: string, target: string, newName: string): Promise<FileEntry> {
    return files.copy((await files.getDirectory(path, name)).nativeURL, target, newName);
  }

  async copyFile(directory: string, name: string, target: string, newName = name): Promise<FileEntry> {
    return files.copy((await files.getFile(directory, name)).nativeURL, target, newName);
  }

  exists(path: string): Promise<FileEntry> {
    return files.resolve(path);
  }

  getTempLocation(path: string): Promise<FileEntry> {
    return files.getDirectory(path, 'tmp', { create: true });
  }

  getFreeDiskSpace(): Promise<number> {
    return files.freeSpace();
  }

  getMetaData(path: string): Promise<FileMetadata> {
    return files.getMetadata(path);
  }

  async getDirectorySize(path: string): Promise<number> {
    try {
      const [size] = await files.sizes([path]);
      return size;
    } catch {
      return 0;
    }
  }
}
