/*
 * Turns names or content types into a row of pills of which a tap selects one. `pillsOfInputs`
 * builds the pills from the inputs, and `filterList` holds them together with the current
 * selection. A tap goes through `select`, which rewrites that list, then emits the chosen pill and
 * scrolls to it. The layout decides on ids and classes through ROWS, and whether the pills carry a
 * content type.
 */
import {
  ChangeDetectionStrategy,
  Component,
  computed,
  ElementRef,
  inject,
  input,
  linkedSignal,
  output,
} from '@angular/core';
import { LibraryFiltersLayout, TocMimeTypes } from '../enums';
import { IconComponent } from '../shared/icon.component';
import type { CardClickEvent, Maybe } from '../types';

/**
 * One pill as drawn. The outputs send a copy of it with its index added.
 */
interface Pill {
  text: string;
  selected: boolean;
  /** Only in a row of content types. */
  type?: TocMimeTypes | '';
}

export type SelectedFilter = CardClickEvent<Pill & { index: number }>;
/** Empty for a pill that stands for no MIME types. */
export type SelectedMimeType = Partial<CardClickEvent<Pill & { index: number; value: string[] }>>;

/**
 * What `selectMimeFilter` reports for a type. Names are matched against a pill's `type`, not its
 * text, so a pill may be labelled freely.
 */
const TocMimeTypesMaster = [
  { name: TocMimeTypes.ALL, value: ['all'] },
  { name: TocMimeTypes.VIDEO, value: ['video/mp4', 'video/x-youtube', 'video/webm'] },
  { name: TocMimeTypes.DOCS, value: ['application/pdf', 'application/epub', 'application/msword'] },
  {
    name: TocMimeTypes.INTERACTIVE,
    value: [
      'application/vnd.drovan.vkml-archive',
      'application/vnd.drovan.h5p-archive',
      'application/vnd.drovan.html-archive',
    ],
  },
];

const GRADES = { id: 'gradeScroll', class: 'qv-grade-pills-container' };
/**
 * `pillId` and the index together form the id that `scrollTo` looks for, such as `class2` for the
 * third round pill, so the template has to build its ids the same way. A layout without an entry
 * has no row.
 */
const ROWS: Partial<Record<string, { id: string; class: string; pillId: string; pillClass: string }>> = {
  [LibraryFiltersLayout.SQUARE]: {
    id: 'mediumScroll',
    class: 'qv-medium-pills-container',
    pillId: 'medium',
    pillClass: '',
  },
  [LibraryFiltersLayout.ROUND]: { ...GRADES, pillId: 'class', pillClass: 'rounded' },
  [LibraryFiltersLayout.ROUND_WITH_ICONS]: { ...GRADES, pillId: 'mimeType', pillClass: 'rounded rounded-with-icon' },
};

const SYMBOLS: Partial<Record<string, string>> = {
  [TocMimeTypes.VIDEO]: 'play',
  [TocMimeTypes.DOCS]: 'doc',
  [TocMimeTypes.INTERACTIVE]: 'touch',
};

const SCROLL_RETRY_MS = 1000;

/**
 * Checks a plain string against the enum's values: 'video' comes back typed, while 'audio' matches
 * none and gives ''.
 */
const fetchCorrespondingTypes = (name: string) => Object.values(TocMimeTypes).find((type) => type === name) ?? '';

/** A row of pills that scrolls sideways: media, classes or content types. */
@Component({
  selector: 'qv-library-filters',
  imports: [IconComponent],
  templateUrl: './library-filters.component.html',
  styleUrl: './library-filters.component.scss',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class LibraryFiltersComponent {
  readonly list = input<Maybe<readonly string[]>>();
  /** The pills of a row of content types; it wins over `list`. */
  readonly tocList = input<Maybe<readonly { text: string; value: string }[]>>();
  /** Positions. A tap overrules them until any input changes. */
  readonly selectedItems = input<Maybe<readonly number[]>>();
  readonly layout = input<LibraryFiltersLayout>();
  /** Follows the name of each medium. */
  readonly mediumLabel = input('medium');
  readonly selectedFilter = output<SelectedFilter>();
  readonly selectedMimeType = output<SelectedMimeType>();

  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  protected readonly LibraryFiltersLayout = LibraryFiltersLayout;
  protected readonly SYMBOLS = SYMBOLS;
  protected readonly row = computed(() => ROWS[this.layout() ?? '']);
  protected readonly hasTypes = computed(() => this.layout() === LibraryFiltersLayout.ROUND_WITH_ICONS);
  /**
   * Writable for taps, and computed afresh when an input changes. If the inputs then give no
   * pills, the former ones stay, including a selection made by tap; before there were any, the
   * list is empty.
   */
  protected readonly filterList = linkedSignal<Pill[] | undefined, Pill[]>({
    source: () => this.pillsOfInputs(),
    computation: (pills, previous) => pills ?? previous?.value ?? [],
  });

  selectPill(event: Event, index: number) {
    const pill = this.select(index);
    if (!pill) return;
    this.selectedFilter.emit({ event, data: { ...pill, index } });
    this.scrollTo(index);
  }

  selectMimeFilter(event: Event, index: number) {
    const pill = this.select(index);
    if (!pill) return;
    const types = TocMimeTypesMaster.find(({ name }) => name === pill.type);
    // The MIME types are copied, so a receiver that alters its array leaves the master table as it
    // is. A pill of type '' finds no entry and reports an empty record, which still tells the
    // caller that something was tapped.
    this.selectedMimeType.emit(types ? { event, data: { value: [...types.value], ...pill, index } } : {});
    this.scrollTo(index);
  }

  private pillsOfInputs(): Pill[] | undefined {
    const [list, tocList, selected] = [this.list(), this.tocList(), this.selectedItems()];
    // Positions past the end match nothing: [0, 2, 7] selects two of three pills. Without
    // `selectedItems` no pill is selected here.
    if (!this.hasTypes()) return list?.map((text, index) => ({ text, selected: !!selected?.includes(index) }));
    // Plain names serve as both text and value if there is no `tocList`. An absent selection falls
    // back to the pill for all types, whereas an empty one selects nothing.
    return (tocList ?? list?.map((text) => ({ text, value: text })))?.map(({ text, value }, index) => ({
      text,
      selected: selected ? selected.includes(index) : value === TocMimeTypes.ALL,
      type: fetchCorrespondingTypes(value),
    }));
  }

  /**
   * Selects one pill and deselects the rest, using new objects so that the signal sees a change.
   * An index outside the row leaves none selected and gives undefined, upon which both callers
   * stop before they emit or scroll.
   */
  private select(index: number): Pill | undefined {
    this.filterList.update((pills) => pills.map((pill, position) => ({ ...pill, selected: position === index })));
    const pill = this.filterList()[index];
    if (!pill) console.error('Error in selectPill method');
    return pill;
  }

  /**
   * Looks again once, after a second, if the pill is not in the page yet; the second call passes
   * false and so cannot start another wait.
   */
  private scrollTo(index: number, mayRetry = true) {
    // Not in the whole document: a page that lies beneath this one may have the same ids.
    const pill = this.element.querySelector(`#${this.row()?.pillId}${index}`);
    if (pill) pill.scrollIntoView({ behavior: 'smooth', block: 'end', inline: 'start' });
    else if (mayRetry) setTimeout(() => this.scrollTo(index, false), SCROLL_RETRY_MS);
  }
}
