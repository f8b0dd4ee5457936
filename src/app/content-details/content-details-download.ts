import { computed, inject, Injectable, linkedSignal, signal } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { connectionType } from '@platform/network';
import {
  ContentEventType,
  type ContentImportedEvent,
  ContentImportStatus,
  DownloadEventType,
  type DownloadProgress,
  type DownloadProgressEvent,
  DownloadStatus,
} from '@sdk';
import { InteractSubtype } from '@src/app/constants';
import { CONTENT_SERVICE, DOWNLOAD_SERVICE, EVENTS_BUS_SERVICE } from '@src/config/sdk-tokens';
import { DownloadQuestionService } from '@src/services/content/download-question.service';
import { DownloadWatchService } from '@src/services/content/download-watch.service';
import { ImportRequestService } from '@src/services/content/import-request.service';
import { Events } from '@src/services/events.service';
import { NetworkService } from '@src/services/network.service';
import { ToastService } from '@src/services/toast.service';
import type { TextKey } from '@src/texts';
import { oneAtATime } from '@src/util/one-at-a-time';
import { whileShown } from '@src/util/while-shown';
import { firstValueFrom, Subject } from 'rxjs';
import { ContentDetailsLoader } from './content-details-loader';
import { ContentDetailsTelemetry } from './content-details-telemetry';

/** Downloads or updates the lesson, and follows that whoever has ordered it, also while another screen is in front. */
@Injectable()
export class ContentDetailsDownload {
  private readonly contents = inject(CONTENT_SERVICE);
  private readonly network = inject(NetworkService);
  private readonly toasts = inject(ToastService);
  private readonly events = inject(Events);
  private readonly imports = inject(ImportRequestService);
  private readonly question = inject(DownloadQuestionService);
  private readonly watch = inject(DownloadWatchService);
  private readonly loader = inject(ContentDetailsLoader);
  private readonly telemetry = inject(ContentDetailsTelemetry);
  private readonly isShown = whileShown();

  private readonly queue = signal<string[]>([]);
  /** The lesson is in the queue, perhaps behind others. */
  readonly isContentDownloading = computed(() => this.queue().includes(this.loader.identifier()));

  /** In whole percent, from the order to the end of the import. Another lesson begins without. */
  readonly downloadProgress = linkedSignal<string, number | undefined>({
    source: this.loader.identifier,
    computation: () => undefined,
  });
  readonly isDownloadStarted = computed(() => this.downloadProgress() !== undefined);
  readonly showDownload = computed(() => this.isDownloadStarted() && this.downloadProgress() !== 100);
  /** The files of the older version are being replaced. Until the new one has arrived, the older one can be played. */
  readonly isUpdating = computed(() => this.loader.contentDownloadable() && this.downloadProgress() === 100);

  private readonly imported = new Subject<void>();
  /** The package has been taken in: the device has a new record of the lesson. */
  readonly imported$ = this.imported.asObservable();

  /** Settles when the last order is in the queue or has failed; before that there is nothing to cancel. */
  private ordering?: Promise<void>;
  private isCancelling = false;

  constructor() {
    const downloads = inject(DOWNLOAD_SERVICE);
    downloads
      .getActiveDownloadRequests()
      .pipe(takeUntilDestroyed())
      .subscribe((requests) => this.takeQueue(requests.map(({ identifier }) => identifier)));
    // A failure is told once, and that may have been before the page was opened.
    downloads.getLastProgress().subscribe((progress) => progress && this.takeProgress(progress));
    inject(EVENTS_BUS_SERVICE)
      .events<DownloadProgressEvent | ContentImportedEvent>()
      .pipe(takeUntilDestroyed())
      .subscribe((event) => {
        if (event.type === DownloadEventType.PROGRESS) this.takeProgress(event.payload!);
        if (event.type === ContentEventType.IMPORT_COMPLETED) this.takeImport(event.payload?.contentId);
      });
  }

  readonly openConfirmPopUp = oneAtATime(async () => {
    const data = this.loader.content()?.contentData;
    if (!data || this.refusesLimitedShare()) return;
    this.telemetry.touched(this.initiateSubtype());
    if (this.network.refusesOffline('ERROR_NO_INTERNET_MESSAGE')) return;
    const isUpdate = this.loader.contentDownloadable() && this.loader.isUpdateAvail();
    const { closed } = await this.question.show({ name: data.name, count: 1, size: data.size, isUpdate });
    if (await closed) this.downloadContent();
    else this.telemetry.touched(InteractSubtype.CLOSE_CLICKED);
  });

  downloadContent(): void {
    if (this.isDownloadStarted() || this.refusesLimitedShare()) return;
    if (this.network.refusesOffline('ERROR_NO_INTERNET_MESSAGE')) return;
    this.downloadProgress.set(0);
    this.ordering = this.importContent(this.loader.identifier());
    const values = { 'network-type': connectionType(), size: this.loader.content()?.contentData.size };
    this.telemetry.touched(this.initiateSubtype(), { values });
  }

  async cancelDownload(): Promise<void> {
    const content = this.loader.content();
    if (!content) return;
    this.telemetry.touched(InteractSubtype.DOWNLOAD_CANCEL_CLICKED);
    const progress = this.downloadProgress() ?? 0;
    this.isCancelling = true;
    try {
      await this.ordering;
      await firstValueFrom(this.contents.cancelDownload(content.identifier));
      this.telemetry.cancelled(content, progress);
    } catch (error) {
      console.error('A download was not cancelled', error);
      this.toasts.showToast('SOMETHING_WENT_WRONG');
    } finally {
      // A download that goes on comes back with its next progress.
      this.downloadProgress.set(undefined);
      this.isCancelling = false;
    }
  }

  private async importContent(identifier: string): Promise<void> {
    const isChild = this.loader.isChildContent();
    try {
      const [order] = await this.imports.importContent([identifier], isChild, {
        correlationData: this.telemetry.corRelationList(),
        rollUpMap: isChild ? { [identifier]: this.telemetry.objRollup() } : undefined,
      });
      if (!order) throw new Error(`The server doesn't offer ${identifier}.`);
      if (order.status === ContentImportStatus.NOT_FOUND) return this.fail('ERROR_CONTENT_NOT_AVAILABLE');
      // The watch outlives the page: it takes a download that fails out of the queue.
      this.watch.remaining([identifier]).subscribe({ error: (error) => console.error(error) });
    } catch (error) {
      console.error('A download was not ordered', error);
      this.fail('SOMETHING_WENT_WRONG');
    }
  }

  private takeProgress({ identifier, progress, status }: DownloadProgress): void {
    if (identifier !== this.loader.identifier()) return;
    if (status !== DownloadStatus.STATUS_FAILED) {
      // The sheet that shows it names the lesson.
      if (this.loader.content()) this.downloadProgress.set(Math.round(Math.max(progress, 0)) || 0);
      return;
    }
    this.fail('SOMETHING_WENT_WRONG');
    // It would stay in the queue, and keep the lesson from being ordered again.
    this.contents.cancelDownload(identifier).subscribe({ error: (error) => console.error(error) });
  }

  /** Also of a package whose download had ended before the page was opened. */
  private takeImport(contentId?: string): void {
    if (contentId !== this.loader.identifier()) return;
    this.downloadProgress.set(undefined);
    this.imported.next();
    this.events.publish('savedResources:update', { update: true });
  }

  /** A package that can't be taken in leaves the queue without a word. */
  private takeQueue(queue: string[]): void {
    const wasQueued = this.isContentDownloading();
    this.queue.set(queue);
    if (wasQueued && !this.isContentDownloading() && this.isDownloadStarted()) this.fail('SOMETHING_WENT_WRONG');
  }

  private fail(message: TextKey): void {
    this.downloadProgress.set(undefined);
    if (this.isShown() && !this.isCancelling) this.toasts.showToast(message);
  }

  private refusesLimitedShare(): boolean {
    const isRefused = this.loader.limitedShareContentFlag();
    if (isRefused) this.toasts.showToast('DOWNLOAD_NOT_ALLOWED_FOR_QUIZ');
    return isRefused;
  }

  private initiateSubtype(): InteractSubtype {
    return this.loader.isUpdateAvail() ? InteractSubtype.UPDATE_INITIATE : InteractSubtype.DOWNLOAD_INITIATE;
  }
}
