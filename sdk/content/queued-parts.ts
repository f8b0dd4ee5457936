import { firstValueFrom } from 'rxjs';
import { fetchByIdentifier, fetchFromDB, fetchFromDBForAll, findHeld } from '../content-upkeep/content-rows';
import type { DbService } from '../db/types';
import type { DownloadRequest, DownloadService } from '../download/types';
import { SdkContentUtil } from './content-util';
import type { ContentData } from './records';
import { ContentSource } from './values';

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
    await firstValueFrom(this.downloads.cancelEach(unwanted));
  }

  /** Around the import of a package: lessons that it has brought, or that the new version of their book lacks, are not fetched. */
  async followPackage<T>(change: () => Promise<T>, downloaded?: string): Promise<T> {
    const held = await this.heldOf(await this.find());
    const present = new Set(await this.findPresent());
    const result = await change();
    const isStillHeld = await this.heldOf([...held]);
    const dropped = [...held].filter((identifier) => !isStillHeld.has(identifier));
    const brought = (await this.findPresent()).filter((identifier) => !present.has(identifier));
    // The package itself leaves the queue when this has ended: who cancels it waits for that.
    const unwanted = [...dropped, ...brought].filter((identifier) => identifier !== downloaded);
    // The package is taken in, whatever becomes of this.
    if (unwanted.length)
      await firstValueFrom(this.downloads.cancelEach(unwanted)).catch((error) =>
        console.error('Lessons that are not needed are fetched', error),
      );
    return result;
  }

  /** Those of the contents that a download on the device has among its parts; the download `except` doesn't count. */
  heldOf(identifiers: string[], except?: string): Promise<Set<string>> {
    return findHeld(this.db, identifiers, except);
  }

  /** Those of the contents whose files are on the device. */
  async findStored(identifiers: string[]): Promise<Set<string>> {
    const rows = await fetchFromDBForAll(this.db, identifiers);
    const stored = rows.filter(({ content_state }) => SdkContentUtil.isAvailableLocally(content_state));
    return new Set(stored.map(({ identifier }) => identifier));
  }

  /** Those that the device has in the version that is ordered, or in a later one of the platform's. */
  private async findPresent(): Promise<string[]> {
    const parts = await this.findRequests();
    const rows = await fetchByIdentifier(
      this.db,
      parts.map(({ identifier }) => identifier),
    );
    const isPresent = ({ identifier, contentMeta }: DownloadRequest) => {
      const row = rows.get(identifier);
      const isForged =
        row?.source === ContentSource.FILE &&
        SdkContentUtil.getVersion(row.local_data) > Number(contentMeta?.pkgVersion);
      return !isForged && SdkContentUtil.doesContentExist(row, identifier, contentMeta?.pkgVersion, false);
    };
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
