import { makePlain } from '../content-package/plain-metadata';
import { parseRecord } from '../util/parse-record';
import type { ContentData } from './records';

/**
 * Brings the metadata of a content, as the platform, a partner or a stored row has it, into the form that all readers rely on.
 * Changes it in place: a long book has a thousand of them.
 */
export function readRecord<Data extends ContentData>(written: Data): Data {
  const data: ContentData = written;
  makePlain(data);
  // Many services write null for what is empty, which no reader expects.
  for (const name in data) if (data[name] === null) data[name] = undefined;
  // That of a copied content is JSON text.
  if (typeof data.originData === 'string') data.originData = parseRecord(data.originData);
  return written;
}

/** The same for a list of them, which may be missing. What names no content can't be opened, and is left out. */
export const readRecords = <Data extends ContentData>(written: unknown): Data[] =>
  Array.isArray(written) ? written.filter((each) => each?.identifier).map((each) => readRecord<Data>(each)) : [];

/** What an answered search can be narrowed by. Values without a name can't be offered. */
export function readFacets<Value extends { name: string }>(written: unknown): { name: string; values: Value[] }[] {
  const facets = Array.isArray(written) ? written.filter((each) => each?.name) : [];
  return facets.map(({ name, values }) => ({
    name,
    values: Array.isArray(values) ? values.filter((each) => each?.name) : [],
  }));
}
