/*
 * Puts the storage figures in order after a start, and passes on usage queries and size updates.
 * The repair has a fixed order: first the interrupted change, then leftover folders, then the
 * measuring.
 */
import { files } from '@platform/files';
import { firstValueFrom } from 'rxjs';
import type { ContentChanges } from '../../content-upkeep/content-changes';
import type { ContentUsageQuery, SizeOnDeviceUpdateTask } from '../../content-upkeep/size-on-device';
import type { Workspaces } from '../../content-upkeep/workspaces';
import type { DeviceInfo } from '../../device/types';
import type { ContentSizes } from '../collaborators';

export class ContentSizesImpl implements ContentSizes {
  constructor(
    private readonly changes: ContentChanges,
    private readonly workspaces: Workspaces,
    private readonly task: SizeOnDeviceUpdateTask,
    private readonly usage: ContentUsageQuery,
    private readonly deviceInfo: DeviceInfo,
  ) {}

  async repair(): Promise<void> {
    // This must end before the leftovers are removed, so that the cleanup doesn't run beside an
    // unfinished change.
    const wasCutOff = await this.changes.finishLastSession();
    const volumes = await firstValueFrom(this.deviceInfo.getStorageVolumes());
    const folders = volumes.map(({ info }) => info.contentStoragePath);
    await this.workspaces.removeLeftovers([...folders, files.externalDataDirectory, files.externalCacheDirectory]);
    // After an interrupted change the sizes are measured anew, even if the last measuring had
    // finished.
    if (wasCutOff || !(await this.task.hasFinished())) await this.task.execute();
  }

  getContentUsageSummary(paths: string[]) {
    return this.usage.getContentUsageSummary(paths);
  }

  updates() {
    return this.task.updates.asObservable();
  }
}
