/*
 * Shows the downloaded contents with the space they take, and keeps both current while the page is
 * on the screen. Each entry sets up the header, the subscriptions and a first refresh; later
 * imports, size changes and update events lead to the same refresh. The list and the storage
 * figures are read side by side and fail separately, so one can appear without the other. Reading
 * the list again after a new sort order or other content types goes through getDownloadedContents,
 * where a newer read makes older ones void.
 */
import { ChangeDetectionStrategy, Component, ElementRef, inject, signal, viewChild } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { type Content, SortOrder } from '@sdk';
import { QvInsufficientStoragePopupComponent } from '@src/app/components/popups/qv-insufficient-storage-popup/qv-insufficient-storage-popup.component';
import { RqFooterComponent } from '@src/app/components/rq-footer/rq-footer.component';
import {
  ContentFilterConfig,
  ContentType,
  Environment,
  EventTopics,
  featureIdMap,
  InteractSubtype,
  PageId,
  RouterLinks,
} from '@src/app/constants';
import { CONTENT_SERVICE, DEVICE_INFO } from '@src/config/sdk-tokens';
import { HideHeaderFooterDirective } from '@src/directives/hide-header-footer.directive';
import { AppGlobalService } from '@src/services/app-global.service';
import { DownloadWatchService } from '@src/services/content/download-watch.service';
import { FormAndFrameworkUtilService } from '@src/services/form-and-framework-util.service';
import { NavigationService } from '@src/services/navigation.service';
import { NetworkService } from '@src/services/network.service';
import { PopoverService } from '@src/services/popover.service';
import { TelemetryGeneratorService } from '@src/services/telemetry-generator.service';
import { appNameSignal } from '@src/util/app-name-signal';
import { ContentUtil } from '@src/util/content-util';
import { fileSizeInMB } from '@src/util/file-size';
import { newestOnly } from '@src/util/newest-only';
import { pageDrawn } from '@src/util/next-paint';
import { screenTelemetry } from '@src/util/screen-telemetry';
import { type Visit, whileShown } from '@src/util/while-shown';
import { auditTime, firstValueFrom, merge } from 'rxjs';
import { DownloadsDeletionService } from './downloads-deletion.service';
import {
  DownloadsHeaderComponent,
  type DownloadsStorageInfo,
} from './downloads-tab/downloads-header/downloads-header.component';
import { type DownloadsSortOption, DownloadsTabComponent } from './downloads-tab/downloads-tab.component';
import { LowSpaceService } from './low-space.service';
import { NoDownloadsComponent } from './no-downloads/no-downloads.component';
import { spaceOfAll } from './used-space';

/**
 * Translates the options on the screen into the attributes the SDK sorts by; the telemetry reports
 * the same values.
 */
const SORT_ATTRIBUTES = { CONTENT_SIZE: 'sizeOnDevice', LAST_VIEWED: 'lastUsedOn' } as const;
/** The lessons of a book arrive in quick succession: the list is read once for those within this time. */
const IMPORT_PAUSE = 500;
/** So many are shown before the rest of a long list is read. */
const FIRST_CARDS = 12;

/** The downloads tab: what is on the device, what it takes, and the way to delete it. */
@Component({
  selector: 'app-download-manager',
  imports: [
    DownloadsHeaderComponent,
    DownloadsTabComponent,
    HideHeaderFooterDirective,
    IonContent,
    NoDownloadsComponent,
    RqFooterComponent,
  ],
  templateUrl: './download-manager.page.html',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class DownloadManagerPage {
  private readonly page = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly contents = inject(CONTENT_SERVICE);
  private readonly deviceInfo = inject(DEVICE_INFO);
  private readonly appGlobal = inject(AppGlobalService);
  private readonly network = inject(NetworkService);
  private readonly forms = inject(FormAndFrameworkUtilService);
  private readonly lowSpace = inject(LowSpaceService);
  private readonly navigation = inject(NavigationService);
  private readonly popovers = inject(PopoverService);
  private readonly watch = inject(DownloadWatchService);
  private readonly telemetryGenerator = inject(TelemetryGeneratorService);
  private readonly telemetry = screenTelemetry(PageId.DOWNLOADS, Environment.DOWNLOADS);
  private readonly downloadsTab = viewChild(DownloadsTabComponent);
  protected readonly deletion = inject(DownloadsDeletionService);

  /** Absent until the list has been read: "no downloads" must not flash up. */
  protected readonly downloadedContents = signal<Content[] | undefined>(undefined);
  protected readonly storageInfo = signal<DownloadsStorageInfo | undefined>(undefined);
  protected readonly appName = appNameSignal();
  protected readonly sortOption = signal<DownloadsSortOption>('CONTENT_SIZE');
  protected readonly isShown = whileShown((visit) => this.enter(visit));

  /**
   * Starts a read and returns a function that tells whether a newer one has begun since.
   */
  private readonly beginLoad = newestOnly();
  /** The usual types, until the platform has told which ones are listed. */
  private contentTypes: readonly string[] | undefined = ContentType.FOR_DOWNLOADED_TAB;
  /**
   * Keeps the summary to one report for the lifetime of the page, however often the list is
   * refreshed.
   */
  private isReported = false;

  protected onSortCriteriaChange(option: DownloadsSortOption): void {
    this.telemetry.touched(InteractSubtype.SORT_OPTION_SELECTED, {
      values: { selectedOption: SORT_ATTRIBUTES[option] },
      correlation: featureIdMap.downloadManager.DOWNLOADS_SORT,
    });
    // Set before the reading, which takes the sort order from this signal. The old list stays
    // visible until the new one arrives.
    this.sortOption.set(option);
    void this.getDownloadedContents();
  }

  /** What changes while the page is behind another one is read at the next entry. */
  private enter(visit: Visit): void {
    // What is registered through the visit belongs to this one showing of the page, so nothing
    // piles up when the user returns.
    visit.keepHeader((header) => header.showHeaderWithHomeButton(['download', 'settings']));
    visit.onHeader(({ name }) => this.handleHeaderEvents(name));
    visit.onTopic(EventTopics.HAMBURGER_MENU_CLICKED, () => this.downloadsTab()?.unSelectAllContents());
    visit.onTopic('savedResources:update', ({ update }) => update && this.refresh());
    // The first signal starts a pause of 500 ms, and one refresh follows at its end: signals at 0,
    // 200 and 400 ms give a single read at 500. Unlike a debounce, this still refreshes during a
    // long, unbroken import.
    const changes = merge(this.watch.imported$, this.contents.getSizeUpdates()).pipe(auditTime(IMPORT_PAUSE));
    visit.add(changes.subscribe(() => void this.refresh()));
    void this.refresh();
    void this.warnOfLowSpace(visit);
  }

  /**
   * Going to the settings ends a selection first; names other than these two are ignored.
   */
  private handleHeaderEvents(name: string): void {
    if (name === 'download') {
      this.telemetry.touched(InteractSubtype.ACTIVE_DOWNLOADS_CLICKED);
      void this.navigation.open(RouterLinks.ACTIVE_DOWNLOADS);
    } else if (name === 'settings') {
      this.downloadsTab()?.unSelectAllContents();
      void this.navigation.open(RouterLinks.STORAGE_SETTINGS);
    }
  }

  /**
   * Both readings handle their own failures, so a broken measurement doesn't hold up the list or
   * the report. If the list couldn't be read at all, nothing is reported and a later refresh tries
   * again.
   */
  private async refresh(): Promise<void> {
    await Promise.all([this.getDownloadedContents(), this.getAppStorageInfo()]);
    void this.readContentTypes();
    const contents = this.downloadedContents();
    if (this.isReported || !contents) return;
    // Set with no wait after the check above, so that two overlapping refreshes can't both report.
    this.isReported = true;
    const values = {
      count: contents.length,
      spaceTakenByApp: fileSizeInMB(this.storageInfo()?.usedSpace),
      freeSpace: fileSizeInMB(this.storageInfo()?.availableSpace),
    };
    this.telemetryGenerator.generateExtraInfoTelemetry(values, PageId.DOWNLOADS);
  }

  /** After the list: on a weak line the platform takes long, and what is on the phone needn't wait for it. */
  private async readContentTypes(): Promise<void> {
    const told = await this.forms.getSupportedContentFilterConfig(ContentFilterConfig.NAME_DOWNLOADS);
    // Compares the types as joined text, such as 'Course,Resource', so a different order counts as
    // a change. When nothing has changed, the list isn't read a second time.
    if (String(told) === String(this.contentTypes)) return;
    this.contentTypes = told;
    await this.getDownloadedContents();
  }

  /** After a failure the list stays as it is. */
  private async getDownloadedContents(): Promise<void> {
    // Has to be taken before the first wait, so that the reads are ranked by when they began and
    // not by when they ended.
    const isOutdated = this.beginLoad();
    try {
      const request = {
        uid: this.appGlobal.getCurrentUser()?.uid,
        contentTypes: this.contentTypes?.slice(),
        audience: [],
        sortCriteria: [{ sortAttribute: SORT_ATTRIBUTES[this.sortOption()], sortOrder: SortOrder.DESC }],
      };
      // Without a limit the whole list is read. The check comes after the wait, so a slow answer
      // for an earlier sort order can't overwrite a newer list.
      const show = async (limit?: number) => {
        const contents = await firstValueFrom(this.contents.getContents({ ...request, limit }));
        if (!isOutdated()) this.downloadedContents.set(contents.map((content) => this.forList(content)));
        return contents.length;
      };
      // Only the first load is done in two steps. Five downloads come back as fewer than 12, so
      // the list is complete; with 13, twelve are shown and drawn before all are read. Exactly 12
      // also leads to the second read, as there might be more.
      if (!this.downloadedContents()) {
        if ((await show(FIRST_CARDS)) < FIRST_CARDS) return;
        await pageDrawn(this.page);
      }
      await show();
    } catch (error) {
      console.error('The downloads were not read', error);
    }
  }

  /**
   * Returns a copy and leaves the SDK's object alone. The icon is chosen by the connection at the
   * time of reading.
   */
  private forList(content: Content): Content {
    const { contentData, basePath, lastUpdatedTime } = content;
    const appIcon = ContentUtil.getAppIcon(
      contentData.appIcon,
      basePath,
      this.network.networkInfo().isNetworkAvailable,
    );
    // A missing time becomes 0, that is '1970-01-01T00:00:00.000Z'. Without the fallback,
    // toISOString would throw on an invalid date and the whole list would fail.
    const lastUpdatedOn = new Date(lastUpdatedTime || 0).toISOString();
    return { ...content, contentData: { ...contentData, appIcon, lastUpdatedOn } };
  }

  private async getAppStorageInfo(): Promise<void> {
    try {
      // The two figures are set together or not at all. After a failure the earlier ones remain,
      // or none, so the page doesn't present an unknown size as zero.
      const [used, available] = await Promise.all([
        spaceOfAll(this.contents, this.deviceInfo),
        firstValueFrom(this.deviceInfo.getAvailableInternalMemorySize()),
      ]);
      this.storageInfo.set({ usedSpace: used, availableSpace: available });
    } catch (error) {
      console.error('The storage was not measured', error);
    }
  }

  /**
   * No texts means there is nothing to warn of. The visit is checked again after the waits,
   * because the user may have gone on and the notice must not cover another page.
   */
  private async warnOfLowSpace(visit: Visit): Promise<void> {
    const texts = await this.lowSpace.checkAvailableSpace();
    if (!texts) return;
    await this.popovers.prepare();
    if (visit.closed) return;
    const options = { cssClass: 'qv-popover no-network' };
    const notice = await this.popovers.showPopover(QvInsufficientStoragePopupComponent, texts, options);
    // Ties the notice to the visit, so that it is dismissed when the page is left.
    visit.add(() => void notice.dismiss());
  }
}
