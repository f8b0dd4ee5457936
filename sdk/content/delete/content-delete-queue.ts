import { concatMap, type Observable } from 'rxjs';
import { ContentKeys } from '../../preference-keys';
import { SharedPreferencesSetCollection } from '../../preferences/shared-preferences-set-collection';
import type { SharedPreferences } from '../../preferences/types';
import type { ContentDeleteQueue, ContentDeletion } from '../collaborators';
import type { ContentDelete } from '../requests';

export class ContentDeleteQueueImpl implements ContentDeleteQueue {
  private readonly queue: SharedPreferencesSetCollection<ContentDelete>;

  constructor(
    preferences: SharedPreferences,
    private readonly deletion: ContentDeletion,
  ) {
    this.queue = new SharedPreferencesSetCollection(
      preferences,
      ContentKeys.KEY_CONTENT_DELETE_REQUEST_LIST,
      ({ contentId }) => contentId,
    );
  }

  watch(): Observable<unknown> {
    // Each removal is a change, and so leads to the next entry.
    return this.changes().pipe(concatMap(() => this.deleteFirst()));
  }

  add(entries: ContentDelete[]): Promise<void> {
    return this.queue.addAll(entries);
  }

  clear(): Promise<void> {
    return this.queue.clear();
  }

  changes(): Observable<ContentDelete[]> {
    return this.queue.asListChanges();
  }

  /** An entry that fails leaves the queue too: the screen waits until it is empty. */
  private async deleteFirst(): Promise<void> {
    const [entry] = await this.queue.asList();
    if (!entry) return;
    try {
      await this.deletion.deleteContent({ contentDeleteList: [entry] });
    } catch (error) {
      console.error(`${entry.contentId} could not be deleted`, error);
    }
    await this.queue.remove(entry);
  }
}
