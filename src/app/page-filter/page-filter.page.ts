/*
 * Lists the facets that can be filtered by and closes with the chosen values. On opening,
 * `FacetReader` turns the form's fields and the applied values into a list, and until that arrives
 * `list` is undefined. A tap on a facet opens `PageFilterOptionsPage` with that very object, so
 * both sheets share its `selected` signal. On closing, `filters` collects the values of all the
 * facets that were read.
 */
import { ChangeDetectionStrategy, Component, computed, inject, input, type OnInit, signal } from '@angular/core';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { Environment, InteractSubtype, InteractType, PageId } from '@src/app/constants';
import { TranslatePipe } from '@src/pipes/translate.pipe';
import type { FormField } from '@src/services/form-and-framework-util.service';
import { PopoverService } from '@src/services/popover.service';
import { serverText } from '@src/texts';
import { oneAtATime } from '@src/util/one-at-a-time';
import { screenTelemetry } from '@src/util/screen-telemetry';
import { addIcons } from 'ionicons';
import { chevronDown } from 'ionicons/icons';
import { ownPopover } from '../components/popups/own-popover';
import { type FacetList, FacetReader, type FilterMap, filterMapOf, type PageFilterFacet } from './facets';
import { PageFilterOptionsPage } from './page-filter-options/page-filter-options.page';

addIcons({ chevronDown });

/**
 * A tab without an entry reports its telemetry under its own id.
 */
const FILTER_PAGES: Partial<Record<PageId, PageId>> = {
  [PageId.COURSES]: PageId.COURSE_PAGE_FILTER,
  [PageId.LIBRARY]: PageId.LIBRARY_PAGE_FILTER,
};

/** The sheet that lists the facets of a tab's filter. What is chosen in it counts only when it closes with `apply`. */
@Component({
  selector: 'app-page-filter',
  imports: [IonIcon, IonSpinner, TranslatePipe],
  templateUrl: './page-filter.page.html',
  styleUrls: ['./filter-sheet.scss', './page-filter.page.scss'],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class PageFilterPage implements OnInit {
  private readonly reader = inject(FacetReader);
  private readonly popovers = inject(PopoverService);
  /**
   * The page is given as a function because `pageId` is a required input: Angular throws when one
   * is read while the fields are still being set up.
   */
  private readonly telemetry = screenTelemetry(() => FILTER_PAGES[this.pageId()] ?? this.pageId(), Environment.HOME);
  readonly overlay = ownPopover<{ apply: boolean; filters: FilterMap }>();

  /** The fields of the tab's filter form. */
  readonly filter = input.required<readonly FormField[]>();
  readonly applied = input<FilterMap | undefined>();
  /** The tab that opens the sheet. */
  readonly pageId = input.required<PageId>();

  /** Absent while the options are read. */
  private readonly list = signal<FacetList | undefined>(undefined);
  protected readonly facetsFilter = computed(() => this.list()?.facets);
  /**
   * Also false while the options are being read, so it tells of a failure only once the list is
   * there.
   */
  protected readonly isFrameworkUnread = computed(() => !!this.list()?.isFrameworkUnread);
  protected readonly serverText = serverText;

  constructor() {
    // Back closes without a result, whereas Cancel hands one over with `apply: false`.
    this.overlay.onBack(() => this.overlay.dismiss());
  }

  ngOnInit(): void {
    this.telemetry.viewed();
    const values = { categories: this.filter().map(({ code }) => code) };
    this.telemetry.interact(InteractType.OTHER, InteractSubtype.FILTER_CONFIG, { values });
    // Not waited for, so the sheet can appear before its facets do. The last argument is true for
    // the course tab alone.
    void this.reader
      .read(this.filter(), this.applied() ?? {}, this.pageId() === PageId.COURSES)
      .then((list) => this.list.set(list));
  }

  /**
   * The result of the popover isn't needed: the options sheet writes each tap into the facet's own
   * signal.
   */
  protected readonly openFilterOptions = oneAtATime((facets: PageFilterFacet) =>
    this.popovers.showPopover(PageFilterOptionsPage, { facets }, { cssClass: 'qv-popover resource-filter-options' }),
  );

  protected apply(): void {
    void this.overlay.dismiss({ apply: true, filters: this.filters() });
  }

  protected cancel(): void {
    this.telemetry.touched(InteractSubtype.CANCEL);
    // The filters go along here too, so the opener must look at `apply` before it uses them.
    void this.overlay.dismiss({ apply: false, filters: this.filters() });
  }

  /** Of facets that could not be read, what was applied before holds. */
  private filters(): FilterMap {
    // The facets come last and win. With `{ medium: ['Hindi'] }` applied and the framework unread,
    // there is no medium facet and Hindi stays. A medium facet that was read and emptied gives
    // `[]`. Once the framework is read, `applied` is left out altogether.
    const unread = this.isFrameworkUnread() ? this.applied() : undefined;
    return { ...unread, ...filterMapOf(this.facetsFilter() ?? []) };
  }
}
