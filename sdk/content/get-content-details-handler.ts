/*
 * Answers the details of one content from the device if it has a row there, and from the server
 * otherwise. For a content on the device, a refresh may run on in the background; it stores the
 * server's record and reports it through events, not through the answer. Both paths use the same
 * server request and the same decorator.
 */
import { connectionType } from '@platform/network';
import { appRequest, askForResult } from '../api/ask-platform';
import { type ApiService, HttpRequestType } from '../api/types';
import type { SdkConfig } from '../config';
import { fetchFromDB } from '../content-upkeep/content-rows';
import type { DbService } from '../db/types';
import { EventNamespace, type EventsBusService } from '../events/types';
import type { ContentDecorator } from './content-decorator';
import { ContentMapper } from './content-mapper';
import { SdkContentUtil } from './content-util';
import { ContentEventType, type ContentUpdateEvent, type ServerContentDataEvent } from './events';
import { readRecord } from './read-record';
import type { Content, ContentData } from './records';
import type { ContentDetailRequest } from './requests';

/** Reads one content: what the device has is answered at once, and the server is then asked for news. */
export class GetContentDetailsHandler {
  constructor(
    private readonly config: SdkConfig['contentServiceConfig'],
    private readonly db: DbService,
    private readonly api: ApiService,
    private readonly decorator: ContentDecorator,
    private readonly eventsBus: EventsBusService,
  ) {}

  async handle(request: ContentDetailRequest): Promise<Content> {
    const row = await fetchFromDB(this.db, request.contentId);
    // Without a row the caller waits for the server, and its errors reach the caller. Nothing is
    // stored and no event is sent on this path.
    if (!row) {
      const serverData = await this.fetchFromServer(request);
      return this.decorate(ContentMapper.mapServerResponseToContent(serverData), request);
    }
    const content = await this.decorate(ContentMapper.mapContentDBEntryToContent(row), request);
    // Only a chapter has no folder: a book that was deleted looks like one otherwise.
    const isChapter = !SdkContentUtil.isNotUnit(row.mime_type, row.visibility) && !row.path;
    // Only an explicit false turns the refresh off; a request that leaves the field out gets it.
    if (request.emitUpdateIfAny !== false && !isChapter && connectionType() !== 'none') {
      // Not awaited, so the answer doesn't wait for the network. The catch is needed because
      // nobody else would handle the rejection.
      this.refresh(content).catch((error) => console.info(`No news of ${content.identifier}`, error));
    }
    return content;
  }

  private async decorate(content: Content, request: ContentDetailRequest): Promise<Content> {
    return (await this.decorator.decorate([content], request))[0];
  }

  /**
   * The identifier is encoded so that it stays one segment of the path: "a/b" becomes "a%2Fb".
   */
  private async fetchFromServer({ contentId }: ContentDetailRequest): Promise<ContentData> {
    const request = appRequest(HttpRequestType.GET, `${this.config.apiPath}/read/${encodeURIComponent(contentId)}`)
      .withHost(this.config.host)
      .withParameters({ licenseDetails: 'name,url,description' })
      .build();
    return readRecord((await askForResult<{ content: ContentData }>(this.api, request)).content);
  }

  /**
   * Compares with the content data as it was read for the answer, not with the row as it may be by
   * now.
   */
  private async refresh({ identifier, contentData }: Content): Promise<void> {
    const serverData = await this.fetchFromServer({ contentId: identifier });
    // The row is written before the events go out, so a listener that reads it again finds the new
    // server data. If writing fails, no event is sent.
    await this.db.update({
      table: 'content',
      selection: 'identifier = ?',
      selectionArgs: [identifier],
      modelJson: {
        server_data: JSON.stringify(serverData),
        server_last_updated_on: serverData.lastUpdatedOn ?? null,
        audience: SdkContentUtil.readAudience(serverData),
      },
    });
    const { size, streamingUrl, licenseDetails } = serverData;
    const contentId = contentData.identifier;
    // This event needs a newer version on the server; the one below follows every refresh that
    // gets this far. When both are sent, UPDATE comes first.
    if (SdkContentUtil.isUpdateAvailable(serverData, contentData)) {
      this.emit({ type: ContentEventType.UPDATE, payload: { contentId, size } });
    }
    this.emit({
      type: ContentEventType.SERVER_CONTENT_DATA,
      payload: { contentId, streamingUrl, licenseDetails, size },
    });
  }

  private emit(event: ContentUpdateEvent | ServerContentDataEvent): void {
    this.eventsBus.emit({ namespace: EventNamespace.CONTENT, event });
  }
}
