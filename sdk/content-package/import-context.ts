import type { ContentRow } from '../content-upkeep/content-rows';
import { type ContentData, type ContentImportResponse, ContentSource, type VkarImportRequest } from '../content/types';

/** What the steps of one import hand on. */
export interface ImportContentContext extends VkarImportRequest {
  /** Folder of this import alone; ends in "/". New contents are prepared in "content" below it. */
  tmpLocation: string;
  /** The text of the package's manifest. */
  manifest: string;
  manifestVersion?: string;
  /** All that the manifest names. */
  offered: ContentData[];
  /** What is to be taken in, in the manifest's order. */
  items: ContentData[];
  /** The answer to the caller. */
  contentImportResponseList: ContentImportResponse[];
  /** The package's own content; its other items are parts of it. */
  rootIdentifier?: string;
  /** The own content is on the device already in this version or a later one. */
  isRootPresent: boolean;
  /** What the version on the device holds. */
  formerParts: Set<string>;
  /** Of these, the ones that the new version lacks. */
  contentIdsToDelete: Set<string>;
  /** The own content is on the device in a later version, which stays. */
  isOutdated: boolean;
  /** Items whose files in the package can't be read. */
  damaged: Set<string>;
  /** Items with a new folder. */
  prepared: Set<string>;
  /** Lessons of which the package holds no more than their metadata and pictures. */
  outlined: Set<string>;
  /** Of both, the ones that can be played. */
  extracted: Set<string>;
}

/** Where a content's new folder is prepared. */
export const preparedFolder = ({ tmpLocation }: ImportContentContext, identifier: string) =>
  `${tmpLocation}content/${identifier}/`;

/** Whether somebody has passed the package on: the platform sends what was ordered. */
export const isFromFile = ({ identifier }: VkarImportRequest) => !identifier;

/** What the platform sends takes the place of what a file may have brought, whatever version that says it is. */
export const countsMore = (context: VkarImportRequest, { source }: ContentRow) =>
  !isFromFile(context) && source !== ContentSource.PLATFORM;

export function startContext(request: VkarImportRequest, tmpLocation: string): ImportContentContext {
  return {
    ...request,
    tmpLocation,
    manifest: '',
    offered: [],
    items: [],
    contentImportResponseList: [],
    isRootPresent: false,
    isOutdated: false,
    formerParts: new Set(),
    contentIdsToDelete: new Set(),
    damaged: new Set(),
    prepared: new Set(),
    outlined: new Set(),
    extracted: new Set(),
  };
}
