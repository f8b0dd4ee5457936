import {
  ChangeDetectionStrategy,
  Component,
  input,
  linkedSignal,
  type OnChanges,
  output,
  signal,
  type SimpleChanges,
} from '@angular/core';
import { AccordionModule } from '../accordion/accordion.module';
import { TocCardComponent } from '../cards/toc-card.component';
import {
  ALL_TYPES,
  createUniqueIds,
  firstNonCollectionContent,
  getRollup,
  isCollection,
  isOfType,
  isShown,
} from '../shared/toc-tree';
import type { Maybe, TocCardClickEvent, TocNode } from '../types';
import { TocChildItemComponent } from './toc-child-item.component';

/** A collection's chapters and their contents, as far as they pass the filter. */
@Component({
  selector: 'qv-toc-item',
  imports: [AccordionModule, TocCardComponent, TocChildItemComponent],
  templateUrl: './toc-item.component.html',
  styles: `
    :host {
      display: block;
    }

    p {
      margin: 0;
      padding: 24px 16px;
      color: var(--gray-400);
      text-align: center;
    }
  `,
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class TocItemComponent implements OnChanges {
  /** The root. Its nodes get their `qvUniqueIdentifier` written into them. */
  readonly tocData = input<Maybe<TocNode>>();
  readonly activeMimeTypeFilter = input<readonly string[]>([ALL_TYPES]);
  readonly noContentMessage = input('No content available');
  /** Moves the mark. At the start, and with a new tree, the first content is the active one. */
  readonly activeContent = input<Maybe<TocNode>>();
  /** `rollup` lists the identifiers from the root down to the content's parent. */
  readonly tocCardClick = output<TocCardClickEvent & { rollup: string[] }>();
  /** The tree holds nothing to play. */
  readonly noContent = output<{ message: string }>();

  protected readonly active = linkedSignal(this.activeContent);
  protected readonly chapters = signal<{ node: TocNode; isUnit: boolean; isExpanded: boolean }[]>([]);
  /** Whether any chapter has had a body since the filter changed. */
  private isMimeTypeFilterChanged = false;

  ngOnChanges({ tocData, activeMimeTypeFilter }: SimpleChanges) {
    if (!tocData && !activeMimeTypeFilter) return;
    const tree = this.tocData();
    if (tocData && tree) createUniqueIds(tree);
    if (activeMimeTypeFilter) this.isMimeTypeFilterChanged = false;
    if (tocData?.firstChange || !activeMimeTypeFilter) this.setActiveContent();
    this.chapters.set(
      (tree?.children ?? []).flatMap((node, index) =>
        this.isShowBody(node, index) && this.filterChildren(node)
          ? [{ node, isUnit: isCollection(node), isExpanded: this.isExpanded(index, node) }]
          : [],
      ),
    );
  }

  protected onTocCardClick(event: TocCardClickEvent) {
    const tree = this.tocData();
    const rollup = tree ? getRollup(tree, event.data.qvUniqueIdentifier).slice(0, -1) : [];
    this.tocCardClick.emit({ ...event, rollup });
  }

  private setActiveContent() {
    const chapters = this.tocData()?.children;
    if (!chapters) return;
    this.active.set(firstNonCollectionContent(chapters));
    if (!this.active()) this.noContent.emit({ message: 'No Content Available' });
  }

  private filterChildren(node: TocNode) {
    return isShown(node, this.activeMimeTypeFilter());
  }

  private isExpanded(index: number, chapter: TocNode) {
    return index === 0 || !isCollection(chapter);
  }

  /** The last chapter has a body when no other has had one. */
  private isShowBody(chapter: TocNode, index: number) {
    const filter = this.activeMimeTypeFilter();
    if (filter.includes(ALL_TYPES) || isCollection(chapter) || isOfType(chapter, filter)) {
      this.isMimeTypeFilterChanged = true;
      return true;
    }
    return index + 1 === this.tocData()?.children?.length && !this.isMimeTypeFilterChanged;
  }
}
