/*
 * Lets the user narrow the library's search by board, medium and class in a popover. `fields`
 * merges three sources for the template: the lists on offer, the values the search already has,
 * and what was chosen here. `choose` records a choice in `chosen`, from which `fields` is computed
 * again, and `dismiss` hands back the values of all the fields shown.
 */
import { ChangeDetectionStrategy, Component, computed, inject, input, signal } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { IonFooter } from '@ionic/angular/ion-footer';
import { IonIcon } from '@ionic/angular/ion-icon';
import { ownPopover } from '@src/app/components/popups/own-popover';
import { SelectFieldComponent } from '@src/app/components/select-field/select-field.component';
import { TranslatePipe } from '@src/pipes/translate.pipe';
import { TermNamesService } from '@src/services/term-names.service';
import { addIcons } from 'ionicons';
import { close } from 'ionicons/icons';

addIcons({ close });

/** What the search is narrowed to. */
export interface SortForm {
  board?: readonly string[];
  medium?: readonly string[];
  grade?: readonly string[];
}

type Choices = readonly { name: string }[];

/**
 * The fields appear in this order. `as const` keeps the categories as literal types, so that they
 * can index the lists and the form.
 */
const FIELDS = [
  { category: 'board', label: 'BOARD', placeholder: 'BOARD_OPTION_TEXT' },
  { category: 'medium', label: 'MEDIUM', placeholder: 'MEDIUM_OPTION_TEXT' },
  { category: 'grade', label: 'CLASS', placeholder: 'GRADE_OPTION_TEXT' },
] as const;

/** Where the boards, mediums and classes of the library's search are chosen. Closes with {`values`}, or with nothing when nobody chose. */
@Component({
  selector: 'app-explore-books-sort',
  imports: [IonContent, IonFooter, IonIcon, SelectFieldComponent, TranslatePipe],
  templateUrl: './explore-books-sort.component.html',
  styleUrl: './explore-books-sort.component.scss',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class ExploreBooksSortComponent {
  private readonly names = inject(TermNamesService);

  readonly searchForm = input.required<SortForm>();
  readonly boardList = input.required<Choices>();
  readonly mediumList = input.required<Choices>();
  /** Absent: classes can't be chosen. */
  readonly gradeList = input<Choices>();

  readonly overlay = ownPopover<{ values: SortForm }>();
  /**
   * Undefined until the first choice, by which `dismiss` knows whether anything was chosen.
   */
  private readonly chosen = signal<SortForm | undefined>(undefined);
  protected readonly fields = computed(() => {
    const lists = { board: this.boardList(), medium: this.mediumList(), grade: this.gradeList() };
    // A list that is absent yields an empty array, which `flatMap` drops, so its field isn't shown
    // and its category isn't in the result.
    return FIELDS.flatMap((field) => {
      const list = lists[field.category];
      return list ? { ...field, ...this.choicesOf(field.category, list) } : [];
    });
  });

  protected choose(category: keyof SortForm, names: string[]): void {
    this.chosen.update((chosen) => ({ ...chosen, [category]: names }));
  }

  protected dismiss(): void {
    // Taken from `fields` and not from `chosen`, so that categories nobody touched keep their
    // values.
    const values: SortForm = Object.fromEntries(this.fields().map(({ category, value }) => [category, value]));
    void this.overlay.dismiss(this.chosen() && { values });
  }

  /** What can be chosen, and what is. Other screens write names in another case, and some that no book here has. */
  private choicesOf(category: keyof SortForm, list: Choices) {
    const names = list.map(({ name }) => name);
    // `??` passes over only null and undefined: an emptied choice, `[]`, counts as chosen and
    // doesn't fall back to the search's values.
    const chosen = this.chosen()?.[category] ?? this.searchForm()[category] ?? [];
    // With 'Class 6' in the list, a wanted 'class 6' becomes 'Class 6'. A name that isn't in the
    // list stays as it came.
    const value = chosen.map((wanted) => names.find((name) => isSame(name, wanted)) ?? wanted);
    // Names that the list lacks are offered first. Otherwise a value could be set that no option
    // stands for.
    const strangers = value.filter((name) => !names.includes(name));
    const facet = category === 'grade' ? 'gradeLevel' : category;
    // Only the label is translated. The code stays the name from the data, which is what the
    // search gets back.
    const options = [...strangers, ...names].map((name) => ({ code: name, name: this.names.translate(facet, name) }));
    return { value, options };
  }
}

const isSame = (a: string, b: string) => a.toLowerCase() === b.toLowerCase();
