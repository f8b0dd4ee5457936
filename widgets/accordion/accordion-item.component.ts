import {
  ChangeDetectionStrategy,
  Component,
  computed,
  inject,
  input,
  type OnChanges,
  output,
  signal,
  type SimpleChanges,
} from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { convertToBoolProperty } from '../shared/convert-to-bool-property';
import { AccordionComponent } from './accordion.component';

/** One section of an accordion: a header and a body. */
@Component({
  selector: 'qv-accordion-item',
  template: `
    <div class="qvaccordion qvaccordion--toc">
      <div class="qvaccordion__panel">
        <ng-content select="qv-accordion-header" />
        <ng-content select="qv-accordion-body" />
      </div>
    </div>
  `,
  styles: `
    :host {
      display: block;
      border-bottom: var(--widget-hairline);
      background: var(--white);
    }
  `,
  host: { '[class.collapsed]': 'collapsed()', '[class.expanded]': 'expanded()' },
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class AccordionItemComponent implements OnChanges {
  /* eslint-disable @angular-eslint/no-input-rename -- the two names stand for the state, which taps change too */
  readonly collapsedInput = input(true, { alias: 'collapsed', transform: convertToBoolProperty });
  readonly expandedInput = input(false, { alias: 'expanded', transform: convertToBoolProperty });
  /* eslint-enable @angular-eslint/no-input-rename */
  /** Fires whenever `collapsed` is set, even to the value it had; not when `expanded` is bound. */
  readonly collapsedChange = output<boolean>();

  private readonly accordion = inject(AccordionComponent);
  private readonly isCollapsed = signal(true);
  readonly collapsed = this.isCollapsed.asReadonly();
  readonly expanded = computed(() => !this.collapsed());

  constructor() {
    this.accordion.openCloseItems.pipe(takeUntilDestroyed()).subscribe((collapsed) => this.setCollapsed(collapsed));
  }

  ngOnChanges(changes: SimpleChanges) {
    if (changes['collapsedInput']) this.setCollapsed(this.collapsedInput());
    if (changes['expandedInput']) this.isCollapsed.set(!this.expandedInput());
  }

  /** Closes the other items too, unless several may be open. */
  toggle() {
    const willCollapse = this.expanded();
    if (!this.accordion.multi()) this.accordion.closeAll();
    this.setCollapsed(willCollapse);
  }

  /** Leaves the other items as they are. */
  open() {
    this.setCollapsed(false);
  }

  close() {
    this.setCollapsed(true);
  }

  private setCollapsed(collapsed: boolean) {
    this.isCollapsed.set(collapsed);
    this.collapsedChange.emit(collapsed);
  }
}
