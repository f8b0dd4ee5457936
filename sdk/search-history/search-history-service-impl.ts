/*
 * Stores the searches of the active user and reads them back, newest first. Both methods do their
 * work on subscription: the session is read then, and a second subscription to `addEntry` writes
 * again. Queries and the text looked for are trimmed alike.
 */
import { defer, firstValueFrom, type Observable } from 'rxjs';
import { containing, contains } from '../db/conditions';
import type { DbService } from '../db/types';
import type { ProfileService } from '../profile/types';
import type {
  AddSearchHistoryEntryRequest,
  GetSearchHistoryEntriesRequest,
  SearchEntry,
  SearchHistoryService,
} from './types';

const KEPT_ENTRIES = 10;

export class SearchHistoryServiceImpl implements SearchHistoryService {
  constructor(
    private readonly db: DbService,
    private readonly profiles: ProfileService,
  ) {}

  addEntry({ query, namespace }: AddSearchHistoryEntryRequest): Observable<undefined> {
    return defer(async () => {
      const { uid } = await firstValueFrom(this.profiles.getActiveProfileSession());
      // The table replaces an older entry of the same query.
      await this.db.insert({
        table: 'search_history',
        modelJson: { query: query.trim(), namespace, uid, time_stamp: Date.now() },
      });
      // Runs after the insert, so the new entry counts among those kept. With eleven entries the
      // subquery names the ten newest, and the remaining one is deleted. `_id` settles equal
      // times, in the same way as in `getEntries`.
      await this.db.execute(
        `DELETE FROM search_history WHERE uid = ?1 AND namespace = ?2 AND _id NOT IN (
          SELECT _id FROM search_history WHERE uid = ?1 AND namespace = ?2
          ORDER BY time_stamp DESC, _id DESC LIMIT ?3)`,
        false,
        [uid, namespace, KEPT_ENTRIES],
      );
      return undefined;
    });
  }

  getEntries({ like, limit, namespace }: GetSearchHistoryEntriesRequest): Observable<SearchEntry[]> {
    return defer(async () => {
      const { uid } = await firstValueFrom(this.profiles.getActiveProfileSession());
      // Without `like`, or with blanks only, the text is empty and the filter lets all queries of
      // the place through.
      const text = like?.trim() ?? '';
      return this.db.read<SearchEntry>({
        table: 'search_history',
        columns: ['uid', 'query', 'time_stamp AS timestamp'],
        selection: `uid = ? AND namespace = ? AND ${contains('query')}`,
        selectionArgs: [uid, namespace, containing(text)],
        orderBy: 'time_stamp DESC, _id DESC',
        limit: String(limit),
      });
    });
  }
}
