import { forgetStorage, type StorageOwner } from '@platform/content-origin/kept-storage';
import { files, ifThere, withReserve } from '@platform/files';
import { qvutility } from '@platform/utility';
import { firstValueFrom } from 'rxjs';
import { ContentSource, FileName, State } from '../content/values';
import { oneOf } from '../db/conditions';
import { put } from '../db/put';
import { KeyValueStoreEntry } from '../db/schema';
import type { DbService, DbStatements } from '../db/types';
import { ContentKeys } from '../preference-keys';
import type { SharedPreferences } from '../preferences/types';
import type { KeyValueStore } from '../store/types';
import { serialQueue } from '../util/concurrency';
import { parseRecord } from '../util/parse-record';
import type { ContentRow } from './content-rows';
import { countHolders } from './holders';
import { nameParts } from './name-parts';

const KEY = 'last_content_change';

/** What follows once the rows are written, in this order. Each step may be repeated after an interruption. */
interface Steps {
  /** Folders whose files give way to staged ones. */
  replaced?: string[];
  /** A folder "content" that has been prepared, the volume onto which it goes, and the contents that it holds. */
  staged?: { folder: string; volume: string; identifiers: string[] };
  /** Small files to write into folders that stay. */
  written?: { path: string; fileName: string; data: string }[];
  preferences?: Record<string, string>;
  /** Folders that lose their files but for those of the names to spare, joined by ":". */
  cleared?: { path: string; spare: string }[];
  /** Contents that go from the device, with all that web lessons have stored. */
  forgotten?: Pick<ContentRow, 'identifier' | 'source'>[];
  /** Contents whose files are to be measured in the end. */
  measured?: { identifier: string; path: string }[];
}

/** The order of each queue that was carried out last. A queue repeats it when the app was stopped before it was told. */
interface Receipts {
  download?: string;
  deletion?: string;
}

/** What happens to files and rows together. */
export interface ContentChange extends Steps {
  /** Columns to write; a content without a row gets one. Who holds what follows from them. */
  rows: (Partial<Omit<ContentRow, 'ref_count'>> & Pick<ContentRow, 'identifier'>)[];
  receipts?: Receipts;
  /** The user wants what is `cleared` gone, so it may go first when the rows find no room. */
  isDeletion?: boolean;
}

/** `claim` names folders that the plan is about to fill: they are removed again unless the change is made. */
type Plan = (claim: (folders: string[]) => Promise<void>) => Promise<ContentChange | undefined>;

interface Journal {
  /** What remains to be done. */
  steps?: Steps;
  receipts?: Receipts;
}

/**
 * Changes contents on the device, one change after the other. The rows and a note of what remains to be done are written in
 * one transaction. Until then no content has lost a file; from then on, the next start finishes what was interrupted.
 */
export class ContentChanges {
  private readonly inTurn = serialQueue();
  private receipts: Receipts = {};
  private recovery?: Promise<boolean>;
  private counting?: Promise<void>;

  constructor(
    private readonly db: DbService,
    private readonly store: KeyValueStore,
    private readonly preferences: SharedPreferences,
  ) {}

  /** `plan` finds the rows as the last change left them. When it answers nothing, nothing changes. */
  make(plan: Plan): Promise<void> {
    return this.exclusively(async () => {
      let steps: Steps | undefined;
      try {
        const change = await plan((folders) => {
          steps = { cleared: folders.map((path) => ({ path, spare: '' })) };
          return this.note(steps);
        });
        if (change) steps = await this.commit(change);
      } finally {
        if (steps) await this.finish(steps);
      }
    });
  }

  /** Does work that no change of contents may meet: they wait for each other. */
  exclusively<T>(work: () => Promise<T>): Promise<T> {
    return this.inTurn(async () => {
      await this.finishLastSession();
      await (this.counting ??= this.countAnew());
      return work();
    });
  }

  /** Finishes the change in which the last session was stopped, and answers whether there was one. Every change waits for this. */
  finishLastSession(): Promise<boolean> {
    this.recovery ??= this.recover().catch((error) => {
      this.recovery = undefined;
      throw error;
    });
    return this.recovery;
  }

  /** Whether this order of a queue was carried out already. */
  async isDone(queue: keyof Receipts, order: string | undefined): Promise<boolean> {
    await this.finishLastSession();
    return !!order && order === this.receipts[queue];
  }

  private async recover(): Promise<boolean> {
    const { steps, receipts = {} } = parseRecord<Journal>(await this.store.getValue(KEY)) ?? {};
    this.receipts = receipts;
    if (steps) {
      await this.finish(steps).catch((error) => console.error('A change of contents could not be finished', error));
    }
    return !!steps;
  }

  /**
   * Another version of the app, which the phone may have had until now, counts in its own way. Before the session's first change
   * is early enough: the start doesn't wait for it. Never fails.
   */
  private async countAnew(): Promise<void> {
    try {
      await nameParts(this.db);
      await countHolders(this.db);
    } catch (error) {
      console.error('Who holds the contents is left to the next change', error);
    }
  }

  private async commit({ rows, receipts: done, isDeletion, ...steps }: ContentChange): Promise<Steps> {
    const receipts = { ...this.receipts, ...done };
    const write = () =>
      this.db.transaction(async (tx) => {
        // Of a content that is named twice, the last row counts.
        const latest = new Map(rows.map((row) => [row.identifier, row]));
        // An outline has a thousand new rows, each with all its metadata: they are sent once, and in one go.
        const known = await findKnown(tx, [...latest.keys()]);
        const write = (identifier: string, modelJson: Partial<ContentRow>) =>
          known.has(identifier)
            ? tx.update({ table: 'content', selection: 'identifier = ?', selectionArgs: [identifier], modelJson })
            : tx.insert({ table: 'content', modelJson });
        await Promise.all([
          ...[...latest].map(([identifier, row]) => write(identifier, row)),
          countHolders(tx),
          writeJournal(tx, { steps, receipts }),
        ]);
      });
    // The steps that follow must not run out of room, and the next deletion needs some too.
    if (steps.staged) await files.keepReserve();
    await (isDeletion ? write().catch(() => freeRoom(steps).then(write)) : write());
    this.receipts = receipts;
    return steps;
  }

  private async finish({ replaced = [], ...steps }: Steps): Promise<void> {
    const { staged, written = [], preferences = {}, cleared = [], forgotten = [], measured = [] } = steps;
    try {
      if (replaced.length) {
        await Promise.all(replaced.map((path) => qvutility.rm(path)));
        // From here on, these folders hold new files.
        await this.note(steps);
      }
      // What is gone was moved before the interruption.
      if (staged) await withReserve(() => ifThere(files.move(staged.folder, staged.volume)));
    } catch (error) {
      await this.giveUp(staged?.identifiers ?? []);
      throw error;
    }
    if (written.length) await withReserve(() => qvutility.writeFile(written));
    for (const [key, value] of Object.entries(preferences)) {
      await firstValueFrom(this.preferences.putString(key, value));
    }
    await Promise.all(cleared.map(clear));
    if (forgotten.length) await forget(forgotten);
    // The change is made, whatever becomes of this.
    await this.close(measured).catch((error) =>
      console.error('The sizes of contents are left to the next start', error),
    );
  }

  /** Files that the device won't put in place are not on it: these contents can be downloaded again. */
  private giveUp(identifiers: string[]): Promise<void> {
    return this.db.transaction(async (tx) => {
      const selection = { selection: oneOf('identifier'), selectionArgs: [JSON.stringify(identifiers)] };
      await tx.update({ table: 'content', ...selection, modelJson: { content_state: State.ONLY_SPINE } });
      await writeJournal(tx, { receipts: this.receipts });
    });
  }

  private async close(measured: NonNullable<Steps['measured']>): Promise<void> {
    // Whoever made the change adds up the collections next. When the app is stopped before that, the next start does it.
    await firstValueFrom(this.preferences.putBoolean(ContentKeys.KEY_IS_UPDATE_SIZE_ON_DEVICE_SUCCESSFUL, false));
    const sizes = await qvutility.getMetaData(measured);
    await this.db.executeMany(
      'UPDATE content SET size_on_device = ? WHERE identifier = ?',
      measured.map(({ identifier }) => [sizes[identifier]?.size ?? 0, identifier]),
    );
    await this.note();
  }

  private async note(steps?: Steps): Promise<void> {
    await writeJournal(this.db, { steps, receipts: this.receipts });
  }
}

async function findKnown(db: DbStatements, identifiers: string[]): Promise<Set<string>> {
  const rows = await db.read<Pick<ContentRow, 'identifier'>>({
    table: 'content',
    columns: ['identifier'],
    selection: oneOf('identifier'),
    selectionArgs: [JSON.stringify(identifiers)],
  });
  return new Set(rows.map(({ identifier }) => identifier));
}

const writeJournal = (db: DbStatements, journal: Journal) =>
  put(db, {
    table: KeyValueStoreEntry.TABLE_NAME,
    selection: 'key = ?',
    selectionArgs: [KEY],
    modelJson: { key: KEY, value: JSON.stringify(journal) },
  });

/** The manifests stay until the rows are written: without them, an interrupted deletion could not be repeated. */
async function freeRoom({ cleared = [] }: Steps): Promise<void> {
  await Promise.all(cleared.map(({ path, spare }) => clear({ path, spare: `${spare}:${FileName.MANIFEST}` })));
}

async function clear({ path, spare }: { path: string; spare: string }): Promise<void> {
  try {
    await qvutility.rm(path, spare);
  } catch (error) {
    console.error(`The files in ${path} could not be removed`, error);
  }
}

/** A file that goes takes nothing along of the platform's lesson with its identifier. */
async function forget(contents: NonNullable<Steps['forgotten']>): Promise<void> {
  const gone = new Map(contents.map(({ identifier, source }) => [identifier, source]));
  const isGone = ({ content, source }: StorageOwner) =>
    gone.has(content) && (gone.get(content) !== ContentSource.FILE || source === ContentSource.FILE);
  await forgetStorage(isGone).catch((error) => console.error('What lessons have stored could not be removed', error));
}
