import { firstValueFrom } from 'rxjs';
import type { ContentService } from '../content/types';
import type { StorageService } from '../storage/types';
import { logFailure } from '../util/log-failure';
import type { KnownCourses } from './known-courses';

/** Fetches the outline of a course again when the platform's list names a newer version than the phone has. */
export class OutlineRenewal {
  /** Each version is ordered once: a list may name one of which there is no package yet. */
  private readonly ordered = new Map<string, number>();

  constructor(
    private readonly known: KnownCourses,
    private readonly contents: ContentService,
    private readonly storage: StorageService,
  ) {}

  /** Settles when the outlines are ordered. Never fails. */
  async follow(userId: string): Promise<void> {
    try {
      const outdated = await this.known.outdated(userId);
      const versions = new Map(outdated.map(({ courseId, content }) => [courseId, Number(content?.['pkgVersion'])]));
      const news = [...versions].filter(([courseId, version]) => this.ordered.get(courseId) !== version);
      const destinationFolder = this.storage.getStorageDestinationDirectoryPath();
      if (!news.length || !destinationFolder) return;
      const contentImportArray = news.map(([contentId]) => ({ contentId, isChildContent: false, destinationFolder }));
      await firstValueFrom(this.contents.importContent({ contentImportArray, contentStatusArray: ['Live'] }));
      for (const [courseId, version] of news) this.ordered.set(courseId, version);
    } catch (error) {
      logFailure('The new outlines of courses were not ordered', error, 'warn');
    }
  }
}
