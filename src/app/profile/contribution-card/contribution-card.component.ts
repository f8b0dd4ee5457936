/*
 * Shows one content as a card with its picture, type, name, creator and a few labelled facts.
 * Picture and facts are computed from the content input, so they follow when the parent passes
 * another one.
 */
import { ChangeDetectionStrategy, Component, computed, input } from '@angular/core';
import type { ContentData } from '@sdk';
import { TranslatePipe } from '@src/pipes/translate.pipe';
import { getContentImg } from '@src/util/content-image';

/** A content that the user has made. */
@Component({
  selector: 'app-contribution-card',
  imports: [TranslatePipe],
  template: `
    <button type="button">
      <img alt="" loading="lazy" [src]="picture()" />
      <span class="facts">
        @if (content().resourceType; as type) {
          <span class="type ellipsis">{{ type }}</span>
        }
        @for (fact of facts(); track fact.label) {
          <span class="ellipsis">{{ fact.label | translate }}: {{ fact.value }}</span>
        }
      </span>
      <span class="foot">
        <span class="name">{{ content().name }}</span>
        <span class="creator ellipsis">{{ content().creator }}</span>
      </span>
    </button>
  `,
  styleUrl: './contribution-card.component.scss',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class ContributionCardComponent {
  readonly content = input.required<ContentData>();

  protected readonly picture = computed(() => getContentImg(this.content()));
  protected readonly facts = computed(() => {
    const { subject, gradeLevel, medium } = this.content();
    const facts = [
      ['SUBJECT', subject],
      ['CLASS', gradeLevel],
      ['MEDIUM', medium],
    ] as const;
    // An array is joined by commas, so ['Class 1', 'Class 2'] reads "Class 1,Class 2". Null,
    // undefined and an empty array all become an empty string and drop out, which leaves no label
    // without a value.
    return facts.map(([label, value]) => ({ label, value: String(value ?? '') })).filter(({ value }) => value);
  });
}
