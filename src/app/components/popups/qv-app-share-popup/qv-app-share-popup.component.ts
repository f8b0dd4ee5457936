/*
 * Lets the user share a link to the app or its package file, or save that file. On opening, the
 * link and the file size are fetched side by side to fill the options. A confirmed choice closes
 * the popup first; the export and the sharing then run on without it, so failures are explained
 * through `FullStorageService` and not in the popup. Nothing is given back to the opener.
 */
import { ChangeDetectionStrategy, Component, inject, input, type OnInit, signal } from '@angular/core';
import { appName } from '@platform/app-version';
import { Environment, ID, InteractSubtype, InteractType, PageId, ShareItemType } from '@src/app/constants';
import { FullStorageService } from '@src/app/start-up/full-storage.service';
import { ContentShareHandlerService } from '@src/services/content/content-share-handler.service';
import { LoaderService, UNTIL_DONE } from '@src/services/loader.service';
import { SharingService } from '@src/services/sharing.service';
import { TextService } from '@src/services/text.service';
import { UtilityService } from '@src/services/utility.service';
import { screenTelemetry } from '@src/util/screen-telemetry';
import { ownPopover } from '../own-popover';
import { type ShareOption, ShareOptionsComponent } from '../share-options/share-options.component';

/** Passes the app itself on: as a link to its page in the store, or as a file. */
@Component({
  selector: 'app-qv-share-popup',
  imports: [ShareOptionsComponent],
  template: `
    <app-share-options
      [shareUrl]="shareUrl()"
      [fileSize]="fileSize()"
      [showFileSize]="fileSize() > 0"
      (confirmed)="share($event)"
      (closed)="overlay.dismiss()"
    />
  `,
  // Tells it from the popup for contents, which has the same element name.
  host: { class: 'share-app' },
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class QvAppSharePopupComponent implements OnInit {
  private readonly loaders = inject(LoaderService);
  private readonly texts = inject(TextService);
  private readonly fullStorage = inject(FullStorageService);
  private readonly handler = inject(ContentShareHandlerService);
  private readonly sharing = inject(SharingService);
  private readonly utility = inject(UtilityService);
  private readonly telemetry = screenTelemetry(PageId.SHARE_APP_POPUP, Environment.SETTINGS);
  readonly overlay = ownPopover();

  /** The opener's. */
  readonly pageId = input<PageId>();

  protected readonly shareUrl = signal('');
  /**
   * Stays 0 until the size is known, or for good if it can't be found; the template shows no size
   * for 0.
   */
  protected readonly fileSize = signal(0);

  /**
   * Not in the constructor, where `pageId` would still be undefined: inputs are set only after it
   * has run.
   */
  ngOnInit(): void {
    this.telemetry.interact(ShareItemType.APP, '', { pageId: this.pageId(), id: ID.SHARE });
    this.telemetry.viewed();
    this.overlay.onBack(() => this.overlay.dismiss());
    // Neither lookup waits for the other. If one fails, the error is logged, its signal keeps the
    // initial value, and the popup stays usable.
    this.handler.getPackageNameWithUTM(true).then((link) => this.shareUrl.set(link), console.error);
    this.utility.getApkSize().then((size) => this.fileSize.set(size), console.error);
  }

  protected async share({ value, mode }: ShareOption): Promise<void> {
    this.telemetry.interact(mode, '', { id: ID.SHARE_CONFIRM });
    this.telemetry.touched(InteractSubtype.SHARE_APP_INITIATED, { pageId: PageId.SETTINGS });
    // Not awaited, so the sharing doesn't wait for the popup to close.
    void this.overlay.dismiss();
    this.telemetry.interact(InteractType.OTHER, InteractSubtype.SHARE_APP_SUCCESS, { pageId: PageId.SETTINGS });
    try {
      // 'link' needs no export. 'file' exports the package and shares it, and every other value
      // exports it and saves it.
      if (value === 'link') await this.shareLink();
      else if (value === 'file') await this.sharing.share({ file: await this.exportApk() });
      else await this.sharing.save(await this.exportApk());
    } catch (error) {
      console.error('The app was not shared', error);
      // Gets the error itself along with the general message, and receives failures of the export,
      // the sharing and the saving alike.
      this.fullStorage.explain(error, 'SHARE_CONTENT_FAILED');
    }
  }

  private async shareLink(): Promise<void> {
    const fields = {
      app_name: await appName(),
      play_store_url: await this.handler.getPackageNameWithUTM(true),
    };
    await this.sharing.share({ link: this.texts.translateMessage('SHARE_APP_LINK', fields) });
  }

  private exportApk(): Promise<string> {
    // The loader covers just the export. It has ended by the time `share` or `save` gets the path
    // of the file.
    return this.loaders.withLoader(this.utility.exportApk(''), UNTIL_DONE);
  }
}
