import type { Observable } from 'rxjs';
import type {
  ContentDelete,
  ContentDeleteRequest,
  ContentDeleteResponse,
  ContentExportRequest,
  ContentExportResponse,
  ContentImportResponse,
  ContentSpaceUsageSummaryResponse,
  VkarImportRequest,
  VkarPreview,
} from './requests';

// What the content service leaves to others. `ContentService` says how each operation behaves.

export interface ContentImporter {
  /** The package of a download that was taken in before the app was stopped isn't taken in twice. */
  importVkar(request: VkarImportRequest, downloadId?: string): Promise<ContentImportResponse[]>;
  /** Brings the pictures that outlines have left for later. */
  finishOutlines(): Promise<void>;
}

export interface ContentPreviewer {
  previewVkar(sourceFilePath: string): Promise<VkarPreview>;
}

export interface ContentExporter {
  exportContent(request: ContentExportRequest): Promise<ContentExportResponse>;
}

export interface ContentDeletion {
  /** A deletion that was carried out under this ticket before the app was stopped isn't carried out twice. */
  deleteContent(request: ContentDeleteRequest, ticket?: string): Promise<ContentDeleteResponse[]>;
  measure(request: ContentDeleteRequest): Promise<number | undefined>;
}

export interface ContentDeleteQueue {
  /** Deletes what is queued, one content after the other, while it is subscribed; never completes. */
  watch(): Observable<unknown>;
  add(entries: ContentDelete[]): Promise<void>;
  clear(): Promise<void>;
  /** What is queued, at once and after each change; never completes. */
  changes(): Observable<ContentDelete[]>;
}

export interface ContentSizes {
  /** Measures again when the last measuring was cut off. */
  repair(): Promise<void>;
  getContentUsageSummary(paths: string[]): Promise<ContentSpaceUsageSummaryResponse[]>;
  updates(): Observable<void>;
}
