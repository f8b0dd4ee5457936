import { files } from '@platform/files';
import type { ContentChange, ContentChanges } from '../../content-upkeep/content-changes';
import { type ContentRow, fetchFromDB, fetchParts } from '../../content-upkeep/content-rows';
import { deletionOf } from '../../content-upkeep/delete-rules';
import { restoreReserve } from '../../content-upkeep/reserve';
import type { SizeOnDeviceUpdateTask } from '../../content-upkeep/size-on-device';
import type { DbService } from '../../db/types';
import type { DownloadService } from '../../download/types';
import type { ContentDeletion } from '../collaborators';
import { SdkContentUtil } from '../content-util';
import { QueuedParts } from '../queued-parts';
import type { ContentData } from '../records';
import type { ContentDelete, ContentDeleteRequest, ContentDeleteResponse } from '../requests';
import { ContentDeleteStatus, FileName, State, Visibility } from '../values';
import { measureDeletion } from './measure-deletion';

export class ContentDeletionImpl implements ContentDeletion {
  private readonly queuedParts: QueuedParts;

  constructor(
    private readonly db: DbService,
    private readonly changes: ContentChanges,
    private readonly sizes: SizeOnDeviceUpdateTask,
    private readonly downloads: DownloadService,
  ) {
    this.queuedParts = new QueuedParts(db, downloads);
  }

  async deleteContent({ contentDeleteList }: ContentDeleteRequest, ticket?: string): Promise<ContentDeleteResponse[]> {
    const responses: ContentDeleteResponse[] = [];
    for (const entry of contentDeleteList) {
      await this.queuedParts.stopFor(entry.contentId);
      responses.push({ identifier: entry.contentId, status: await this.deleteOne(entry, ticket) });
    }
    await restoreReserve();
    this.sizes.start();
    for (const { contentId } of contentDeleteList) this.downloads.onContentDelete(contentId);
    return responses;
  }

  measure({ contentDeleteList }: ContentDeleteRequest): Promise<number | undefined> {
    return measureDeletion(this.db, contentDeleteList);
  }

  private async deleteOne({ contentId, isChildContent }: ContentDelete, ticket?: string): Promise<ContentDeleteStatus> {
    let status = ContentDeleteStatus.NOT_FOUND;
    await this.changes.make(async () => {
      const row = await fetchFromDB(this.db, contentId);
      if (!row) return undefined;
      status = ContentDeleteStatus.DELETED_SUCCESSFULLY;
      if (isDeleted(row) || (await this.changes.isDone('deletion', ticket))) return undefined;
      return {
        ...(await this.plan(row, isChildContent)),
        isDeletion: true,
        receipts: ticket ? { deletion: ticket } : {},
      };
    });
    return status;
  }

  private async plan(row: ContentRow, isChildContent: boolean): Promise<ContentChange> {
    const children = SdkContentUtil.hasChildren(row.local_data) ? await this.findChildren(row) : [];
    const ofChildren = deletionOf(children, { isChildItem: true, isChildContent });
    const own = deletionOf([row], { isChildItem: false, isChildContent });
    return {
      rows: [...ofChildren.rows, ...own.rows.map((each) => ({ ...each, size_on_device: 0 }))],
      cleared: [...ofChildren.cleared, ...own.cleared],
      measured: ofChildren.measured,
    };
  }

  /** What came in the collection's package. Without its manifest the children stay as they are. */
  private async findChildren({ identifier, path }: ContentRow): Promise<ContentRow[]> {
    let items: ContentData[];
    try {
      items = JSON.parse(await files.readAsText(SdkContentUtil.getBasePath(path) + FileName.MANIFEST)).archive.items;
    } catch (error) {
      console.error('fileread err', error);
      return [];
    }
    const children = items.map((item) => item.identifier).filter((id) => id !== identifier);
    return fetchParts(this.db, children, identifier);
  }
}

/** What has given up its files already must not give up the hold that others have on it. */
const isDeleted = ({ content_state, visibility }: ContentRow) =>
  content_state !== State.ARTIFACT_AVAILABLE && visibility === Visibility.PARENT;
