import { ChangeDetectionStrategy, Component, computed, inject, input, output, signal } from '@angular/core';
import { ShareMode } from '@src/app/constants';
import { FileSizePipe } from '@src/pipes/file-size.pipe';
import { TranslatePipe } from '@src/pipes/translate.pipe';
import { TextService } from '@src/services/text.service';
import { PopoverSheetComponent } from '../popover-sheet/popover-sheet.component';

const SHARE_OPTIONS = [
  { value: 'link', name: 'SHARE_LINK', button: 'SHARE', mode: ShareMode.SHARE },
  { value: 'file', name: 'SEND_FILE', button: 'SEND', mode: ShareMode.SEND },
  { value: 'save', name: 'SAVE_FILE_ON_DEVICE', button: 'SAVE', mode: ShareMode.SAVE },
] as const;

export type ShareOption = (typeof SHARE_OPTIONS)[number];

/** What both share popups show: three ways to pass a thing on, and one button for the chosen way. */
@Component({
  selector: 'app-share-options',
  imports: [FileSizePipe, PopoverSheetComponent, TranslatePipe],
  templateUrl: './share-options.component.html',
  styleUrl: './share-options.component.scss',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class ShareOptionsComponent {
  private readonly texts = inject(TextService);
  private isConfirmed = false;

  readonly shareUrl = input<string>();
  /** What the file holds. */
  readonly fileName = input<string>();
  /** In bytes. */
  readonly fileSize = input<number | string>();
  readonly showFileSize = input(true);
  /** Without a file, only the link can be chosen. */
  readonly hasFile = input(true);

  readonly confirmed = output<ShareOption>();
  readonly closed = output();

  protected readonly shareOptions = SHARE_OPTIONS;
  protected readonly chosen = signal<ShareOption>(SHARE_OPTIONS[0]);
  protected readonly buttons = computed(() => [
    { btntext: this.texts.translateMessage(this.chosen().button), btnClass: 'popover-color btn-block' },
  ]);

  protected confirm(): void {
    // A second tap while the popup fades would share twice.
    if (this.isConfirmed) return;
    this.isConfirmed = true;
    this.confirmed.emit(this.chosen());
  }
}
