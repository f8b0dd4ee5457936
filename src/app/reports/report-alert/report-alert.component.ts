import { ChangeDetectionStrategy, Component, input } from '@angular/core';
import type { AnswerRow } from '../report-rows';
import { QuestionFactsComponent } from './question-facts.component';
import { QuestionSheetComponent } from './question-sheet.component';

/** One question of a user's report, with the marks that she got. */
@Component({
  selector: 'app-report-alert',
  imports: [QuestionFactsComponent, QuestionSheetComponent],
  template: `
    <app-question-sheet [index]="callback().index">
      <app-question-facts [question]="callback()" caption="MARKS" [figure]="callback().result" />
    </app-question-sheet>
  `,
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class ReportAlertComponent {
  /** The tapped row. */
  readonly callback = input.required<AnswerRow>();
}
