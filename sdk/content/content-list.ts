import { oneOf } from '../db/conditions';
import type { DbService } from '../db/types';
import type { ContentDecorator } from './content-decorator';
import { ContentMapper, type JoinedContentRow } from './content-mapper';
import type { GetContentsHandler } from './get-contents-handler';
import type { Content } from './records';
import type { ContentRequest } from './requests';
import { MimeType, State } from './values';

/** Lists what is on the device, or what users opened. */
export class ContentList {
  constructor(
    private readonly db: DbService,
    private readonly handler: GetContentsHandler,
    private readonly decorator: ContentDecorator,
  ) {}

  async getContents(request: ContentRequest): Promise<Content[]> {
    const { sql, args } = this.handler.getAllLocalContentQuery(request);
    const rows = await this.db.execute<JoinedContentRow>(sql, false, args);
    const stored = rows.map((row) => ContentMapper.mapContentDBEntryToContent(row));
    const attach = { ...request, attachContentMarker: request.attachContentAccess };
    const contents = await this.decorator.decorate(stored, attach);
    return request.resourcesOnly ? [...contents, ...(await this.readMarked(request))] : contents;
  }

  async getStoredMimeTypes(): Promise<string[]> {
    const sql = 'SELECT DISTINCT mime_type FROM content WHERE content_state = ? AND mime_type <> ?';
    const rows = await this.db.execute<{ mime_type: string }>(sql, false, [
      State.ARTIFACT_AVAILABLE,
      MimeType.COLLECTION,
    ]);
    return rows.map((row) => row.mime_type);
  }

  /** What these users opened, as their markers know it. */
  private async readMarked({ uid = [] }: ContentRequest): Promise<Content[]> {
    const rows = await this.db.read<Pick<JoinedContentRow, 'identifier' | 'data'>>({
      table: 'content_marker',
      columns: ['identifier', 'data'],
      selection: oneOf('uid'),
      selectionArgs: [JSON.stringify([uid].flat())],
    });
    return rows.map((row) => ContentMapper.mapContentDBEntryToContent(row));
  }
}
