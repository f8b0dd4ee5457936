/*
 * Draws a foot with a play button and, while `asksForUser` is true, a line that asks for a user.
 * It keeps no state: the parent sets both inputs and acts on `played`.
 */
import { ChangeDetectionStrategy, Component, input, output } from '@angular/core';
import { IonFooter } from '@ionic/angular/ion-footer';
import { IonIcon } from '@ionic/angular/ion-icon';
import { TranslatePipe } from '@src/pipes/translate.pipe';
import { addIcons } from 'ionicons';
import { informationCircle } from 'ionicons/icons';

// The template asks for the icon by name, so it has to be registered before it is drawn.
addIcons({ informationCircle });

/** The foot of a list from which the user who plays is picked. */
@Component({
  selector: 'app-play-footer',
  imports: [IonFooter, IonIcon, TranslatePipe],
  template: `
    <ion-footer class="page-actions ion-no-border">
      @if (asksForUser()) {
        <p><ion-icon name="information-circle" aria-hidden="true" />{{ 'PLEASE_SELECT_USER' | translate }}</p>
      }
      <button type="button" class="qv-btn qv-btn-primary" [disabled]="disabled()" (click)="played.emit()">
        {{ 'PLAY' | translate }}
      </button>
    </ion-footer>
  `,
  styles: `
    p {
      display: flex;
      gap: 8px;
      align-items: center;
      justify-content: center;
      color: #666;
    }

    ion-icon {
      font-size: 18px;
    }
  `,
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class PlayFooterComponent {
  /**
   * Independent of `disabled`: the line alone doesn't block the button, so the parent decides on
   * both.
   */
  readonly asksForUser = input.required<boolean>();
  readonly disabled = input.required<boolean>();

  readonly played = output();
}
