import { catchError, defer, EMPTY, map, merge, type Observable } from 'rxjs';
import type { DownloadRequest } from '../download/types';
import type { ChildContentsHandler } from './child-contents-handler';
import type {
  ContentDeleteQueue,
  ContentDeletion,
  ContentExporter,
  ContentPreviewer,
  ContentSizes,
} from './collaborators';
import type { ContentDownloads } from './content-downloads';
import type { ContentList } from './content-list';
import type { ContentMarkerHandler } from './content-marker-handler';
import type { ContentSearch } from './content-search';
import type { GetContentDetailsHandler } from './get-content-details-handler';
import type { GetContentHeirarchyHandler } from './get-content-heirarchy-handler';
import type { TextbookPage } from './textbook-page';
import type * as types from './types';

/** The one door to contents: who does the work stands in the constructor. */
export class ContentServiceImpl implements types.ContentService {
  constructor(
    private readonly details: GetContentDetailsHandler,
    private readonly hierarchy: GetContentHeirarchyHandler,
    private readonly list: ContentList,
    private readonly children: ChildContentsHandler,
    private readonly search: ContentSearch,
    private readonly textbooks: TextbookPage,
    private readonly markers: ContentMarkerHandler,
    private readonly downloads: ContentDownloads,
    private readonly previewer: ContentPreviewer,
    private readonly exporter: ContentExporter,
    private readonly deletion: ContentDeletion,
    private readonly deleteQueue: ContentDeleteQueue,
    private readonly sizes: ContentSizes,
  ) {}

  onInit(): Observable<unknown> {
    return defer(() => {
      this.downloads.takeCompleted();
      const repaired = defer(async () => {
        await this.sizes.repair();
        await this.downloads.finishImports();
      }).pipe(
        catchError((error) => {
          console.error('What the last session left unfinished is left to the next start', error);
          return EMPTY;
        }),
      );
      return merge(this.deleteQueue.watch(), this.downloads.resumeOrders(), repaired);
    });
  }

  //#region Reading
  getContentDetails(request: types.ContentDetailRequest) {
    return defer(() => this.details.handle(request));
  }
  getContentHeirarchy(request: Pick<types.ContentDetailRequest, 'contentId'>) {
    return defer(() => this.hierarchy.handle(request));
  }
  getStoredMimeTypes() {
    return defer(() => this.list.getStoredMimeTypes());
  }
  getContents(request: types.ContentRequest) {
    return defer(() => this.list.getContents(request));
  }
  getChildContents(request: types.ChildContentRequest) {
    return defer(() => this.children.getChildContents(request));
  }
  getRelevantContent(request: types.RelevantContentRequest) {
    return defer(() => this.children.getRelevantContent(request));
  }
  nextContent(hierarchyInfo: types.HierarchyInfo[], contentIdentifier: string, shouldConvertBasePath?: boolean) {
    const request = { hierarchyInfo, contentIdentifier, shouldConvertBasePath, next: true };
    return this.getRelevantContent(request).pipe(map(({ next }) => next?.content));
  }
  prevContent(hierarchyInfo: types.HierarchyInfo[], contentIdentifier: string, shouldConvertBasePath?: boolean) {
    const request = { hierarchyInfo, contentIdentifier, shouldConvertBasePath, prev: true };
    return this.getRelevantContent(request).pipe(map(({ prev }) => prev?.content));
  }
  //#endregion

  //#region Searching
  searchContent(criteria: types.ContentSearchCriteria, storedRequest?: types.StoredSearchRequest) {
    return defer(() => this.search.searchContent(criteria, storedRequest));
  }
  searchContentGroupedByPageSection(criteria: types.ContentSearchCriteria) {
    return defer(() => this.textbooks.load(criteria));
  }
  //#endregion

  //#region Packages
  importContent(request: types.ContentImportRequest) {
    return defer(() => this.downloads.importContent(request));
  }
  onDownloadCompletion(request: DownloadRequest) {
    return this.downloads.onDownloadCompletion(request);
  }
  cancelImport(contentId: string) {
    return this.cancelDownload(contentId);
  }
  cancelDownload(contentId: string) {
    return this.downloads.cancel(contentId);
  }
  importVkar(request: types.VkarImportRequest) {
    return defer(() => this.downloads.importVkar(request));
  }
  previewVkar(sourceFilePath: string) {
    return defer(() => this.previewer.previewVkar(sourceFilePath));
  }
  exportContent(request: types.ContentExportRequest) {
    return defer(async () => {
      // What is still on its way here would never reach the other device.
      await this.downloads.finishImports();
      return this.exporter.exportContent(request);
    });
  }
  //#endregion

  //#region Deleting
  deleteContent(request: types.ContentDeleteRequest) {
    return defer(() => this.deletion.deleteContent(request));
  }
  measureDeletion(request: types.ContentDeleteRequest) {
    return defer(() => this.deletion.measure(request));
  }
  enqueueContentDelete({ contentDeleteList }: types.ContentDeleteRequest) {
    return defer(async () => void (await this.deleteQueue.add(contentDeleteList)));
  }
  getContentDeleteQueue() {
    return this.deleteQueue.changes();
  }
  clearContentDeleteQueue() {
    return defer(async () => void (await this.deleteQueue.clear()));
  }
  //#endregion

  setContentMarker(request: types.ContentMarkerRequest) {
    return defer(() => this.markers.setContentMarker(request));
  }
  getContentSpaceUsageSummary({ paths }: types.ContentSpaceUsageSummaryRequest) {
    return defer(() => this.sizes.getContentUsageSummary(paths));
  }
  getSizeUpdates() {
    return this.sizes.updates();
  }

  getDownloadState(): never {
    throw new Error('Not Implemented yet');
  }
  subscribeForImportStatus(): never {
    throw new Error('Not Implemented yet');
  }
}
