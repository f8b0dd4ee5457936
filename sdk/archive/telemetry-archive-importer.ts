/*
 * Turns the files that a manifest names into rows of waiting packets, in two passes that share
 * `read`. `check` has to go over the whole list first, so that a bad item is found before `import`
 * has inserted anything. `import` then reads each file again and stores it.
 */
import type { DbService } from '../db/types';
import type { FileService } from '../file/types';
import { insertPackets, isSendable, LARGEST_PACKET, type Packet } from '../telemetry/packets';
import { InvalidArchiveError, UnknownObjectError } from './errors';
import type { ArchiveItem, ArchiveObjectImportProgress } from './types';

/** Adds the packets of an unpacked archive to those that wait for their upload. */
export class TelemetryArchiveImporter {
  constructor(
    private readonly db: DbService,
    private readonly files: FileService,
  ) {}

  /** Fails with `InvalidArchiveError` unless each item names a packet of its own in the workspace. */
  async check(workspacePath: string, items: ArchiveItem[]): Promise<void> {
    const entries = await this.files.listDir(workspacePath);
    // Holds plain names from the workspace itself, so an item such as `../private.gz` matches
    // nothing.
    const unclaimed = new Set(entries.filter(({ isDirectory }) => !isDirectory).map(({ name }) => name));
    for (const item of items) {
      // `delete` is false for an unknown name and for one already taken: of two items that both
      // name `good`, the second fails.
      if (!unclaimed.delete(item.file)) throw invalid(item);
      if (item.contentEncoding === 'gzip') await this.read(workspacePath, item);
    }
  }

  /** Takes checked items. All records share one list of them, which shrinks. */
  async *import(workspacePath: string, items: ArchiveItem[]): AsyncGenerator<ArchiveObjectImportProgress> {
    // A copy, because `pop` would otherwise empty the caller's list.
    const pending = [...items];
    yield { task: 'PREPARING', pending };
    for (let item = pending.pop(); item; item = pending.pop()) {
      if (item.contentEncoding !== 'gzip')
        throw new UnknownObjectError(`Unknown content encoding ${item.contentEncoding}`);
      await insertPackets(this.db, [await this.read(workspacePath, item)]);
      yield { task: 'IMPORTING_BATCH', pending };
    }
    yield { task: 'OBJECT_IMPORT_COMPLETE', pending };
  }

  private async read(workspacePath: string, item: ArchiveItem): Promise<Packet> {
    const metadata = await this.files.getMetaData(`${workspacePath}/${item.file}`);
    // The size is looked at before the content is loaded, so an oversized file doesn't fill the
    // memory.
    if (!metadata || metadata.size > LARGEST_PACKET || typeof item.mid !== 'string') throw invalid(item);
    const data = await this.files.readAsBinaryString(workspacePath, item.file);
    const packet = { msg_id: item.mid, data, event_count: item.eventsCount, priority: 1 };
    if (!isSendable(packet)) throw invalid(item);
    return packet;
  }
}

const invalid = ({ file }: ArchiveItem) => new InvalidArchiveError(`Invalid item ${JSON.stringify(file)}`);
