import type { ContentChange } from '../content-upkeep/content-changes';
import type { ContentRow } from '../content-upkeep/content-rows';
import { deletionOf } from '../content-upkeep/delete-rules';
import { SdkContentUtil } from '../content/content-util';
import { type ContentData, ContentSource, FileName, State, Visibility } from '../content/types';
import { FileUtil } from '../util/paths';
import { type ImportContentContext, isFromFile } from './import-context';
import { isUnknownVersion } from './payload-extraction-task';
import { generateManifestForArchive } from './vkar-manifest';

/** The change that puts the prepared contents in their places. `rows` are those of all contents that it may change. */
export function planImport(
  context: ImportContentContext,
  rows: ReadonlyMap<string, ContentRow>,
  deviceId: string,
): ContentChange {
  const { destinationFolder, tmpLocation, items, prepared, outlined, extracted } = context;
  const folderOf = (identifier: string) => `${SdkContentUtil.getContentRootDir(destinationFolder)}/${identifier}/`;
  const dropped = [...context.contentIdsToDelete].flatMap((identifier) => rows.get(identifier) ?? []);
  const deletion = deletionOf(
    dropped.filter(({ ref_count }) => ref_count > 0),
    { isChildItem: true, isChildContent: false },
  );
  const written: NonNullable<ContentChange['written']> = [];
  // What pretends to be a lesson of this book gives way to that, which is still to be fetched.
  const refused = items.filter(
    (item) => outlined.has(item.identifier) && isUnknownVersion(context, item, rows.get(item.identifier)),
  );
  const replaced = new Set([...prepared, ...extracted, ...refused.map(({ identifier }) => identifier)]);
  return {
    replaced: [...replaced].flatMap((identifier) => rows.get(identifier)?.path || []),
    staged: {
      folder: SdkContentUtil.getContentRootDir(tmpLocation),
      volume: destinationFolder,
      identifiers: [...prepared],
    },
    written,
    rows: [...items.map((item) => rowOf(item)), ...deletion.rows],
    cleared: deletion.cleared,
    forgotten: deletion.forgotten,
    measured: [
      ...[...prepared].map((identifier) => ({ identifier, path: folderOf(identifier) })),
      ...written.map(({ path }) => ({ identifier: FileUtil.getDirectoryName(path), path })),
      ...deletion.measured,
    ],
  };

  function rowOf(item: ContentData): ContentChange['rows'][number] {
    const { identifier } = item;
    const row = rows.get(identifier);
    SdkContentUtil.addOrUpdateViralityMetadata(item, deviceId);
    const visibility = refused.includes(item) ? Visibility.PARENT : visibilityOf(context, item, row);
    // What an outline only names is left as it is if it plays.
    const isOutlined = outlined.has(identifier) && (replaced.has(identifier) || !isPlayable(row));
    const isNew = SdkContentUtil.isUnit(item)
      ? !context.isRootPresent && !isOthers(context, row)
      : prepared.has(identifier) || isOutlined;
    // The metadata has to agree with the files, so what stays on the device keeps its own.
    if (row && !isNew) return { identifier, visibility, ...(visibility === Visibility.DEFAULT && standAlone(row)) };

    const canPlay = SdkContentUtil.isUnit(item) || extracted.has(identifier);
    return SdkContentUtil.constructContentDBModel(item, {
      visibility,
      source: isFromFile(context) ? ContentSource.FILE : ContentSource.PLATFORM,
      content_state: canPlay ? State.ARTIFACT_AVAILABLE : State.ONLY_SPINE,
      manifest_version: context.manifestVersion,
      path: SdkContentUtil.isUnit(item) ? '' : folderOf(identifier),
    });
  }

  /** What came as a part of a book and is now a download of its own says so, in its row and in its folder. */
  function standAlone({ local_data, path }: ContentRow): Partial<ContentRow> {
    const stored: ContentData = JSON.parse(local_data || '{}');
    if (!path || stored.visibility !== Visibility.PARENT) return {};
    const own = { ...stored, visibility: Visibility.DEFAULT };
    written.push({ path, fileName: FileName.MANIFEST, data: JSON.stringify(generateManifestForArchive([own])) });
    return { local_data: JSON.stringify(own) };
  }
}

const isPlayable = (row: ContentRow | undefined) => !!row && SdkContentUtil.isAvailableLocally(row.content_state);

/** Whether a chapter is a book with a folder too, or a file from elsewhere names one that belongs to another book. */
function isOthers(context: ImportContentContext, row: ContentRow | undefined): boolean {
  if (!row?.ref_count) return false;
  return !!row.path || (isFromFile(context) && !context.formerParts.has(row.identifier));
}

function visibilityOf(context: ImportContentContext, item: ContentData, row: ContentRow | undefined): string {
  if (row && context.isChildContent && item.objectType !== 'Library') return row.visibility;
  return SdkContentUtil.getContentVisibility(row, item.objectType, SdkContentUtil.readVisibility(item));
}
