import { type ContentRow, findCollectionsWith } from '../content-upkeep/content-rows';
import { SdkContentUtil } from '../content/content-util';
import type { ContentPreviewer } from '../content/collaborators';
import type { ContentData, VkarPreview } from '../content/types';
import type { DbService } from '../db/types';
import { parseRecord } from '../util/parse-record';
import { startContext } from './import-context';
import { planImport } from './import-plan';
import { needsFolder } from './payload-extraction-task';
import type { VkarManifestCheckTask } from './vkar-manifest-check-task';

/** Tells what an import would change. The import's own plan says so, as if the package held all the files that it names. */
export class ImportPreview implements ContentPreviewer {
  constructor(
    private readonly db: DbService,
    private readonly manifestCheck: VkarManifestCheckTask,
  ) {}

  async previewVkar(sourceFilePath: string): Promise<VkarPreview> {
    const context = startContext({ sourceFilePath, destinationFolder: '', isChildContent: false }, '');
    // The import refuses what can't be read.
    const rows = await this.manifestCheck.execute(context).catch((error) => {
      console.warn('A package can not be read', error);
      return new Map<string, ContentRow>();
    });
    const { items, contentIdsToDelete } = context;
    const prepared = items.filter((item) => needsFolder(context, item, rows.get(item.identifier)));
    context.prepared = new Set(prepared.map(({ identifier }) => identifier));

    const plan = planImport(context, rows, '');
    // What stays as it is keeps its path.
    const written = plan.rows.filter(({ path }) => path !== undefined).map(({ identifier }) => identifier);
    const rowsHere = (ids: Iterable<string>) => [...ids].flatMap((id) => rows.get(id) ?? []).filter(isHere);
    const cleared = new Set(plan.cleared?.map(({ path }) => path));
    return {
      // A lesson that a book here only lists changes that book.
      changed: namesOf([...(await findCollectionsWith(this.db, written)), ...rowsHere(written)]),
      deleted: namesOf(rowsHere(contentIdsToDelete).filter(({ path }) => cleared.has(path ?? ''))),
    };
  }
}

const isHere = ({ mime_type, visibility, ref_count, content_state }: ContentRow) =>
  ref_count > 0 && SdkContentUtil.isAvailableLocally(content_state) && SdkContentUtil.isNotUnit(mime_type, visibility);

const namesOf = (rows: ContentRow[]) => [
  ...new Set(rows.map(({ identifier, local_data }) => parseRecord<ContentData>(local_data)?.name ?? identifier)),
];
