/*
 * Draws the nodes below one unit and uses itself for each nested unit, so the depth of the tree
 * does not matter. The active content and the filter go down through the levels unchanged, and a
 * tap on a card climbs back through the same output at every level. No state is kept here; which
 * card is marked is decided by what the caller binds.
 */
import { ChangeDetectionStrategy, Component, computed, input, output } from '@angular/core';
import { TocCardComponent } from '../cards/toc-card.component';
import { ALL_TYPES, isCollection, isShown } from '../shared/toc-tree';
import type { Maybe, TocCardClickEvent, TocNode } from '../types';

/** What lies in a unit: its contents as cards, and its own units indented below their names. */
@Component({
  selector: 'qv-toc-child-item',
  imports: [TocCardComponent],
  template: `
    @for (node of nodes(); track node) {
      @if (isCollection(node)) {
        <p class="qv__ellipsis qv__ellipsis--two">{{ node.name }}</p>
        <qv-toc-child-item
          [childData]="node"
          [activeContent]="activeContent()"
          [activeMimeTypeFilter]="activeMimeTypeFilter()"
          (tocCardClick)="tocCardClickHandler($event)"
        />
      } @else {
        <qv-toc-card [content]="node" [activeContent]="activeContent()" (tocCardClick)="tocCardClickHandler($event)" />
      }
    }
  `,
  styleUrl: './toc-child-item.component.scss',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class TocChildItemComponent {
  readonly childData = input.required<TocNode>();
  readonly activeContent = input<Maybe<TocNode>>();
  readonly activeMimeTypeFilter = input<readonly string[]>([ALL_TYPES]);
  readonly tocCardClick = output<TocCardClickEvent>();

  /**
   * A template reaches only members of its class, so the imported function needs this field.
   */
  protected readonly isCollection = isCollection;
  /**
   * Each level filters its own children, so a unit that passes can still show fewer nodes than it
   * holds. Unknown children give `undefined`, for which the loop draws nothing.
   */
  protected readonly nodes = computed(() =>
    this.childData().children?.filter((node) => isShown(node, this.activeMimeTypeFilter())),
  );

  protected tocCardClickHandler(event: TocCardClickEvent) {
    // Every level emits a new outer object; the event and the data in it are passed on as they
    // came.
    this.tocCardClick.emit({ ...event });
  }
}
