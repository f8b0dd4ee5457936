/*
 * Lays out a captioned figure, the title and the description of a question as a list of terms and
 * values. An empty description gives way to a translated notice. The caller decides what the
 * figure means, and the element itself takes the focus and scrolls.
 */
import { ChangeDetectionStrategy, Component, input } from '@angular/core';
import { TranslatePipe } from '@src/pipes/translate.pipe';
import type { TextKey } from '@src/texts';

/** A question's title and description, below one figure about it. */
@Component({
  selector: 'app-question-facts',
  imports: [TranslatePipe],
  template: `
    <dl>
      <dt>{{ caption() | translate }}</dt>
      <dd>{{ figure() }}</dd>
      <dt>{{ 'QUESTION' | translate }}</dt>
      <dd>{{ question().qtitle }}</dd>
      <dt>{{ 'DESCRIPTION' | translate }}</dt>
      <dd>{{ question().qdesc || ('NO_DESCRIPTION' | translate) }}</dd>
    </dl>
  `,
  styles: `
    :host {
      overflow-y: auto;
      outline-offset: -2px;
    }

    dl {
      margin: 16px;
    }

    dt {
      color: var(--gray-400);
      font-size: var(--size-12);
    }

    dd {
      margin: 4px 0 16px;
      font-size: var(--size-16);
      overflow-wrap: anywhere;
      text-align: -webkit-match-parent;
      unicode-bidi: plaintext;
    }
  `,
  // Keys must be able to scroll a long description.
  host: { tabindex: '0' },
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class QuestionFactsComponent {
  readonly question = input.required<{ qtitle: string; qdesc: string }>();
  /**
   * A text key that the template translates, unlike the figure, which appears as given: with
   * "MARKS" and "1/2", only the caption changes with the language.
   */
  readonly caption = input.required<TextKey>();
  readonly figure = input.required<string>();
}
