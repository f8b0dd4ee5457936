import type { ContentData } from '../content/records';
import { MimeType, State, Visibility } from '../content/values';
import type { DbStatements } from '../db/types';
import { parseRecord } from '../util/parse-record';
import type { ContentRow } from './content-rows';

/** What was downloaded by itself: it is in the lists, or it belongs to the library, which no list shows. */
export function isDownload(row: Pick<ContentRow, 'visibility' | 'content_state' | 'local_data'>): boolean {
  if (row.visibility === Visibility.DEFAULT) return true;
  if (row.content_state !== State.ARTIFACT_AVAILABLE) return false;
  const { objectType, visibility } = parseRecord<ContentData>(row.local_data) ?? {};
  return objectType === 'Library' && visibility !== Visibility.PARENT;
}

/** The same as a condition. */
const IS_DOWNLOAD = `(
    visibility = '${Visibility.DEFAULT}'
    OR content_state = ${State.ARTIFACT_AVAILABLE} AND iif(json_valid(local_data),
      local_data ->> 'objectType' IS 'Library' AND local_data ->> 'visibility' IS NOT '${Visibility.PARENT}', 0)
  )`;

/** What parts can belong to. */
export const BOOKS = `
  FROM content
  WHERE mime_type = '${MimeType.COLLECTION}' AND path <> '' AND json_valid(local_data) AND ${IS_DOWNLOAD}`;

/** The `part`s that books name, each with its `holder`. */
const NAMED = `
  SELECT identifier AS holder, value AS part
  FROM (SELECT identifier, local_data ${BOOKS}) JOIN json_each(local_data, '$.childNodes')
  WHERE type = 'text'`;

/** A download holds itself, and a book what it names. */
export const HOLDERS = `
  SELECT identifier AS holder, identifier AS part FROM content WHERE ${IS_DOWNLOAD}
  UNION ${NAMED}`;

/** Lessons that can be played, although no list and no book shows them. */
export const UNHELD = `
  FROM content
  WHERE content_state = ${State.ARTIFACT_AVAILABLE} AND size_on_device > 0 AND mime_type <> '${MimeType.COLLECTION}'
    AND path <> '' AND identifier NOT IN (SELECT part FROM (${HOLDERS}))`;

/** Notes how many hold each content. Nobody else writes this: it follows from what is a download, and what books name. */
export async function countHolders(db: DbStatements): Promise<void> {
  await db.execute(`
    WITH held AS MATERIALIZED (SELECT part, count(*) AS holders FROM (${HOLDERS}) GROUP BY part)
    UPDATE content SET ref_count = now.holders
    FROM (SELECT identifier, coalesce(holders, 0) AS holders FROM content LEFT JOIN held ON part = identifier) now
    WHERE now.identifier = content.identifier AND ref_count <> now.holders`);
}
