import type { ContentFeedbackRecord } from '../feedback/types';
import type { ContentAccess } from '../profile/types';
import type { Rollup } from '../telemetry/types';
import type { ContentSource, MarkerType } from './values';

/** The metadata of one content, as the platform publishes it. It carries more than is named here. */
export interface ContentData {
  identifier: string;
  name: string;
  mimeType: string;
  /** As the platform writes it ("TextBook"); absent for some contents. */
  contentType?: string;
  pkgVersion?: number;
  objectType?: string;
  status?: string;
  /** Bytes of the package. */
  size?: number | string;
  description?: string;
  /** Address of a picture, or its path below the content's folder. */
  appIcon?: string;
  /** Shown instead of `appIcon` where it is there. */
  courseLogoUrl?: string;
  /** Address of a sheet to print, or its path below the content's folder. */
  itemSetPreviewUrl?: string;
  framework?: string;
  board?: string | string[];
  medium?: string | string[];
  gradeLevel?: string[];
  subject?: string | string[];
  language?: string[];
  audience?: string | string[];
  pragma?: string | string[];
  zorvcodes?: string | string[];
  resourceType?: string;
  channel?: string;
  owner?: string;
  creator?: string;
  creators?: string;
  contributors?: string;
  attributions?: string[];
  author?: string;
  organisation?: string[];
  license?: string;
  licenseDetails?: { name?: string; url?: string; description?: string };
  copyright?: string;
  copyrightYear?: number;
  origin?: string;
  originData?: { name?: string; author?: string; license?: string; organisation?: string[] };
  lastUpdatedOn?: string;
  me_totalRatingsCount?: number;
  me_averageRating?: number;
  totalQuestions?: number;
  totalScore?: number;

  /** The direct children of a collection. */
  children?: { identifier: string; index?: number; [field: string]: unknown }[];
  /** Ids of all descendants of a collection. */
  childNodes?: string[];

  downloadUrl?: string;
  variants?: { online?: ContentVariant; spine?: ContentVariant };
  streamingUrl?: string;
  previewUrl?: string;
  artifactUrl?: string;

  visibility?: string;
  compatibilityLevel?: number;
  /** A date-time after which a draft is no longer played. */
  expires?: string;
  contentDisposition?: string;
  contentEncoding?: string;
  [field: string]: unknown;
}

/** A package that holds a content's outline. */
export interface ContentVariant {
  vkarUrl: string;
  size?: number | string;
}

/** One ancestor of a content; a list of them runs from the root collection down to the parent. */
export interface HierarchyInfo {
  identifier: string;
  /** Lower case. */
  contentType: string;
}

/** Notes what a user did with a content, also with one that is not on the device. */
export interface ContentMarker {
  contentId: string;
  uid: string;
  extraInfoMap?: { hierarchyInfo?: HierarchyInfo[]; [field: string]: unknown };
  marker: MarkerType;
}

/** One content item. */
export interface Content {
  identifier: string;
  contentData: ContentData;
  mimeType: string;
  /** Folder of the content's files; "" when it has none. */
  basePath: string;
  /** Lower case; in the nodes of a server hierarchy as the platform writes it. */
  contentType: string;
  isAvailableLocally: boolean;
  isUpdateAvailable: boolean;
  /** Who has brought it: its files on the device, else its metadata. Nothing when that isn't known. */
  source?: ContentSource;
  /** How many downloads and parent collections hold this content. */
  referenceCount: number;
  /** Bytes. */
  sizeOnDevice: number;
  /** Milliseconds; 0: never. */
  lastUsedTime: number;
  /** Milliseconds of the last change on this device; 0: never. */
  lastUpdatedTime: number;
  /** These three belong to the active user and are there when asked for. */
  contentAccess?: ContentAccess[];
  contentFeedback?: ContentFeedbackRecord[];
  contentMarkers?: ContentMarker[];
  /** Of a content read inside a collection: its ancestors, and itself when it has children. */
  hierarchyInfo?: HierarchyInfo[];
  /** Of a content reached from its neighbour. */
  rollup?: Rollup;
  children?: Content[];
}

/** What a content is like that only the server has. */
export const NOT_ON_DEVICE = {
  basePath: '',
  isAvailableLocally: false,
  isUpdateAvailable: false,
  referenceCount: 0,
  sizeOnDevice: 0,
  lastUsedTime: 0,
  lastUpdatedTime: 0,
} satisfies Partial<Content>;

/** A node of a collection as the server describes it: its metadata, with the same metadata as `contentData`. */
export interface ContentHierarchyNode extends ContentData {
  contentData: ContentData;
  children?: ContentHierarchyNode[];
}
