import { firstValueFrom } from 'rxjs';
import { fetchFromDB, findHeld } from '../content-upkeep/content-rows';
import { withReserve } from '../content-upkeep/reserve';
import type { DbService } from '../db/types';
import type { DownloadService } from '../download/types';
import type { ContentData } from './records';

/**
 * The lessons in the download queue that come for a book or course. One that arrives after its last book has let go of it
 * would stay on the device in no list, so it leaves the queue together with that book.
 */
export class QueuedParts {
  constructor(
    private readonly db: DbService,
    private readonly downloads: DownloadService,
  ) {}

  /** Before a content is removed: it is not fetched any more, nor what only it holds. What is just being taken in is waited for. */
  async stopFor(contentId: string): Promise<void> {
    const parts = await this.find();
    const row = parts.length ? await fetchFromDB(this.db, contentId) : undefined;
    const { childNodes }: Partial<ContentData> = JSON.parse(row?.local_data || '{}');
    const children = new Set(childNodes);
    const own = parts.filter((identifier) => children.has(identifier));
    const held = await this.heldOf(own, contentId);
    const unwanted = [contentId, ...own.filter((identifier) => !held.has(identifier))];
    await withReserve(() => firstValueFrom(this.downloads.cancelEach(unwanted)));
  }

  /** Around the import of a book: lessons that its new version lacks are not fetched any more. */
  async followChange<T>(change: () => Promise<T>): Promise<T> {
    const before = await this.heldOf(await this.find());
    const result = await change();
    const after = await this.heldOf([...before]);
    const dropped = [...before].filter((identifier) => !after.has(identifier));
    if (dropped.length) await firstValueFrom(this.downloads.cancelEach(dropped));
    return result;
  }

  /** Those of the contents that a download on the device has among its parts; the download `except` doesn't count. */
  heldOf(identifiers: string[], except?: string): Promise<Set<string>> {
    return findHeld(this.db, identifiers, except);
  }

  private async find(): Promise<string[]> {
    const queue = await firstValueFrom(this.downloads.getActiveDownloadRequests());
    return queue.flatMap(({ identifier, isChildContent }) => (isChildContent ? identifier : []));
  }
}
