import type { ContentData } from '../content/records';
import { MimeType, State, Visibility } from '../content/values';
import { FileUtil } from '../util/paths';
import type { ContentChange } from './content-changes';
import type { ContentRow } from './content-rows';
import { isDownload } from './holders';

export interface DeleteOptions {
  /** Whether the content goes because its collection does. */
  isChildItem: boolean;
  /** Whether the user deletes it from inside a collection. */
  isChildContent: boolean;
}

export type Deletion = Required<Pick<ContentChange, 'rows' | 'cleared' | 'forgotten' | 'measured'>>;

type Remains = Pick<ContentRow, 'visibility' | 'content_state'>;

/** What remains of a content when one of its holders gives it up. */
export function afterDeletion(
  row: Remains & Pick<ContentRow, 'mime_type' | 'ref_count' | 'local_data'>,
  { isChildItem, isChildContent }: DeleteOptions,
): Remains {
  const { visibility } = row;
  const isCollection = row.mime_type === MimeType.COLLECTION;
  const isShared = row.ref_count > Number(isChildItem || isDownload(row));
  if (isChildContent) {
    const content_state = isCollection ? State.ARTIFACT_AVAILABLE : State.ONLY_SPINE;
    // The download of its own ends, the collection keeps the outline.
    return { visibility: isShared ? Visibility.PARENT : visibility, content_state };
  }
  if (isShared && (isCollection || isChildItem)) {
    const content_state = isCollection ? State.ARTIFACT_AVAILABLE : row.content_state;
    // A book that a course still holds leaves the downloads: deleted a second time, it would take the course's lessons.
    return { visibility: isChildItem ? visibility : Visibility.PARENT, content_state };
  }
  return { visibility: Visibility.PARENT, content_state: State.ONLY_SPINE };
}

/** The change that gives up these contents. One without a folder, such as a chapter, stays as it is. */
export function deletionOf(rows: ContentRow[], options: DeleteOptions): Deletion {
  const change: Deletion = { rows: [], cleared: [], forgotten: [], measured: [] };
  for (const row of rows) {
    const { identifier, path } = row;
    if (!path) continue;
    const remains = afterDeletion(row, options);
    change.rows.push({ identifier, ...remains });
    if (remains.content_state !== State.ONLY_SPINE) continue;
    change.cleared.push({ path, spare: picturesOf(row) });
    change.forgotten.push({ identifier, source: row.source });
    change.measured.push({ identifier, path });
  }
  return change;
}

/** Lists still show the pictures of a content whose files are gone. */
function picturesOf({ local_data }: ContentRow): string {
  const { appIcon, itemSetPreviewUrl }: Partial<ContentData> = JSON.parse(local_data || '{}');
  return [appIcon, itemSetPreviewUrl].map((path) => FileUtil.getFileName(path ?? '')).join(':');
}
