import { concatMap, defer, map, type Observable, switchMap } from 'rxjs';
import { ContentKeys } from '../../preference-keys';
import { SharedPreferencesSetCollection } from '../../preferences/shared-preferences-set-collection';
import type { SharedPreferences } from '../../preferences/types';
import { generateUniqueId } from '../../util/unique-id';
import type { ContentDeleteQueue, ContentDeletion } from '../collaborators';
import type { ContentDelete } from '../requests';

/** The ticket tells an entry that is repeated after an interruption from a new wish to delete the same content. */
type Entry = ContentDelete & { ticket?: string };

export class ContentDeleteQueueImpl implements ContentDeleteQueue {
  private readonly queue: SharedPreferencesSetCollection<Entry>;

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
    return defer(() => this.queue.dropDamaged()).pipe(
      switchMap(() => this.changes()),
      // Each removal is a change, and so leads to the next entry.
      concatMap(() => this.deleteFirst()),
    );
  }

  async add(entries: ContentDelete[]): Promise<void> {
    try {
      await this.queue.addAll(entries.map((entry) => ({ ...entry, ticket: generateUniqueId() })));
    } catch (error) {
      console.warn('There is no room for the queue, so its contents are deleted at once', error);
      await this.deletion.deleteContent({ contentDeleteList: entries });
    }
  }

  clear(): Promise<void> {
    return this.queue.clear();
  }

  changes(): Observable<ContentDelete[]> {
    return this.queue
      .asListChanges()
      .pipe(map((entries) => entries.map(({ contentId, isChildContent }) => ({ contentId, isChildContent }))));
  }

  /** An entry that fails leaves the queue too: the screen waits until it is empty. */
  private async deleteFirst(): Promise<void> {
    const [entry] = await this.queue.asList();
    if (!entry) return;
    try {
      await this.deletion.deleteContent({ contentDeleteList: [entry] }, entry.ticket);
    } catch (error) {
      console.error(`${entry.contentId} could not be deleted`, error);
    }
    await this.queue
      .remove(entry)
      .catch((error) => console.error(`${entry.contentId} stays in the delete queue`, error));
  }
}
