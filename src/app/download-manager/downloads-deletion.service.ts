/*
 * Carries out a deletion along one of two paths, chosen by how many contents are selected. A
 * single content is deleted directly under a loader and ends in a toast. Several are put into the
 * SDK's queue, whose shrinking length feeds the counter of a popover until none is left or the
 * user cancels. Both paths publish 'savedResources:update' for whoever shows the list, and an
 * error on either ends in deleteContents, which logs it and shows a toast.
 */
import { inject, Injectable } from '@angular/core';
import { type ContentDelete, ContentDeleteStatus } from '@sdk';
import { QvPopoverComponent } from '@src/app/components/popups/qv-popover/qv-popover.component';
import { Environment, featureIdMap, InteractSubtype, PageId } from '@src/app/constants';
import { CONTENT_SERVICE } from '@src/config/sdk-tokens';
import { Events } from '@src/services/events.service';
import { LoaderService } from '@src/services/loader.service';
import { PopoverService } from '@src/services/popover.service';
import { TextService } from '@src/services/text.service';
import { ToastService } from '@src/services/toast.service';
import { fileSizeInMB } from '@src/util/file-size';
import { screenTelemetry } from '@src/util/screen-telemetry';
import { BehaviorSubject, firstValueFrom, map, merge, skip, Subject, take, takeUntil, takeWhile } from 'rxjs';
import type { DownloadsDeleteEvent } from './downloads-tab/downloads-tab.component';

/** Deletes what the user has confirmed: one content at once, several through the SDK's queue. */
@Injectable({ providedIn: 'root' })
export class DownloadsDeletionService {
  private readonly contents = inject(CONTENT_SERVICE);
  private readonly loaders = inject(LoaderService);
  private readonly texts = inject(TextService);
  private readonly toasts = inject(ToastService);
  private readonly events = inject(Events);
  private readonly popovers = inject(PopoverService);
  private readonly telemetry = screenTelemetry(PageId.BULK_DELETE_CONFIRMATION_POPUP, Environment.DOWNLOADS);

  /** Never rejects: a failure is told to the user. */
  async deleteContents(event: DownloadsDeleteEvent): Promise<void> {
    try {
      if (event.selectedContents.length > 1) await this.deleteAllContents(event);
      else await this.deleteOne(event.selectedContents);
    } catch (error) {
      console.error('A download was not deleted', error);
      this.toasts.showToast('CONTENT_DELETE_FAILED');
    }
  }

  private async deleteOne(contentDeleteList: ContentDelete[]): Promise<void> {
    // firstValueFrom subscribes at once, so the deletion is already running when the loader is
    // asked to cover it.
    const deletion = firstValueFrom(this.contents.deleteContent({ contentDeleteList }));
    const [{ status }] = await this.loaders.withLoader(deletion);
    // The error lands in the catch of deleteContents, so the user gets the failure toast and
    // neither the update nor the success toast follows.
    if (status === ContentDeleteStatus.NOT_FOUND) throw new Error("It isn't on the device.");
    this.announce();
    this.toasts.showToast('MSG_RESOURCE_DELETED');
  }

  private async deleteAllContents({ selectedContents, selectedContentsInfo }: DownloadsDeleteEvent): Promise<void> {
    const total = selectedContents.length;
    this.telemetry.touched(InteractSubtype.DELETE_CLICKED, {
      values: { size: fileSizeInMB(selectedContentsInfo.totalSize), count: total },
      correlation: featureIdMap.downloadManager.DOWNLOADS_DELETE,
    });
    // Holds its last value, so the popover starts with a count even if it subscribes late, and the
    // end of the run can read what remains. With 5 selected and 2 left the title reads "3/5".
    const left = new BehaviorSubject(total);
    // At the tap: while the popup fades, more would be deleted.
    const cancelled = new Subject<unknown>();
    const btnClass = 'qv-btn qv-btn-sm qv-btn-outline-info cancel-delete';
    const inputs = {
      qvPopoverHeading: this.texts.translateMessage('DELETE_PROGRESS'),
      qvPopoverDynamicMainTitle: left.pipe(map((count) => `${total - count}/${total}`)),
      metaInfo: this.texts.translateMessage('FILES_DELETED'),
      actionsButtons: [{ btntext: this.texts.translateMessage('CANCEL'), btnClass }],
      handler: (button: string) => cancelled.next(button),
    };
    const cssClass = 'qv-popover danger qv-popover-cancel-delete';
    // Awaited outside the try: if the popover can't be shown, nothing has been enqueued yet and
    // there is nothing to dismiss.
    const progress = await this.popovers.showPopover(QvPopoverComponent, inputs, { cssClass });
    try {
      await firstValueFrom(this.contents.enqueueContentDelete({ contentDeleteList: selectedContents }));
      // The queue tells its present state first, so nothing is missed. It may still hold entries of an earlier run.
      const own = new Set(selectedContents.map(({ contentId }) => contentId));
      // The inclusive takeWhile lets the final 0 through. Without it the last value of `left`
      // would stay above zero, and a finished run would be taken for a cancelled one.
      await this.contents
        .getContentDeleteQueue()
        .pipe(
          map((queue) => queue.filter(({ contentId }) => own.has(contentId)).length),
          takeWhile((count) => count > 0, true),
          takeUntil(progress.isMissed ? cancelled : merge(cancelled, progress.closed)),
        )
        .forEach((count) => left.next(count));
      // Anything above zero means that the stream ended before the queue was through. With 5
      // selected and 3 gone, 2 remain and are taken out of the queue.
      if (left.value) await this.cancel();
    } finally {
      // In the finally, because a run that fails or is cancelled half-way has still changed the
      // list, and the popover must not outlive it.
      this.announce();
      await progress.dismiss();
    }
  }

  /** The deletion that is under way ends after this, and changes the queue once more. */
  private async cancel(): Promise<void> {
    await firstValueFrom(this.contents.clearContentDeleteQueue());
    // The first value is the state just after clearing and is skipped; the next one is the change
    // to wait for. take(1) then ends the subscription by itself.
    this.contents
      .getContentDeleteQueue()
      .pipe(skip(1), take(1))
      .subscribe(() => this.announce());
  }

  private announce(): void {
    this.events.publish('savedResources:update', { update: true });
  }
}
