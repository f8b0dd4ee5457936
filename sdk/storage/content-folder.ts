import { files, hasCode, ifThere } from '@platform/files';
import { MAX_MANIFEST_SIZE, parseManifest, refusal } from '../content-package/read-manifest';
import { SdkContentUtil } from '../content/content-util';
import { type ContentData, FileName, MimeType } from '../content/types';
import { ArrayUtil } from '../util/array-util';
import { toStoredPath } from '../util/paths';

/** What a content's folder says of itself. */
export interface ContentFolder {
  path: string;
  /** The content after which it is named. */
  item: ContentData;
  /** What else came in its package. */
  parts: ContentData[];
  manifestVersion: string;
  /** False when it holds no more than the outline: a manifest and pictures. */
  isWhole: boolean;
  size: number;
}

/** The folder of all contents on a volume, as rows keep paths. */
export const contentRootOf = (volume: string) => `${SdkContentUtil.getContentRootDir(toStoredPath(volume))}/`;

/** The names of the folders in a folder. One that isn't there is empty; one that can't be read is an error. */
export async function listFolders(parent: string): Promise<Set<string>> {
  const entries = (await ifThere(files.readEntries(parent))) ?? [];
  return new Set(entries.filter(({ isDirectory }) => isDirectory).map(({ name }) => name));
}

/** The folders of these names below `root`, but for those without a readable manifest. */
export async function readContentFolders(root: string, names: Iterable<string>): Promise<Map<string, ContentFolder>> {
  const folders = new Map<string, ContentFolder>();
  for (const name of names) {
    try {
      folders.set(name, await readContentFolder(`${root}${name}/`, name));
    } catch (error) {
      // A deleted content leaves a folder with its pictures.
      if (!hasCode(error, 'NOT_FOUND')) console.error(`The manifest of ${name} could not be read`, error);
    }
  }
  return folders;
}

async function readContentFolder(path: string, name: string): Promise<ContentFolder> {
  const manifest = path + FileName.MANIFEST;
  const { size: manifestSize } = await files.getMetadata(manifest);
  if (manifestSize > MAX_MANIFEST_SIZE) throw refusal('The manifest is too large.');
  const { ver, archive } = parseManifest(await files.readAsText(manifest));
  const item = archive.items.find(({ identifier }) => identifier === name);
  if (!item) throw refusal('The manifest is that of another content.');

  const pictures = ArrayUtil.deDupe([item.appIcon, item.itemSetPreviewUrl]).flatMap((file) =>
    file && file !== item.artifactUrl ? path + file : [],
  );
  const [size, ...pictureSizes] = await files.sizes([path, ...pictures]);
  const hasPayload = size > pictureSizes.reduce((sum, each) => sum + each, manifestSize);
  return {
    path,
    item,
    parts: archive.items.filter(({ identifier }) => identifier !== name),
    manifestVersion: String(ver ?? ''),
    isWhole: hasPayload || item.mimeType === MimeType.COLLECTION || SdkContentUtil.isOnlineContent(item),
    size,
  };
}
