import { computed, DestroyRef, inject, type Signal } from '@angular/core';
import { takeUntilDestroyed, toObservable } from '@angular/core/rxjs-interop';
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
import { allNodes, isUnit } from '@src/util/content-tree';
import { ContentUtil } from '@src/util/content-util';
import type { EventContext } from '@src/util/screen-telemetry';
import { whileShown } from '@src/util/while-shown';
import { concatMap, distinctUntilChanged, filter, firstValueFrom, pairwise, skip, startWith, throttleTime } from 'rxjs';
import { Events } from '../events.service';
import { LoaderService } from '../loader.service';
import { NavigationService } from '../navigation.service';
import { NetworkService } from '../network.service';
import type { Shown } from '../popover.service';
import { TelemetryGeneratorService } from '../telemetry-generator.service';
import { TextService } from '../text.service';
import { ToastService } from '../toast.service';
import { DownloadQuestionService } from './download-question.service';
import { ContentDeleteHandler } from './content-delete-handler';
import { type CollectionProgress, DownloadWatchService } from './download-watch.service';
import { importFailureText } from './import-failure';
import { ImportRequestService } from './import-request.service';

const RELOAD_EVERY = 3000;

/** The contents of a book or course that are on their way to the device. */
export interface Arrival {
  /** The top-level nodes, as soon as the server or the device has told them; none when neither does. */
  nodes: Promise<readonly Content[]>;
  /** Settles when they are on the device, or won't come. */
  end: Promise<void>;
}

/** What the download needs of the page of a book or course. */
export interface CollectionHost {
  identifier: string;
  pageId: PageId;
  /** Goes with the downloads. When absent, that of the order does. */
  correlation?: CorrelationData[];
  /** The top-level nodes as the device has them; none while the outline isn't stored. */
  storedNodes: Signal<readonly Content[]>;
  arrival: Signal<Arrival | undefined>;
  /** Reads them anew. */
  reload(): Promise<unknown>;
}

/** Downloads all that a book or course lacks, and follows that whichever visit has ordered it. Make it while its page is created. */
export class CollectionDownload {
  private readonly contents = inject(CONTENT_SERVICE);
  private readonly deletion = inject(ContentDeleteHandler);
  private readonly network = inject(NetworkService);
  private readonly texts = inject(TextService);
  private readonly toasts = inject(ToastService);
  private readonly events = inject(Events);
  private readonly imports = inject(ImportRequestService);
  private readonly loader = inject(LoaderService);
  private readonly navigation = inject(NavigationService);
  private readonly page = inject(DestroyRef);
  private readonly question = inject(DownloadQuestionService);
  private readonly telemetry = inject(TelemetryGeneratorService);
  private readonly watch = inject(DownloadWatchService);

  private readonly nodes = computed(() => allNodes(this.host.storedNodes()));
  private readonly missing = computed(() =>
    distinct(this.nodes().filter((node) => !node.isAvailableLocally && !this.imports.isWithdrawn(node.identifier))),
  );
  private readonly progress = computed(() => this.watch.ofCollection(this.host.identifier), { equal: isSameProgress });
  private isCancelled = false;

  /** What is not on the device, and still offered, in the order of reading. */
  readonly downloadIdentifiers = computed(() => new Set(this.missing().map(({ identifier }) => identifier)));
  /** Whether there is, or may be, something to download. A long book is offered before its contents are known. */
  readonly isOffered = computed(() => !!this.host.arrival() || this.downloadIdentifiers().size > 0);
  /** In bytes. */
  readonly downloadSize = computed(() => sizeOf(this.missing()));
  /** The page shows the progress popup for as long as this is true. */
  readonly isDownloadStarted = computed(() => this.progress().isOrdering || this.progress().remaining.length > 0);
  /** While the server is asked for the first packages, all that was ordered. */
  readonly queuedIdentifiers = computed(() => {
    const { isOrdering, parts, ordered } = this.progress();
    return isOrdering && !parts.length ? ordered : parts;
  });
  /** How many of the queued ones have come to an end, good or bad. */
  readonly currentCount = computed(() => this.progress().parts.length - this.progress().remaining.length);

  constructor(private readonly host: CollectionHost) {
    const isShown = whileShown((visit) => visit.add(() => this.events.publish('header:setzIndexToNormal')));
    toObservable(this.isDownloadStarted)
      .pipe(startWith(false), distinctUntilChanged(), skip(1), filter(isShown))
      .subscribe((isStarted) => this.events.publish(isStarted ? 'header:decreasezIndex' : 'header:setzIndexToNormal'));
    // What has arrived can be played without a connection before the rest is there, whoever has ordered it.
    this.watch.imported$
      .pipe(
        filter((identifier) => this.downloadIdentifiers().has(identifier)),
        throttleTime(RELOAD_EVERY, undefined, { leading: true, trailing: true }),
        concatMap(() => this.host.reload().catch(() => undefined)),
        takeUntilDestroyed(),
      )
      .subscribe();
    toObservable(this.progress)
      .pipe(
        pairwise(),
        filter(([before, now]) => before.remaining.length > 0 && !now.remaining.length),
      )
      .subscribe(([ended]) => {
        this.finish(ended).catch((error) => console.error(`The end of ${host.identifier} was not told`, error));
      });
  }

  /** Takes the collection and all that was ordered for it out of the queue. */
  async cancel(): Promise<void> {
    this.isCancelled = true;
    try {
      await this.imports.cancel(this.host.identifier);
    } catch (error) {
      console.error(`The download of ${this.host.identifier} was not cancelled`, error);
    }
  }

  /** Asks the user, and settles when the question is shown. Offline it says so instead, and answers nothing. */
  async ask({ name }: ContentData): Promise<Shown<boolean | undefined> | undefined> {
    if (this.network.refusesOffline('ERROR_NO_INTERNET_MESSAGE')) return undefined;
    const arrival = this.host.arrival();
    if (!arrival)
      return this.question.show({ name, count: this.downloadIdentifiers().size, size: this.downloadSize() });
    const hasLeft = this.navigation.watchPage();
    const missing = await this.loader.untilBack(this.findMissing(arrival));
    if (!missing?.length || hasLeft()) return undefined;
    return this.question.show({ name, count: missing.length, size: sizeOf(missing) });
  }

  /** Settles when all is in the queue, or the user was told why not. `context` goes into the event of the order. */
  async downloadAll(collection: ContentData, context: EventContext = {}): Promise<void> {
    this.isCancelled = false;
    const arrival = this.host.arrival();
    const missing = arrival ? await this.findMissing(arrival) : this.missing();
    if (!missing.length) return;
    try {
      // In the queue they wait for their outline, also when the page or the app is closed before that has come.
      const queued = await this.order(missing, collection, context);
      const withdrawn = missing.length - queued.length;
      if (!withdrawn || this.isCancelled) return;
      this.toasts.showToast(
        this.texts.translateMessage('ITEMS_WITHDRAWN', { missing: withdrawn, total: missing.length }),
      );
    } catch (error) {
      console.error(`${collection.identifier} was not downloaded`, error);
      if (!this.isCancelled) this.toasts.showToast(importFailureText(this.network, error));
    }
  }

  /** The lessons that the device lacks of a collection whose outline isn't stored: the server's tree knows nothing of them. */
  private async findMissing({ nodes }: Arrival): Promise<Content[]> {
    const request = { resourcesOnly: true };
    const [tree, lessons] = await Promise.all([
      nodes,
      firstValueFrom(this.contents.getContents(request)).catch(() => []),
    ]);
    const stored = new Set(lessons.flatMap((each) => (each.isAvailableLocally ? each.identifier : [])));
    const isWanted = ({ identifier }: Content) => !stored.has(identifier) && !this.imports.isWithdrawn(identifier);
    return distinct(allNodes(tree).filter((node) => !isUnit(node) && isWanted(node)));
  }

  /** Answers those that the server has a package for. */
  private async order(missing: Content[], collection: ContentData, context: EventContext): Promise<string[]> {
    const wanted = missing.map((node) => node.identifier);
    const { identifier, pageId, correlation: correlationData = context.correlation } = this.host;
    const order = { collection: identifier, correlationData, rollUpMap: rollUpMap(missing) };
    const answers = await this.imports.importContent(wanted, true, order);
    const queued = answers
      .filter(({ status }) => status === ContentImportStatus.ENQUEUED_FOR_DOWNLOAD)
      .map((answer) => answer.identifier);
    const { rollup, correlation } = context;
    this.telemetry.generateDownloadAllClickTelemetry(pageId, collection, queued, wanted.length, rollup, correlation);

    const found = new Set(queued);
    const faultyIdentifiers = wanted.filter((each) => !found.has(each));
    if (faultyIdentifiers.length) {
      const trace = JSON.stringify({ parentIdentifier: collection.identifier, faultyIdentifiers });
      const { ERR_DOWNLOAD_FAILED } = TelemetryErrorCode;
      this.telemetry.generateErrorTelemetry(Environment.HOME, ERR_DOWNLOAD_FAILED, ErrorType.SYSTEM, pageId, trace);
    }
    return queued;
  }

  /** Tells once what is missing of what the platform offers. */
  private async finish({ parts }: CollectionProgress): Promise<void> {
    // The user knows why.
    if (this.isCancelled || this.deletion.isRemoving(this.host.identifier)) return;
    this.events.publish('savedResources:update', { update: true });
    const isStored = await this.host.reload().then(
      () => true,
      () => false,
    );
    // Why a book has not come, its page tells.
    if (!isStored || this.page.destroyed) return;
    const missing = [...this.downloadIdentifiers()].filter((identifier) => !this.watch.isQueued(identifier));
    if (!missing.length || missing.some((identifier) => this.watch.foundNoRoom(identifier))) return;
    const total = new Set([...parts, ...missing]).size;
    this.toasts.showToast(this.texts.translateMessage('ITEMS_NOT_DOWNLOADED', { missing: missing.length, total }));
  }
}

/** A book may have a lesson in two of its chapters. */
const distinct = (nodes: readonly Content[]) => [...new Map(nodes.map((node) => [node.identifier, node])).values()];

const sizeOf = (nodes: readonly Content[]) =>
  nodes.reduce((sum, { contentData }) => sum + (Number(contentData.size) || 0), 0);

const rollUpMap = (nodes: readonly Content[]): Record<string, Rollup> =>
  Object.fromEntries(
    nodes.map(({ identifier, hierarchyInfo }) => [identifier, ContentUtil.generateRollUp(hierarchyInfo, identifier)]),
  );

const isSameProgress = (a: CollectionProgress, b: CollectionProgress) =>
  a.isOrdering === b.isOrdering &&
  a.ordered.length === b.ordered.length &&
  a.parts.length === b.parts.length &&
  a.remaining.length === b.remaining.length;
