/*
 * Sorts and shows the rows of an `AssessmentData` and answers taps on them. The chosen column and
 * direction live in `sortProps`, from which `sortField` derives the property to compare by. A tap
 * is recorded first; then it either opens the popup that the data names, or is reported through
 * `showQuestionFromUser` and, for a member's row, leads on to that user's report.
 */
import { ChangeDetectionStrategy, Component, computed, inject, input, linkedSignal, output } from '@angular/core';
import { TelemetryObject } from '@sdk';
import { Environment, InteractSubtype, ObjectType, PageId } from '@src/app/constants';
import { SortByPipe } from '@src/pipes/sort-by.pipe';
import { TranslatePipe } from '@src/pipes/translate.pipe';
import { NavigationService } from '@src/services/navigation.service';
import { PopoverService } from '@src/services/popover.service';
import { oneAtATime } from '@src/util/one-at-a-time';
import { screenTelemetry } from '@src/util/screen-telemetry';
import { CardGroupDirective, InGroupsPipe } from '@widgets/layouts/card-groups';
import type { AssessmentColumns, AssessmentData, AssessmentRow } from './assessment-data';
import { ResultCardComponent } from './result-card.component';

/** The results of one content: a card with score and time, and below it three columns that the user can sort by. */
@Component({
  selector: 'app-assessment-details',
  imports: [CardGroupDirective, InGroupsPipe, ResultCardComponent, SortByPipe, TranslatePipe],
  templateUrl: './assessment-details.component.html',
  styleUrl: './assessment-details.component.scss',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class AssessmentDetailsComponent<Row extends AssessmentRow> {
  private readonly navigation = inject(NavigationService);
  private readonly popovers = inject(PopoverService);
  /** The answers in a popup belong to no page. */
  private readonly telemetry = screenTelemetry('' as PageId, Environment.USER);

  /** Absent until the screen has loaded it. */
  readonly assessmentData = input<AssessmentData<Row>>();
  readonly columns = input.required<AssessmentColumns<Row>>();
  /** A row was tapped that has no popup. */
  readonly showQuestionFromUser = output();

  /** Until the user sorts, the first column does: questions begin in their order, people in that of their names. */
  protected readonly sortProps = linkedSignal<{ key: string; type: 'asc' | 'desc' }>(() => ({
    key: this.columns()[0].prop,
    type: 'asc',
  }));
  protected readonly rows = computed(() => this.assessmentData()?.uiRows ?? []);
  /**
   * The key stays the column's `prop`, and only the comparison uses `sortBy`. A column without
   * `sortBy` is compared by `prop` itself.
   */
  protected readonly sortField = computed(() => {
    const { key } = this.sortProps();
    return this.columns().find(({ prop }) => prop === key)?.sortBy ?? (key as keyof Row);
  });
  protected readonly rowsLeadOn = computed(() => this.assessmentData()?.fromUser || this.assessmentData()?.fromGroup);

  /**
   * Choosing the current column turns the order round, and another column starts ascending: from
   * 'name' ascending, 'name' gives descending, and 'name' again ascending. A new value of
   * `columns` drops the choice, as `sortProps` is then computed anew.
   */
  protected onSortChange(prop: string): void {
    this.sortProps.update(({ key, type }) => ({ key: prop, type: key === prop && type === 'asc' ? 'desc' : 'asc' }));
  }

  protected readonly onActivate = oneAtATime(async (row: Row) => {
    const { popupCallback, questionsScore } = this.assessmentData() ?? {};
    this.recordTap(row);
    // With a popup the tap ends here: nothing is emitted and no page is opened.
    if (popupCallback) return this.popovers.showPopover(popupCallback, { callback: row }, { cssClass: 'report-alert' });
    // Emitted for members' rows too, before their report is opened.
    this.showQuestionFromUser.emit();
    if (!isMember(row)) return;
    // The name travels beside the report as `handle`, and `questionsScore` becomes the report's
    // `totalQuestionsScore`.
    const { name = '', uid = '', contentId = '', userName: handle } = row;
    const report = { name, uid, contentId, totalQuestionsScore: questionsScore };
    return this.navigation.open('reports/user-report', { report, handle });
  });

  private recordTap(row: Row): void {
    if (!this.rowsLeadOn()) return this.telemetry.touched('');
    // `fromUser` wins if both flags are set.
    const pageId = this.assessmentData()?.fromUser
      ? PageId.REPORTS_USER_ASSESMENT_DETAILS
      : PageId.REPORTS_GROUP_ASSESMENT_DETAILS;
    const [subtype, object] = isMember(row)
      ? [InteractSubtype.USER_CLICKED, new TelemetryObject(row.uid ?? '', ObjectType.USER, '')]
      : [InteractSubtype.QUESTION_CLICKED, new TelemetryObject(row.qid ?? '', ObjectType.QUESTION, '')];
    this.telemetry.touched(subtype, { pageId, object });
  }
}

/**
 * Only an absent name makes a row a question's; an empty one still counts as a member.
 */
const isMember = (row: AssessmentRow): row is { userName: string } => row.userName !== undefined;
