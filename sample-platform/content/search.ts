/*
 * Answers a content search over records held in memory. A record is a hit when it meets every
 * filter, has every member named in `exists` and contains every word of the query. Count and
 * facets cover all the hits, whatever page is asked for. Sorting and facets read whole records, so
 * they may use members that `pick` leaves out of the reply.
 */
import type { Json } from '../http';

export interface Found {
  count: number;
  content: Json[];
  facets: Json[];
}

/** The platform's own limit where a search names none. */
const LIMIT = 100;

/** Values are compared without case, blanks and signs: "class6" finds "Class 6". */
const plain = (value: unknown): string =>
  String(value)
    .toLowerCase()
    .replace(/[^\p{L}\p{M}\p{N}]/gu, '');

/** Finds records by the `request` of a content search. */
export function search(records: Json[], request: Json, largestPage = Infinity): Found {
  const filters = Object.entries((request['filters'] ?? {}) as Json);
  const words = wordsOf(request['query']);
  const hits = records.filter(
    (record) =>
      filters.every(([name, wanted]) => matches(valueOf(record, name), wanted)) &&
      ((request['exists'] ?? []) as string[]).every((name) => valueOf(record, name) !== undefined) &&
      words.every((word) => textOf(record).includes(word)),
  );
  // Sorts in place; `filter` made a new array, so the order of `records` stays as it was.
  sort(hits, request['sort_by'] ?? {});
  const offset = Number(request['offset'] ?? 0);
  const limit = Math.min(Number(request['limit'] ?? LIMIT), largestPage);
  return {
    count: hits.length,
    content: hits.slice(offset, offset + limit).map((record) => pick(record, request['fields'])),
    facets: ((request['facets'] ?? []) as string[]).map((name) => ({ name, values: count(hits, name) })),
  };
}

/** "batches.createdFor" is a member of each batch. */
function valueOf(record: Json, name: string): unknown {
  const [first, second] = name.split('.');
  return second ? (record[first] as Json[] | undefined)?.flatMap((each) => each[second]) : record[first];
}

function matches(value: unknown, wanted: unknown): boolean {
  if (wanted === null || wanted === undefined || wanted === '') return true;
  if (Array.isArray(wanted)) {
    const own = [value ?? []].flat().map(plain);
    // An empty list filters nothing. Otherwise one shared value is enough: wanted ["Class 6",
    // "Class 7"] accepts a record that has only "class 7".
    return !wanted.length || wanted.some((each) => own.includes(plain(each)));
  }
  if (typeof wanted === 'object') {
    const { min, max } = wanted as Json;
    // A missing value becomes NaN, which fails both comparisons, so such a record is dropped even
    // when neither bound is given.
    return Number(value) >= (min ?? -Infinity) && Number(value) <= (max ?? Infinity);
  }
  return matches(value, [wanted]);
}

export const wordsOf = (query: unknown): string[] =>
  String(query ?? '')
    .toLowerCase()
    .split(/[\s,.:;!?।]+/)
    .filter(Boolean);

function textOf({ name, description, subject, gradeLevel, medium, keywords }: Json): string {
  return [name, description, subject, gradeLevel, medium, keywords].flat().join(' ').toLowerCase();
}

function sort(hits: Json[], order: Record<string, string>): void {
  // Runs from the last criterion to the first. Array sorting is stable, so the criterion named
  // first decides and the later ones only order its ties.
  for (const [name, direction] of Object.entries(order).reverse()) {
    const sign = direction === 'asc' ? 1 : -1;
    // With `numeric`, "Class 9" comes before "Class 10". A missing value counts as empty text.
    hits.sort((a, b) => sign * String(a[name] ?? '').localeCompare(String(b[name] ?? ''), 'en', { numeric: true }));
  }
}

function pick(record: Json, fields?: string[]): Json {
  if (!fields?.length) return record;
  return Object.fromEntries(
    Object.entries(record).filter(([name]) => name === 'identifier' || name === 'objectType' || fields.includes(name)),
  );
}

/** How often each value of a member occurs among the hits, the most frequent one first. */
function count(hits: Json[], name: string): Json[] {
  const counts = new Map<string, number>();
  for (const hit of hits) {
    for (const value of [valueOf(hit, name) ?? []].flat()) {
      // Spellings that differ only in case share one entry, under the lower-case name.
      const key = String(value).toLowerCase();
      counts.set(key, (counts.get(key) ?? 0) + 1);
    }
  }
  return [...counts]
    .map(([value, times]) => ({ name: value, count: times, ...(name === 'gradeLevel' && placeOfClass(value)) }))
    .sort((a, b) => b.count - a.count);
}

/** A class without a number has no place among the others. */
function placeOfClass(name: string): { index?: number } {
  // Takes the first run of digits: "class 10" gives 10.
  const number = /\d+/.exec(name);
  return number ? { index: Number(number[0]) } : {};
}
