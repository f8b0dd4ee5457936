import { ChangeDetectionStrategy, Component, input, output } from '@angular/core';
import { Subject } from 'rxjs';
import { convertToBoolProperty } from '../shared/convert-to-bool-property';

/** Sections that open and close: one at a time, or with `multi` each by itself. */
@Component({
  selector: 'qv-accordion',
  template: '<ng-content />',
  styles: ':host { display: block; }',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class AccordionComponent {
  readonly multi = input(false, { transform: convertToBoolProperty });
  /** Accepted from callers that bind it; like `cardClick`, it plays no part here. */
  readonly isHiidden = input(true);
  readonly cardClick = output<Event>();

  /** Tells every item to collapse (true) or to expand (false). */
  readonly openCloseItems = new Subject<boolean>();

  /** Does nothing unless several items may be open. */
  openAll() {
    if (this.multi()) this.openCloseItems.next(false);
  }

  closeAll() {
    this.openCloseItems.next(true);
  }
}
