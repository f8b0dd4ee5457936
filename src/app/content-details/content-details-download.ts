import { computed, inject, Injectable } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { connectionType } from '@platform/network';
import { ContentImportStatus } from '@sdk';
import { InteractSubtype } from '@src/app/constants';
import { DownloadQuestionService } from '@src/services/content/download-question.service';
import { DownloadWatchService } from '@src/services/content/download-watch.service';
import { ImportRequestService } from '@src/services/content/import-request.service';
import { Events } from '@src/services/events.service';
import { NetworkService } from '@src/services/network.service';
import { ToastService } from '@src/services/toast.service';
import type { TextKey } from '@src/texts';
import { oneAtATime } from '@src/util/one-at-a-time';
import { whileShown } from '@src/util/while-shown';
import { filter } from 'rxjs';
import { ContentDetailsLoader } from './content-details-loader';
import { ContentDetailsTelemetry } from './content-details-telemetry';

/** Downloads or updates the lesson, and follows that whoever has ordered it, also while another screen is in front. */
@Injectable()
export class ContentDetailsDownload {
  private readonly network = inject(NetworkService);
  private readonly toasts = inject(ToastService);
  private readonly events = inject(Events);
  private readonly imports = inject(ImportRequestService);
  private readonly question = inject(DownloadQuestionService);
  private readonly watch = inject(DownloadWatchService);
  private readonly loader = inject(ContentDetailsLoader);
  private readonly telemetry = inject(ContentDetailsTelemetry);
  /** Where nobody sees it fail, a download waits in the queue for the next visit. */
  private readonly isShown = whileShown((visit) =>
    visit.add(
      this.watch.failures$
        .pipe(filter((identifier) => identifier === this.loader.identifier()))
        .subscribe((identifier) => this.takeFailure(identifier)),
    ),
  );

  /** The lesson is in the queue, perhaps behind others. */
  readonly isContentDownloading = computed(() => this.watch.isQueued(this.loader.identifier()));

  /** In whole percent, from the order to the end of the import. */
  readonly downloadProgress = computed(() => {
    // The sheet that shows it names the lesson.
    return this.loader.content() ? this.watch.percentOf(this.loader.identifier()) : undefined;
  });
  readonly isDownloadStarted = computed(() => this.downloadProgress() !== undefined);
  readonly showDownload = computed(() => this.isDownloadStarted() && this.downloadProgress() !== 100);
  /** The files of the older version are being replaced. Until the new one has arrived, the older one can be played. */
  readonly isUpdating = computed(() => this.loader.contentDownloadable() && this.downloadProgress() === 100);

  /** The package has been taken in: the device has a new record of the lesson. */
  readonly imported$ = this.watch.imported$.pipe(filter((identifier) => identifier === this.loader.identifier()));

  /** What becomes of the last order is of no interest any more. */
  private isCancelled = false;

  constructor() {
    this.imported$
      .pipe(takeUntilDestroyed())
      .subscribe(() => this.events.publish('savedResources:update', { update: true }));
  }

  readonly openConfirmPopUp = oneAtATime(async () => {
    const data = this.loader.content()?.contentData;
    if (!data || this.refusesLimitedShare()) return;
    this.telemetry.touched(this.initiateSubtype());
    if (this.network.refusesOffline('ERROR_NO_INTERNET_MESSAGE')) return;
    const isUpdate = this.loader.contentDownloadable() && this.loader.isUpdateAvail();
    const isOnlineOnly = this.loader.isOnlineOnly();
    const offer = { name: data.name, count: 1, size: data.size, isUpdate, isOnlineOnly };
    const { closed } = await this.question.show(offer);
    if (await closed) this.downloadContent();
    else this.telemetry.touched(InteractSubtype.CLOSE_CLICKED);
  });

  downloadContent(): void {
    if (this.isDownloadStarted() || this.refusesLimitedShare()) return;
    if (this.network.refusesOffline('ERROR_NO_INTERNET_MESSAGE')) return;
    this.isCancelled = false;
    void this.importContent(this.loader.identifier());
    const values = { 'network-type': connectionType(), size: this.loader.content()?.contentData.size };
    this.telemetry.touched(this.initiateSubtype(), { values });
  }

  async cancelDownload(): Promise<void> {
    const content = this.loader.content();
    if (!content) return;
    this.telemetry.touched(InteractSubtype.DOWNLOAD_CANCEL_CLICKED);
    const progress = this.downloadProgress() ?? 0;
    this.isCancelled = true;
    try {
      await this.imports.cancel(content.identifier);
      this.telemetry.cancelled(content, progress);
    } catch (error) {
      console.error('A download was not cancelled', error);
      this.toasts.showToast('SOMETHING_WENT_WRONG');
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
      if (order.status === ContentImportStatus.NOT_FOUND) this.tell('ERROR_CONTENT_NOT_AVAILABLE');
    } catch (error) {
      console.error('A download was not ordered', error);
      this.tell('SOMETHING_WENT_WRONG');
    }
  }

  private takeFailure(identifier: string): void {
    // The user is told of a full storage on every screen.
    if (!this.watch.foundNoRoom(identifier)) this.tell('SOMETHING_WENT_WRONG');
    // It would stay in the queue, and keep the lesson from being ordered again.
    this.imports.cancel(identifier).catch((error) => console.error('A failed download stays in the queue', error));
  }

  private tell(message: TextKey): void {
    if (this.isShown() && !this.isCancelled) this.toasts.showToast(message);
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
