import { firstValueFrom } from 'rxjs';
import type { ContentChanges } from '../content-upkeep/content-changes';
import type { ContentRow } from '../content-upkeep/content-rows';
import { UNHELD } from '../content-upkeep/holders';
import { Visibility } from '../content/types';
import type { DbService } from '../db/types';
import { StorageKeys } from '../preference-keys';
import type { SharedPreferences } from '../preferences/types';
import { ArrayUtil } from '../util/array-util';
import { parseList } from '../util/parse-record';

/** Lessons whose book was lost, or may be away with a card. No list shows them, and no deletion would ever find them. */
export class AbandonedParts {
  constructor(
    private readonly db: DbService,
    private readonly preferences: SharedPreferences,
    private readonly changes: ContentChanges,
  ) {}

  /** Lists them as downloads: nobody has removed them. Answers whether there were any. */
  async settle(isThere: (path: string) => boolean): Promise<boolean> {
    let hasChanged = false;
    await this.changes.make(async () => {
      const unheld = await this.db.execute<ContentRow>(`SELECT * ${UNHELD}`);
      const left = unheld.flatMap(({ identifier, path }) => (isThere(path!) ? identifier : []));
      hasChanged = left.length > 0;
      if (!hasChanged) return undefined;
      const known = parseList<string>(await firstValueFrom(this.preferences.getString(StorageKeys.KEY_LISTED_PARTS)));
      return {
        rows: left.map((identifier) => ({ identifier, visibility: Visibility.DEFAULT })),
        preferences: { [StorageKeys.KEY_LISTED_PARTS]: JSON.stringify(ArrayUtil.deDupe([...(known ?? []), ...left])) },
      };
    });
    return hasChanged;
  }
}
