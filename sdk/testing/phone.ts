import { database } from '@platform/database';
import { loadDevice } from '@platform/device';
import { files } from '@platform/files';
import { clearPreferences, webStorage } from '@platform/preferences';
import { NEVER } from 'rxjs';
import { vi } from 'vitest';
import type { QuorvelSdk } from '../quorvel-sdk';

const never = () => new Promise<never>(() => undefined);

/**
 * Stops an SDK as closing the app would: what it still has under way gets no further. Else that work would go on in the
 * database and the preferences of the next test, since a page has only one of each.
 */
export async function shutDown(sdk: QuorvelSdk): Promise<void> {
  const { apiService, dbService, sharedPreferences } = sdk;
  sdk.stop();
  replace(dbService, ['read', 'insert', 'update', 'delete', 'execute', 'executeMany', 'transaction', 'open'], never);
  // Its turn comes when an open transaction has ended.
  await database.execute('SELECT 1');
  replace(sharedPreferences, ['getString', 'putString', 'getBoolean', 'putBoolean'], () => NEVER);
  replace(apiService, ['fetch'], () => NEVER);
}

/** Leaves the phone as it was before the app was installed, with a new device id. The SDK must be shut down. */
export async function emptyPhone(): Promise<void> {
  // A database without a version is made anew when it is opened.
  await database.execute('PRAGMA user_version = 0');
  await Promise.all([clearPreferences(), webStorage.clear(), ...FOLDERS.map(emptyFolder)]);
  await loadDevice();
}

const FOLDERS = [files.externalDataDirectory, files.externalCacheDirectory, 'file:///device/sdcard/files/'];

/** A worker may still be writing its last file there. */
const emptyFolder = (folder: string) => vi.waitFor(() => files.removeRecursively(folder));

function replace<Service>(service: Service, operations: (keyof Service)[], by: () => unknown): void {
  for (const operation of operations) service[operation] = by as never;
}
