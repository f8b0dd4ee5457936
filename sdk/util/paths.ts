const SCHEME = 'file://';
const DEFAULT_MARGIN = 10240;

/** The form in which rows and preferences keep a path: without "file://". */
export function toStoredPath(path: string): string {
  return path.startsWith(SCHEME) ? path.slice(SCHEME.length) : path;
}

/** The form that file operations answer: with "file://". */
export function toFileUrl(path: string): string {
  return path.startsWith(SCHEME) ? path : SCHEME + path;
}

export const FileUtil = {
  /** The text after the last "."; the whole path when there is none. */
  getFileExtension: (path: string) => path.slice(path.lastIndexOf('.') + 1),

  /** The text after the last "/"; the whole path when there is none. */
  getFileName: (path: string) => path.slice(path.lastIndexOf('/') + 1),

  /** "a/b/" for "a/b/c" and for "a/b/c/"; "/" for a path without a parent. */
  getParentDir: (path: string) => path.slice(0, Math.max(path.slice(0, -1).lastIndexOf('/'), 0)) + '/',

  /** Name of a folder whose path ends in "/"; for any other path the name of its parent. */
  getDirectoryName: (path: string) => path.split('/').at(-2) ?? '',

  getTempDirPath: (path: string) => path + '/tmp',

  /** Whether `needed` bytes fit and leave the margin free. */
  isFreeSpaceAvailable: (free: number, needed: number, margin: number) =>
    free > 0 && free > needed + (margin > 0 ? margin : DEFAULT_MARGIN),

  /** The path up to its last "/". */
  getDirecory: (path: string) => path.slice(0, Math.max(path.lastIndexOf('/'), 0)),
};

export const FilePathUtil = {
  /** Root of the files that are shipped with the app. */
  ASSETS_PATH: 'file:///android_asset/www/assets',

  dirPathFromFilePath: FileUtil.getDirecory,
  fileNameFromFilePath: FileUtil.getFileName,
};
