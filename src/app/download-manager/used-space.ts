import type { ContentService, DeviceInfo, StorageService } from '@sdk';
import { firstValueFrom } from 'rxjs';

/** The bytes that the contents take on the storage in use. */
export async function usedSpace(contents: ContentService, storage: StorageService): Promise<number> {
  const folder = storage.getStorageDestinationDirectoryPath();
  if (!folder) return 0;
  const [summary] = await firstValueFrom(contents.getContentSpaceUsageSummary({ paths: [folder] }));
  return summary?.sizeOnDevice ?? 0;
}

/** The bytes that they take on all storages: a card that was away for a while isn't the one in use. */
export async function spaceOfAll(contents: ContentService, deviceInfo: DeviceInfo): Promise<number> {
  const volumes = await firstValueFrom(deviceInfo.getStorageVolumes());
  const paths = volumes.map(({ info }) => info.contentStoragePath);
  const summary = await firstValueFrom(contents.getContentSpaceUsageSummary({ paths }));
  return summary.reduce((sum, { sizeOnDevice }) => sum + sizeOnDevice, 0);
}
