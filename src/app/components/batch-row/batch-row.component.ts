import { DatePipe } from '@angular/common';
import { ChangeDetectionStrategy, Component, computed, inject, input, output } from '@angular/core';
import type { CourseBatch } from '@sdk';
import { COURSE_SERVICE } from '@src/config/sdk-tokens';
import { TranslatePipe } from '@src/pipes/translate.pipe';
import { isJoinable } from '@src/services/courses/open-batches';

/** A batch of a course with its one button: ENROLL for as long as it can be joined, or RESUME for one of the user's own. */
@Component({
  selector: 'app-batch-row',
  imports: [DatePipe, TranslatePipe],
  templateUrl: './batch-row.component.html',
  styleUrl: './batch-row.component.scss',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class BatchRowComponent {
  private readonly courses = inject(COURSE_SERVICE);

  readonly batch = input.required<Partial<CourseBatch>>();
  readonly action = input<'ENROLL' | 'RESUME'>('ENROLL');
  readonly chosen = output();

  protected readonly lastDayToJoin = computed(() =>
    this.action() === 'ENROLL' ? this.batch().enrollmentEndDate : undefined,
  );
  protected readonly isClosed = computed(
    () => !isJoinable({ enrollmentEndDate: this.lastDayToJoin() }, this.courses.now()),
  );
  protected readonly creator = computed(() => {
    const { firstName, lastName } = this.batch().creatorDetails ?? {};
    return firstName && [firstName, this.action() === 'ENROLL' && lastName].filter(Boolean).join(' ');
  });
}
