import { firstValueFrom } from 'rxjs';
import { fetchByIdentifier, fetchFromDB, findHeld } from '../content-upkeep/content-rows';
import { withReserve } from '../content-upkeep/reserve';
import type { DbService } from '../db/types';
import type { DownloadRequest, DownloadService } from '../download/types';
import { SdkContentUtil } from './content-util';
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

  /** Around the import of a file: the lessons that it has brought need not be fetched any more. */
  async followFile<T>(change: () => Promise<T>): Promise<T> {
    const before = new Set(await this.findPresent());
    const result = await this.followChange(change);
    const brought = (await this.findPresent()).filter((identifier) => !before.has(identifier));
    const stop = () => firstValueFrom(this.downloads.cancelEach(brought));
    // The file is taken in, whatever becomes of this.
    if (brought.length)
      await withReserve(stop).catch((error) => console.error('What a file has brought is fetched, too', error));
    return result;
  }

  /** Those of the contents that a download on the device has among its parts; the download `except` doesn't count. */
  heldOf(identifiers: string[], except?: string): Promise<Set<string>> {
    return findHeld(this.db, identifiers, except);
  }

  /** Those that the device has in the version that is ordered, or in a later one. */
  private async findPresent(): Promise<string[]> {
    const parts = await this.findRequests();
    const rows = await fetchByIdentifier(
      this.db,
      parts.map(({ identifier }) => identifier),
    );
    const isPresent = ({ identifier, contentMeta }: DownloadRequest) =>
      SdkContentUtil.doesContentExist(rows.get(identifier), identifier, contentMeta?.pkgVersion, false);
    return parts.flatMap((part) => (part.contentMeta && !part.isOutline && isPresent(part) ? part.identifier : []));
  }

  private async find(): Promise<string[]> {
    return (await this.findRequests()).map(({ identifier }) => identifier);
  }

  private async findRequests(): Promise<DownloadRequest[]> {
    const queue = await firstValueFrom(this.downloads.getActiveDownloadRequests());
    return queue.filter(({ isChildContent }) => isChildContent);
  }
}
