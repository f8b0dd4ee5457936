/*
 * Keeps its own copy of a facet's values, changes it at each tick and hands the opener a facet
 * built from it. Confirming therefore passes nothing back: it reports the names that are ticked at
 * that moment and closes the sheet.
 */
import { ChangeDetectionStrategy, Component, inject, input, linkedSignal } from '@angular/core';
import type { ContentSearchFilter } from '@sdk';
import { Environment, InteractSubtype, PageId } from '@src/app/constants';
import { TranslatePipe } from '@src/pipes/translate.pipe';
import { TermNamesService } from '@src/services/term-names.service';
import { screenTelemetry } from '@src/util/screen-telemetry';
import { ownPopover } from '../popups/own-popover';
import { PopoverSheetComponent } from '../popups/popover-sheet/popover-sheet.component';

/** A sheet in which the values of one facet are ticked. There is no cancel: each tick counts at once. */
@Component({
  selector: 'app-filteroption',
  imports: [PopoverSheetComponent, TranslatePipe],
  templateUrl: './filteroption.component.html',
  styleUrl: './filteroption.component.scss',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class FilteroptionComponent {
  readonly facet = input.required<ContentSearchFilter>();
  /** Gets the facet after each tick. */
  readonly onChange = input.required<(facet: ContentSearchFilter) => void>();
  readonly overlay = ownPopover();

  private readonly telemetry = screenTelemetry(PageId.LIBRARY_SEARCH_FILTER, Environment.HOME);
  protected readonly names = inject(TermNamesService);
  /**
   * Linked rather than computed, because ticks are written to it. A new facet from outside
   * replaces them.
   */
  protected readonly values = linkedSignal(() => this.facet().values);

  constructor() {
    this.overlay.onBack(() => this.overlay.dismiss());
    void this.names.readOthers();
  }

  protected tick(name: string, apply: boolean): void {
    // Makes a new list and a new object for the ticked value, so that the signal sees a change and
    // the facet from the opener isn't altered. Values are matched by name alone.
    this.values.update((values) => values.map((value) => (value.name === name ? { ...value, apply } : value)));
    this.onChange()({ ...this.facet(), values: this.values() });
  }

  protected confirm(): Promise<void> {
    // Keeps the names of ticked values only: with A ticked and B not, the result is ['A'].
    const selectedFilter = this.values().flatMap(({ name, apply }) => (apply ? [name] : []));
    const values = { option: this.facet().name, selectedFilter };
    this.telemetry.touched(InteractSubtype.APPLY_FILTER_CLICKED, { values });
    return this.overlay.dismiss();
  }
}
