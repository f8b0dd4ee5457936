import { files } from '@platform/files';
import { parseManifest } from '../content-package/read-manifest';
import type { ContentChanges } from '../content-upkeep/content-changes';
import type { ContentRow } from '../content-upkeep/content-rows';
import { deletionOf } from '../content-upkeep/delete-rules';
import { SdkContentUtil } from '../content/content-util';
import { FileName, MimeType, Visibility } from '../content/types';
import type { DbService } from '../db/types';

const OBJECT_TYPE = "coalesce(nullif(local_data, '') ->> 'objectType', '')";

/** What parts can belong to: a download, or a collection of the library, which no list shows either. */
const BOOKS = `
  FROM content
  WHERE ref_count > 0 AND path <> '' AND mime_type = '${MimeType.COLLECTION}'
    AND (visibility = '${Visibility.DEFAULT}' OR ${OBJECT_TYPE} = 'Library')`;

/** Parts with a folder that no book names. */
const UNNAMED = `
  SELECT * FROM content
  WHERE ref_count > 0 AND path <> '' AND visibility = '${Visibility.PARENT}' AND ${OBJECT_TYPE} <> 'Library'
    AND identifier NOT IN (
      SELECT value FROM (SELECT local_data ${BOOKS}) JOIN json_each(local_data, '$.childNodes')
    )`;

/**
 * Frees lessons that came when their book had gone already. No list shows them, no figure counts them, and no deletion
 * would ever find them.
 */
export class AbandonedParts {
  constructor(
    private readonly db: DbService,
    private readonly changes: ContentChanges,
  ) {}

  /** Answers whether there were any. */
  async free(): Promise<boolean> {
    let hasFreed = false;
    await this.changes.make(async () => {
      const unnamed = await this.db.execute<ContentRow>(UNNAMED);
      if (!unnamed.length) return undefined;
      const packaged = await this.readPackages();
      const abandoned = packaged ? unnamed.filter(({ identifier }) => !packaged.has(identifier)) : [];
      hasFreed = abandoned.length > 0;
      // Whatever was counted, nothing holds them.
      const rows = abandoned.map((row) => ({ ...row, ref_count: 1 }));
      return hasFreed ? deletionOf(rows, { isChildItem: true, isChildContent: false }) : undefined;
    });
    return hasFreed;
  }

  /** What came in the packages of books, since a book need not name all of it. Nothing when that isn't known for each. */
  private async readPackages(): Promise<Set<string> | undefined> {
    const books = await this.db.execute<Pick<ContentRow, 'path'>>(`SELECT path ${BOOKS}`);
    const found = new Set<string>();
    for (const { path } of books) {
      try {
        const { archive } = parseManifest(await files.readAsText(SdkContentUtil.getBasePath(path) + FileName.MANIFEST));
        for (const { identifier } of archive.items) found.add(identifier);
      } catch (error) {
        console.error(`The manifest in ${path} could not be read, so no lesson counts as abandoned`, error);
        return undefined;
      }
    }
    return found;
  }
}
