import {
  afterRenderEffect,
  ChangeDetectionStrategy,
  Component,
  computed,
  DestroyRef,
  ElementRef,
  inject,
  input,
  linkedSignal,
  type OnChanges,
  output,
  signal,
  type SimpleChanges,
} from '@angular/core';
import { TranslatePipe } from '@src/pipes/translate.pipe';
import { Events } from '@src/services/events.service';
import { fileSizeText } from '@src/util/file-size';
import { holdFocus, rememberFocus } from '@src/util/hold-focus';

/**
 * The progress of a download: a sheet, or a slim bar after the user has hidden that. Its screen places it last in the page
 * while the download runs, and gives either a collection's name and counts or a content's name, progress and size.
 */
@Component({
  selector: 'app-qv-download-popup',
  imports: [TranslatePipe],
  templateUrl: './qv-download-popup.component.html',
  styleUrl: './qv-download-popup.component.scss',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class QvDownloadPopupComponent implements OnChanges {
  private readonly events = inject(Events);

  readonly showDownload = input(false);

  readonly collectionName = input<string>();
  readonly queuedIdentifiers = input<readonly string[]>([]);
  /** How many of the queued contents are done. */
  readonly currentCount = input(0);
  /** Accepted, and not shown. */
  readonly downloadSize = input<number | string>();

  readonly contentName = input<string>();
  /** In whole percent. */
  readonly downloadProgress = input<number>();
  /** In bytes. */
  readonly contentSize = input<number | string>();
  readonly isUpdateAvail = input(false);
  readonly contentAvailableLocally = input(false);

  /** Only a single content can be cancelled here. */
  readonly cancelDownloadEmit = output();

  /** True while it is the slim bar. */
  protected readonly showPopover = signal(false);
  /** The popup's own copy of `showDownload`: a cancel clears it before the screen has done so. */
  private readonly isDownloading = linkedSignal(this.showDownload);
  protected readonly popupUpdate = computed(
    () => !!this.contentName() && this.isUpdateAvail() && this.contentAvailableLocally(),
  );
  protected readonly isShown = computed(
    () => this.popupUpdate() || this.isDownloading() || (this.showPopover() && !!this.collectionName()),
  );

  protected readonly progress = computed(() => {
    if (!this.collectionName()) {
      const percent = this.downloadProgress() ?? 0;
      return { name: this.contentName(), amount: fileSizeText(this.contentSize()), percent, shownPercent: percent };
    }
    const total = this.queuedIdentifiers().length;
    const percent = total ? (100 * this.currentCount()) / total : 0;
    const amount = `${this.currentCount()} / ${total}`;
    return { name: this.collectionName(), amount, percent, shownPercent: Math.round(percent) };
  });

  constructor() {
    const host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    afterRenderEffect((onCleanup) => {
      if (this.isShown() && !this.showPopover()) onCleanup(holdFocus(host));
    });
    // After the page can be reached again. From the bar the focus comes back, too.
    inject(DestroyRef).onDestroy(rememberFocus());
  }

  ngOnChanges(changes: SimpleChanges): void {
    // What is on the phone already is being updated, not downloaded.
    if (changes['downloadProgress'] && this.contentName() && this.contentAvailableLocally()) {
      this.isDownloading.set(false);
    }
  }

  /** The header steps back beneath the sheet's backdrop, and forward again for the bar. */
  togglePopover(): void {
    this.events.publish(this.showPopover() ? 'header:decreasezIndex' : 'header:setzIndexToNormal');
    this.showPopover.update((isCollapsed) => !isCollapsed);
  }

  cancelDownload(): void {
    this.cancelDownloadEmit.emit();
    this.isDownloading.set(false);
  }
}
