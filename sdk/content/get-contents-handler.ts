/*
 * Builds the text of an SQL query together with the values for its placeholders. A request for
 * what was recently viewed starts from the access rows; the others start from the content table
 * and join access rows only when a user is named. `Conditions` gathers clauses and arguments in
 * step, and `orderBy` offers the access time as a sort key only when `uid` is given. Placeholders
 * are filled by position, so the arguments must follow the order in which their clauses stand in
 * the text.
 */
import { containing, contains, oneOf } from '../db/conditions';
import type { SqlValue } from '../db/types';
import type { ContentRequest, DeviceSortCriteria } from './requests';
import { MimeType, SortOrder, State, Visibility } from './values';

const DEFAULT_CONTENT_TYPES = ['Story', 'Worksheet', 'Game', 'Resource', 'Collection', 'TextBook'];
/** What came without a type is listed as what it is. */
const CONTENT_TYPE = `coalesce(nullif(c.content_type, ''), iif(c.mime_type = '${MimeType.COLLECTION}', 'collection', 'resource'))`;
const DEFAULT_ORDER: DeviceSortCriteria[] = [
  { sortAttribute: 'lastUsedOn', sortOrder: SortOrder.DESC },
  { sortAttribute: 'localLastUpdatedOn', sortOrder: SortOrder.DESC },
];
const LIST_COLUMNS = {
  board: 'c.board',
  medium: 'c.medium',
  grade: 'c.grade',
  zorvcodes: 'c.zorvcodes',
  childNodes: 'c.child_nodes',
} as const;

export interface Statement {
  sql: string;
  args: SqlValue[];
}

/** Turns a request into the one statement that lists its contents. */
export class GetContentsHandler {
  getAllLocalContentQuery(request: ContentRequest): Statement {
    if (request.recentlyViewed) return recentlyViewed(request);

    const where = new Conditions();
    addBaseConditions(where, request);
    const order = request.resourcesOnly ? '' : orderBy(request);
    const uids = uidsOf(request);
    const rest = `WHERE ${where.text}${order} LIMIT ?`;
    // SQLite takes a negative LIMIT as no limit, so -1 lists everything.
    const args = [...where.args, request.limit ?? -1];
    if (!uids) return { sql: `SELECT c.* FROM content c ${rest}`, args };
    // The user test stands in the join and not in WHERE, so contents that these users have not
    // opened stay listed, with a null time. Its placeholder comes before those of WHERE, hence the
    // ids lead the arguments.
    const access = `LEFT JOIN content_access ca ON ca.identifier = c.identifier AND ${oneOf('ca.uid')}`;
    return {
      sql: `SELECT c.*, ca.epoch_timestamp FROM content c ${access} ${rest}`,
      args: [JSON.stringify(uids), ...args],
    };
  }
}

/** Conditions that must all hold, with their arguments. */
class Conditions {
  private readonly clauses: string[] = [];
  readonly args: SqlValue[] = [];

  add(clause: string, ...args: SqlValue[]): void {
    this.clauses.push(clause);
    this.args.push(...args);
  }

  /**
   * Without texts nothing is added, so an empty list doesn't narrow the result. The brackets keep
   * OR apart from the ANDs around it.
   */
  addAny(column: string, texts: string[] | undefined): void {
    if (texts?.length) this.add(`(${texts.map(() => contains(column)).join(' OR ')})`, ...texts.map(containing));
  }

  /**
   * With two texts, a content that has just one of them stays listed.
   */
  addNotAll(column: string, texts: string[]): void {
    if (texts.length) this.add(`NOT (${texts.map(() => contains(column)).join(' AND ')})`, ...texts.map(containing));
  }

  get text(): string {
    return this.clauses.join(' AND ');
  }
}

function addBaseConditions(where: Conditions, request: ContentRequest): void {
  where.add('c.content_state = ?', State.ARTIFACT_AVAILABLE);
  if (request.resourcesOnly) {
    where.add('c.mime_type <> ?', MimeType.COLLECTION);
  } else {
    const types = request.contentTypes?.length ? request.contentTypes : DEFAULT_CONTENT_TYPES;
    where.add('c.visibility = ?', Visibility.DEFAULT);
    where.add(oneOf(CONTENT_TYPE), JSON.stringify(types.map((type) => type.toLowerCase())));
  }
  where.addAny('c.audience', request.audience);
  if (request.exclPragma) where.addNotAll('c.pragma', request.exclPragma);
  else where.addAny('c.pragma', request.pragma);
  for (const [field, column] of Object.entries(LIST_COLUMNS)) {
    // ' Class 5 ' is looked up as '~class 5~'. With the marks around it, '~class 1~' is no part of
    // '~class 10~'.
    const values = request[field as keyof typeof LIST_COLUMNS];
    where.addAny(
      column,
      values?.map((value) => `~${value.toLowerCase().trim()}~`),
    );
  }
}

/** Starts from what the user opened: a content that was opened online is known by its marker alone. */
function recentlyViewed(request: ContentRequest): Statement {
  const where = new Conditions();
  // Just the first user counts. Without one the comparison is with null, which no row meets, so
  // the list is empty.
  where.add('ca.uid = ?', uidsOf(request)?.[0] ?? null);
  if (request.localOnly) where.add('c.content_state = ?', State.ARTIFACT_AVAILABLE);
  // A row without a marker has a null type here and fails this condition too.
  where.add("cm.mime_type NOT IN (?, '')", MimeType.COLLECTION);
  return {
    sql: `SELECT c.*, ca.epoch_timestamp, cm.data FROM content_access ca
      LEFT JOIN content_marker cm ON cm.uid = ca.uid AND cm.identifier = ca.identifier
      LEFT JOIN content c ON c.identifier = ca.identifier
      WHERE ${where.text}${orderBy(request)} LIMIT ?`,
    args: [...where.args, request.limit ?? -1],
  };
}

const uidsOf = ({ uid }: ContentRequest) => (uid ? [uid].flat() : undefined);

function orderBy({ sortCriteria = DEFAULT_ORDER, uid }: ContentRequest): string {
  const columns = new Map([
    ['localLastUpdatedOn', 'c.local_last_updated_on'],
    ['sizeOnDevice', 'c.size_on_device'],
  ]);
  // The list query joins `ca` only for a user; without one, the default order comes down to
  // `localLastUpdatedOn`.
  if (uid) columns.set('lastUsedOn', 'ca.epoch_timestamp');
  const terms = sortCriteria
    .filter(({ sortAttribute }) => columns.has(sortAttribute))
    .map(({ sortAttribute, sortOrder }) => {
      return `${columns.get(sortAttribute)} ${sortOrder === SortOrder.ASC ? 'ASC' : 'DESC'}`;
    });
  return terms.length ? ` ORDER BY ${terms.join(', ')}` : '';
}
