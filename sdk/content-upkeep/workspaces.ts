import { files, ifThere } from '@platform/files';
import { generateUniqueId } from '../util/unique-id';

/** Folders in which packages are unpacked and built. */
export class Workspaces {
  private readonly inUse = new Set<string>();

  /** A folder of its own below `parent`; it appears with the first file. Both end in "/". */
  open(parent: string): string {
    const workspace = `${parent}tmp/${generateUniqueId()}/`;
    this.inUse.add(workspace);
    return workspace;
  }

  /** What can't be removed now is removed at the next start. */
  async remove(workspace: string): Promise<void> {
    await removeFolder(workspace);
    this.inUse.delete(workspace);
  }

  /** Removes what stopped sessions have left below these folders. */
  async removeLeftovers(parents: string[]): Promise<void> {
    for (const parent of parents) {
      const found = await files.readEntries(`${parent}tmp`).catch(() => []);
      await Promise.all(found.map(({ nativeURL }) => !this.inUse.has(nativeURL) && removeFolder(nativeURL)));
    }
  }
}

const removeFolder = (folder: string): Promise<void> =>
  ifThere(files.removeRecursively(folder)).catch((error) => console.error(`${folder} could not be removed`, error));
