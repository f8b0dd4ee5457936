/*
 * Requests the import of a textbook, waits for its download to end, and then tells telemetry and
 * the listeners of 'savedResources:update' that it has arrived. The public method keeps a second
 * run for the same id out and turns failures into a log entry and, where the network explains
 * them, a toast. The private one goes through the steps in order: request, wait, check, announce.
 */
import { DestroyRef, inject, Injectable } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { ContentImportStatus, type CorrelationData } from '@sdk';
import { Environment, InteractSubtype, InteractType, PageId } from '@src/app/constants';
import { CONTENT_SERVICE } from '@src/config/sdk-tokens';
import { DownloadWatchService } from '@src/services/content/download-watch.service';
import { ImportRequestService } from '@src/services/content/import-request.service';
import { Events } from '@src/services/events.service';
import { NetworkService } from '@src/services/network.service';
import { ToastService } from '@src/services/toast.service';
import { screenTelemetry } from '@src/util/screen-telemetry';
import { firstValueFrom, lastValueFrom } from 'rxjs';

/** Brings the textbook of a scanned code to the device, long after the page that has asked for it is gone. */
@Injectable({ providedIn: 'root' })
export class ParentImportService {
  private readonly contents = inject(CONTENT_SERVICE);
  private readonly network = inject(NetworkService);
  private readonly toasts = inject(ToastService);
  private readonly destroyRef = inject(DestroyRef);
  private readonly downloads = inject(DownloadWatchService);
  private readonly events = inject(Events);
  private readonly imports = inject(ImportRequestService);
  private readonly telemetry = screenTelemetry(PageId.ZORV_SEARCH, Environment.HOME);

  /** Two chapters of one book may be tapped before it has arrived. */
  private readonly underWay = new Set<string>();

  /** Never rejects. `source` is the page where the scan began. */
  async downloadParentContent(contentId: string, correlation: CorrelationData[], source?: PageId): Promise<void> {
    // No `await` stands between this check and `add`, so a second call for the same id can't slip
    // in between.
    if (this.underWay.has(contentId)) return;
    this.underWay.add(contentId);
    try {
      // Without `await` the `finally` would free the id at once, and a rejection would pass the
      // `catch` by.
      await this.download(contentId, correlation, source);
    } catch (error) {
      console.error('The textbook of a code was not downloaded', error);
      if (this.network.explains(error)) this.toasts.showToast('ERROR_OFFLINE_MODE');
    } finally {
      // Runs after the early returns of `download` too. An id left in the set would block later
      // attempts until the app restarts.
      this.underWay.delete(contentId);
    }
  }

  private async download(contentId: string, correlation: CorrelationData[], source?: PageId): Promise<void> {
    const answers = await this.imports.importContent([contentId], false, { correlationData: correlation });
    // One enqueued answer is enough to go on. An empty list counts as not available, as `some` is
    // then false.
    if (!answers.some(({ status }) => status === ContentImportStatus.ENQUEUED_FOR_DOWNLOAD)) {
      const isOnline = this.network.networkInfo().isNetworkAvailable;
      return this.toasts.showToast(isOnline ? 'ERROR_CONTENT_NOT_AVAILABLE' : 'ERROR_OFFLINE_MODE');
    }
    const env = source === PageId.USER_TYPE_SELECTION ? Environment.ONBOARDING : Environment.HOME;
    this.telemetry.interact(InteractType.OTHER, InteractSubtype.LOADING_SPINE, { env, correlation });

    // The root injector owns `destroyRef`, so closing a page doesn't end this wait.
    const remaining = this.downloads.remaining([contentId]).pipe(takeUntilDestroyed(this.destroyRef));
    // Takes the last value once the stream completes, and goes on only when that is 0. A stream
    // that completes without a value would make `lastValueFrom` reject; the default of 1 turns
    // that into a quiet return.
    if (await lastValueFrom(remaining, { defaultValue: 1 })) return;
    // Nothing remaining is not taken as proof of arrival, so the content service is asked before
    // success is announced.
    const { isAvailableLocally } = await firstValueFrom(this.contents.getContentDetails({ contentId }));
    if (!isAvailableLocally) return;
    this.telemetry.interact(InteractType.OTHER, InteractSubtype.LOADING_SPINE_COMPLETED, { env, correlation });
    this.events.publish('savedResources:update', { update: true });
  }
}
