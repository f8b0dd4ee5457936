import { files } from '@platform/files';
import { firstValueFrom } from 'rxjs';
import { parseManifest } from '../content-package/read-manifest';
import type { ContentChanges } from '../content-upkeep/content-changes';
import { BOOKS, type ContentRow, OBJECT_TYPE } from '../content-upkeep/content-rows';
import { deletionOf } from '../content-upkeep/delete-rules';
import { SdkContentUtil } from '../content/content-util';
import { FileName, MimeType, State, Visibility } from '../content/types';
import type { DbService } from '../db/types';
import { StorageKeys } from '../preference-keys';
import type { SharedPreferences } from '../preferences/types';
import { ArrayUtil } from '../util/array-util';
import { parseList, parseRecord } from '../util/parse-record';

/** Parts with a folder that no book names. */
const UNNAMED = `
  SELECT * FROM content
  WHERE path <> '' AND visibility = '${Visibility.PARENT}' AND ${OBJECT_TYPE} <> 'Library'
    AND identifier NOT IN (
      SELECT value FROM (SELECT local_data ${BOOKS}) JOIN json_each(local_data, '$.childNodes')
    )`;

/** Lessons that can be played. */
const PLAYABLE = `
  content_state = ${State.ARTIFACT_AVAILABLE} AND size_on_device > 0 AND mime_type <> '${MimeType.COLLECTION}'`;

/** A book as it came: an update makes another of it. */
const ISSUE = "identifier || ' ' || local_last_updated_on";

/** By identifier, the issue of the book in whose package a part came. */
type Origins = Record<string, string>;

/** Lessons that no book holds any more. No list shows them, no figure counts them, and no deletion would ever find them. */
export class AbandonedParts {
  constructor(
    private readonly db: DbService,
    private readonly preferences: SharedPreferences,
    private readonly changes: ContentChanges,
  ) {}

  /**
   * Frees those that came when their book had gone already. One whose book was lost, or may be away with a card, is listed as
   * a download: nobody has removed it. Answers whether there were any.
   */
  async settle(isAllThere: boolean, isThere: (path: string) => boolean): Promise<boolean> {
    let hasChanged = false;
    await this.changes.make(async () => {
      const wanted = isAllThere ? `(ref_count > 0 OR ${PLAYABLE})` : PLAYABLE;
      const unnamed = await this.db.execute<ContentRow>(`${UNNAMED} AND ${wanted}`);
      const origins = unnamed.length ? await this.findOrigins(unnamed) : undefined;
      const unheld = origins ? unnamed.filter(({ identifier, path }) => !origins[identifier] && isThere(path!)) : [];
      hasChanged = unheld.length > 0;
      if (!hasChanged) return undefined;
      const isAbandoned = ({ ref_count }: ContentRow) => isAllThere && ref_count > 0;
      // Whatever was counted, nothing holds them.
      const abandoned = unheld.filter(isAbandoned).map((row) => ({ ...row, ref_count: 1 }));
      const deletion = deletionOf(abandoned, { isChildItem: true, isChildContent: false });
      const left = unheld.filter((row) => !isAbandoned(row)).map(({ identifier }) => identifier);
      const listed = left.map((identifier) => ({ identifier, ref_count: 1, visibility: Visibility.DEFAULT }));
      const known = parseList<string>(await firstValueFrom(this.preferences.getString(StorageKeys.KEY_LISTED_PARTS)));
      return {
        ...deletion,
        rows: [...deletion.rows, ...listed],
        preferences: { [StorageKeys.KEY_LISTED_PARTS]: JSON.stringify(ArrayUtil.deDupe([...(known ?? []), ...left])) },
      };
    });
    return hasChanged;
  }

  /**
   * A book need not name all that its package brings. Its manifest does, and what was found there is remembered, or each start
   * would read those of all books. Nothing when one of them can't be read.
   */
  private async findOrigins(unnamed: ContentRow[]): Promise<Origins | undefined> {
    const books = await this.db.execute<{ issue: string; path: string }>(`SELECT ${ISSUE} AS issue, path ${BOOKS}`);
    const issues = new Set(books.map(({ issue }) => issue));
    const stored = await firstValueFrom(this.preferences.getString(StorageKeys.KEY_PART_ORIGINS));
    const known = parseRecord<Origins>(stored) ?? {};
    if (unnamed.every(({ identifier }) => issues.has(known[identifier]))) return known;

    const wanted = new Set(unnamed.map(({ identifier }) => identifier));
    const found: Origins = {};
    for (const { issue, path } of books) {
      try {
        const { archive } = parseManifest(await files.readAsText(SdkContentUtil.getBasePath(path) + FileName.MANIFEST));
        for (const { identifier } of archive.items) if (wanted.has(identifier)) found[identifier] = issue;
      } catch (error) {
        console.error(`The manifest in ${path} could not be read, so no lesson counts as abandoned`, error);
        return undefined;
      }
    }
    await firstValueFrom(this.preferences.putString(StorageKeys.KEY_PART_ORIGINS, JSON.stringify(found)));
    return found;
  }
}
