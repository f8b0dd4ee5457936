import { ChangeDetectionStrategy, Component, input, output } from '@angular/core';
import type { HoverAction, HoverActionEvent, Maybe } from '../types';

/** The actions of one content, for a card's hover template. They always show: a finger can't hover. */
@Component({
  selector: 'qv-card-hover',
  template: `
    @for (action of hoverData(); track $index) {
      <button type="button" [disabled]="action.disabled" (click)="actionClick(action, content(), $event)">
        {{ action.label || text }}
      </button>
    }
  `,
  styleUrl: './card-hover.component.scss',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class CardHoverComponent<A extends HoverAction, T> {
  readonly hoverData = input<Maybe<readonly A[]>>();
  readonly content = input<T>();
  readonly hoverActionClick = output<HoverActionEvent<A, T | undefined>>();

  /** For an action without a label. */
  protected readonly text = 'click';

  protected actionClick(hover: A, content: T | undefined, event: Event) {
    this.hoverActionClick.emit({ event, hover, content });
    // It is no tap on the card around it.
    event.stopPropagation();
  }
}
