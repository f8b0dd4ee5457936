/*
 * Folds a list to its first two entries and offers a button that opens and closes it. `ShortList`
 * holds the state: the page draws `shown`, while the component gets the same object and flips its
 * `isExpanded`, so the two need no events between them.
 */
import { ChangeDetectionStrategy, Component, computed, input, signal } from '@angular/core';
import { IonIcon } from '@ionic/angular/ion-icon';
import { Environment, InteractSubtype, PageId } from '@src/app/constants';
import { TranslatePipe } from '@src/pipes/translate.pipe';
import { screenTelemetry } from '@src/util/screen-telemetry';
import { addIcons } from 'ionicons';
import { chevronDown, chevronUp } from 'ionicons/icons';

addIcons({ chevronDown, chevronUp });

const DEFAULT_PAGINATION_LIMIT = 2;

/** A list that shows its first entries until the user asks for all. */
export class ShortList<Item> {
  readonly isExpanded = signal(false);
  readonly shown = computed(() => (this.isExpanded() ? this.all() : this.all().slice(0, DEFAULT_PAGINATION_LIMIT)));
  /**
   * Counted whether the list is open or not, so that the button stays for "Show less". Five
   * entries give 3; two or fewer give 0, and the template then draws no button.
   */
  readonly more = computed(() => Math.max(this.all().length - DEFAULT_PAGINATION_LIMIT, 0));

  /**
   * `all` is called inside the computed signals, so a list built on a signal follows its changes.
   */
  constructor(readonly all: () => readonly Item[]) {}
}

/** The button below such a list. */
@Component({
  selector: 'app-show-more',
  imports: [IonIcon, TranslatePipe],
  template: `
    @if (list().more(); as more) {
      @let isExpanded = list().isExpanded();
      <button
        type="button"
        class="qv-btn qv-btn-normal qv-btn-link-primary qv-right-icon-btn mx-0 mt-8"
        [attr.aria-expanded]="isExpanded"
        (click)="toggle()"
      >
        {{ isExpanded ? ('SHOW_LESS' | translate) : '+ ' + more + ' ' + ('MORE' | translate) }}
        <ion-icon [name]="isExpanded ? 'chevron-up' : 'chevron-down'" aria-hidden="true" />
      </button>
    }
  `,
  styles: ':host { display: block; text-align: center; }',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class ShowMoreComponent {
  private readonly telemetry = screenTelemetry(PageId.PROFILE, Environment.HOME);

  readonly list = input.required<ShortList<unknown>>();

  protected toggle(): void {
    const { isExpanded } = this.list();
    // Looks at the state before it is flipped: opening is reported, closing isn't.
    if (!isExpanded()) this.telemetry.touched(InteractSubtype.VIEW_MORE_CLICKED);
    isExpanded.set(!isExpanded());
  }
}
