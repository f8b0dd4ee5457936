import type { DbService } from '../db/types';
import { ContentMapper } from './content-mapper';
import { type ContentRow, fetchFromDBForAll, oneOf } from './content-rows';
import { SdkContentUtil } from './content-util';
import type { Content, ContentData, HierarchyInfo } from './records';
import type { ChildContentRequest, RelevantContentRequest, RelevantContentResponse } from './requests';
import { ContentNotOnDeviceError } from './types';
import { MimeType } from './values';

type NodeRow = Pick<ContentRow, 'identifier' | 'mime_type' | 'content_type' | 'local_data'>;

/** The rows of a collection and of all that it holds, by identifier. */
type Tree<Row extends NodeRow> = Map<string, { row: Row; childIds: string[] }>;

/** The collections on the device: their trees, and the way from one lesson to the next. */
export class ChildContentsHandler {
  constructor(private readonly db: DbService) {}

  async getChildContents({ contentId, hierarchyInfo = [], level }: ChildContentRequest): Promise<Content> {
    const tree = await readTree(contentId, (identifiers) => fetchFromDBForAll(this.db, identifiers));
    const isOpenedInside = hierarchyInfo.at(-1)?.identifier === contentId;
    const ancestors = isOpenedInside ? hierarchyInfo.slice(0, -1) : hierarchyInfo;
    const depth = !level || level < 0 ? Infinity : level + 1;
    return toContent(tree, contentId, ancestors, depth);
  }

  async getRelevantContent(request: RelevantContentRequest): Promise<RelevantContentResponse> {
    const { hierarchyInfo, contentIdentifier, next, prev, shouldConvertBasePath } = request;
    // A lesson that was opened on its own has no neighbours.
    if (!hierarchyInfo?.length) return {};
    const tree = await readTree(hierarchyInfo[0].identifier, (identifiers) => this.readOutline(identifiers));
    const lessons = pathsToLessons(tree, [hierarchyInfo[0].identifier]);
    const here = [...hierarchyInfo, { identifier: contentIdentifier }].map(({ identifier }) => identifier).join('/');
    const position = lessons.findIndex((path) => path.join('/') === here);
    if (position < 0) return {};

    const nextPath = next ? lessons[position + 1] : undefined;
    const prevPath = prev ? lessons[position - 1] : undefined;
    const found = [nextPath, prevPath].flatMap((path) => path?.at(-1) ?? []);
    const rows = new Map((await fetchFromDBForAll(this.db, found)).map((row) => [row.identifier, row]));
    const answer = (path: string[] | undefined) => {
      const row = path && rows.get(path.at(-1)!);
      if (!row) return undefined;
      const ancestors = path.slice(0, -1).map((identifier) => toHierarchyInfo(tree.get(identifier)!.row));
      return {
        content: {
          ...ContentMapper.mapContentDBEntryToContent(row, shouldConvertBasePath),
          hierarchyInfo: ancestors,
          rollup: SdkContentUtil.getContentRollup(row.identifier, ancestors),
        },
      };
    };
    return { next: answer(nextPath), prev: answer(prevPath) };
  }

  /** What the order of lessons depends on: the metadata of collections only. */
  private readOutline(identifiers: string[]): Promise<NodeRow[]> {
    return this.db.execute<NodeRow>(
      `SELECT identifier, mime_type, content_type, CASE mime_type WHEN ? THEN local_data END AS local_data
        FROM content WHERE ${oneOf('identifier')}`,
      false,
      [MimeType.COLLECTION, JSON.stringify(identifiers)],
    );
  }
}

/** Costs one read for the root and one for all that it names; only what is missing in that list costs more. */
async function readTree<Row extends NodeRow>(
  rootId: string,
  read: (identifiers: string[]) => Promise<Row[]>,
): Promise<Tree<Row>> {
  const tree: Tree<Row> = new Map();
  const asked = new Set<string>();
  let wanted = [rootId];
  while (wanted.length) {
    wanted.forEach((identifier) => asked.add(identifier));
    const named = new Set<string>();
    for (const row of await read(wanted)) {
      const { childNodes = [], children = [] } = collectionDataOf(row);
      const childIds = [...children].sort((a, b) => (a.index ?? 0) - (b.index ?? 0)).map((child) => child.identifier);
      tree.set(row.identifier, { row, childIds });
      for (const identifier of [...childNodes, ...childIds]) if (!asked.has(identifier)) named.add(identifier);
    }
    wanted = [...named];
  }
  if (!tree.get(rootId)?.row.local_data) throw new ContentNotOnDeviceError(rootId);
  return tree;
}

const collectionDataOf = ({ mime_type, local_data }: NodeRow): Partial<ContentData> =>
  mime_type === MimeType.COLLECTION && local_data ? JSON.parse(local_data) : {};

const toHierarchyInfo = ({ identifier, content_type }: NodeRow): HierarchyInfo => ({
  identifier,
  contentType: content_type,
});

function toContent(tree: Tree<ContentRow>, id: string, ancestors: HierarchyInfo[], depth: number): Content {
  const { row, childIds } = tree.get(id)!;
  const content = ContentMapper.mapContentDBEntryToContent(row);
  const path = [...ancestors, toHierarchyInfo(row)];
  const children = childIds.filter((child) => tree.has(child) && !path.some(({ identifier }) => identifier === child));
  if (!children.length) return { ...content, hierarchyInfo: ancestors };
  return {
    ...content,
    hierarchyInfo: path,
    ...(depth > 0 && { children: children.map((child) => toContent(tree, child, path, depth - 1)) }),
  };
}

/** The ids from the root to each lesson, in the order of reading. */
function pathsToLessons(tree: Tree<NodeRow>, path: string[]): string[][] {
  const { row, childIds } = tree.get(path.at(-1)!)!;
  if (row.mime_type !== MimeType.COLLECTION) return [path];
  return childIds
    .filter((child) => tree.has(child) && !path.includes(child))
    .flatMap((child) => pathsToLessons(tree, [...path, child]));
}
