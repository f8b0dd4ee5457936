import { type ContentRow, countHolders } from '../../content-upkeep/content-rows';
import { afterDeletion } from '../../content-upkeep/delete-rules';
import { OWN_SIZE } from '../../content-upkeep/size-on-device';
import type { DbStatements } from '../../db/types';
import type { ContentDelete } from '../requests';
import { State } from '../values';

type Part = Pick<ContentRow, 'identifier' | 'ref_count' | 'visibility' | 'mime_type' | 'content_state'> & {
  size: number;
};

/** These contents and all that the books among them name, as far as their files are on the device. */
const WITH_PARTS = `
  WITH wanted AS (SELECT value AS identifier FROM json_each(?))
  SELECT identifier, ref_count, visibility, mime_type, content_state, ${OWN_SIZE} AS size
  FROM content
  WHERE ref_count > 0 AND path <> '' AND content_state = ${State.ARTIFACT_AVAILABLE} AND identifier IN (
    SELECT identifier FROM wanted
    UNION SELECT part.value FROM wanted JOIN content USING (identifier) JOIN json_each(nullif(local_data, ''), '$.childNodes') part
  )`;

/**
 * The bytes that go when all of these are deleted: what nothing else holds. Books that share lessons free more together than
 * each alone. Nothing while the contents haven't been measured.
 */
export async function measureDeletion(db: DbStatements, entries: ContentDelete[]): Promise<number | undefined> {
  const wanted = new Map(entries.map((entry) => [entry.contentId, entry]));
  const leaving = [...wanted.keys()];
  const parts = await db.execute<Part>(WITH_PARTS, false, [JSON.stringify(leaving)]);
  const identifiers = parts.map(({ identifier }) => identifier);
  const before = await countHolders(db, identifiers, []);
  const after = await countHolders(db, identifiers, leaving);

  const goes = (part: Part) => {
    const others = after.get(part.identifier) ?? 0;
    const given = Math.max(1, (before.get(part.identifier) ?? 0) - others);
    // As the last one that gives it up finds it.
    const row = { ...part, ref_count: Math.max(part.ref_count, others + given) - (given - 1) };
    const entry = wanted.get(part.identifier);
    const remains = afterDeletion(row, { isChildItem: !entry, isChildContent: !!entry?.isChildContent });
    return remains.content_state === State.ONLY_SPINE;
  };
  const sum = (list: Part[]) => list.reduce((total, { size }) => total + size, 0);
  return sum(parts) ? sum(parts.filter(goes)) : undefined;
}
