import type { ContentData } from './records';

/** Tells how far a content has been passed on between devices. It travels with the metadata in packages. */
interface Virality {
  /** Id of the device that took the content in first. */
  origin?: string;
  transferCount?: number | string;
}

/** Packages of other writers spell the key in the second way. */
const KEYS = ['contentMetadata', 'contentMetaData'];

const metadataOf = (item: ContentData) =>
  KEYS.map((key) => item[key] as { virality?: Virality } | undefined).find((metadata) => metadata);

const viralityOf = (item: ContentData) => metadataOf(item)?.virality;

function ensureVirality(item: ContentData): Virality {
  const metadata = metadataOf(item) ?? (item[KEYS[0]] = {});
  return (metadata.virality ??= {});
}

const toCount = (count: Virality['transferCount']) => Number.parseInt(String(count ?? 0), 10) || 0;

/** Notes in the given metadata that this device takes the content in. */
export function addOrUpdateViralityMetadata(item: ContentData, origin: string): void {
  const isKnown = !!viralityOf(item);
  const virality = ensureVirality(item);
  if (isKnown) virality.transferCount = toCount(virality.transferCount) + 1;
  else Object.assign(virality, { origin, transferCount: 0 });
}

/** Completes the given metadata before this device hands the content on. */
export function addViralityMetadataIfMissing(item: ContentData, origin: string): void {
  const virality = ensureVirality(item);
  virality.origin ||= origin;
  virality.transferCount ||= 0;
}

export const readOriginFromContentMap = (item: ContentData) => viralityOf(item)?.origin ?? '';
export const readTransferCountFromContentMap = (item: ContentData) => toCount(viralityOf(item)?.transferCount);
export const readSizeFromContentMap = (item: ContentData) => item.size ?? '';
