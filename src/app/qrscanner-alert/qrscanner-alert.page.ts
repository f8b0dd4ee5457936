import { ChangeDetectionStrategy, Component, computed, input } from '@angular/core';
import { IonIcon } from '@ionic/angular/ion-icon';
import { TranslatePipe } from '@src/pipes/translate.pipe';
import type { TextKey } from '@src/texts';
import { addIcons } from 'ionicons';
import { arrowForward } from 'ionicons/icons';

addIcons({ arrowForward });

export interface QRScannerAlertCallback {
  tryAgain(): void;
  cancel(): void;
}

/** Fills the screen after a scan of the first start that has led nowhere. It leaves every step to its opener. */
@Component({
  selector: 'app-qrscanner-alert',
  imports: [IonIcon, TranslatePipe],
  template: `
    <img [src]="icon()" alt="" />
    <p [class.invalid]="invalidContent()">{{ messageKey() | translate }}</p>
    @if (invalidContent() !== showOnlyPrimaryBtn()) {
      <button type="button" class="again" (click)="callback()?.tryAgain()">{{ tryAgainKey() | translate }}</button>
    }
    <button type="button" class="qv-btn qv-btn-md qv-btn-primary text-uppercase" (click)="callback()?.cancel()">
      {{ 'SKIP' | translate }}
      <ion-icon name="arrow-forward" aria-hidden="true" />
    </button>
  `,
  styleUrl: './qrscanner-alert.page.scss',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class QRScannerAlert {
  readonly callback = input<QRScannerAlertCallback>();
  /** The text was no code of ours, as against a code that has no content yet. */
  readonly invalidContent = input(false);
  readonly messageKey = input<TextKey>('UNKNOWN_QR');
  readonly tryAgainKey = input<TextKey>('TRY_AGAIN');
  readonly icon = input('assets/imgs/ic_coming_soon.png');
  /** "hide" brings the link to try again, and takes it away from the alert for an invalid code. */
  readonly cancelKey = input<'CANCEL' | 'hide'>('CANCEL');

  protected readonly showOnlyPrimaryBtn = computed(() => this.cancelKey() === 'hide');
}
