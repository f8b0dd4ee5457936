import type { ContentService, StorageService } from '@sdk';
import { firstValueFrom } from 'rxjs';

/** The bytes that the contents take on the storage in use. */
export async function usedSpace(contents: ContentService, storage: StorageService): Promise<number> {
  const folder = storage.getStorageDestinationDirectoryPath();
  if (!folder) return 0;
  const [summary] = await firstValueFrom(contents.getContentSpaceUsageSummary({ paths: [folder] }));
  return summary?.sizeOnDevice ?? 0;
}
