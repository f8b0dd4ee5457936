/*
 * Gives the course cards a common heading, so that the markup of name and organisation is kept in
 * one place. Each text is repeated as a tooltip, since the ellipsis classes may cut it. An
 * undefined value removes the tooltip and leaves its line empty.
 */
import { ChangeDetectionStrategy, Component, input } from '@angular/core';

/** A course's name above the organisation that offers it. */
@Component({
  selector: 'qv-course-heading',
  template: `
    <h4 class="qv--card__title qv__ellipsis qv__ellipsis--three" [attr.title]="name()" role="none">
      {{ name() }}
    </h4>
    <div class="qv--card__meta1 text-left">
      <span class="data_1 qv__ellipsis" [attr.title]="organisation()">{{ organisation() }}</span>
    </div>
  `,
  styleUrls: ['./card.scss', './course-heading.component.scss'],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class CourseHeadingComponent {
  readonly name = input<string>();
  readonly organisation = input<string>();
}
