import type { DbService } from '../db/types';
import { SdkContentUtil } from './content-util';
import type { ContentMarker } from './records';
import type { ContentMarkerRequest } from './requests';
import type { MarkerType } from './values';

type MarkerRow = { uid: string; identifier: string; extra_info: string | null; marker: MarkerType };

/** What users did with contents, also with those that aren't on the device. */
export class ContentMarkerHandler {
  constructor(private readonly db: DbService) {}

  /** A user's markers of one content, or of all; newest first. */
  async getContentMarker(contentId: string | undefined, uid: string): Promise<ContentMarker[]> {
    const rows = await this.db.read<MarkerRow>({
      table: 'content_marker',
      columns: ['uid', 'identifier', 'extra_info', 'marker'],
      ...SdkContentUtil.getUidnIdentifierFiler(uid, contentId),
      orderBy: 'epoch_timestamp DESC',
    });
    return rows.map((row) => ({
      contentId: row.identifier,
      uid: row.uid,
      ...(row.extra_info && { extraInfoMap: JSON.parse(row.extra_info) }),
      marker: row.marker,
    }));
  }

  /** Answers whether a row was written or removed. */
  setContentMarker({ uid, contentId, data, marker, isMarked, extraInfo }: ContentMarkerRequest): Promise<boolean> {
    const row = {
      table: 'content_marker',
      selection: 'uid = ? AND identifier = ? AND marker = ?',
      selectionArgs: [uid, contentId, marker],
    };
    const modelJson = {
      uid,
      identifier: contentId,
      epoch_timestamp: Date.now(),
      data,
      extra_info: JSON.stringify(extraInfo) ?? null,
      marker,
      mime_type: getMimeType(data),
    };
    return this.db.transaction(async (tx) => {
      const [known] = await tx.read({ ...row, columns: ['_id'], limit: '1' });
      if (!known) return (await tx.insert({ table: row.table, modelJson })) > 0;
      if (isMarked) return (await tx.update({ ...row, modelJson })) > 0;
      await tx.delete(row);
      return true;
    });
  }
}

const getMimeType = (data: string): string => (data && JSON.parse(data).mimeType) || '';
