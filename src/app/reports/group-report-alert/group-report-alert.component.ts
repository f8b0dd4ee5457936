/*
 * Shows one question of a group's report in two views, the question's own facts and a table of the
 * members' answers. The facts come straight from the tapped row, so they need no request. The
 * table is filled when the switch turns to the members: their answers are loaded, turned into rows
 * with the names from the tapped row, and put into a signal that the template reads.
 */
import { ChangeDetectionStrategy, Component, inject, input, signal } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import type { AssessmentColumns, AssessmentData } from '@src/app/components/assessment-details/assessment-data';
import { AssessmentDetailsComponent } from '@src/app/components/assessment-details/assessment-details.component';
import { SegmentsComponent } from '@src/app/components/segments/segments.component';
import { SUMMARIZER_SERVICE } from '@src/config/sdk-tokens';
import { QuestionFactsComponent } from '../report-alert/question-facts.component';
import { QuestionSheetComponent } from '../report-alert/question-sheet.component';
import { type MemberAnswerRow, memberAnswerRow, type QuestionRow, withPlaces } from '../report-rows';
import { ReportsService } from '../reports.service';

type View = 'questions' | 'users';

/** One question of a group's report, and what each member answered. */
@Component({
  selector: 'app-group-report-alert',
  imports: [AssessmentDetailsComponent, QuestionFactsComponent, QuestionSheetComponent, SegmentsComponent],
  template: `
    <app-question-sheet [index]="callback().index">
      <app-segments [options]="views" [(value)]="report" (valueChange)="getAssessmentByUser($event)" />
      @if (report() === 'questions') {
        <app-question-facts [question]="callback()" caption="ACCURACY" [figure]="callback().accuracy" />
      } @else {
        <app-assessment-details [assessmentData]="fromUserAssessment()" [columns]="fromUserColumns" />
      }
    </app-question-sheet>
  `,
  // As high as a report's popup may be, so that the switch doesn't move away under the finger.
  styles: ':host { height: 62vh }',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class GroupReportAlertComponent {
  private readonly reports = inject(ReportsService);
  private readonly summarizer = inject(SUMMARIZER_SERVICE);
  private readonly translate = inject(TranslateService);

  /** The tapped row. */
  readonly callback = input.required<QuestionRow>();

  /**
   * The const assertion keeps the values as the literals of View; as plain strings they wouldn't
   * fit the report signal.
   */
  protected readonly views = [
    { value: 'questions', label: 'QUESTION' },
    { value: 'users', label: 'USER' },
  ] as const;
  /**
   * What a column shows and what it sorts by are separate fields. Times, for instance, are ordered
   * by seconds and not by their displayed text.
   */
  protected readonly fromUserColumns: AssessmentColumns<MemberAnswerRow> = [
    { name: 'FIRST_NAME', prop: 'name', sortBy: 'place' },
    { name: 'TIME', prop: 'time', sortBy: 'seconds' },
    { name: 'RESULT', prop: 'res', sortBy: 'result' },
  ];
  protected readonly report = signal<View>('questions');
  /**
   * Stays an empty table until the first answers have come.
   */
  protected readonly fromUserAssessment = signal<AssessmentData<MemberAnswerRow>>({ uiRows: [], showResult: false });

  protected async getAssessmentByUser(view: View): Promise<void> {
    // The switch calls this for both views, but only the members' table needs loading. Each return
    // to it loads again.
    if (view !== 'users') return;
    const { qid, contentId, uids, users } = this.callback();
    const answers = await this.reports.load(this.summarizer.getDetailsPerQuestion({ qId: qid, contentId, uids }));
    // No answer and an empty one are treated alike: the rows shown before stay.
    if (!answers?.length) return;
    const rows = answers.map((answer) => memberAnswerRow(answer, users));
    // Places are worked out from the names in the language current at loading, and the name column
    // sorts by them. A later change of language takes effect with the next load.
    const uiRows = withPlaces(rows, ({ name }) => name, this.translate.getCurrentLang());
    this.fromUserAssessment.set({ uiRows, showResult: false });
  }
}
