import type { CorrelationData, Rollup } from '../telemetry/types';
import type { Content, HierarchyInfo } from './records';
import type { ContentSortCriteria } from './search-types';
import type { ContentDeleteStatus, ContentImportStatus, MarkerType } from './values';

export interface ContentDetailRequest {
  contentId: string;
  attachFeedback?: boolean;
  attachContentAccess?: boolean;
  attachContentMarker?: boolean;
  /** False: the server is not asked for news of a content that is on the device. */
  emitUpdateIfAny?: boolean;
}

/** How contents of the device can be ordered; by their last use only with a `uid`. */
export interface DeviceSortCriteria extends ContentSortCriteria {
  sortAttribute: 'lastUsedOn' | 'localLastUpdatedOn' | 'sizeOnDevice';
}

/** Lists what is on the device, or what a user opened. */
export interface ContentRequest {
  /** Whose records of use are read. */
  uid?: string | string[];
  /** Empty or absent: lessons, textbooks and collections of every kind. */
  contentTypes?: string[];
  /** Any of these. */
  audience?: string[];
  pragma?: string[];
  /** Leaves out what has all of these; when given, `pragma` isn't read. */
  exclPragma?: string[];
  /** Everything but collections, the lessons of downloaded books too. */
  resourcesOnly?: boolean;
  /** What the user opened, newest first, also online; needs `uid`. */
  recentlyViewed?: boolean;
  /** With `recentlyViewed`: only what is on the device. */
  localOnly?: boolean;
  /** Only so many, from the first on. */
  limit?: number;
  /** Absent: last used first, then last updated. */
  sortCriteria?: DeviceSortCriteria[];
  board?: string[];
  medium?: string[];
  grade?: string[];
  zorvcodes?: string[];
  childNodes?: string[];
  /** Attaches the markers too. */
  attachContentAccess?: boolean;
  attachFeedback?: boolean;
}

export interface ChildContentRequest {
  contentId: string;
  /** Where the content was opened: its ancestors, with or without itself. */
  hierarchyInfo?: HierarchyInfo[];
  /** 1: children and their children. 0, -1 or absent: all. */
  level?: number;
  /** Only so many of its own children, from the first on: the rest of a long book is then not read. */
  limit?: number;
}

export interface RelevantContentRequest {
  /** From the root collection to the content's parent. */
  hierarchyInfo: HierarchyInfo[];
  contentIdentifier: string;
  next?: boolean;
  prev?: boolean;
  /** Answers addresses that a web page can load. */
  shouldConvertBasePath?: boolean;
}
export interface RelevantContentResponse {
  next?: { content: Content };
  prev?: { content: Content };
}

export interface ContentMarkerRequest {
  uid: string;
  contentId: string;
  /** The content's metadata as JSON text. */
  data: string;
  marker: MarkerType;
  /** False removes a marker that is there. */
  isMarked: boolean;
  extraInfo?: object;
}

/** One content to download. */
export interface ContentImport {
  contentId: string;
  /** Folder URL that ends in "/". */
  destinationFolder: string;
  /** Whether it is downloaded as a part of a collection. */
  isChildContent: boolean;
  /** The book or course that is being downloaded whole, if this is a part of that. */
  collection?: string;
  correlationData?: CorrelationData[];
  rollUp?: Rollup;
}
export interface ContentImportRequest {
  contentImportArray: ContentImport[];
  /** Mostly "Live". */
  contentStatusArray: string[];
  /** Metadata wanted besides what the download needs. */
  fields?: string[];
  /** A higher number starts earlier; absent: collections before single contents. */
  withPriority?: number;
}
/** A package file to take in. */
export interface VkarImportRequest {
  sourceFilePath: string;
  /** Folder URL that ends in "/". */
  destinationFolder: string;
  isChildContent: boolean;
  correlationData?: CorrelationData[];
  rollUp?: Rollup;
  /** The content that was downloaded; absent for a file from another app. */
  identifier?: string;
}
/** Names of what is on the device now. */
export interface VkarPreview {
  /** Books and lessons that the package would replace, and books of which it brings lessons. */
  changed: string[];
  deleted: string[];
}
export interface ContentImportResponse {
  identifier: string;
  status: ContentImportStatus;
}

export interface ContentExportRequest {
  contentIds: string[];
  /** Folder URL that ends in "/". */
  destinationFolder: string;
  /** Keeps the package in `destinationFolder` instead of the cache. */
  saveLocally?: boolean;
}
export interface ContentExportResponse {
  exportedFilePath: string;
}

export interface ContentDelete {
  contentId: string;
  /** Whether the user deletes it from inside a collection. */
  isChildContent: boolean;
}
export interface ContentDeleteRequest {
  contentDeleteList: ContentDelete[];
}
export interface ContentDeleteResponse {
  identifier: string;
  status: ContentDeleteStatus;
}

export interface ContentSpaceUsageSummaryRequest {
  /** Folders of storage volumes. */
  paths: string[];
}
export interface ContentSpaceUsageSummaryResponse {
  path: string;
  /** Bytes. */
  sizeOnDevice: number;
}
