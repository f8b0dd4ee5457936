import { qvutility } from '@platform/utility';
import { type ContentData, FileName } from '../content/types';
import { toStoredPath } from '../util/paths';
import { type ImportContentContext, preparedFolder } from './import-context';
import { MAX_MANIFEST_SIZE, refusal } from './read-manifest';
import type { VkarManifest } from './types';
import { generateManifestForArchive, populateItemList } from './vkar-manifest';

/**
 * Gives each new folder a manifest: the package's own content the one of the package, any other one of itself and its
 * descendants. Deletion, export and the scan of a volume find by it what belongs together.
 */
export class ChildManifestWriterTask {
  private items?: ReadonlyMap<string, ContentData>;
  /** Items that all name one large child would each get a copy of it. */
  private room = 3 * MAX_MANIFEST_SIZE;
  private readonly due: string[] = [];
  private writing = Promise.resolve();

  constructor(
    private readonly context: ImportContentContext,
    private readonly deviceId: string,
  ) {}

  /** Another worker writes it while the caller goes on; what is added meanwhile is written in one go. */
  add(identifier: string): void {
    this.due.push(identifier);
    this.writing = this.writing.then(() => this.execute(this.due.splice(0)));
    this.writing.catch(() => undefined);
  }

  /** Fails when one of them could not be written. */
  written(): Promise<void> {
    return this.writing;
  }

  private async execute(identifiers: string[]): Promise<void> {
    if (!identifiers.length) return;
    await qvutility.writeFile(
      identifiers.map((identifier) => {
        const data = this.textOf(identifier);
        this.room -= data.length;
        if (this.room < 0) throw refusal('The manifests are too large.');
        return { path: toStoredPath(preparedFolder(this.context, identifier)), fileName: FileName.MANIFEST, data };
      }),
    );
  }

  private textOf(identifier: string): string {
    if (identifier === this.context.rootIdentifier) return this.context.manifest;
    this.items ??= itemsOf(this.context);
    const items = populateItemList(withDescendants(identifier, this.items), this.deviceId);
    return JSON.stringify(generateManifestForArchive(items));
  }
}

/** An outline of a thousand lessons never needs them: its only folder gets the manifest as it is. */
function itemsOf({ manifest }: ImportContentContext): ReadonlyMap<string, ContentData> {
  const { archive }: VkarManifest = JSON.parse(manifest);
  return new Map(archive.items.map((item) => [item.identifier, item]));
}

/** The item and what the package holds below it, level by level. */
function withDescendants(identifier: string, items: ReadonlyMap<string, ContentData>): ContentData[] {
  const found = new Set([identifier]);
  for (const id of found) {
    for (const child of items.get(id)?.children ?? []) if (items.has(child.identifier)) found.add(child.identifier);
  }
  return [...found].map((id) => items.get(id)!);
}
