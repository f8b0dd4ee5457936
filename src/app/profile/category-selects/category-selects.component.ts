/*
 * Draws one select per cascade level and hands every pick to the parent. Options and current
 * values come from the signals of the cascade that the parent passes in, so a select shows a new
 * value once the cascade itself has changed. A pick leaves through the output as a level with its
 * codes; nothing here writes it back.
 */
import { ChangeDetectionStrategy, Component, computed, input, output } from '@angular/core';
import { SelectFieldComponent } from '@src/app/components/select-field/select-field.component';
import type { TextKey } from '@src/texts';
import type { CascadeLevel, FrameworkCascade } from '@src/util/framework-cascade';

export interface CategoryChoice {
  level: CascadeLevel;
  codes: string[];
}

interface Field {
  level: CascadeLevel;
  label: TextKey;
  hint: TextKey;
}

/** The selects for board, medium, classes and subjects. It shows a cascade; its page makes the choices. */
@Component({
  selector: 'app-category-selects',
  imports: [SelectFieldComponent],
  template: `
    @for (field of fields(); track field.level) {
      <app-select-field
        [label]="field.label"
        [placeholder]="isNothingFound($index) ? 'NO_DATA_FOUND' : field.hint"
        titledBy="label"
        [multiple]="field.level !== 'syllabus'"
        [required]="field.level !== 'subject'"
        [options]="cascade().lists[field.level]()"
        [value]="cascade().chosen[field.level]()"
        (chosen)="chosen.emit({ level: field.level, codes: $event })"
      />
    }
  `,
  styles: ':host { display: contents; }',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class CategorySelectsComponent {
  readonly cascade = input.required<FrameworkCascade>();
  readonly mediumLabel = input<TextKey>('MEDIUM');
  readonly isBoardAvailable = input(true);

  readonly chosen = output<CategoryChoice>();

  protected readonly fields = computed(() => {
    const all: Field[] = [
      { level: 'syllabus', label: 'BOARD', hint: 'BOARD_OPTION_TEXT' },
      { level: 'medium', label: this.mediumLabel(), hint: 'MEDIUM_OPTION_TEXT' },
      { level: 'grade', label: 'CLASS', hint: 'GRADE_OPTION_TEXT' },
      { level: 'subject', label: 'SUBJECTS', hint: 'SUBJECT_OPTION_TEXT' },
    ];
    // Without the board, the medium moves to index 0, so isNothingFound treats it as due at once
    // instead of waiting for a choice above it.
    return this.isBoardAvailable() ? all : all.slice(1);
  });

  /** A list that only waits for the choice above it isn't missing. */
  protected isNothingFound(index: number): boolean {
    const { lists, chosen, isLoading } = this.cascade();
    const fields = this.fields();
    // The first field has nothing above it. With all four fields, the grade at index 2 is due once
    // a medium is chosen; until then its empty list shows the ordinary hint.
    const isDue = !index || chosen[fields[index - 1].level]().length > 0;
    return isDue && !isLoading() && !lists[fields[index].level]().length;
  }
}
