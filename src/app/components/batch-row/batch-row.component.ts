import { DatePipe } from '@angular/common';
import { ChangeDetectionStrategy, Component, computed, inject, input, output } from '@angular/core';
import type { CourseBatch } from '@sdk';
import { TranslatePipe } from '@src/pipes/translate.pipe';
import { PlatformClock } from '@src/services/platform-clock.service';

/** A batch of a course with its one button: ENROLL for as long as it can be joined, or RESUME for one of the user's own. */
@Component({
  selector: 'app-batch-row',
  imports: [DatePipe, TranslatePipe],
  templateUrl: './batch-row.component.html',
  styleUrl: './batch-row.component.scss',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class BatchRowComponent {
  private readonly clock = inject(PlatformClock);

  readonly batch = input.required<Partial<CourseBatch>>();
  readonly action = input<'ENROLL' | 'RESUME'>('ENROLL');
  readonly chosen = output();

  protected readonly lastDayToJoin = computed(() =>
    this.action() === 'ENROLL' ? this.batch().enrollmentEndDate : undefined,
  );
  protected readonly isClosed = computed(() => this.clock.isOver(this.lastDayToJoin()));
  protected readonly creator = computed(() => {
    const { firstName, lastName } = this.batch().creatorDetails ?? {};
    return firstName && [firstName, this.action() === 'ENROLL' && lastName].filter(Boolean).join(' ');
  });
}
