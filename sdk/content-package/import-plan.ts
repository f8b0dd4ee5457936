import type { ContentChange } from '../content-upkeep/content-changes';
import { type ContentRow, fetchByIdentifier, fetchParts } from '../content-upkeep/content-rows';
import { deletionOf } from '../content-upkeep/delete-rules';
import { SdkContentUtil } from '../content/content-util';
import { type ContentData, FileName, State, Visibility } from '../content/types';
import type { DbStatements } from '../db/types';
import { FileUtil } from '../util/paths';
import type { ImportContentContext } from './import-context';
import { generateManifestForArchive } from './vkar-manifest';

/** The rows of all contents that the import may change, as they are now. */
export async function fetchAffected(db: DbStatements, context: ImportContentContext): Promise<Map<string, ContentRow>> {
  const { items, contentIdsToDelete, rootIdentifier = '' } = context;
  const rows = await fetchByIdentifier(
    db,
    items.map(({ identifier }) => identifier),
  );
  const dropped = await fetchParts(db, [...contentIdsToDelete], rootIdentifier);
  return new Map([...rows, ...dropped.map((row): [string, ContentRow] => [row.identifier, row])]);
}

/** The change that puts the prepared contents in their places. `rows` are those that `fetchAffected` finds. */
export function planImport(
  context: ImportContentContext,
  rows: ReadonlyMap<string, ContentRow>,
  deviceId: string,
): ContentChange {
  const { destinationFolder, tmpLocation, items, prepared, outlined, extracted } = context;
  const folderOf = (identifier: string) => `${SdkContentUtil.getContentRootDir(destinationFolder)}/${identifier}/`;
  const dropped = [...context.contentIdsToDelete].flatMap((identifier) => rows.get(identifier) ?? []);
  const deletion = deletionOf(dropped, { isChildItem: true, isChildContent: false });
  const written: NonNullable<ContentChange['written']> = [];
  return {
    replaced: [...new Set([...prepared, ...extracted])].flatMap((identifier) => rows.get(identifier)?.path || []),
    staged: {
      folder: SdkContentUtil.getContentRootDir(tmpLocation),
      volume: destinationFolder,
      identifiers: [...prepared],
    },
    written,
    rows: [...items.map((item) => rowOf(item)), ...deletion.rows],
    cleared: deletion.cleared,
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
    const held = { ref_count: countHolders(context, item, row), visibility: visibilityOf(context, item, row) };
    // A book that is a chapter of this package may be a download of its own too, with a folder.
    const hasFolder = !!row?.path && row.ref_count > 0;
    // A lesson may have come while the outline was read: what plays stays as it is.
    const isOutlined = outlined.has(identifier) && (extracted.has(identifier) || !isPlayable(row));
    const isNew = SdkContentUtil.isUnit(item)
      ? !context.isRootPresent && !hasFolder
      : prepared.has(identifier) || isOutlined;
    // The metadata has to agree with the files, so what stays on the device keeps its own.
    if (row && !isNew) return { identifier, ...held, ...(held.visibility === Visibility.DEFAULT && standAlone(row)) };

    const canPlay = SdkContentUtil.isUnit(item) || extracted.has(identifier);
    return SdkContentUtil.constructContentDBModel(item, {
      ...held,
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

/** A download of its own and each collection count once. */
function countHolders(context: ImportContentContext, item: ContentData, row: ContentRow | undefined): number {
  const isCounted = context.isChildContent || context.existedContentIdentifiers.has(item.identifier);
  const visibility = SdkContentUtil.readVisibility(item);
  // Nothing held what was deleted before.
  return Math.max(1, row && isCounted ? row.ref_count : SdkContentUtil.getReferenceCount(row, visibility));
}

function visibilityOf(context: ImportContentContext, item: ContentData, row: ContentRow | undefined): string {
  if (row && context.isChildContent && item.objectType !== 'Library') return row.visibility;
  return SdkContentUtil.getContentVisibility(row, item.objectType, SdkContentUtil.readVisibility(item));
}
