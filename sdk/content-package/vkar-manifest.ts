import { SdkContentUtil } from '../content/content-util';
import { type ContentData, Visibility } from '../content/types';
import { toLocalTimeWithZ } from '../util/dates';
import type { VkarManifest } from './types';

export function generateManifestForArchive(items: ContentData[], ts = toLocalTimeWithZ()): VkarManifest {
  return { id: 'drovan.content.archive', ver: '1.1', ts, archive: { ttl: 24, count: items.length, items } };
}

/** The metadata as it goes into a package: with its origin, and children of others marked as such. */
export function populateItemList(items: ContentData[], deviceId: string): ContentData[] {
  const children = new Set(items.flatMap((item) => SdkContentUtil.getChildContentsIdentifiers(item)));
  return items.map((item) => {
    const copy = structuredClone(item);
    SdkContentUtil.addViralityMetadataIfMissing(copy, deviceId);
    if (children.has(item.identifier)) copy.visibility = Visibility.PARENT;
    return copy;
  });
}
