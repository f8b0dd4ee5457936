/*
 * Turns a click on the host into `toggle()` of the item around it, and reads that item's signals
 * back as classes and as `aria-expanded`. The state lives in the item alone, so the header also
 * follows when another item's tap or the accordion closes it. Injection fails if no item surrounds
 * it.
 */
import { ChangeDetectionStrategy, Component, inject } from '@angular/core';
import { IconComponent } from '../shared/icon.component';
import { TapDirective } from '../shared/tap.directive';
import { AccordionItemComponent } from './accordion-item.component';

/** Opens and closes its item. Of its content it shows the element with the class `title`. */
@Component({
  selector: 'qv-accordion-header',
  imports: [IconComponent],
  template: `
    <div class="qvaccordion__panel-header">
      <h4 class="qvaccordion__panel-header__title" role="none"><ng-content select=".title" /></h4>
      <qv-icon class="icon-svg--xs icon-arrow-up expansion-indicator" symbol="arrow-down" />
    </div>
  `,
  styleUrl: './accordion-header.component.scss',
  hostDirectives: [TapDirective],
  host: {
    '[class.accordion-item-header-collapsed]': 'item.collapsed()',
    '[class.accordion-item-header-expanded]': 'item.expanded()',
    '[attr.aria-expanded]': 'item.expanded()',
    '(click)': 'item.toggle()',
  },
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class AccordionHeaderComponent {
  protected readonly item = inject(AccordionItemComponent);
}
