/*
 * Shows the facets of a search handed over in the navigation state and lets the user tick their
 * values. The signal `filterCriteria` holds the current choice, `facetsFilter` derives the rows
 * from it, and `replace` puts in a new choice and reports it through `onChange`. Only
 * `applyFilter` publishes 'search.applyFilter'; the back button leaves without it.
 */
import { ChangeDetectionStrategy, Component, computed, inject, signal } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { IonFooter } from '@ionic/angular/ion-footer';
import { IonIcon } from '@ionic/angular/ion-icon';
import type { ContentSearchFilter } from '@sdk';
import { FilteroptionComponent } from '@src/app/components/filteroption/filteroption.component';
import { Environment, InteractSubtype, PageId } from '@src/app/constants';
import { TranslatePipe } from '@src/pipes/translate.pipe';
import { AppHeaderService } from '@src/services/app-header.service';
import { Events } from '@src/services/events.service';
import { NavigationService } from '@src/services/navigation.service';
import { PopoverService } from '@src/services/popover.service';
import { TextService } from '@src/services/text.service';
import type { TextKey } from '@src/texts';
import { onBack } from '@src/util/on-back';
import { oneAtATime } from '@src/util/one-at-a-time';
import { screenTelemetry } from '@src/util/screen-telemetry';
import { whileShown } from '@src/util/while-shown';
import { addIcons } from 'ionicons';
import { arrowForward } from 'ionicons/icons';
import { facetsToShow, tickedIn } from './facets';
import type { FiltersNavState } from './nav-state';

addIcons({ arrowForward });

/**
 * A facet whose name is missing here is still listed by `facetsFilter`, with an undefined label.
 */
const LABELS: Partial<Record<string, TextKey>> = {
  board: 'BOARD',
  gradeLevel: 'CLASS',
  subject: 'SUBJECT',
  medium: 'MEDIUM',
  resourceType: 'RESOURCE_TYPE',
};

/** Narrows a search by its facets. */
@Component({
  selector: 'app-filters',
  imports: [IonContent, IonFooter, IonIcon, TranslatePipe],
  templateUrl: './filters.page.html',
  styleUrl: './filters.page.scss',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class FiltersPage {
  private readonly texts = inject(TextService);
  private readonly events = inject(Events);
  private readonly header = inject(AppHeaderService);
  private readonly navigation = inject(NavigationService);
  private readonly popovers = inject(PopoverService);
  private readonly telemetry = screenTelemetry(PageId.LIBRARY_SEARCH_FILTER, Environment.HOME);
  private readonly state = this.navigation.state<FiltersNavState>();

  /**
   * Has to be replaced, never changed in place: a signal compares by identity, and `facetsFilter`
   * would keep its old rows.
   */
  private readonly filterCriteria = signal(this.state.filterCriteria);
  protected readonly facetsFilter = computed(() => {
    const criteria = this.filterCriteria();
    return (criteria ? facetsToShow(criteria) : []).map((facet) => ({
      facet,
      label: LABELS[facet.name],
      count: tickedIn(facet).length,
    }));
  });

  constructor() {
    whileShown(() => {
      this.header.showHeaderWithBackButton([], this.texts.translateMessage('FILTER'));
      // A reload has ended the search that was to be narrowed.
      if (!this.filterCriteria()) void this.navigation.settled().then(() => this.navigation.back());
    });
    onBack(() => this.navigation.back());
  }

  /**
   * What the popover resolves to is not used. Ticks come in through `onChange` while it is open,
   * so they hold however it is closed.
   */
  protected readonly openFilterOptions = oneAtATime(async (facet: ContentSearchFilter) => {
    this.telemetry.touched(InteractSubtype.FILTER_CLICKED, { values: { facetsClicked: facet.name } });
    const inputs = { facet, onChange: (ticked: ContentSearchFilter) => this.replace(ticked) };
    await this.popovers.showPopover(FilteroptionComponent, inputs, { cssClass: 'qv-popover popover-alert' });
  });

  protected readonly applyFilter = oneAtATime(async () => {
    const appliedFilter = this.filterCriteria();
    if (!appliedFilter) return;
    this.telemetry.touched(InteractSubtype.APPLY_FILTER_CLICKED, { values: { appliedFilter } });
    // Published before going back, so the search can start while this page is leaving.
    this.events.publish('search.applyFilter', appliedFilter);
    await this.navigation.back();
  });

  /**
   * The popover is opened for a facet taken from the criteria, and these are never unset, so the
   * `!` below holds.
   */
  private replace(ticked: ContentSearchFilter): void {
    // Built from the rows shown, so the new criteria lose the facets that `facetsToShow` leaves
    // out. With a filled medium and an empty board, for example, the first tick leaves medium
    // alone in `facetFilters`.
    const facetFilters = this.facetsFilter().map(({ facet }) => (facet.name === ticked.name ? ticked : facet));
    const criteria = { ...this.filterCriteria()!, facetFilters };
    this.filterCriteria.set(criteria);
    // Tells the opener of a tick at once and not on applying, so that the choice can outlast a
    // return by the back button.
    this.state.onChange?.(criteria);
  }
}
