import { type ContentRow, fetchFromDB, fetchFromDBForAll } from '../content-upkeep/content-rows';
import type { DbService } from '../db/types';
import { ContentMapper } from './content-mapper';
import { SdkContentUtil } from './content-util';
import type { Content, ContentData, HierarchyInfo } from './records';
import type { ChildContentRequest, RelevantContentRequest, RelevantContentResponse } from './requests';
import { MAX_TREE_DEPTH, MAX_TREE_NODES, OutlineTooLargeError } from './tree-limits';
import { ContentNotOnDeviceError } from './types';
import { MimeType } from './values';

/** The rows of a collection and of all that it holds, by identifier. */
type Tree = Map<string, { row: ContentRow; childIds: string[] }>;

/** A lesson of a book: its place is counted from the lesson that is asked for. */
type LessonRow = ContentRow & { ancestors: string; distance: number };

/**
 * A lesson and its neighbours in the order of reading. Arguments: the book's id, the type of collections, and the ids that
 * lead to the lesson, joined with "/". The database walks the book itself, so that only these three rows leave it.
 */
const NEIGHBOURS = `
  WITH RECURSIVE
    node (identifier, trail, ancestors, place) AS (
      SELECT ?1, ?1, '[]', ''
      UNION ALL
      SELECT
        child.value ->> 'identifier',
        trail || '/' || (child.value ->> 'identifier'),
        json_insert(ancestors, '$[#]', json_object('identifier', identifier, 'contentType', content_type)),
        place || printf('%08d%08d', child.value ->> 'index', child.key)
      FROM node JOIN content USING (identifier) JOIN json_each(local_data, '$.children') child
      WHERE mime_type = ?2 AND instr('/' || trail || '/', '/' || (child.value ->> 'identifier') || '/') = 0
        AND json_array_length(ancestors) < ${MAX_TREE_DEPTH}
      LIMIT ${MAX_TREE_NODES}
    ),
    lesson AS (
      SELECT identifier, trail, ancestors, row_number() OVER (ORDER BY place) AS position
      FROM node JOIN content USING (identifier)
      WHERE mime_type <> ?2
    ),
    here AS (SELECT min(position) AS position FROM lesson WHERE trail = ?3)
  SELECT content.*, lesson.ancestors, lesson.position - here.position AS distance
  FROM lesson JOIN content USING (identifier) JOIN here ON abs(lesson.position - here.position) <= 1`;

/** The collections on the device: their trees, and the way from one lesson to the next. */
export class ChildContentsHandler {
  constructor(private readonly db: DbService) {}

  async getChildContents({ contentId, hierarchyInfo = [], level, limit }: ChildContentRequest): Promise<Content> {
    const tree = await this.readTree(contentId, limit);
    const isOpenedInside = hierarchyInfo.at(-1)?.identifier === contentId;
    const ancestors = isOpenedInside ? hierarchyInfo.slice(0, -1) : hierarchyInfo;
    const depth = !level || level < 0 ? Infinity : level + 1;
    return toContent(tree, contentId, ancestors, depth, { nodes: 0 });
  }

  async getRelevantContent(request: RelevantContentRequest): Promise<RelevantContentResponse> {
    const { hierarchyInfo, contentIdentifier, next, prev, shouldConvertBasePath } = request;
    // A lesson that was opened on its own has no neighbours.
    if (!hierarchyInfo?.length) return {};
    const bookId = hierarchyInfo[0].identifier;
    const trail = [...hierarchyInfo.map(({ identifier }) => identifier), contentIdentifier].join('/');
    const lessons = await this.db.execute<LessonRow>(NEIGHBOURS, false, [bookId, MimeType.COLLECTION, trail]);
    if (!lessons.length && !(await fetchFromDB(this.db, bookId))) throw new ContentNotOnDeviceError(bookId);

    const at = (distance: number) => {
      const lesson = lessons.find((each) => each.distance === distance);
      return lesson && { content: toNeighbour(lesson, shouldConvertBasePath) };
    };
    return { next: next ? at(1) : undefined, prev: prev ? at(-1) : undefined };
  }

  /** Costs one read for the root and one for all that it names; only what is missing in that list costs more. */
  private async readTree(rootId: string, limit?: number): Promise<Tree> {
    const tree: Tree = new Map();
    const asked = new Set<string>();
    let wanted = [rootId];
    while (wanted.length) {
      wanted.forEach((identifier) => asked.add(identifier));
      const named = new Set<string>();
      for (const row of await fetchFromDBForAll(this.db, wanted)) {
        const { childNodes, children } = collectionDataOf(row);
        const isCut = row.identifier === rootId && limit !== undefined;
        const childIds = [...(children ?? [])]
          .sort((a, b) => (a.index ?? 0) - (b.index ?? 0))
          .slice(0, isCut ? limit : undefined)
          .map((child) => child.identifier);
        tree.set(row.identifier, { row, childIds });
        for (const identifier of isCut ? childIds : [...(childNodes ?? []), ...childIds])
          if (!asked.has(identifier)) named.add(identifier);
      }
      wanted = [...named];
    }
    if (!tree.get(rootId)?.row.local_data) throw new ContentNotOnDeviceError(rootId);
    return tree;
  }
}

const collectionDataOf = ({ mime_type, local_data }: ContentRow): Partial<ContentData> =>
  mime_type === MimeType.COLLECTION && local_data ? JSON.parse(local_data) : {};

function toNeighbour(lesson: LessonRow, shouldConvertBasePath?: boolean): Content {
  const hierarchyInfo: HierarchyInfo[] = JSON.parse(lesson.ancestors);
  return {
    ...ContentMapper.mapContentDBEntryToContent(lesson, shouldConvertBasePath),
    hierarchyInfo,
    rollup: SdkContentUtil.getContentRollup(lesson.identifier, hierarchyInfo),
  };
}

const toHierarchyInfo = ({ identifier, content_type }: ContentRow): HierarchyInfo => ({
  identifier,
  contentType: content_type,
});

function toContent(
  tree: Tree,
  id: string,
  ancestors: HierarchyInfo[],
  depth: number,
  walked: { nodes: number },
): Content {
  // Each package is checked when it comes in, but several can make one tree.
  if (++walked.nodes > MAX_TREE_NODES || ancestors.length > MAX_TREE_DEPTH) {
    throw new OutlineTooLargeError();
  }
  const { row, childIds } = tree.get(id)!;
  const content = ContentMapper.mapContentDBEntryToContent(row);
  const path = [...ancestors, toHierarchyInfo(row)];
  const children = childIds.filter((child) => tree.has(child) && !path.some(({ identifier }) => identifier === child));
  if (!children.length) return { ...content, hierarchyInfo: ancestors };
  return {
    ...content,
    hierarchyInfo: path,
    ...(depth > 0 && { children: children.map((child) => toContent(tree, child, path, depth - 1, walked)) }),
  };
}
