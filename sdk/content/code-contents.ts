/*
 * Finds contents by a printed code, and then the collections on the device that hold given
 * contents. Both look into text columns of the content table, skip rows with a `ref_count` of 0,
 * and answer entries made by the same mapper.
 */
import type { ContentRow } from '../content-upkeep/content-rows';
import { containing, contains } from '../db/conditions';
import type { DbService } from '../db/types';
import { ContentMapper } from './content-mapper';
import { SdkContentUtil } from './content-util';
import type { ContentData } from './records';
import { Visibility } from './values';

/** What the device knows of the codes that are printed in books. */
export class CodeContents {
  constructor(private readonly db: DbService) {}

  async findContents(zorvcode: string): Promise<ContentData[]> {
    const rows = await this.db.read<ContentRow>({
      table: 'content',
      selection: `ref_count > 0 AND ${contains('zorvcodes')}`,
      selectionArgs: [containing(SdkContentUtil.getContentAttribute(zorvcode))],
    });
    return rows.map(toContentData);
  }

  /** The collections that hold any of these contents, in their order; `childNodes` names those contents alone. */
  async findCollections(identifiers: string[]): Promise<ContentData[]> {
    // The "~" on both sides keeps an identifier from matching a part of a longer one. Collections
    // are sorted by the first wanted content they hold: asked for a and b, a book with only b
    // comes after one with a.
    const rows = await this.db.execute<ContentRow & { held: string }>(
      `SELECT content.*, json_group_array(wanted.value ORDER BY wanted.key) AS held
        FROM json_each(?) wanted JOIN content ON instr(child_nodes, '~' || lower(wanted.value) || '~')
        WHERE visibility = ? AND ref_count > 0
        GROUP BY identifier ORDER BY min(wanted.key), content._id`,
      false,
      [JSON.stringify(identifiers), Visibility.DEFAULT],
    );
    // The collection's full list of children is replaced here, so this entry must not be stored as
    // its record.
    return rows.map((row) => ({ ...toContentData(row), childNodes: JSON.parse(row.held) }));
  }
}

const toContentData = (row: ContentRow) => ContentMapper.toListEntry(ContentMapper.mapContentDBEntryToContent(row));
