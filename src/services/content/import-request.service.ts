import { inject, Injectable, signal } from '@angular/core';
import {
  type ContentImport,
  type ContentImportResponse,
  ContentImportStatus,
  type CorrelationData,
  type Rollup,
} from '@sdk';
import { CONTENT_SERVICE, DOWNLOAD_SERVICE, STORAGE_SERVICE } from '@src/config/sdk-tokens';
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

/** Orders downloads, always to the storage that the user has chosen, and takes them back. */
@Injectable({ providedIn: 'root' })
export class ImportRequestService {
  private readonly contents = inject(CONTENT_SERVICE);
  private readonly downloads = inject(DOWNLOAD_SERVICE);
  private readonly storage = inject(STORAGE_SERVICE);
  private readonly withdrawn = signal<ReadonlySet<string>>(new Set());

  /** Whether the platform had no package of it when it was last ordered with a book or course. */
  isWithdrawn(identifier: string): boolean {
    return this.withdrawn().has(identifier);
  }

  /**
   * The orders are in the queue at once, also when the app is closed then. Answers when the server has told which of them it
   * has a package for; their progress comes on the SDK's event bus. An identifier that the server doesn't know has no entry
   * in the answer. `isChild` is true for the lessons of a book or course.
   */
  async importContent(
    identifiers: readonly string[],
    isChild: boolean,
    { statuses = ['Live'], ...context }: ImportContext & { statuses?: string[] } = {},
  ): Promise<ContentImportResponse[]> {
    const contentImportArray = this.getImportContentRequestBody(identifiers, isChild, context);
    const request = { contentImportArray, contentStatusArray: statuses, fields: FIELDS };
    const answers = await firstValueFrom(this.contents.importContent(request));
    if (context.collection) this.noteWithdrawn(identifiers, answers);
    return answers;
  }

  /** Takes a content, or a book with all that was ordered for it alone, back. */
  async cancel(identifier: string): Promise<void> {
    await firstValueFrom(this.downloads.cancel({ identifier }));
  }

  private noteWithdrawn(ordered: readonly string[], answers: ContentImportResponse[]): void {
    const found = answers.filter(({ status }) => status !== ContentImportStatus.NOT_FOUND);
    const offered = new Set(found.map(({ identifier }) => identifier));
    this.withdrawn.update((known) => new Set([...known, ...ordered].filter((each) => !offered.has(each))));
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
