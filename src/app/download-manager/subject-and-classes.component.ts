/*
 * Shows the subject and the classes of a content side by side. The dot between them appears only
 * when both lists have entries; a missing content or field counts as an empty list.
 */
import { ChangeDetectionStrategy, Component, input } from '@angular/core';
import type { ContentData } from '@sdk';
import { CSAPipe } from '@src/pipes/csa.pipe';

/** The grey line below the name of a download. */
@Component({
  selector: 'app-subject-and-classes',
  imports: [CSAPipe],
  template: `
    @let subject = content()?.subject;
    @let classes = content()?.gradeLevel;
    <bdi>{{ subject | csa }}</bdi>
    @if (subject?.length && classes?.length) {
      <span class="separator-dot"></span>
    }
    <bdi>{{ classes | csa }}</bdi>
  `,
  host: { class: 'grade_ellipsis' },
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class SubjectAndClassesComponent {
  readonly content = input<Partial<ContentData>>();
}
