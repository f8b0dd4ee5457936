import { defer, firstValueFrom, type Observable } from 'rxjs';
import type { DownloadCompleteDelegate, DownloadRequest, DownloadService } from '../download/types';
import { InteractSubType, InteractType, type SdkTelemetryService } from '../telemetry/types';
import { groupBy } from '../util/group-by';
import { FileUtil } from '../util/paths';
import type { ContentImporter } from './collaborators';
import type { ContentSearch } from './content-search';
import { SdkContentUtil } from './content-util';
import type { QueuedParts } from './queued-parts';
import type { ContentData } from './records';
import type { ContentImport, ContentImportRequest, ContentImportResponse, VkarImportRequest } from './requests';
import { ContentImportStatus, FileExtension, MimeType } from './values';

/** Orders packages from the server and takes them in when they have arrived. */
export class ContentDownloads implements DownloadCompleteDelegate {
  constructor(
    private readonly search: ContentSearch,
    private readonly downloads: DownloadService,
    private readonly importer: ContentImporter,
    private readonly telemetry: SdkTelemetryService,
    private readonly queuedParts: QueuedParts,
  ) {}

  async importContent(request: ContentImportRequest): Promise<ContentImportResponse[]> {
    const { contentImportArray, contentStatusArray, fields, withPriority } = request;
    const entries = groupBy(contentImportArray, ({ contentId }) => contentId);
    const parts = contentImportArray.flatMap(({ contentId, isChildContent }) => (isChildContent ? contentId : []));
    const held = await this.queuedParts.heldOf(parts);
    const found = await this.search.findByIds([...entries.keys()], contentStatusArray, fields);
    const contents = new Map(found.map((content) => [content.identifier, content]));

    const responses: ContentImportResponse[] = [];
    const orders: DownloadRequest[] = [];
    for (const [identifier, [entry]] of entries) {
      const content = contents.get(identifier);
      if (!content) continue;
      const downloadUrl = await this.getDownloadUrl(content, entry);
      const isPackage = !!downloadUrl && FileUtil.getFileExtension(downloadUrl) === FileExtension.CONTENT;
      if (!isPackage || !SdkContentUtil.isPlainIdentifier(identifier)) {
        responses.push({ identifier, status: ContentImportStatus.NOT_FOUND });
        continue;
      }
      responses.push({ identifier, status: ContentImportStatus.ENQUEUED_FOR_DOWNLOAD });
      orders.push(toDownloadRequest(content, entry, downloadUrl, withPriority));
    }
    // The book may have been removed while the server was asked.
    const stillHeld = await this.queuedParts.heldOf([...held]);
    const wanted = orders.filter(({ identifier }) => stillHeld.has(identifier) || !held.has(identifier));
    // Callers watch the queue from here on, and must hear when there was no room in it.
    if (wanted.length) await firstValueFrom(this.downloads.download(wanted));
    return responses;
  }

  /** Takes in a package from elsewhere. */
  importVkar(request: VkarImportRequest): Promise<ContentImportResponse[]> {
    return this.queuedParts.followChange(() => this.importer.importVkar(request));
  }

  /** From now on, packages that have arrived are taken in here. */
  takeCompleted(): void {
    this.downloads.registerOnDownloadCompleteDelegate(this);
  }

  /** Whatever becomes of the package, the next download starts. */
  onDownloadCompletion({
    identifier,
    downloadId,
    downloadedFilePath = '',
    ...request
  }: DownloadRequest): Observable<undefined> {
    const { destinationFolder, correlationData, rollUp } = request;
    return defer(async () => {
      try {
        // A part of nothing would be in no list.
        const isChildContent = request.isChildContent && (await this.queuedParts.heldOf([identifier])).size > 0;
        const order = { identifier, isChildContent, destinationFolder, correlationData, rollUp };
        const takeIn = () => this.importer.importVkar({ ...order, sourceFilePath: downloadedFilePath }, downloadId);
        const isBook = request.contentMeta?.mimeType === MimeType.COLLECTION;
        await (isBook ? this.queuedParts.followChange(takeIn) : takeIn());
      } catch (error) {
        console.error(`The package of ${identifier} could not be imported`, error);
      }
      try {
        await firstValueFrom(this.downloads.cancel({ identifier, downloadId }, false));
      } catch (error) {
        console.error(`${identifier} could not be taken out of the download queue`, error);
      }
      return undefined;
    });
  }

  cancel(identifier: string): Observable<undefined> {
    return this.downloads.cancel({ identifier });
  }

  /** Of a collection the outline is enough: its lessons are downloaded on their own. */
  private async getDownloadUrl(content: ContentData, entry: ContentImport): Promise<string | undefined> {
    const { online, spine } = (content.mimeType === MimeType.COLLECTION && content.variants) || {};
    const outline = online ?? spine;
    if (outline) {
      await this.recordLoading(online ? InteractSubType.ONLINE : InteractSubType.SUBTYPE_SPINE, content, entry);
      if (outline.vkarUrl) return outline.vkarUrl;
    }
    if (content.downloadUrl) await this.recordLoading(InteractSubType.FULL, content, entry);
    return content.downloadUrl?.trim();
  }

  private async recordLoading(subType: InteractSubType, content: ContentData, entry: ContentImport): Promise<void> {
    try {
      await firstValueFrom(
        this.telemetry.interact({
          type: InteractType.OTHER,
          subType,
          pageId: 'ImportContent',
          id: 'ImportContent',
          objId: entry.contentId,
          objType: content.contentType,
          objVer: content.pkgVersion === undefined ? undefined : String(content.pkgVersion),
          rollup: entry.rollUp,
          correlationData: entry.correlationData,
        }),
      );
    } catch (error) {
      console.warn(`The loading of ${entry.contentId} was not recorded`, error);
    }
  }
}

function toDownloadRequest(
  content: ContentData,
  { destinationFolder, isChildContent, collection, correlationData, rollUp }: ContentImport,
  downloadUrl: string,
  withPriority: number | undefined,
): DownloadRequest {
  const { identifier } = content;
  return {
    identifier,
    downloadUrl,
    mimeType: MimeType.VKAR,
    ...{ destinationFolder, isChildContent, collection, correlationData, rollUp },
    filename: `${identifier}.${FileExtension.CONTENT}`,
    contentMeta: content,
    withPriority: withPriority || (content.mimeType === MimeType.COLLECTION ? 1 : 0),
  };
}
