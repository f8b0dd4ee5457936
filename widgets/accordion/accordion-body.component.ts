/*
 * Shows or hides the projected content by one class that follows the `expanded` signal of the item
 * around it. It keeps no state of its own. Closed content stays in the page: the row of 0fr with
 * hidden overflow takes its height, and `visibility` keeps the focus out of it.
 */
import { ChangeDetectionStrategy, Component, inject } from '@angular/core';
import { AccordionItemComponent } from './accordion-item.component';

/** What an item shows while it is open. */
@Component({
  selector: 'qv-accordion-body',
  template: `
    <div class="wrapper" [class.expanded]="item.expanded()">
      <div class="qvaccordion__panel-content"><ng-content /></div>
    </div>
  `,
  styles: `
    :host {
      display: block;
    }

    /* A grid's row can grow gradually to its natural height, which a block can't. */
    .wrapper {
      display: grid;
      grid-template-rows: 0fr;
      visibility: hidden;
      transition:
        grid-template-rows 100ms ease-out,
        visibility 100ms;
    }

    .expanded {
      grid-template-rows: 1fr;
      visibility: inherit;
      transition-timing-function: ease-in;
    }

    .qvaccordion__panel-content {
      overflow: hidden;
    }
  `,
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class AccordionBodyComponent {
  protected readonly item = inject(AccordionItemComponent);
}
