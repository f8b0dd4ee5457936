import { NgTemplateOutlet } from '@angular/common';
import { ChangeDetectionStrategy, Component, computed, inject, input, type OnInit, signal } from '@angular/core';
import { FrameworkCategoryCode } from '@sdk';
import { ownPopover } from '@src/app/components/popups/own-popover';
import { TranslatePipe } from '@src/pipes/translate.pipe';
import { AppGlobalService } from '@src/services/app-global.service';
import type { PageFilterFacet } from '../facets';

/** The sheet in which the values of one facet are chosen: boxes to tick, or topics in groups with a search. */
@Component({
  selector: 'app-page-filter-options',
  imports: [NgTemplateOutlet, TranslatePipe],
  templateUrl: './page-filter-options.page.html',
  styleUrls: ['../filter-sheet.scss', './page-filter-options.page.scss'],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class PageFilterOptionsPage implements OnInit {
  private readonly appGlobal = inject(AppGlobalService);
  readonly overlay = ownPopover();

  /** Its `selected` follows each tap, so the choice stays however the sheet is closed. */
  readonly facets = input.required<PageFilterFacet>();

  // By the code: the name is in the user's language.
  protected readonly isTopic = computed(() => this.facets().code === FrameworkCategoryCode.TOPIC);
  protected readonly isPurpose = computed(() => this.facets().code === FrameworkCategoryCode.PURPOSE);
  protected readonly selected = computed(() => this.facets().selected() ?? []);
  protected readonly shownGroup = signal<number | undefined>(undefined);
  protected readonly searchText = signal('');
  /** Absent while nothing is searched for. */
  protected readonly filteredTopicArr = computed(() => {
    const text = this.searchText().toLowerCase();
    if (!text.trim()) return undefined;
    const topics = this.facets()
      .options()
      .flatMap(({ children = [] }) => children);
    // Many who read Hindi or Urdu type in English.
    return topics.filter(({ label, value }) => [label, value].some((name) => name.toLowerCase().includes(text)));
  });

  private prevSelectedTopic: string[] = [];

  constructor() {
    this.overlay.onBack(() => this.overlay.dismiss());
  }

  ngOnInit(): void {
    this.prevSelectedTopic = this.selected();
  }

  protected changeValue(value: string): void {
    const { code, selected } = this.facets();
    const before = this.selected();
    const takesOneOnly = code === FrameworkCategoryCode.BOARD && !this.appGlobal.isUserLoggedIn();
    if (before.includes(value)) selected.set(before.filter((other) => other !== value));
    else selected.set(takesOneOnly ? [value] : [...before, value]);
  }

  protected toggleGroup(group: number): void {
    this.shownGroup.update((shown) => (shown === group ? undefined : group));
  }

  protected cancel(): void {
    this.facets().selected.update((chosen) => chosen && this.prevSelectedTopic);
    void this.overlay.dismiss();
  }
}
