import { hasCode, isOutOfRoom } from '@platform/files';
import { inLanes } from '@platform/files/in-lanes';
import { qvutility } from '@platform/utility';
import type { SdkConfig } from '../config';
import type { ContentChange, ContentChanges } from '../content-upkeep/content-changes';
import type { ContentRow } from '../content-upkeep/content-rows';
import type { ContentUsageQuery, SizeOnDeviceUpdateTask } from '../content-upkeep/size-on-device';
import type { Workspaces } from '../content-upkeep/workspaces';
import { SdkContentUtil } from '../content/content-util';
import type { DbService } from '../db/types';
import { StorageKeys } from '../preference-keys';
import { type ContentFolder, contentRootOf, listFolders, readContentFolders } from './content-folder';
import type { ContentRegistrar } from './content-registrar';
import { isValidContent, replacesDuplicate } from './duplicate-rules';
import {
  type StorageDestination,
  TransferCancelledError,
  type TransferContentsRequest,
  TransferDuplicateError,
  TransferLowMemoryError,
  type TransferProgress,
} from './types';

const SPACE_MARGIN = 10_240;
/** Contents that are copied side by side: while one waits for its folders, the bytes of another flow. */
const LANES = 3;

/** One transfer, and how it is followed and stopped. */
export interface TransferContext extends TransferContentsRequest {
  /** What is stored as the destination when the contents have arrived. */
  storageDestination: StorageDestination;
  signal: AbortSignal;
  onProgress(progress: TransferProgress['progress']): void;
}

/** What a transfer finds before it copies anything. */
interface Survey {
  /** The destination's folder of all contents. */
  root: string;
  rows: ContentRow[];
  contentsInSource: ContentRow[];
  /** Names of all folders in the destination, and what could be read of them. */
  taken: Set<string>;
  folders: Map<string, ContentFolder>;
  /** The destination's own contents that are to stay. */
  kept: Map<string, ContentFolder>;
}

/**
 * Moves contents to another volume. They are copied first; then rows and destination change together, and only then do the
 * old folders go. Imports and deletions wait meanwhile.
 */
export class ContentTransferHandler {
  constructor(
    private readonly db: DbService,
    private readonly appConfig: SdkConfig['appConfig'],
    private readonly changes: ContentChanges,
    private readonly workspaces: Workspaces,
    private readonly usage: ContentUsageQuery,
    private readonly sizes: SizeOnDeviceUpdateTask,
    private readonly registrarOf: (rows: ContentRow[]) => ContentRegistrar,
  ) {}

  async transfer(context: TransferContext): Promise<void> {
    const workspace = this.workspaces.open(context.destinationFolder);
    try {
      await this.changes.make(async (claim) => {
        await checkWritable(context);
        await this.checkSpace(context);
        const survey = await this.survey(context);
        const { root, contentsInSource, taken } = survey;
        const fresh = contentsInSource.filter(({ identifier }) => !taken.has(identifier));
        await claim(fresh.map(({ identifier }) => `${root}${identifier}/`));
        const copied = await copyContents(context, survey, workspace);
        await checkWritable(context);
        return this.plan(context, survey, copied, workspace);
      });
    } catch (error) {
      throw isOutOfRoom(error) ? new TransferLowMemoryError() : error;
    } finally {
      await this.workspaces.remove(workspace);
    }
    this.sizes.start();
  }

  private async checkSpace({ sourceFolder, destinationFolder }: TransferContext): Promise<void> {
    const free = await qvutility.getFreeUsableSpace(destinationFolder);
    const needed = sourceFolder ? await this.usage.getUsgaeSpace(sourceFolder) : 0;
    if (!SdkContentUtil.isFreeSpaceAvailable(free, needed, SPACE_MARGIN)) throw new TransferLowMemoryError();
  }

  private async survey(context: TransferContext): Promise<Survey> {
    const { contentIds, destinationFolder, existingContentAction, shouldMergeInDestination } = context;
    const root = contentRootOf(destinationFolder);
    const rows = await this.db.read<ContentRow>({ table: 'content' });
    const wanted = new Set(contentIds);
    const held = rows.filter(({ ref_count }) => ref_count > 0);
    const contentsInSource = held.filter(({ identifier }) => !wanted.size || wanted.has(identifier));
    const taken = await listFolders(root);
    const folders = await readContentFolders(root, taken);

    const kept = new Map([...folders].filter(([, folder]) => isValidContent(folder, this.appConfig)));
    for (const row of held) {
      const { identifier, path } = row;
      const duplicate = kept.get(identifier);
      if (!duplicate || !path) continue;
      // A content that lives on the destination already is no duplicate of itself.
      if (path === duplicate.path) {
        if (SdkContentUtil.isAvailableLocally(row.content_state)) kept.delete(identifier);
        continue;
      }
      if (!shouldMergeInDestination) throw new TransferDuplicateError();
      const isMoved = !wanted.size || wanted.has(identifier);
      if (!isMoved || replacesDuplicate(row, duplicate, existingContentAction)) kept.delete(identifier);
    }
    return { root, rows, contentsInSource, taken, folders, kept };
  }

  private plan(context: TransferContext, survey: Survey, copied: ContentRow[], workspace: string): ContentChange {
    const { root, rows, taken, folders, kept } = survey;
    const registrar = this.registrarOf(rows);
    const arrived = copied.map(({ identifier }) => identifier);
    for (const identifier of arrived) registrar.change({ identifier, path: `${root}${identifier}/` });
    const stays = new Map([...folders].filter(([identifier]) => !arrived.includes(identifier)));
    for (const { identifier, path } of survey.contentsInSource) {
      if (path && kept.has(identifier)) registrar.change({ identifier, path: `${root}${identifier}/` });
    }
    registrar.register(kept.values(), stays);

    const identifiers = arrived.filter((identifier) => taken.has(identifier));
    const staged = {
      folder: SdkContentUtil.getContentRootDir(workspace),
      volume: context.destinationFolder,
      identifiers,
    };
    return {
      rows: registrar.changes,
      replaced: identifiers.map((identifier) => `${root}${identifier}/`),
      staged: identifiers.length ? staged : undefined,
      preferences: { [StorageKeys.KEY_STORAGE_DESTINATION]: context.storageDestination },
      cleared: copied.map(({ path }) => ({ path: path!, spare: '' })),
    };
  }
}

async function checkWritable({ destinationFolder }: TransferContext): Promise<void> {
  try {
    await qvutility.canWrite(destinationFolder);
  } catch (cause) {
    throw new Error('Destination is not writable', { cause });
  }
}

/** Answers the contents that were copied. One whose place is taken waits in the workspace, so that a cancel loses nothing. */
async function copyContents(context: TransferContext, survey: Survey, workspace: string): Promise<ContentRow[]> {
  const { root, contentsInSource, taken, folders, kept } = survey;
  const copied: ContentRow[] = [];
  let transferredCount = 0;
  const copyOne = async (row: ContentRow) => {
    if (context.signal.aborted) throw new TransferCancelledError();
    const { identifier, path } = row;
    const isPoorer = !SdkContentUtil.isAvailableLocally(row.content_state) && folders.get(identifier)?.isWhole;
    if (path && !path.startsWith(root) && !kept.has(identifier) && !isPoorer) {
      const parent = taken.has(identifier) ? contentRootOf(workspace) : root;
      if (await copy(context, path, parent + identifier)) copied.push(row);
    }
    // The others that are under way can't be stopped, but they must not complete a transfer that the user has cancelled.
    if (context.signal.aborted) throw new TransferCancelledError();
    context.onProgress({ transferredCount: ++transferredCount, totalCount: contentsInSource.length });
  };
  await inLanes(contentsInSource, copyOne, LANES);
  return copied;
}

/** A content that can't be copied stays where it is, and the others go on, unless the fault is the destination's. */
async function copy(context: TransferContext, source: string, target: string): Promise<boolean> {
  try {
    await qvutility.copyDirectory(source, target);
    return true;
  } catch (error) {
    if (isOutOfRoom(error)) throw error;
    await checkWritable(context);
    // A lesson that a book only names may have no folder yet. It goes with the others all the same.
    if (hasCode(error, 'NOT_FOUND')) return true;
    console.error(`${source} could not be copied and stays where it is`, error);
    return false;
  }
}
