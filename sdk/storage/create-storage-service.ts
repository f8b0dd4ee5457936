/*
 * Wires the storage service from what the container holds. The content upkeep's `changes` object
 * goes to the service, to the folder scan and to the transfer handler, so they all work through
 * one instance. `registrarOf` is likewise handed to both the scan and the transfer.
 */
import type { Container } from '../container';
import type { ContentRow } from '../content-upkeep/content-rows';
import { CONTENT_UPKEEP } from '../content-upkeep/create-content-upkeep';
import * as tokens from '../tokens';
import { onDemand } from '../util/on-demand';
import { AbandonedParts } from './abandoned-parts';
import { ContentFolderScan } from './content-folder-scan';
import { ContentRegistrar } from './content-registrar';
import { StorageServiceImpl } from './storage-service-impl';
import type { StorageService } from './types';

/** Puts the storage service together. */
export function createStorageService(c: Container): StorageService {
  const { appConfig } = c.get(tokens.SDK_CONFIG);
  const db = c.get(tokens.DB_SERVICE);
  const preferences = c.get(tokens.SHARED_PREFERENCES);
  const deviceInfo = c.get(tokens.DEVICE_INFO);
  const { changes, workspaces, sizeTask, usage } = c.get(CONTENT_UPKEEP);
  // One call makes one registrar with an empty set of changes, so edits planned for one set of
  // rows don't leak into the next.
  const registrarOf = (rows: ContentRow[]) => new ContentRegistrar(rows, appConfig, deviceInfo.getDeviceID());
  return new StorageServiceImpl(
    preferences,
    deviceInfo,
    c.get(tokens.EVENTS_BUS_SERVICE),
    changes,
    new ContentFolderScan(
      db,
      preferences,
      changes,
      sizeTask,
      new AbandonedParts(db, preferences, changes),
      registrarOf,
    ),
    onDemand('transfer', async () => {
      // The import sits inside the callback, so putting the service together doesn't itself load
      // the transfer code.
      const { ContentTransferHandler } = await import('./content-transfer-handler');
      return new ContentTransferHandler(db, appConfig, changes, workspaces, usage, sizeTask, registrarOf);
    }),
  );
}
