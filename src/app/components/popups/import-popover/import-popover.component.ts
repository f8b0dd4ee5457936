import { ChangeDetectionStrategy, Component, computed, inject, input, signal } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import type { CheckboxCustomEvent } from '@ionic/angular';
import { IonCheckbox } from '@ionic/angular/ion-checkbox';
import {
  ContentEventType,
  type ContentImportedEvent,
  type ContentImportProgressEvent,
  EventNamespace,
  type VkarPreview,
} from '@sdk';
import { ID, InteractType, PageId } from '@src/app/constants';
import { EVENTS_BUS_SERVICE } from '@src/config/sdk-tokens';
import { TranslatePipe } from '@src/pipes/translate.pipe';
import { fileSizeText } from '@src/util/file-size';
import { firstStartTelemetry } from '@src/util/first-start-telemetry';
import { ownPopover } from '../own-popover';
import { PopoverSheetComponent } from '../popover-sheet/popover-sheet.component';

/** Offers a package from another app, and shows how far its import is. It closes with an answer when that has ended. */
@Component({
  selector: 'app-import-popover',
  imports: [IonCheckbox, PopoverSheetComponent, TranslatePipe],
  templateUrl: './import-popover.component.html',
  styleUrl: './import-popover.component.scss',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class ImportPopoverComponent {
  private readonly telemetry = firstStartTelemetry(PageId.IMPORT_CONTENT_POPUP);
  readonly overlay = ownPopover<{ isDeleteChecked: boolean }>();

  readonly filename = input('');
  /** In bytes. */
  readonly size = input<number>();
  /** Tells the events of this import from those of downloads. */
  readonly sourceFilePath = input('');
  /** What the import would change on the phone. */
  readonly preview = input<VkarPreview>({ changed: [], deleted: [] });
  /** Starts the import. */
  readonly onLoadClicked = input<() => void>();

  /** Answers whether the file may be deleted after the import. Without it that isn't offered. */
  readonly askToDelete = input<() => Promise<boolean>>();

  /** Isolated, or the extension would change sides among right-to-left words. */
  protected readonly fileName = computed(() => `\u2068${this.filename()}\u2069`);
  protected readonly fileSize = computed(() => fileSizeText(this.size()));
  /** What is lost comes first: the other list can be long. */
  protected readonly changes = computed(() => {
    const { changed, deleted } = this.preview();
    const lists = [
      { heading: 'FILE_DELETES', names: deleted },
      { heading: 'FILE_CHANGES', names: changed },
    ] as const;
    return lists.filter(({ names }) => names.length);
  });
  protected readonly deleteChecked = signal(false);
  protected readonly importingAndDisablingButton = signal(false);
  protected readonly progress = signal<{ currentCount: number; totalCount: number } | undefined>(undefined);

  constructor() {
    this.overlay.onBack(() => this.overlay.dismiss());
    this.telemetry.viewed();
    inject(EVENTS_BUS_SERVICE)
      .events<ContentImportProgressEvent | ContentImportedEvent>(EventNamespace.CONTENT)
      .pipe(takeUntilDestroyed())
      .subscribe(({ type, payload }) => {
        if (type !== ContentEventType.IMPORT_PROGRESS && type !== ContentEventType.IMPORT_COMPLETED) return;
        if (payload?.sourceFilePath !== this.sourceFilePath()) return;
        if (type === ContentEventType.IMPORT_PROGRESS) this.progress.set(payload);
        else void this.overlay.dismiss({ isDeleteChecked: this.deleteChecked() });
      });
  }

  protected closePopover(): void {
    if (!this.importingAndDisablingButton()) void this.overlay.dismiss();
  }

  protected async checkboxClicked({ target: box }: CheckboxCustomEvent): Promise<void> {
    box.checked &&= !!(await this.askToDelete()?.().catch(() => false));
    this.deleteChecked.set(box.checked);
  }

  protected importInitiated(): void {
    this.importingAndDisablingButton.set(true);
    this.onLoadClicked()?.();
    const type = this.deleteChecked() ? InteractType.DELETE_CHECKED : InteractType.DELETE_UNCHECKED;
    this.telemetry.interact(type, '', { id: ID.LOAD_CLICKED });
  }
}
