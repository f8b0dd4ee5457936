import type { SdkConfig } from '../config';
import type { ContentChange } from '../content-upkeep/content-changes';
import type { ContentRow } from '../content-upkeep/content-rows';
import { isDownload } from '../content-upkeep/holders';
import { SdkContentUtil } from '../content/content-util';
import { type ContentData, MimeType, State, Visibility } from '../content/types';
import { FileUtil } from '../util/paths';
import type { ContentFolder } from './content-folder';

type Columns = ContentChange['rows'][number];
type Values = Pick<ContentRow, 'visibility' | 'manifest_version'> & { path?: string };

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

  pathOf(identifier: string): string | null | undefined {
    return this.rows.get(identifier)?.path;
  }

  change(columns: Columns): void {
    const { identifier } = columns;
    this.rows.set(identifier, { ...this.rows.get(identifier), ...columns } as ContentRow);
    this.changed.set(identifier, { ...this.changed.get(identifier), ...columns });
  }

  /**
   * Registers the contents of these folders. A lesson that a book on the device lists is the book's, unless its row or
   * `downloads` says that it was a download of its own. `beside` are the folders of their volume in which parts may lie.
   */
  register(
    folders: Iterable<ContentFolder>,
    beside: ReadonlyMap<string, ContentFolder>,
    downloads: ReadonlySet<string> = new Set(),
  ): void {
    const all = [...folders];
    const own = new Set(all.filter((folder) => downloads.has(folder.item.identifier) || this.isOwnDownload(folder)));
    for (const folder of own) this.addDestinationContentInDb(asDownload(folder), beside);
    const named = this.findNamed();
    for (const folder of all) {
      if (own.has(folder)) continue;
      const { item, manifestVersion: manifest_version } = folder;
      const { visibility = Visibility.PARENT } = this.rows.get(item.identifier) ?? {};
      if (named.has(item.identifier)) this.place(item, folder, { visibility, manifest_version });
      else this.addDestinationContentInDb(asDownload(folder), beside);
    }
  }

  /** Parts that were `listed` while these books were away are theirs again, unless the user has downloaded them meanwhile. */
  takeBack(listed: string[], books: Iterable<ContentFolder>): void {
    const parts = new Set([...books].flatMap((book) => book.parts.map(({ identifier }) => identifier)));
    for (const { identifier, visibility, local_data } of listed.flatMap((id) => this.rows.get(id) ?? [])) {
      const hasComeAsPart = SdkContentUtil.readVisibility(JSON.parse(local_data || '{}')) === Visibility.PARENT;
      if (!parts.has(identifier) || visibility !== Visibility.DEFAULT || !hasComeAsPart) continue;
      this.change({ identifier, visibility: Visibility.PARENT });
    }
  }

  /** Chapters have no folder, so a collection that has one was downloaded. */
  private isOwnDownload({ item, path }: ContentFolder): boolean {
    if (item.mimeType === MimeType.COLLECTION) return true;
    const row = this.rows.get(item.identifier);
    if (!row?.path) return false;
    if (SdkContentUtil.isAvailableLocally(row.content_state)) return row.visibility === Visibility.DEFAULT;
    // Otherwise it tells of a download in another place, which was removed.
    return (
      path === row.path && SdkContentUtil.readVisibility(JSON.parse(row.local_data || '{}')) === Visibility.DEFAULT
    );
  }

  private addDestinationContentInDb(folder: ContentFolder, beside: ReadonlyMap<string, ContentFolder>): void {
    const { item, parts, manifestVersion } = folder;
    for (const each of [item, ...parts]) {
      const { identifier } = each;
      const stored = this.rows.get(identifier);
      this.place(each, each === item ? folder : beside.get(identifier), {
        visibility: SdkContentUtil.getContentVisibility(stored, each.objectType, SdkContentUtil.readVisibility(each)),
        manifest_version: manifestVersion,
        // A lesson that the book only names has its place beside it, whether there is a folder yet or not.
        path: SdkContentUtil.isUnit(each) ? '' : `${FileUtil.getParentDir(folder.path)}${identifier}/`,
      });
    }
  }

  /** Notes where a content is shown, and that it has the files of this folder unless it keeps others. */
  private place(item: ContentData, folder: ContentFolder | undefined, values: Values): void {
    const { identifier } = item;
    const stored = this.rows.get(identifier);
    if (stored && isKept(stored, item, folder)) this.change({ identifier, visibility: values.visibility });
    else this.change(this.toRow(folder?.item ?? item, folder, values));
  }

  /** Marks contents as no longer on the device. Of a book that a course still names, the outline stays. */
  deleteContentsFromDb(identifiers: string[]): void {
    const gone = identifiers.map((identifier) => this.rows.get(identifier)!);
    for (const { identifier, visibility, local_data } of gone) {
      // When the folder of a part comes back, this tells it from a download of its own.
      const metadata = { ...JSON.parse(local_data || '{}'), visibility: Visibility.PARENT };
      const asPart = visibility === Visibility.DEFAULT ? {} : { local_data: JSON.stringify(metadata) };
      this.change({ identifier, content_state: State.ONLY_SPINE, visibility: Visibility.PARENT, ...asPart });
    }
    const named = this.findNamed();
    for (const { identifier, mime_type } of gone) {
      const isOutline = mime_type === MimeType.COLLECTION && named.has(identifier);
      if (isOutline) this.change({ identifier, content_state: State.ARTIFACT_AVAILABLE });
    }
  }

  /** All that the books on the device name. */
  private findNamed(): Set<string> {
    const isBook = (row: ContentRow) => row.mime_type === MimeType.COLLECTION && !!row.path && isDownload(row);
    const books = [...this.rows.values()].filter(isBook);
    return new Set(books.flatMap(({ local_data }) => SdkContentUtil.getChildNodes(local_data)));
  }

  private toRow(item: ContentData, folder: ContentFolder | undefined, values: Values): Columns {
    const isCompatible = SdkContentUtil.isCompatible(this.appConfig, SdkContentUtil.readCompatibilityLevel(item));
    const isWhole = folder?.isWhole ?? SdkContentUtil.isOnlineContent(item);
    const isPlayable = (!folder && SdkContentUtil.isUnit(item)) || (isWhole && isCompatible);
    const metadata = structuredClone(item);
    SdkContentUtil.addOrUpdateViralityMetadata(metadata, this.deviceId);
    return SdkContentUtil.constructContentDBModel(metadata, {
      ...values,
      content_state: isPlayable ? State.ARTIFACT_AVAILABLE : State.ONLY_SPINE,
      path: folder?.path ?? values.path,
      size_on_device: folder?.size ?? 0,
    });
  }
}

/** Its folder may have come as a part of a book, and says so. */
const asDownload = (folder: ContentFolder): ContentFolder => ({
  ...folder,
  item: { ...folder.item, visibility: Visibility.DEFAULT },
});

/** A row stays unless it is a chapter's, lacks the files that this folder has, or describes another version of them. */
function isKept(row: ContentRow, item: ContentData, folder: ContentFolder | undefined): boolean {
  if (!folder && SdkContentUtil.isUnit(item)) return !!row.path;
  // What plays from the server needs no folder to be there again.
  if (!folder) return !SdkContentUtil.isOnlineContent(item) || SdkContentUtil.isAvailableLocally(row.content_state);
  if (!row.path || !SdkContentUtil.isAvailableLocally(row.content_state)) return false;
  return (
    row.path !== folder.path || SdkContentUtil.getVersion(row.local_data) === SdkContentUtil.getVersion(folder.item)
  );
}
