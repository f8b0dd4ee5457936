/*
 * Draws one button per entry of `counts` and fills those up to the current rating. The component
 * stores no choice of its own: a tap just emits its number, and the stars change once the parent
 * hands that number back through `rating`.
 */
import { ChangeDetectionStrategy, Component, input, output } from '@angular/core';
import { IonIcon } from '@ionic/angular/ion-icon';
import { TranslatePipe } from '@src/pipes/translate.pipe';
import { addIcons } from 'ionicons';
import { star, starOutline } from 'ionicons/icons';

addIcons({ star, starOutline });

/** Five stars to tap. */
@Component({
  selector: 'app-star-rating',
  imports: [IonIcon, TranslatePipe],
  host: { class: 'popover-ratings' },
  template: `
    @for (count of counts; track count) {
      <button
        type="button"
        [class.filled]="count <= rating()"
        [attr.aria-label]="'STARS_OUT_OF_FIVE' | translate: { '%s': count }"
        [attr.aria-pressed]="count === rating()"
        (click)="rated.emit(count)"
      >
        <ion-icon [name]="count <= rating() ? 'star' : 'star-outline'" aria-hidden="true" />
      </button>
    }
  `,
  styles: `
    :host {
      gap: 4px;
    }

    :host button {
      display: grid;
      place-content: center;
      width: 48px;
      height: 48px;
      font-size: 36px;
    }
  `,
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class StarRatingComponent {
  /** 0 for none. */
  readonly rating = input(0);
  /**
   * Emits on a tap of the current star too, so a parent must cope with the same number twice.
   */
  readonly rated = output<number>();

  /**
   * Starts at 1, so a rating of 0 fills nothing; 3 fills the first three and presses the third.
   */
  protected readonly counts = [1, 2, 3, 4, 5];
}
