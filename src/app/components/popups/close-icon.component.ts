/*
 * Draws a cross as a button and emits when it is tapped. Closing is up to the parent, which has to
 * dismiss its own popover.
 */
import { ChangeDetectionStrategy, Component, output } from '@angular/core';
import { IonIcon } from '@ionic/angular/ion-icon';
import { TranslatePipe } from '@src/pipes/translate.pipe';
import { addIcons } from 'ionicons';
import { close } from 'ionicons/icons';

// Registers the icon under the name that the template uses. It runs once, as the module loads, and
// so before any cross is drawn.
addIcons({ close });

/** The cross that closes a notice. */
@Component({
  selector: 'app-close-icon',
  imports: [IonIcon, TranslatePipe],
  template: `
    <button type="button" [attr.aria-label]="'CLOSE' | translate" (click)="closed.emit()">
      <ion-icon name="close" aria-hidden="true" />
    </button>
  `,
  styles: `
    button {
      display: grid;
      place-content: center;
      width: 44px;
      height: 44px;
      font-size: 24px;
    }
  `,
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class CloseIconComponent {
  readonly closed = output();
}
