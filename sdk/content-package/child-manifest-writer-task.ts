import { qvutility } from '@platform/utility';
import { type ContentData, FileName } from '../content/types';
import { toStoredPath } from '../util/paths';
import { type ImportContentContext, preparedFolder } from './import-context';
import type { VkarManifest } from './types';
import { generateManifestForArchive, populateItemList } from './vkar-manifest';

/**
 * Gives each new folder a manifest: the package's own content the one of the package, any other one of itself and its
 * descendants. Deletion, export and the scan of a volume find by it what belongs together.
 */
export class ChildManifestWriterTask {
  constructor(private readonly deviceId: string) {}

  async execute(context: ImportContentContext): Promise<void> {
    const manifest: VkarManifest = JSON.parse(context.manifest);
    const items = new Map(manifest.archive.items.map((item) => [item.identifier, item]));
    const textOf = (identifier: string) =>
      identifier === context.rootIdentifier
        ? context.manifest
        : JSON.stringify(
            generateManifestForArchive(populateItemList(withDescendants(identifier, items), this.deviceId)),
          );
    await qvutility.writeFile(
      [...context.prepared].map((identifier) => ({
        path: toStoredPath(preparedFolder(context, identifier)),
        fileName: FileName.MANIFEST,
        data: textOf(identifier),
      })),
    );
  }
}

/** The item and what the package holds below it, level by level. */
function withDescendants(identifier: string, items: ReadonlyMap<string, ContentData>): ContentData[] {
  const found = new Set([identifier]);
  for (const id of found) {
    for (const child of items.get(id)?.children ?? []) if (items.has(child.identifier)) found.add(child.identifier);
  }
  return [...found].map((id) => items.get(id)!);
}
