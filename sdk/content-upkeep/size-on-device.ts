import { qvutility } from '@platform/utility';
import { firstValueFrom, Subject } from 'rxjs';
import type { ContentSpaceUsageSummaryResponse } from '../content/requests';
import { Visibility } from '../content/values';
import type { DbService } from '../db/types';
import { ContentKeys } from '../preference-keys';
import type { SharedPreferences } from '../preferences/types';
import { toStoredPath } from '../util/paths';

const { KEY_IS_UPDATE_SIZE_ON_DEVICE_SUCCESSFUL } = ContentKeys;

/** The bytes of a collection's children that are on the device. */
const CHILDREN = `(
    SELECT TOTAL(child.size_on_device) FROM content child
    WHERE child.ref_count > 0 AND child.identifier IN (SELECT value FROM json_each(content.local_data, '$.childNodes'))
  )`;

const IS_COLLECTION = `
  (visibility = '${Visibility.DEFAULT}' AND json_type(nullif(local_data, ''), '$.childNodes') = 'array')`;

/** The size of a collection holds its children, and books and courses share lessons: so each counts once. */
export const OWN_SIZE = `max(0, size_on_device - iif(${IS_COLLECTION}, ${CHILDREN}, 0))`;

/** What is shown on its own and has children. */
const COLLECTIONS = `
  SELECT identifier, path, ${CHILDREN} AS children FROM content WHERE ref_count > 0 AND ${IS_COLLECTION}`;

/** Keeps the sizes of collections: their own files and those of their children. */
export class SizeOnDeviceUpdateTask {
  /** Emits at the end of each run. */
  readonly updates = new Subject<void>();
  private running?: Promise<void>;
  private next?: Promise<void>;

  constructor(
    private readonly db: DbService,
    private readonly preferences: SharedPreferences,
  ) {}

  /** Runs once at a time. A call during a run gets a run that begins afterwards, and so sees all that has changed. */
  execute(): Promise<void> {
    if (!this.running) {
      this.running = this.updateAllRootContentSize().finally(() => (this.running = undefined));
      return this.running;
    }
    return (this.next ??= this.running
      .catch(() => undefined)
      .then(() => {
        this.next = undefined;
        return this.execute();
      }));
  }

  /** For callers who don't wait. After a failure the next start tries again. */
  start(): void {
    this.execute().catch((error) => console.error('The sizes of contents could not be updated', error));
  }

  /** Whether the last run came to its end. */
  hasFinished(): Promise<boolean> {
    return firstValueFrom(this.preferences.getBoolean(KEY_IS_UPDATE_SIZE_ON_DEVICE_SUCCESSFUL));
  }

  private async updateAllRootContentSize(): Promise<void> {
    await this.setFinished(false);
    type Collection = { identifier: string; path: string; children: number };
    const collections = await this.db.execute<Collection>(COLLECTIONS, false);
    const own = await qvutility.getMetaData(collections.map(({ identifier, path }) => ({ identifier, path })));
    await this.db.executeMany(
      // What was deleted while it was measured takes no space any more.
      'UPDATE content SET size_on_device = ? WHERE identifier = ? AND ref_count > 0 AND visibility = ?',
      collections.map(({ identifier, children }) => [
        (own[identifier]?.size ?? 0) + children,
        identifier,
        Visibility.DEFAULT,
      ]),
    );
    await this.setFinished(true);
    this.updates.next();
  }

  private setFinished(hasFinished: boolean): Promise<boolean> {
    return firstValueFrom(this.preferences.putBoolean(KEY_IS_UPDATE_SIZE_ON_DEVICE_SUCCESSFUL, hasFinished));
  }
}

export class ContentUsageQuery {
  constructor(private readonly db: DbService) {}

  /** The bytes of the downloads below this folder. */
  async getUsgaeSpace(path: string): Promise<number> {
    return (await this.getContentUsageSummary([path]))[0].sizeOnDevice;
  }

  /** Answers in the order of the paths. */
  async getContentUsageSummary(paths: string[]): Promise<ContentSpaceUsageSummaryResponse[]> {
    const rows = await this.db.execute<ContentSpaceUsageSummaryResponse>(
      `SELECT folder.value AS path, (
         SELECT TOTAL(${OWN_SIZE}) FROM content WHERE ref_count > 0 AND instr(path, folder.value) = 1
       ) AS sizeOnDevice
       FROM json_each(?) folder ORDER BY folder.key`,
      false,
      [JSON.stringify(paths.map(toStoredPath))],
    );
    return rows.map(({ sizeOnDevice }, i) => ({ path: paths[i], sizeOnDevice }));
  }
}
