import { downloadManager } from '@platform/downloads';
import { DownloadKeys } from '../preference-keys';
import { SharedPreferencesSetCollection } from '../preferences/shared-preferences-set-collection';
import type { SharedPreferences } from '../preferences/types';
import { logFailure } from '../util/log-failure';
import type { RunningDownload } from './download-lane';

type Begun = Pick<RunningDownload, 'identifier' | 'downloadId'>;

/** What the device was given to download. It goes on with that after a restart, also when others come first in the queue then. */
export class BegunDownloads {
  private readonly list: SharedPreferencesSetCollection<Begun>;

  constructor(preferences: SharedPreferences) {
    const { KEY_BEGUN_DOWNLOADS } = DownloadKeys;
    const latest = (_: Begun, added: Begun) => added;
    this.list = new SharedPreferencesSetCollection(preferences, KEY_BEGUN_DOWNLOADS, (each) => each.identifier, latest);
  }

  async note({ identifier, downloadId }: Begun): Promise<void> {
    await this.list.add({ identifier, downloadId }).catch((error) => logFailure('A download was not noted', error));
  }

  /** For contents that leave the queue. Those that are `stopped` already are only forgotten. */
  async end(identifiers: ReadonlySet<string>, stopped: readonly string[]): Promise<void> {
    try {
      const begun = (await this.list.asList()).filter(({ identifier }) => identifiers.has(identifier));
      for (const { downloadId } of begun) if (!stopped.includes(downloadId)) await downloadManager.remove(downloadId);
      if (begun.length) await this.list.removeAll(begun);
    } catch (error) {
      logFailure('What the device has begun to download was not stopped', error);
    }
  }
}
