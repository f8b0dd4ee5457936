/*
 * Carries a package from the order to the import. An order enters the download queue with a
 * `lookUp` and no address; a search then finds its package, and the order either gets its address
 * or leaves the queue. When the file has arrived, the download service calls back, the importer
 * takes it in, and the order is removed. Orders whose search was cut off keep their `lookUp`, by
 * which they are found and searched for again once there is a connection. Telemetry is recorded
 * for each content that the search finds.
 */
import {
  defer,
  filter,
  first,
  firstValueFrom,
  ignoreElements,
  map,
  mergeMap,
  type Observable,
  retry,
  switchMap,
  timer,
} from 'rxjs';
import { isRefusedForGood } from '../api/refused-for-good';
import { type NetworkInfoService, NetworkStatus } from '../device/types';
import type { DownloadCompleteDelegate, DownloadRequest, DownloadService } from '../download/types';
import { recordEvent } from '../telemetry/record-event';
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
    private readonly network: NetworkInfoService,
  ) {}

  async importContent(request: ContentImportRequest): Promise<ContentImportResponse[]> {
    const { contentImportArray, contentStatusArray, fields, withPriority } = request;
    // Only the first entry counts when a content is named twice, so the queue gets one order for
    // each identifier.
    const entries = groupBy(contentImportArray, ({ contentId }) => contentId);
    const lookUp = { contentStatusArray, fields };
    const orders = [...entries.values()].map(([entry]) => ({ ...toOrder(entry), lookUp, withPriority }));
    // The app may be closed before the server has answered. Callers watch the queue from here on, and must hear when there
    // was no room in it.
    await firstValueFrom(this.downloads.download(orders));
    try {
      const answers = await this.findPackages(orders, lookUp);
      // `findPackages` answers for each content that the search knows, even one without a usable
      // package. An empty answer therefore means that none was found.
      if (!answers.length) await this.requireSearch(contentImportArray, contentStatusArray);
      return answers;
    } catch (error) {
      // Without this the orders would stay in the queue with their `lookUp`, although the caller
      // has been told of a failure.
      await this.endLookUp(orders, []);
      throw error;
    }
  }

  /** A search that doesn't even find the book of the lessons has failed: they may still be offered. */
  private async requireSearch([lesson]: ContentImport[], statuses: string[]): Promise<void> {
    const collection = lesson?.collection;
    // When the book is found, the search works and its lessons are just not offered, so the empty
    // answer stands. Without a collection there is nothing to compare with, and no error is
    // raised.
    if (!collection || (await this.search.findByIds([collection], statuses)).length) return;
    throw new Error(`The search finds neither ${collection} nor its contents.`);
  }

  /** Asks for the packages of what was ordered in a former session, as soon as there is a connection. */
  resumeOrders(): Observable<never> {
    // Each return of the connection starts another attempt. The error is caught inside `mergeMap`,
    // because outside it would end the stream and later connections would go unnoticed.
    return this.network.networkStatus$.pipe(
      filter((status) => status === NetworkStatus.ONLINE),
      mergeMap(() =>
        this.findOpen().catch((error) => console.warn('Some orders wait for the next connection or start', error)),
      ),
      ignoreElements(),
    );
  }

  /** Takes in a package from elsewhere. */
  importVkar(request: VkarImportRequest): Promise<ContentImportResponse[]> {
    return this.queuedParts.followPackage(() => this.importer.importVkar(request));
  }

  /** Brings the pictures that outlines have left for later. */
  finishImports(): Promise<void> {
    return this.importer.finishOutlines();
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
    // Nothing happens before someone subscribes. Both steps catch their own errors, so the
    // observable completes normally even when import and removal fail.
    return defer(async () => {
      try {
        // A part of nothing would be in no list.
        const isChildContent = request.isChildContent && (await this.queuedParts.heldOf([identifier])).size > 0;
        const order = { identifier, isChildContent, destinationFolder, correlationData, rollUp };
        // The importer gets the `downloadId` because the order leaves the queue only after the
        // import. If the app stops in between, the package can come up again and is recognised by
        // it.
        const takeIn = () => this.importer.importVkar({ ...order, sourceFilePath: downloadedFilePath }, downloadId);
        const isBook = request.contentMeta?.mimeType === MimeType.COLLECTION;
        await (isBook ? this.queuedParts.followPackage(takeIn, identifier) : takeIn());
      } catch (error) {
        console.error(`The package of ${identifier} could not be imported`, error);
      }
      // The order is removed after a failed import as well; otherwise it would stay in the queue.
      try {
        await firstValueFrom(this.downloads.cancel({ identifier, downloadId }, false));
      } catch (error) {
        console.error(`${identifier} could not be taken out of the download queue`, error);
      }
      return undefined;
    });
  }

  /** Waits for a connection, and gives one that comes and goes a minute. */
  findAddress({ identifier, contentStatusArray = [] }: DownloadRequest): Observable<string | undefined> {
    // The waits double from 2 to 32 seconds: 2 + 4 + 8 + 16 + 32 make 62. Each retry subscribes
    // anew and so waits for a connection again before it searches. After the fifth one the error
    // reaches the caller. A content that isn't found, or has no package, gives undefined without a
    // retry.
    return this.network.networkStatus$.pipe(
      first((status) => status === NetworkStatus.ONLINE),
      switchMap(() => this.search.findByIds([identifier], contentStatusArray)),
      map(([content]) => content && addressOf(content)),
      retry({ count: 5, delay: (_, attempt) => timer(1000 * 2 ** attempt) }),
    );
  }

  findPresent(identifiers: string[]): Promise<ReadonlySet<string>> {
    return this.queuedParts.findStored(identifiers);
  }

  cancel(identifier: string): Observable<undefined> {
    return this.downloads.cancel({ identifier });
  }

  private async findOpen(): Promise<void> {
    const queue = await firstValueFrom(this.downloads.getActiveDownloadRequests());
    const open = queue.filter(({ lookUp }) => lookUp);
    // Orders with the same statuses and fields share one search. The text of `lookUp` serves as
    // the key, since equal objects would still be different keys.
    for (const orders of groupBy(open, ({ lookUp }) => JSON.stringify(lookUp)).values()) {
      try {
        // An error that may pass ends the whole round, and the groups not yet searched keep their
        // `lookUp` for the next attempt.
        await this.findPackages(orders, orders[0].lookUp!);
      } catch (error) {
        // They would come back at each start.
        if (!isRefusedForGood(error)) throw error;
        await this.endLookUp(orders, []);
      }
    }
  }

  /** Asks the server for the packages of these orders, which then start, or leave the queue if there is none. */
  private async findPackages(
    orders: DownloadRequest[],
    { contentStatusArray, fields }: NonNullable<DownloadRequest['lookUp']>,
  ): Promise<ContentImportResponse[]> {
    const identifiers = orders.map(({ identifier }) => identifier);
    const answer = await this.search.findByIds(identifiers, contentStatusArray, fields);
    const contents = new Map(answer.map((content) => [content.identifier, content]));

    const responses: ContentImportResponse[] = [];
    const found: DownloadRequest[] = [];
    for (const order of orders) {
      const { identifier } = order;
      const content = contents.get(identifier);
      // It gets no response and isn't in `found`, so `endLookUp` takes it out of the queue.
      if (!content) continue;
      // Not awaited, so that telemetry doesn't hold up the orders.
      void this.recordLoadingOf(content, order);
      const downloadUrl = addressOf(content);
      // An identifier that isn't plain is refused like a missing package, although the search
      // knows it.
      if (!downloadUrl || !SdkContentUtil.isPlainIdentifier(identifier)) {
        responses.push({ identifier, status: ContentImportStatus.NOT_FOUND });
        continue;
      }
      responses.push({ identifier, status: ContentImportStatus.ENQUEUED_FOR_DOWNLOAD });
      // True only if the outline's own address was chosen. A collection whose outline has no
      // address falls back to its full package and isn't marked.
      const isOutline = downloadUrl === outlineOf(content)?.vkarUrl;
      found.push(toDownloadRequest({ ...order, isOutline }, content, downloadUrl));
    }
    // One call settles the whole group: what is in `found` can start, the rest leaves the queue.
    await this.endLookUp(orders, found);
    return responses;
  }

  private endLookUp(orders: DownloadRequest[], found: DownloadRequest[]): Promise<undefined> {
    const identifiers = orders.map(({ identifier }) => identifier);
    return firstValueFrom(this.downloads.endLookUp(identifiers, found));
  }

  private async recordLoadingOf(content: ContentData, order: DownloadRequest): Promise<void> {
    const outline = outlineOf(content);
    if (outline) {
      const subType = content.variants?.online ? InteractSubType.ONLINE : InteractSubType.SUBTYPE_SPINE;
      await this.recordLoading(subType, content, order);
    }
    // A collection with an outline but no address for it is recorded twice, once for the outline
    // and once as full.
    if (!outline?.vkarUrl && content.downloadUrl) await this.recordLoading(InteractSubType.FULL, content, order);
  }

  private recordLoading(subType: InteractSubType, content: ContentData, order: DownloadRequest): Promise<void> {
    const request = {
      type: InteractType.OTHER,
      subType,
      pageId: 'ImportContent',
      id: 'ImportContent',
      objId: order.identifier,
      objType: content.contentType,
      objVer: content.pkgVersion === undefined ? undefined : String(content.pkgVersion),
      rollup: order.rollUp,
      correlationData: order.correlationData,
    };
    return recordEvent(`The loading of ${order.identifier}`, () => this.telemetry.interact(request));
  }
}

/**
 * The online outline wins over the spine. Other contents have none, whatever variants they list.
 */
const outlineOf = ({ mimeType, variants }: ContentData) =>
  mimeType === MimeType.COLLECTION ? (variants?.online ?? variants?.spine) : undefined;

/** A signature may follow its name. */
const isPackage = (address: string) =>
  [address, address.split('?')[0]].some((path) => FileUtil.getFileExtension(path) === FileExtension.CONTENT);

/** Of a collection the outline is enough: its lessons are downloaded on their own. */
function addressOf(content: ContentData): string | undefined {
  // With `||` an empty outline address falls back to the full package too, which `??` would not
  // do.
  const address = outlineOf(content)?.vkarUrl || content.downloadUrl?.trim();
  return address && isPackage(address) ? address : undefined;
}

function toOrder({ contentId, ...entry }: ContentImport): DownloadRequest {
  const { destinationFolder, isChildContent, collection, correlationData, rollUp } = entry;
  return {
    identifier: contentId,
    downloadUrl: '',
    mimeType: MimeType.VKAR,
    ...{ destinationFolder, isChildContent, correlationData, rollUp },
    collections: collection ? [collection] : undefined,
    filename: `${contentId}.${FileExtension.CONTENT}`,
  };
}

function toDownloadRequest(
  { lookUp, ...order }: DownloadRequest,
  contentMeta: ContentData,
  downloadUrl: string,
): DownloadRequest {
  // A priority that was asked for is kept. Otherwise a collection gets 1 and a lesson 0, so books
  // go ahead of lessons.
  const withPriority = order.withPriority || (contentMeta.mimeType === MimeType.COLLECTION ? 1 : 0);
  const contentStatusArray = lookUp?.contentStatusArray;
  // `lookUp` is left out, which is how `findOpen` tells a settled order from an open one. Its
  // statuses are kept, because `findAddress` needs them to search again.
  return { ...order, downloadUrl, contentStatusArray, contentMeta, withPriority };
}
