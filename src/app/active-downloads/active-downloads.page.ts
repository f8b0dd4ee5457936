/*
 * Joins the SDK's queue with the progress reports, so that the template can ask for the state of a
 * download by its identifier. Cancelling goes through a question to the SDK, and the rows change
 * when the queue does. Apart from that, each visit to the page watches the connection and the free
 * space. Both lead to `showNotice`, which keeps a single popover open and closes it when the visit
 * ends.
 */
import { ChangeDetectionStrategy, Component, inject } from '@angular/core';
import { toSignal } from '@angular/core/rxjs-interop';
import { IonContent } from '@ionic/angular/ion-content';
import { IonIcon } from '@ionic/angular/ion-icon';
import { type DownloadProgress, type DownloadRequest, DownloadStatus } from '@sdk';
import { serialQueue } from '@sdk/util/concurrency';
import { QvNoNetworkPopupComponent } from '@src/app/components/popups/qv-no-network-popup/qv-no-network-popup.component';
import { Environment, featureIdMap, InteractSubtype, PageId } from '@src/app/constants';
import { DOWNLOAD_SERVICE } from '@src/config/sdk-tokens';
import { FileSizePipe } from '@src/pipes/file-size.pipe';
import { TranslatePipe } from '@src/pipes/translate.pipe';
import { AppHeaderService } from '@src/services/app-header.service';
import { DownloadWatchService } from '@src/services/content/download-watch.service';
import { LoaderService } from '@src/services/loader.service';
import { NetworkService } from '@src/services/network.service';
import { type InputsOf, PopoverService, type Shown } from '@src/services/popover.service';
import { type Answer, QuestionService } from '@src/services/question.service';
import { TextService } from '@src/services/text.service';
import { ToastService } from '@src/services/toast.service';
import { getContentImg } from '@src/util/content-image';
import { newestOnly } from '@src/util/newest-only';
import { oneAtATime } from '@src/util/one-at-a-time';
import { screenTelemetry } from '@src/util/screen-telemetry';
import { type Visit, whileShown } from '@src/util/while-shown';
import { CardGroupDirective, InGroupsPipe } from '@widgets/layouts/card-groups';
import { addIcons } from 'ionicons';
import { close } from 'ionicons/icons';
import { concatMap, distinctUntilChanged, filter, firstValueFrom, map, merge, scan, skip, startWith, take } from 'rxjs';
import { LowSpaceService } from '../download-manager/low-space.service';
import { NoDownloadsComponent } from '../download-manager/no-downloads/no-downloads.component';
import { SubjectAndClassesComponent } from '../download-manager/subject-and-classes.component';

addIcons({ close });

/** The queue of downloads with the progress of the running one, and the way to cancel them. */
@Component({
  selector: 'app-active-downloads',
  imports: [
    CardGroupDirective,
    FileSizePipe,
    InGroupsPipe,
    IonContent,
    IonIcon,
    NoDownloadsComponent,
    SubjectAndClassesComponent,
    TranslatePipe,
  ],
  templateUrl: './active-downloads.page.html',
  styleUrl: './active-downloads.page.scss',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class ActiveDownloadsPage {
  private readonly downloads = inject(DOWNLOAD_SERVICE);
  private readonly header = inject(AppHeaderService);
  private readonly lowSpace = inject(LowSpaceService);
  private readonly popovers = inject(PopoverService);
  private readonly questions = inject(QuestionService);
  private readonly telemetry = screenTelemetry(PageId.ACTIVE_DOWNLOADS, Environment.DOWNLOADS);
  private readonly loaders = inject(LoaderService);
  private readonly network = inject(NetworkService);
  private readonly texts = inject(TextService);
  private readonly toasts = inject(ToastService);
  protected readonly getContentImg = getContentImg;

  private readonly watch = inject(DownloadWatchService);
  private readonly progress$ = this.watch.progress$;
  /**
   * Begins with the last known progress, so a page opened midway isn't blank until the next
   * report. Each report makes a new Map, because a signal compares by identity and wouldn't notice
   * a change inside the old one. It is undefined until the first report, so readers need the "?.".
   */
  private readonly downloadProgressMap = toSignal(
    merge(this.downloads.getLastProgress(), this.progress$).pipe(
      filter(Boolean),
      scan((known, progress) => new Map(known).set(progress.identifier, progress), new Map<string, DownloadProgress>()),
    ),
  );
  /** Of an order that the server hasn't answered, there is nothing to show yet. */
  protected readonly activeDownloadRequests = toSignal(
    this.downloads.getActiveDownloadRequests().pipe(map((queue) => queue.filter(({ lookUp }) => !lookUp))),
  );

  /** One notice at a time, however fast the connection comes and goes. */
  private readonly inTurn = serialQueue();
  /**
   * Lets a notice that is still being prepared find out that a newer call has come.
   */
  private readonly beginNotice = newestOnly();
  /**
   * The popover that is open now. It is read and written only within `inTurn`, so two turns can't
   * both think that it is theirs.
   */
  private notice?: Shown<unknown>;

  constructor() {
    this.telemetry.viewed();
    whileShown((visit) => this.enter(visit));
  }

  /** In percent; 0 also while the size isn't known. */
  protected getContentDownloadProgress(identifier: string): number {
    // A negative progress counts as 0, and so does a download without a report.
    return Math.max(0, this.downloadProgressMap()?.get(identifier)?.progress ?? 0);
  }

  /** It stays in the queue, and holds up the others, until it is cancelled. */
  protected hasFailed(identifier: string): boolean {
    return this.downloadProgressMap()?.get(identifier)?.status === DownloadStatus.STATUS_FAILED;
  }

  /** In bytes. The platform names the size of a whole book, of which only the outline may come. */
  protected sizeOf({ identifier, contentMeta }: DownloadRequest): number {
    const total = this.downloadProgressMap()?.get(identifier)?.totalSizeInBytes ?? 0;
    // A reported total counts only above 0. With -1 or no report, the size from the metadata is
    // used, and 0 when that is missing or not a number.
    return total > 0 ? total : Number(contentMeta?.size) || 0;
  }

  /** Cancels one download, or else all, when the user confirms it. */
  protected readonly showCancelPopUp = oneAtATime(async (request?: DownloadRequest) => {
    const { DOWNLOAD_CANCEL_CLICKED, DOWNLOAD_CANCEL_ALL_CLICKED } = InteractSubtype;
    const correlation = featureIdMap.downloadManager.ACTIVE_DOWNLOADS_CANCEL;
    // Records the tap itself, before the question. The second record, with the count, is made only
    // after a yes.
    this.telemetry.touched(request ? DOWNLOAD_CANCEL_CLICKED : DOWNLOAD_CANCEL_ALL_CLICKED, { correlation });
    if (!(await this.confirmCancel(!request))) return;

    // Read before the cancelling, which shortens the queue. Without a request it is the number of
    // rows shown, so orders still being looked up aren't in it.
    const count = request ? 1 : (this.activeDownloadRequests()?.length ?? 0);
    this.telemetry.touched(DOWNLOAD_CANCEL_CLICKED, { values: { count } });
    try {
      const cancel = request ? this.downloads.cancel(request) : this.downloads.cancelAll();
      // `firstValueFrom` also rejects when the service completes without a value, so that would
      // end in the toast as well.
      await this.loaders.withLoader(firstValueFrom(cancel));
    } catch (error) {
      console.error('A download was not cancelled', error);
      this.toasts.showToast('SOMETHING_WENT_WRONG');
    }
  });

  /**
   * The question counts as a page of its own in the telemetry. One download or all differ only in
   * that page's id and in the message.
   */
  private confirmCancel(isAll: boolean): Promise<Answer> {
    const pageId = isAll ? PageId.BULK_CANCEL_CONFIRMATION_POPUP : PageId.SINGLE_CANCEL_CONFIRMATION_POPUP;
    this.telemetry.viewed({ pageId });
    const title = isAll ? 'CANCEL_ALL_DOWNLOAD_MESSAGE' : 'CANCEL_DOWNLOAD_MESSAGE';
    const question = { heading: 'CANCEL_DOWNLOAD_TITLE', title, tone: 'danger', yes: 'CANCEL_DOWNLOAD' } as const;
    return this.questions.ask(question, { cssClass: 'dw-active-downloads-popover' });
  }

  /**
   * Whatever is started here is handed to `visit`, so that it ends with the visit.
   */
  private enter(visit: Visit): void {
    this.header.showHeaderWithBackButton();
    // Lets only changes through. The present state goes in first, repeats are dropped, and
    // `skip(1)` removes that first value: online, online, offline gives just offline. So a page
    // that is opened without a connection shows no notice for it.
    const connection = this.network.networkAvailability$.pipe(
      startWith(this.network.networkInfo().isNetworkAvailable),
      distinctUntilChanged(),
      skip(1),
    );
    // Coming back online takes down whichever notice is open, also one about space.
    visit.add(connection.subscribe((isOnline) => this.showNotice(isOnline ? undefined : this.offlineTexts())));
    // A download that stops may have filled the storage.
    const stops = this.progress$.pipe(
      filter(({ isOutOfSpace }) => !isOutOfSpace),
      map(({ status }) => status === DownloadStatus.STATUS_PAUSED || status === DownloadStatus.STATUS_FAILED),
      distinctUntilChanged(),
      filter(Boolean),
    );
    // Checks once on entering and again after each stop. Repeated reports of the same stop count
    // once: running, failed, failed leads to one check, and a further one needs a report of
    // another state in between.
    const isLow = stops.pipe(
      startWith(true),
      concatMap(() => this.lowSpace.checkAvailableSpace()),
    );
    // Here the texts are fetched without checking the space first.
    const isFull = this.watch.noRoom$.pipe(concatMap(() => this.lowSpace.fullStorageTexts()));
    // A check that finds enough space gives nothing and is dropped. The first real warning ends
    // the watch, so a visit warns about space at most once.
    const warnings = merge(isLow, isFull).pipe(filter(Boolean), take(1));
    visit.add(warnings.subscribe((texts) => this.showNotice(texts)));
    // Also outdates a notice that is still being prepared, which would otherwise open over the
    // next page.
    visit.add(() => this.showNotice(undefined));
  }

  private offlineTexts() {
    return {
      qvPopoverHeading: this.texts.translateMessage('INTERNET_CONNECTIVITY_NEEDED'),
      qvPopoverMessage: this.texts.translateMessage('OFFLINE_DOWNLOAD_MESSAGE'),
    };
  }

  /** Takes the place of the notice that is shown. */
  private showNotice(texts: InputsOf<QvNoNetworkPopupComponent> | undefined): void {
    // Taken at the call and not inside the turn: a turn under way can only learn of a newer call
    // if that call marks itself before it queues.
    const isOutdated = this.beginNotice();
    void this.inTurn(async () => {
      await this.notice?.dismiss();
      // Cleared even when nothing follows, so that the next turn doesn't dismiss the same popover
      // again.
      this.notice = undefined;
      if (!texts) return;
      await this.popovers.prepare();
      // Asked after the wait, in which the connection may have changed. Offline and at once
      // online: the first turn stops here, and the second finds nothing to close.
      if (isOutdated()) return;
      const options = { cssClass: 'qv-popover no-network' };
      // The turn lasts until the popover is there and stored, so the next turn has something to
      // dismiss.
      this.notice = await this.popovers.showPopover(QvNoNetworkPopupComponent, texts, options);
    });
  }
}
