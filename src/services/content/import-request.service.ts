import { inject, Injectable } from '@angular/core';
import type { ContentImport, ContentImportResponse, CorrelationData, Rollup } from '@sdk';
import { CONTENT_SERVICE, STORAGE_SERVICE } from '@src/config/sdk-tokens';
import { firstValueFrom } from 'rxjs';

/** Where a download belongs. */
export interface ImportContext {
  correlationData?: CorrelationData[];
  /** The place of each content in its book or course, by identifier. */
  rollUpMap?: Record<string, Rollup>;
  /** The book or course that is being downloaded whole with them. */
  collection?: string;
}

/** What the lists of downloads show of a content. */
const FIELDS = ['appIcon', 'name', 'subject', 'size', 'gradeLevel'];

/** Orders downloads, always to the storage that the user has chosen. */
@Injectable({ providedIn: 'root' })
export class ImportRequestService {
  private readonly contents = inject(CONTENT_SERVICE);
  private readonly storage = inject(STORAGE_SERVICE);

  /**
   * Answers when the downloads are queued; their progress comes on the SDK's event bus. An identifier that the server
   * doesn't know has no entry in the answer. `isChild` is true for the lessons of a book or course.
   */
  async importContent(
    identifiers: readonly string[],
    isChild: boolean,
    { statuses = ['Live'], ...context }: ImportContext & { statuses?: string[] } = {},
  ): Promise<ContentImportResponse[]> {
    const contentImportArray = this.getImportContentRequestBody(identifiers, isChild, context);
    return firstValueFrom(
      this.contents.importContent({ contentImportArray, contentStatusArray: statuses, fields: FIELDS }),
    );
  }

  /** Throws while the chosen storage isn't there. */
  getImportContentRequestBody(
    identifiers: readonly string[],
    isChild: boolean,
    { correlationData = [], rollUpMap, collection }: ImportContext = {},
  ): ContentImport[] {
    const destinationFolder = this.storage.getStorageDestinationDirectoryPath();
    if (!destinationFolder) throw new Error("The chosen storage isn't there.");
    return identifiers.map((contentId) => ({
      contentId,
      isChildContent: isChild,
      destinationFolder,
      collection,
      correlationData,
      rollUp: rollUpMap?.[contentId],
    }));
  }
}
