import { HOLDERS } from '../../content-upkeep/holders';
import { OWN_SIZE } from '../../content-upkeep/size-on-device';
import type { DbStatements } from '../../db/types';
import type { ContentDelete } from '../requests';
import { MimeType, State } from '../values';

/**
 * These contents and all that the books among them name, as far as their files are on the device. What something else holds
 * stays, unless it is a lesson that is itself to be deleted.
 */
const SIZES = `
  WITH
    wanted AS (SELECT value AS identifier FROM json_each(?)),
    kept AS (SELECT part FROM (${HOLDERS}) WHERE holder NOT IN wanted),
    parts AS (
      SELECT identifier FROM wanted
      UNION SELECT part.value FROM wanted JOIN content USING (identifier) JOIN json_each(nullif(local_data, ''), '$.childNodes') part
    )
  SELECT total(size) AS present, total(iif(goes, size, 0)) AS freed FROM (
    SELECT ${OWN_SIZE} AS size,
      identifier NOT IN kept OR identifier IN wanted AND mime_type <> '${MimeType.COLLECTION}' AS goes
    FROM content
    WHERE ref_count > 0 AND path <> '' AND content_state = ${State.ARTIFACT_AVAILABLE} AND identifier IN parts
  )`;

/**
 * The bytes that go when all of these are deleted: what nothing else holds. Books that share lessons free more together than
 * each alone. Nothing while the contents haven't been measured.
 */
export async function measureDeletion(db: DbStatements, entries: ContentDelete[]): Promise<number | undefined> {
  const identifiers = entries.map(({ contentId }) => contentId);
  type Sizes = { present: number; freed: number };
  const [{ present, freed }] = await db.execute<Sizes>(SIZES, false, [JSON.stringify(identifiers)]);
  return present ? freed : undefined;
}
