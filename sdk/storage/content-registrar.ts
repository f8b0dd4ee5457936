import type { SdkConfig } from '../config';
import { isUnit } from '../content-package/payload-extraction-task';
import type { ContentRow } from '../content/content-rows';
import { SdkContentUtil } from '../content/content-util';
import type { ContentChange } from '../content/delete/content-changes';
import { type ContentData, MimeType, State, Visibility } from '../content/types';
import type { ContentFolder } from './content-folder';

type Columns = ContentChange['rows'][number];

/** Brings rows in step with the folders on a volume. It works in memory: `changes` is what is to be written. */
export class ContentRegistrar {
  private readonly rows: Map<string, ContentRow>;
  private readonly changed = new Map<string, Columns>();

  constructor(
    rows: ContentRow[],
    private readonly appConfig: SdkConfig['appConfig'],
    private readonly deviceId: string,
  ) {
    this.rows = new Map(rows.map((row) => [row.identifier, row]));
  }

  get changes(): Columns[] {
    return [...this.changed.values()];
  }

  isHeld(identifier: string): boolean {
    return (this.rows.get(identifier)?.ref_count ?? 0) > 0;
  }

  change(columns: Columns): void {
    const { identifier } = columns;
    this.rows.set(identifier, { ...this.rows.get(identifier), ...columns } as ContentRow);
    this.changed.set(identifier, { ...this.changed.get(identifier), ...columns });
  }

  /** Registers a folder's content and its parts. `beside` are the folders of its volume in which the parts may lie. */
  addDestinationContentInDb(folder: ContentFolder, beside: ReadonlyMap<string, ContentFolder>): void {
    const { item, parts, manifestVersion } = folder;
    const row = this.rows.get(item.identifier);
    // A download that the device has already holds its parts already.
    const isCounted = !!row && row.ref_count > 0 && row.visibility === Visibility.DEFAULT;
    const counted = new Set(isCounted ? SdkContentUtil.getChildNodes(row.local_data) : []);
    for (const each of [item, ...parts]) {
      const { identifier } = each;
      const stored = this.rows.get(identifier);
      const visibility = SdkContentUtil.readVisibility(each);
      const holders =
        stored && counted.has(identifier) ? stored.ref_count : SdkContentUtil.getReferenceCount(stored, visibility);
      const held = {
        ref_count: Math.max(1, holders),
        visibility: SdkContentUtil.getContentVisibility(stored, each.objectType, visibility),
      };
      const own = each === item ? folder : beside.get(identifier);
      if (stored && isKept(stored, each, own)) this.change({ identifier, ...held });
      else this.change(this.toRow(own?.item ?? each, own, { ...held, manifest_version: manifestVersion }));
    }
  }

  /** Marks contents as no longer on the device. */
  deleteContentsFromDb(identifiers: string[]): void {
    const gone = new Map(identifiers.map((identifier) => [identifier, this.rows.get(identifier)!]));
    const release = (identifier: string) =>
      this.change({
        identifier,
        ref_count: SdkContentUtil.addOrUpdateRefCount(this.rows.get(identifier)!.ref_count - 1),
      });
    for (const [identifier, { mime_type, ref_count, visibility, local_data }] of gone) {
      const isOutline = mime_type === MimeType.COLLECTION && ref_count > 1;
      const content_state = isOutline ? State.ARTIFACT_AVAILABLE : State.ONLY_SPINE;
      this.change({ identifier, content_state, visibility: Visibility.PARENT });
      if (visibility !== Visibility.DEFAULT) continue;
      release(identifier);
      // Or the book would hold its lessons twice when it comes back, and deleting it would free nothing.
      for (const child of SdkContentUtil.getChildNodes(local_data)) if (gone.has(child)) release(child);
    }
  }

  private toRow(
    item: ContentData,
    folder: ContentFolder | undefined,
    values: Pick<ContentRow, 'ref_count' | 'visibility' | 'manifest_version'>,
  ): Columns {
    const isCompatible = SdkContentUtil.isCompatible(this.appConfig, SdkContentUtil.readCompatibilityLevel(item));
    const isPlayable = folder ? folder.isWhole && isCompatible : isUnit(item);
    const metadata = structuredClone(item);
    SdkContentUtil.addOrUpdateViralityMetadata(metadata, this.deviceId);
    return SdkContentUtil.constructContentDBModel(metadata, {
      ...values,
      content_state: isPlayable ? State.ARTIFACT_AVAILABLE : State.ONLY_SPINE,
      path: folder?.path,
      size_on_device: folder?.size ?? 0,
    });
  }
}

/** A row stays unless it is a chapter's, lacks the files that this folder has, or describes another version of them. */
function isKept(row: ContentRow, item: ContentData, folder: ContentFolder | undefined): boolean {
  if (!folder) return !isUnit(item) || !!row.path;
  if (!row.path || !SdkContentUtil.isAvailableLocally(row.content_state)) return false;
  return (
    row.path !== folder.path || SdkContentUtil.getVersion(row.local_data) === SdkContentUtil.getVersion(folder.item)
  );
}
