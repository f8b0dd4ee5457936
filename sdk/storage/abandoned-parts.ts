import { files } from '@platform/files';
import { firstValueFrom } from 'rxjs';
import { parseManifest } from '../content-package/read-manifest';
import type { ContentChanges } from '../content-upkeep/content-changes';
import { BOOKS, type ContentRow, OBJECT_TYPE } from '../content-upkeep/content-rows';
import { deletionOf } from '../content-upkeep/delete-rules';
import { SdkContentUtil } from '../content/content-util';
import { FileName, Visibility } from '../content/types';
import type { DbService } from '../db/types';
import { StorageKeys } from '../preference-keys';
import type { SharedPreferences } from '../preferences/types';
import { parseRecord } from '../util/parse-record';

/** Parts with a folder that no book names. */
const UNNAMED = `
  SELECT * FROM content
  WHERE ref_count > 0 AND path <> '' AND visibility = '${Visibility.PARENT}' AND ${OBJECT_TYPE} <> 'Library'
    AND identifier NOT IN (
      SELECT value FROM (SELECT local_data ${BOOKS}) JOIN json_each(local_data, '$.childNodes')
    )`;

/** A book as it came: an update makes another of it. */
const ISSUE = "identifier || ' ' || local_last_updated_on";

/** By identifier, the issue of the book in whose package a part came. */
type Origins = Record<string, string>;

/**
 * Frees lessons that came when their book had gone already. No list shows them, no figure counts them, and no deletion
 * would ever find them.
 */
export class AbandonedParts {
  constructor(
    private readonly db: DbService,
    private readonly preferences: SharedPreferences,
    private readonly changes: ContentChanges,
  ) {}

  /** Answers whether there were any. */
  async free(): Promise<boolean> {
    let hasFreed = false;
    await this.changes.make(async () => {
      const unnamed = await this.db.execute<ContentRow>(UNNAMED);
      const origins = unnamed.length ? await this.findOrigins(unnamed) : undefined;
      const abandoned = origins ? unnamed.filter(({ identifier }) => !origins[identifier]) : [];
      hasFreed = abandoned.length > 0;
      // Whatever was counted, nothing holds them.
      const rows = abandoned.map((row) => ({ ...row, ref_count: 1 }));
      return hasFreed ? deletionOf(rows, { isChildItem: true, isChildContent: false }) : undefined;
    });
    return hasFreed;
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
