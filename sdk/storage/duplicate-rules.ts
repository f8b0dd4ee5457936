import type { SdkConfig } from '../config';
import type { ContentRow } from '../content-upkeep/content-rows';
import { SdkContentUtil } from '../content/content-util';
import { Visibility } from '../content/types';
import type { ContentFolder } from './content-folder';
import { ExistingContentAction } from './types';

/** Whether a folder on the destination holds a content that the user would see as a download. */
export function isValidContent({ item, isWhole }: ContentFolder, appConfig: SdkConfig['appConfig']): boolean {
  return (
    isWhole &&
    SdkContentUtil.readVisibility(item) !== Visibility.PARENT &&
    SdkContentUtil.isCompatible(appConfig, SdkContentUtil.readCompatibilityLevel(item)) &&
    !(SdkContentUtil.isDraftContent(item.status) && SdkContentUtil.isExpired(item.expires))
  );
}

/** Whether the source's copy of a content takes the place of the destination's. */
export function replacesDuplicate(row: ContentRow, { item }: ContentFolder, action?: ExistingContentAction): boolean {
  const [source, destination] = [row.local_data, item].map(SdkContentUtil.getVersion);
  switch (action) {
    case ExistingContentAction.KEEP_HIGER_VERSION:
      return source > destination;
    case ExistingContentAction.KEEP_LOWER_VERSION:
      return source < destination;
    case ExistingContentAction.KEEP_SOURCE:
      return source !== destination;
    default:
      return false;
  }
}
