import { computed, DestroyRef, inject, type Signal, signal } from '@angular/core';
import {
  type Content,
  type ContentData,
  ContentImportStatus,
  type CorrelationData,
  type Rollup,
  TelemetryErrorCode,
} from '@sdk';
import { Environment, ErrorType, type PageId } from '@src/app/constants';
import { CONTENT_SERVICE } from '@src/config/sdk-tokens';
import { allNodes } from '@src/util/content-tree';
import { ContentUtil } from '@src/util/content-util';
import type { EventContext } from '@src/util/screen-telemetry';
import { whileShown } from '@src/util/while-shown';
import { exhaustMap, filter, firstValueFrom, lastValueFrom, sampleTime, tap } from 'rxjs';
import { Events } from '../events.service';
import { NetworkService } from '../network.service';
import type { Shown } from '../popover.service';
import { TelemetryGeneratorService } from '../telemetry-generator.service';
import { TextService } from '../text.service';
import { ToastService } from '../toast.service';
import { DownloadQuestionService } from './download-question.service';
import { DownloadWatchService } from './download-watch.service';
import { importFailureText } from './import-failure';
import { ImportRequestService } from './import-request.service';

const RELOAD_EVERY = 3000;

/** What the download needs of the page of a book or course. */
export interface CollectionHost {
  pageId: PageId;
  /** Goes with the downloads. When absent, that of the order does. */
  correlation?: CorrelationData[];
  /** The top-level nodes as the device has them; none while the outline isn't stored. */
  storedNodes: Signal<readonly Content[]>;
  /** Reads them anew. */
  reload(): Promise<unknown>;
}

/** Downloads all that a book or course lacks. Make it while its page is created; it goes on counting beneath other pages. */
export class CollectionDownload {
  private readonly contents = inject(CONTENT_SERVICE);
  private readonly network = inject(NetworkService);
  private readonly texts = inject(TextService);
  private readonly toasts = inject(ToastService);
  private readonly events = inject(Events);
  private readonly imports = inject(ImportRequestService);
  private readonly page = inject(DestroyRef);
  private readonly question = inject(DownloadQuestionService);
  private readonly telemetry = inject(TelemetryGeneratorService);
  private readonly watch = inject(DownloadWatchService);

  private readonly nodes = computed(() => allNodes(this.host.storedNodes()));
  private readonly missing = computed(() => this.nodes().filter((node) => !node.isAvailableLocally));

  /** What is not on the device, in the order of reading. */
  readonly downloadIdentifiers = computed(() => new Set(this.missing().map(({ identifier }) => identifier)));
  /** Bytes of the whole collection, with what is on the device already. */
  readonly downloadSize = computed(() =>
    this.nodes().reduce((sum, { contentData }) => sum + (Number(contentData.size) || 0), 0),
  );
  /** The page shows the progress popup for as long as this is true. */
  readonly isDownloadStarted = signal(false);
  readonly queuedIdentifiers = signal<readonly string[]>([]);
  /** How many of the queued ones have come to an end, good or bad. */
  readonly currentCount = signal(0);

  constructor(private readonly host: CollectionHost) {
    whileShown((visit) => visit.add(() => this.events.publish('header:setzIndexToNormal')));
  }

  /** Takes the collection and all that was ordered for it out of the queue. */
  async cancel(identifier: string): Promise<void> {
    const cancelOne = (each: string) =>
      firstValueFrom(this.contents.cancelDownload(each)).catch((error) =>
        console.error(`The download of ${each} was not cancelled`, error),
      );
    await Promise.all([identifier, ...this.queuedIdentifiers()].map(cancelOne));
  }

  /** Asks the user, and settles when the question is shown. Offline it says so instead, and answers nothing. */
  async ask({ name }: ContentData): Promise<Shown<boolean | undefined> | undefined> {
    if (this.network.refusesOffline('ERROR_NO_INTERNET_MESSAGE')) return undefined;
    return this.question.show({ name, count: this.downloadIdentifiers().size, size: this.downloadSize() });
  }

  /** Settles when it is over, and has told the user of all that went wrong. `context` goes into the event of the order. */
  async downloadAll(collection: ContentData, context: EventContext = {}): Promise<void> {
    const wanted = [...this.downloadIdentifiers()];
    this.queuedIdentifiers.set([]);
    this.currentCount.set(0);
    this.isDownloadStarted.set(true);
    this.events.publish('header:decreasezIndex');
    try {
      const queued = await this.order(wanted, collection, context);
      if (!queued.length) return;
      this.queuedIdentifiers.set(queued);
      await this.follow(queued);
      await this.finish(wanted);
    } catch (error) {
      console.error(`${collection.identifier} was not downloaded`, error);
      this.toasts.showToast(importFailureText(error));
    } finally {
      this.isDownloadStarted.set(false);
      if (!this.page.destroyed) this.events.publish('header:setzIndexToNormal');
    }
  }

  /** Answers those that the server has a package for. */
  private async order(wanted: string[], collection: ContentData, context: EventContext): Promise<string[]> {
    const { pageId, correlation: correlationData = context.correlation } = this.host;
    const answers = await this.imports.importContent(wanted, true, { correlationData, rollUpMap: this.rollUpMap() });
    const queued = answers
      .filter(({ status }) => status === ContentImportStatus.ENQUEUED_FOR_DOWNLOAD)
      .map(({ identifier }) => identifier);
    const { rollup, correlation } = context;
    this.telemetry.generateDownloadAllClickTelemetry(pageId, collection, queued, wanted.length, rollup, correlation);

    const found = new Set(queued);
    const faultyIdentifiers = wanted.filter((identifier) => !found.has(identifier));
    if (faultyIdentifiers.length) {
      const trace = JSON.stringify({ parentIdentifier: collection.identifier, faultyIdentifiers });
      const { ERR_DOWNLOAD_FAILED } = TelemetryErrorCode;
      this.telemetry.generateErrorTelemetry(Environment.HOME, ERR_DOWNLOAD_FAILED, ErrorType.SYSTEM, pageId, trace);
      this.toasts.showToast('UNABLE_TO_FETCH_CONTENT');
    }
    return queued;
  }

  /** What has arrived can be played without a connection before the rest is there. */
  private async follow(queued: string[]): Promise<void> {
    const reloads = this.watch.remaining(queued).pipe(
      tap((count) => this.currentCount.set(queued.length - count)),
      // Unlike an audit, a sample doesn't delay the end.
      sampleTime(RELOAD_EVERY),
      filter(() => !this.page.destroyed),
      exhaustMap(() => this.host.reload().catch(() => undefined)),
    );
    await lastValueFrom(reloads, { defaultValue: undefined });
  }

  private rollUpMap(): Record<string, Rollup> {
    return Object.fromEntries(
      this.missing().map(({ identifier, hierarchyInfo }) => [
        identifier,
        ContentUtil.generateRollUp(hierarchyInfo, identifier),
      ]),
    );
  }

  private async finish(wanted: string[]): Promise<void> {
    this.events.publish('savedResources:update', { update: true });
    if (this.page.destroyed) return;
    await this.host.reload();
    const missing = wanted.filter((identifier) => this.downloadIdentifiers().has(identifier)).length;
    if (!missing) return;
    this.toasts.showToast(this.texts.translateMessage('ITEMS_NOT_DOWNLOADED', { missing, total: wanted.length }));
  }
}
