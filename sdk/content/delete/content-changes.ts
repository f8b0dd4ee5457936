import { FileError, files } from '@platform/files';
import { qvutility } from '@platform/utility';
import type { DbService, DbStatements } from '../../db/types';
import type { KeyValueStore } from '../../store/types';
import { serialQueue } from '../../util/concurrency';
import type { ContentRow } from '../content-rows';

const KEY = 'last_content_change';

/** What happens to files and rows together. */
export interface ContentChange {
  /** Folders whose files give way to those of a new version. */
  replaced?: string[];
  /** A folder "content" that has been prepared, and the volume onto which it goes. */
  staged?: { folder: string; volume: string };
  /** Columns to write; a content without a row gets one. */
  rows: (Partial<ContentRow> & Pick<ContentRow, 'identifier'>)[];
  /** Folders that lose their files but for those of the names to spare, joined by ":". */
  cleared?: { path: string; spare: string }[];
  /** Contents whose files are to be measured in the end. */
  measured?: { identifier: string; path: string }[];
  /** The download whose package is taken in with this. */
  downloadId?: string;
}

interface Journal {
  /** What is going on. */
  change?: ContentChange;
  /** The download that was taken in last. */
  downloadId?: string;
}

/**
 * Changes contents on the device, one change after the other. A change is written down before it begins: when the app is
 * stopped meanwhile, the next start finishes it, so that files and rows agree.
 */
export class ContentChanges {
  private readonly inTurn = serialQueue();
  private lastDownload?: string;
  private recovery?: Promise<boolean>;

  constructor(
    private readonly db: DbService,
    private readonly store: KeyValueStore,
  ) {}

  /** `plan` finds the rows as the last change left them. When it answers nothing, nothing changes. */
  make(plan: () => Promise<ContentChange | undefined>): Promise<void> {
    return this.inTurn(async () => {
      await this.finishLastSession();
      const change = await plan();
      if (change) await this.carryOut(change);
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

  /** Whether this download was taken in already, by a session that was stopped before the download queue was told. */
  async isTakenIn(downloadId: string | undefined): Promise<boolean> {
    await this.finishLastSession();
    return !!downloadId && downloadId === this.lastDownload;
  }

  private async recover(): Promise<boolean> {
    const { change, downloadId }: Journal = JSON.parse((await this.store.getValue(KEY)) || '{}');
    this.lastDownload = downloadId;
    if (!change) return false;
    await this.carryOut(change).catch((error) => console.error('A change of contents could not be finished', error));
    return true;
  }

  private async carryOut(change: ContentChange): Promise<void> {
    await this.note(change);
    try {
      await this.runSteps(change);
      this.lastDownload = change.downloadId ?? this.lastDownload;
    } finally {
      await this.note();
    }
  }

  private async note(change?: ContentChange): Promise<void> {
    const journal: Journal = { change, downloadId: this.lastDownload };
    await this.store.setValue(KEY, JSON.stringify(journal));
  }

  /** Each step may be repeated after an interruption, and leaves what the steps before it have done. */
  private async runSteps({ replaced = [], ...change }: ContentChange): Promise<void> {
    if (replaced.length) {
      await Promise.all(replaced.map((path) => tolerateMissing(files.removeRecursively(path))));
      // From here on, these folders hold new files.
      await this.note(change);
    }
    const { staged, rows, cleared = [], measured = [] } = change;
    if (staged) await tolerateMissing(files.move(staged.folder, staged.volume));
    await this.db.transaction(async (tx) => {
      for (const row of rows) await writeRow(tx, row);
    });
    await Promise.all(cleared.map(clear));
    await this.measure(measured);
  }

  private async measure(contents: { identifier: string; path: string }[]): Promise<void> {
    if (!contents.length) return;
    const sizes = await qvutility.getMetaData(contents);
    await this.db.executeMany(
      'UPDATE content SET size_on_device = ? WHERE identifier = ?',
      contents.map(({ identifier }) => [sizes[identifier]?.size ?? 0, identifier]),
    );
  }
}

async function writeRow(tx: DbStatements, row: ContentChange['rows'][number]): Promise<void> {
  const changed = await tx.update({
    table: 'content',
    selection: 'identifier = ?',
    selectionArgs: [row.identifier],
    modelJson: row,
  });
  if (!changed) await tx.insert({ table: 'content', modelJson: row });
}

/** The rows say already that these files aren't there. */
async function clear({ path, spare }: { path: string; spare: string }): Promise<void> {
  try {
    await qvutility.rm(path, spare);
  } catch (error) {
    console.error(`The files in ${path} could not be removed`, error);
  }
}

/** What is gone was moved or removed before the interruption. */
async function tolerateMissing(work: Promise<unknown>): Promise<void> {
  try {
    await work;
  } catch (error) {
    if (!(error instanceof FileError && error.code === 'NOT_FOUND')) throw error;
  }
}
