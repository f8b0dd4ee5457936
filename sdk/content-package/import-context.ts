import type { ContentData, ContentImportResponse, VkarImportRequest } from '../content/types';

/** What the steps of one import hand on. */
export interface ImportContentContext extends VkarImportRequest {
  /** Folder of this import alone; ends in "/". New contents are prepared in "content" below it. */
  tmpLocation: string;
  /** The text of the package's manifest. */
  manifest: string;
  manifestVersion?: string;
  /** What is to be taken in, in the manifest's order. */
  items: ContentData[];
  /** The answer to the caller. */
  contentImportResponseList: ContentImportResponse[];
  /** The package's own content; its other items are parts of it. */
  rootIdentifier?: string;
  /** The own content is on the device already in this version or a later one. */
  isRootPresent: boolean;
  /** Children of the version on the device that the new one lacks. */
  contentIdsToDelete: Set<string>;
  /** Children that the version on the device holds already. */
  existedContentIdentifiers: Set<string>;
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

export function startContext(request: VkarImportRequest, tmpLocation: string): ImportContentContext {
  return {
    ...request,
    tmpLocation,
    manifest: '',
    items: [],
    contentImportResponseList: [],
    isRootPresent: false,
    isOutdated: false,
    contentIdsToDelete: new Set(),
    existedContentIdentifiers: new Set(),
    damaged: new Set(),
    prepared: new Set(),
    outlined: new Set(),
    extracted: new Set(),
  };
}
