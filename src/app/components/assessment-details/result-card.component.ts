/*
 * Shows a score and a time from an `AssessmentData`, with placeholders for what is absent;
 * `fromGroup` switches the labels to averages.
 */
import { ChangeDetectionStrategy, Component, computed, input } from '@angular/core';
import { TranslatePipe } from '@src/pipes/translate.pipe';
import type { AssessmentData } from './assessment-data';

/** Score and time of one user, or the averages of a group. */
@Component({
  selector: 'app-result-card',
  imports: [TranslatePipe],
  template: `
    @let data = result();
    <p>
      <span class="label">{{ data && (data.fromGroup ? 'AVERAGE_SCORE' : 'SCORE') | translate }}</span>
      <svg viewBox="0 0 24 24" aria-hidden="true"><path d="M5 21v-8M12 21V3M19 21V8" stroke-width="4" /></svg>
      <b dir="ltr">{{ score() }}</b>
    </p>
    <p>
      <span class="label">{{ data && (data.fromGroup ? 'AVERAGE_TIME' : 'TOTAL_TIME') | translate }}</span>
      <svg viewBox="0 0 24 24" aria-hidden="true">
        <circle cx="12" cy="12" r="10" />
        <path d="M12 6v6l4 3" />
      </svg>
      <b dir="ltr">{{ data?.uiTotalTime || '--/--' }}</b>
    </p>
  `,
  styleUrl: './result-card.component.scss',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class ResultCardComponent {
  /**
   * Rows and popup are left out of the type, so the card doesn't depend on the kind of row.
   */
  readonly result = input<Omit<AssessmentData<unknown>, 'uiRows' | 'popupCallback'>>();

  /**
   * A maximum of 0 counts as none: score 7 with a declared 0 and a `maxTotalScore` of 10 gives "7
   * / 10". With neither maximum the score stands alone, and without a score it is "--".
   */
  protected readonly score = computed(() => {
    const { totalScore = '--', totalQuestionsScore, maxTotalScore } = this.result() ?? {};
    const most = totalQuestionsScore || maxTotalScore;
    return most ? `${totalScore} / ${most}` : totalScore;
  });
}
