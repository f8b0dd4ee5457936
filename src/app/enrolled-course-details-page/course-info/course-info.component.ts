/*
 * Turns a course's data into the texts that its description shows, with two computed signals that
 * follow the `course` input. The rows for class, subject and medium leave out what is empty, and
 * the credits get a copy of the course whose attributions are joined into one text. The other
 * inputs go to the template as they come.
 */
import { DatePipe } from '@angular/common';
import { ChangeDetectionStrategy, Component, computed, input, model } from '@angular/core';
import type { ContentData } from '@sdk';
import { CreditsComponent } from '@src/app/components/credits/credits.component';
import { TranslatePipe } from '@src/pipes/translate.pipe';
import type { TextKey } from '@src/texts';

/**
 * Takes a lone text as well as a list: 'Maths' stays 'Maths', ['Maths', 'Art'] becomes 'Maths,
 * Art', and a missing value becomes an empty text.
 */
const listed = (value: string | string[] = []) => [value].flat().join(', ');

/** For whom a course is, what it is about, and who has made it. */
@Component({
  selector: 'app-course-info',
  imports: [CreditsComponent, DatePipe, TranslatePipe],
  templateUrl: './course-info.component.html',
  styleUrl: './course-info.component.scss',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class CourseInfoComponent {
  readonly course = input.required<ContentData>();
  readonly licenseDetails = input<ContentData['licenseDetails']>();
  readonly isCertifiedCourse = input(false);
  readonly batchEndDate = input<string | null>();
  readonly showCredits = model(false);

  protected readonly audience = computed(() => {
    const { gradeLevel, subject, medium } = this.course();
    const lines: { label: TextKey; text: string }[] = [
      { label: 'CLASS', text: listed(gradeLevel) },
      { label: 'SUBJECT', text: listed(subject) },
      { label: 'MEDIUM', text: listed(medium) },
    ];
    // An empty text is falsy, so its label goes with it.
    return lines.filter(({ text }) => text);
  });

  /** A course's attributions stand with a space after each comma. */
  protected readonly credited = computed(() => {
    const attributions = listed(this.course().attributions);
    // A new object, because the input's own record is shared with others. Without attributions the
    // field is undefined, not a list with one empty text.
    return { ...this.course(), attributions: attributions ? [attributions] : undefined };
  });
}
