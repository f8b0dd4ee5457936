import type { Observable } from 'rxjs';
import type { DownloadCompleteDelegate } from '../download/types';
import { SdkError } from '../errors';
import type { Content, ContentHierarchyNode, HierarchyInfo } from './records';
import type {
  ChildContentRequest,
  ContentDelete,
  ContentDeleteRequest,
  ContentDeleteResponse,
  ContentDetailRequest,
  ContentExportRequest,
  ContentExportResponse,
  ContentImportRequest,
  ContentImportResponse,
  ContentMarkerRequest,
  ContentRequest,
  ContentSpaceUsageSummaryRequest,
  ContentSpaceUsageSummaryResponse,
  RelevantContentRequest,
  RelevantContentResponse,
  VkarImportRequest,
  VkarPreview,
} from './requests';
import type {
  ContentsGroupedByPageSection,
  ContentSearchCriteria,
  ContentSearchResult,
  StoredSearchRequest,
} from './search-types';

export * from './events';
export * from './records';
export * from './requests';
export * from './search-types';
export * from './values';

/** A collection was asked for as it is on the device, but isn't there. */
export class ContentNotOnDeviceError extends SdkError {
  constructor(contentId: string) {
    super(`There is no ${contentId} on this device`, 'CONTENT_NOT_ON_DEVICE');
  }
}

/** Finds, reads, downloads, shares and deletes contents. */
export interface ContentService extends DownloadCompleteDelegate {
  /** Takes in finished downloads and works through the delete queue while it is subscribed; never completes. */
  onInit(): Observable<unknown>;

  /** From the device when it is there, and then the server is asked for news behind the scenes; else from the server. */
  getContentDetails(request: ContentDetailRequest): Observable<Content>;
  /** The whole tree of a collection, from the server. */
  getContentHeirarchy(request: Pick<ContentDetailRequest, 'contentId'>): Observable<ContentHierarchyNode>;
  getContents(request: ContentRequest): Observable<Content[]>;
  /** The tree of a collection on the device. Fails with `ContentNotOnDeviceError`. */
  getChildContents(request: ChildContentRequest): Observable<Content>;
  /** The lesson after this one in the book on the device, if any. */
  nextContent(
    hierarchyInfo: HierarchyInfo[],
    contentIdentifier: string,
    shouldConvertBasePath?: boolean,
  ): Observable<Content | undefined>;
  prevContent(
    hierarchyInfo: HierarchyInfo[],
    contentIdentifier: string,
    shouldConvertBasePath?: boolean,
  ): Observable<Content | undefined>;
  getRelevantContent(request: RelevantContentRequest): Observable<RelevantContentResponse>;

  /** With a stored request, only the language is read from the criteria. */
  searchContent(criteria: ContentSearchCriteria, storedRequest?: StoredSearchRequest): Observable<ContentSearchResult>;
  /** Textbooks of the device and of the server by subject; those of the device alone while there is no connection. */
  searchContentGroupedByPageSection(criteria: ContentSearchCriteria): Observable<ContentsGroupedByPageSection>;

  /** Queues the packages for download. Contents that the server doesn't have get no entry in the answer. */
  importContent(request: ContentImportRequest): Observable<ContentImportResponse[]>;
  /** Takes in a package file. Never fails: the answer says what went wrong, and is empty when nothing did. */
  importVkar(request: VkarImportRequest): Observable<ContentImportResponse[]>;
  /** What `importVkar` would change on the device: nothing for a file that it can't take in. */
  previewVkar(sourceFilePath: string): Observable<VkarPreview>;
  cancelImport(contentId: string): Observable<undefined>;
  cancelDownload(contentId: string): Observable<undefined>;
  exportContent(request: ContentExportRequest): Observable<ContentExportResponse>;

  deleteContent(request: ContentDeleteRequest): Observable<ContentDeleteResponse[]>;
  /**
   * The bytes that would go if all of these were deleted: what nothing else on the device holds. Nothing when their sizes
   * aren't known.
   */
  measureDeletion(request: ContentDeleteRequest): Observable<number | undefined>;
  /** Deletes the contents one by one behind the scenes, after a restart too. */
  enqueueContentDelete(request: ContentDeleteRequest): Observable<undefined>;
  /** What is still to be deleted, at once and after each change; never completes. */
  getContentDeleteQueue(): Observable<ContentDelete[]>;
  clearContentDeleteQueue(): Observable<undefined>;

  /** The MIME types of the lessons that are on the device, each once. */
  getStoredMimeTypes(): Observable<string[]>;

  /** Emits false when nothing was written. */
  setContentMarker(request: ContentMarkerRequest): Observable<boolean>;
  getContentSpaceUsageSummary(request: ContentSpaceUsageSummaryRequest): Observable<ContentSpaceUsageSummaryResponse[]>;
  /** Emits when contents have come or gone and the sizes of books were added up anew; never completes. */
  getSizeUpdates(): Observable<void>;

  /** Not available: both throw. */
  getDownloadState(): never;
  subscribeForImportStatus(): never;
}
