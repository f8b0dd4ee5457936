import { type ContentSource, type State, Visibility } from '../content/values';
import { oneOf } from '../db/conditions';
import { QueryBuilder } from '../db/query-builder';
import type { DbStatements } from '../db/types';
import { toAttributeText } from '../util/attribute-text';

/** A row of the table `content`. Lists are kept as `toAttributeText` writes them. */
export type ContentRow = {
  identifier: string;
  /** The server's latest metadata as JSON text; "" or null when it was never asked. */
  server_data: string | null;
  /** The metadata that came with the content's files, as JSON text. */
  local_data: string | null;
  mime_type: string;
  /** Folder of the content's files, without "file://". */
  path: string | null;
  /** "Default" for a download of its own, which alone has a place in the lists. */
  visibility: string;
  server_last_updated_on: string | null;
  local_last_updated_on: string | null;
  /** How many hold the content. It follows from the other columns, and only `countHolders` writes it. */
  ref_count: number;
  content_state: State;
  /** Lower case. */
  content_type: string;
  audience: string;
  /** Bytes. */
  size_on_device: number;
  pragma: string;
  board: string;
  medium: string;
  grade: string;
  manifest_version: string | null;
  zorvcodes: string;
  child_nodes: string;
  /** Who has brought the files. "" or null when that isn't known: a former version of the app doesn't note it. */
  source?: ContentSource | '' | null;
};

export async function fetchFromDB(db: DbStatements, contentId: string): Promise<ContentRow | undefined> {
  const thisContent = new QueryBuilder().where('identifier = ?').args([contentId]).end().build();
  const [row] = await db.read<ContentRow>({ table: 'content', ...thisContent, limit: '1' });
  return row;
}

export function fetchFromDBForAll(db: DbStatements, identifiers: string[]): Promise<ContentRow[]> {
  return db.read<ContentRow>({
    table: 'content',
    selection: oneOf('identifier'),
    selectionArgs: [JSON.stringify(identifiers)],
  });
}

export async function fetchByIdentifier(db: DbStatements, identifiers: string[]): Promise<Map<string, ContentRow>> {
  const rows = await fetchFromDBForAll(db, identifiers);
  return new Map(rows.map((row) => [row.identifier, row]));
}

/** The contents that something on the device still holds: all of them, or those of the list, latest change first. */
export function findAllContents(db: DbStatements, identifiers?: string[]): Promise<ContentRow[]> {
  const held = 'ref_count > 0';
  if (!identifiers) return db.read<ContentRow>({ table: 'content', selection: held });
  return db.read<ContentRow>({
    table: 'content',
    selection: `${oneOf('identifier')} AND ${held}`,
    selectionArgs: [JSON.stringify(identifiers)],
    orderBy: 'local_last_updated_on DESC, server_last_updated_on DESC',
  });
}

/** Those of the contents that a download has among its descendants. The download `except` doesn't count. */
export async function findHeld(db: DbStatements, identifiers: string[], except = ''): Promise<Set<string>> {
  if (!identifiers.length) return new Set();
  const held = await db.execute<{ key: number }>(
    `SELECT part.key FROM json_each(?) part WHERE EXISTS (
       SELECT 1 FROM content
       WHERE ref_count > 0 AND visibility = ? AND identifier != ? AND instr(child_nodes, part.value)
     )`,
    false,
    [JSON.stringify(identifiers.map(toAttributeText)), Visibility.DEFAULT, except],
  );
  return new Set(held.map(({ key }) => identifiers[key]));
}

/** The downloads that have one of these contents among their descendants. */
export function findCollectionsWith(db: DbStatements, identifiers: string[]): Promise<ContentRow[]> {
  return db.execute<ContentRow>(
    `SELECT * FROM content WHERE ref_count > 0 AND visibility = ?
       AND EXISTS (SELECT 1 FROM json_each(?) part WHERE instr(child_nodes, part.value))`,
    false,
    [Visibility.DEFAULT, JSON.stringify(identifiers.map(toAttributeText))],
  );
}
