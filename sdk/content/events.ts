import type { EventsBusEvent } from '../events/types';
import type { ContentData } from './records';

/** Event types of the namespace CONTENT. */
export enum ContentEventType {
  UPDATE = 'UPDATE',
  SERVER_CONTENT_DATA = 'SERVER_CONTENT_DATA',
  IMPORT_COMPLETED = 'IMPORT_COMPLETED',
  CONTENT_EXTRACT_COMPLETED = 'CONTENT_EXTRACT_COMPLETED',
  IMPORT_PROGRESS = 'IMPORT_PROGRESS',
  /** A package was not taken in, because its files or its rows found no room. */
  IMPORT_OUT_OF_SPACE = 'IMPORT_OUT_OF_SPACE',
  COURSE_STATE_UPDATED = 'COURSE_STATE_UPDATED',
}

/** The server has a newer version of a content that is on the device. */
export type ContentUpdateEvent = EventsBusEvent<
  ContentEventType.UPDATE,
  { contentId: string; size: ContentData['size'] }
>;

/** What the server says at present of a content whose details were asked for. */
export type ServerContentDataEvent = EventsBusEvent<
  ContentEventType.SERVER_CONTENT_DATA,
  { contentId: string } & Pick<ContentData, 'streamingUrl' | 'licenseDetails' | 'size'>
>;

/** Tells the events of imports apart that run at the same time. */
interface OfPackage {
  /** As the request has named it. */
  sourceFilePath: string;
}

/** Sent at the start with 0, then for every 20th item and for the last. */
export type ContentImportProgressEvent = EventsBusEvent<
  ContentEventType.IMPORT_PROGRESS,
  { totalCount: number; currentCount: number } & OfPackage
>;

/** What a package did not bring, although its import came to its end. */
interface Shortcomings {
  /** So many of its lessons are damaged; absent for none. */
  damaged?: number;
  /** The device has a later version, and the package had nothing for it. */
  isOutdated?: true;
}

export type ContentImportedEvent = EventsBusEvent<
  ContentEventType.CONTENT_EXTRACT_COMPLETED | ContentEventType.IMPORT_COMPLETED | ContentEventType.IMPORT_OUT_OF_SPACE,
  { contentId: string | undefined } & OfPackage & Shortcomings
>;
