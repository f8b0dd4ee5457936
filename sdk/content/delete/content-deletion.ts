/*
 * Deletes contents one after the other and answers a status for each. For every entry the queued
 * parts are stopped first; then the rows are read and the change is planned inside the turn that
 * ContentChanges gives, so that the plan rests on current rows. Once all entries are through, the
 * follow-up work for storage, sizes and downloads runs once for the whole list. Measuring is a
 * separate path that only reads.
 */
import { files } from '@platform/files';
import type { ContentChange, ContentChanges } from '../../content-upkeep/content-changes';
import { type ContentRow, fetchFromDB, findAllContents } from '../../content-upkeep/content-rows';
import { deletionOf } from '../../content-upkeep/delete-rules';
import { isDownload } from '../../content-upkeep/holders';
import type { SizeOnDeviceUpdateTask } from '../../content-upkeep/size-on-device';
import type { DbService } from '../../db/types';
import type { DownloadService } from '../../download/types';
import type { ContentDeletion } from '../collaborators';
import { SdkContentUtil } from '../content-util';
import { QueuedParts } from '../queued-parts';
import type { ContentDelete, ContentDeleteRequest, ContentDeleteResponse } from '../requests';
import { ContentDeleteStatus, State, Visibility } from '../values';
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

  /**
   * Responses keep the order of the request. An entry whose change throws ends the loop, so later
   * entries stay untouched and the caller gets the error instead of the responses.
   */
  async deleteContent({ contentDeleteList }: ContentDeleteRequest, ticket?: string): Promise<ContentDeleteResponse[]> {
    const responses: ContentDeleteResponse[] = [];
    for (const entry of contentDeleteList) {
      await this.queuedParts.stopFor(entry.contentId);
      responses.push({ identifier: entry.contentId, status: await this.deleteOne(entry, ticket) });
    }
    // The deletions are done by now, so a failure here must not cost the caller the responses.
    await files.keepReserve().catch(() => undefined);
    this.sizes.start();
    // This covers entries that were answered NOT_FOUND too, as a download can exist for a content
    // without a row.
    for (const { contentId } of contentDeleteList) this.downloads.onContentDelete(contentId);
    return responses;
  }

  measure({ contentDeleteList }: ContentDeleteRequest): Promise<number | undefined> {
    return measureDeletion(this.db, contentDeleteList);
  }

  private async deleteOne({ contentId, isChildContent }: ContentDelete, ticket?: string): Promise<ContentDeleteStatus> {
    // Set from within the plan, and read only after the change has ended. It stays NOT_FOUND when
    // there is no row.
    let status = ContentDeleteStatus.NOT_FOUND;
    await this.changes.make(async () => {
      const row = await fetchFromDB(this.db, contentId);
      if (!row) return undefined;
      status = ContentDeleteStatus.DELETED_SUCCESSFULLY;
      // A repeated wish still counts as a success, but plans nothing: a second round would take
      // from the children again.
      if (isDeleted(row) || (await this.changes.isDone('deletion', ticket))) return undefined;
      return {
        ...(await this.plan(row, isChildContent)),
        isDeletion: true,
        receipts: ticket ? { deletion: ticket } : {},
      };
    });
    return status;
  }

  /**
   * Joins the children's part and the content's own into one change. The content's own size is
   * written as 0 at once, while the children's sizes are left to be measured.
   */
  private async plan(row: ContentRow, isChildContent: boolean): Promise<ContentChange> {
    const ofChildren = deletionOf(await this.findChildren(row, isChildContent), { isChildItem: true, isChildContent });
    const own = deletionOf([row], { isChildItem: false, isChildContent });
    return {
      rows: [...ofChildren.rows, ...own.rows.map((each) => ({ ...each, size_on_device: 0 }))],
      cleared: [...ofChildren.cleared, ...own.cleared],
      forgotten: [...ofChildren.forgotten, ...own.forgotten],
      measured: ofChildren.measured,
    };
  }

  /** What the collection gives up. As a part of another one it holds nothing, but the user can empty it there. */
  private async findChildren(row: ContentRow, isChildContent: boolean): Promise<ContentRow[]> {
    if (!isChildContent && !isDownload(row)) return [];
    // A collection that names itself would otherwise be planned twice, as its own child and as the
    // content.
    const children = SdkContentUtil.getChildNodes(row.local_data).filter((id) => id !== row.identifier);
    return findAllContents(this.db, children);
  }
}

/** What has given up its files already must not give up the hold that others have on it. */
const isDeleted = ({ content_state, visibility }: ContentRow) =>
  content_state !== State.ARTIFACT_AVAILABLE && visibility === Visibility.PARENT;
