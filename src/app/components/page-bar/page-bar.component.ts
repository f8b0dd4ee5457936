import { ChangeDetectionStrategy, Component, input, output } from '@angular/core';
import { IonIcon } from '@ionic/angular/ion-icon';
import { TranslatePipe } from '@src/pipes/translate.pipe';
import type { TextKey } from '@src/texts';
import { addIcons } from 'ionicons';
import { arrowBack } from 'ionicons/icons';

addIcons({ arrowBack });

/** The bar of a page that hides the app's header: arrow, title, one action, and below them whatever is put inside. */
@Component({
  selector: 'app-page-bar',
  imports: [IonIcon, TranslatePipe],
  template: `
    <div class="bar">
      <button type="button" class="page-back" [attr.aria-label]="'BACK' | translate" (click)="back.emit()">
        <ion-icon name="arrow-back" aria-hidden="true" />
      </button>
      <h1 class="ellipsis">{{ heading() }}</h1>
      @if (icon(); as icon) {
        <button
          type="button"
          class="page-back action"
          [attr.aria-label]="actionLabel() | translate"
          [disabled]="actionDisabled()"
          (click)="action.emit($event)"
        >
          <ion-icon [name]="icon" aria-hidden="true" />
        </button>
      }
    </div>
    <ng-content />
  `,
  styleUrl: './page-bar.component.scss',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class PageBarComponent {
  /** The finished text. */
  readonly heading = input.required<string>();
  /** The action's icon, which the page has registered. Without it there is no action. */
  readonly icon = input<string>();
  readonly actionLabel = input<TextKey>();
  readonly actionDisabled = input(false);

  readonly back = output();
  readonly action = output<Event>();
}
