import { ChangeDetectionStrategy, Component, inject } from '@angular/core';
import { RouterLinks } from '@src/app/constants';
import { TranslatePipe } from '@src/pipes/translate.pipe';
import { NavigationService } from '@src/services/navigation.service';
import { CloseIconComponent } from '../close-icon.component';
import { Notice } from '../notice';

/** Says that the storage is running out, and leads to where another one can be chosen. */
@Component({
  selector: 'qv-insufficient-storage-popup',
  imports: [CloseIconComponent, TranslatePipe],
  template: `
    <button
      type="button"
      class="no-net-texts"
      [attr.aria-label]="qvPopoverHeading() ? null : ('INSUFFICIENT_STORAGE' | translate)"
      (click)="navigateToStorageSettings()"
    >
      <span class="no-net-heading">{{ qvPopoverHeading() }}</span>
      @if (qvPopoverMessage()) {
        <span class="no-net-message">{{ qvPopoverMessage() }}</span>
      }
    </button>
    <app-close-icon class="no-net-close-btn" (closed)="closePopover()" />
  `,
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class QvInsufficientStoragePopupComponent extends Notice {
  private readonly navigation = inject(NavigationService);
  private isLeaving = false;

  navigateToStorageSettings(): void {
    // A second tap while the notice fades would open the screen twice.
    if (this.isLeaving) return;
    this.isLeaving = true;
    void this.closePopover();
    void this.navigation.open(RouterLinks.STORAGE_SETTINGS);
  }
}
