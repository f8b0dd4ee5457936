import { fileAddress } from '@platform/files';
import type { ContentRow } from '../content-upkeep/content-rows';
import { parseRecord } from '../util/parse-record';
import { SdkContentUtil } from './content-util';
import { readRecord } from './read-record';
import { type Content, type ContentData, NOT_ON_DEVICE } from './records';
import { ContentSource, State } from './values';

/** A row of `content`, and what a query may have joined to it. The row is empty where only the joined tables know the content. */
export type JoinedContentRow = { [Column in keyof ContentRow]?: ContentRow[Column] | null } & {
  /** From `content_access`. */
  epoch_timestamp?: number | null;
  /** From `content_marker`: the metadata of a content that was opened online. */
  data?: string | null;
};

/** What the server knows better than the package that a content came in. */
const SERVER_FIELDS = [
  'streamingUrl',
  'previewUrl',
  'me_totalRatingsCount',
  'me_averageRating',
  'size',
  'licenseDetails',
] as const;

export const ContentMapper = {
  /** With `shouldConvertBasePath`, `basePath` is an address that a web page can load. */
  mapContentDBEntryToContent(row: JoinedContentRow, shouldConvertBasePath = false): Content {
    const serverData = parse(row.server_data);
    const localData = parse(row.local_data) ?? parse(row.data);
    const contentData = mergeCopies(localData, serverData, row.content_state);
    // Where only a marker knows the content, the columns are empty.
    const isAvailableLocally = row.content_state === State.ARTIFACT_AVAILABLE;
    const known = row.data && localData ? localData : undefined;
    const path = row.path ?? '';
    return {
      identifier: known?.identifier ?? row.identifier ?? '',
      contentData: contentData ?? {
        identifier: row.identifier ?? '',
        name: '',
        mimeType: row.mime_type ?? '',
      },
      mimeType: known?.mimeType ?? row.mime_type ?? '',
      basePath: shouldConvertBasePath ? fileAddress(path) : path,
      contentType: (known && SdkContentUtil.readContentType(known)) ?? row.content_type ?? '',
      isAvailableLocally,
      isUpdateAvailable: SdkContentUtil.isUpdateAvailable(serverData, localData),
      source: serverData && !isAvailableLocally ? ContentSource.PLATFORM : row.source || undefined,
      referenceCount: Number(row.ref_count ?? 0),
      sizeOnDevice: Number(row.size_on_device || serverData?.size || 0),
      lastUsedTime: Number(row.epoch_timestamp ?? 0),
      lastUpdatedTime: row.local_last_updated_on ? Date.parse(row.local_last_updated_on) : 0,
    };
  },

  mapServerResponseToContent(data: ContentData): Content {
    return {
      ...NOT_ON_DEVICE,
      identifier: data.identifier,
      contentData: readRecord(data),
      mimeType: data.mimeType,
      contentType: SdkContentUtil.readContentType(data) ?? '',
      source: ContentSource.PLATFORM,
    };
  },

  /** The metadata as lists show it beside the server's: with the whole path of a picture that is on the device. */
  toListEntry({ contentData, basePath }: Content): ContentData {
    const { appIcon } = contentData;
    return !appIcon || /^https?:/.test(appIcon) ? contentData : { ...contentData, appIcon: basePath + appIcon };
  },
};

function parse(text: string | null | undefined): ContentData | undefined {
  const data = parseRecord<ContentData>(text);
  return data && readRecord(data);
}

function mergeCopies(
  localData: ContentData | undefined,
  serverData: ContentData | undefined,
  state: State | null | undefined,
): ContentData | undefined {
  if (!serverData) return localData;
  if (!localData || state !== State.ARTIFACT_AVAILABLE) return serverData;
  const missing = SERVER_FIELDS.filter((field) => !localData[field]).map((field) => [field, serverData[field]]);
  return { ...localData, ...Object.fromEntries(missing) };
}
