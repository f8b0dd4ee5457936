import { inject, Injectable, signal } from '@angular/core';
import { onResume } from '@platform/lifecycle';
import { type CourseBatch, LearningStatus } from '@sdk';
import { COURSE_SERVICE } from '@src/config/sdk-tokens';

const IS_DAY = /^\d{4}-\d{2}-\d{2}$/;

/** Holds the platform's dates against its own time, as a phone's clock can be wrong by weeks. */
@Injectable({ providedIn: 'root' })
export class PlatformClock {
  /** Never equal: each time that it is set, views ask for the time again. */
  private readonly offset = signal(0, { equal: () => false });

  constructor() {
    inject(COURSE_SERVICE)
      .clockOffset()
      .subscribe((offset) => this.offset.set(offset));
    // The user may have set the phone's clock meanwhile, and a day may have ended.
    onResume(() => this.offset.update((offset) => offset));
  }

  /** Whether the day has come, where the user is. */
  hasBegun(day: string | null | undefined): boolean {
    return new Date(`${day}T00:00`).getTime() <= Date.now() + this.offset();
  }

  /** A day counts to its end, where the user is. What has no end isn't over. */
  isOver(date: string | null | undefined): boolean {
    const end = new Date(date && IS_DAY.test(date) ? `${date}T24:00` : (date ?? NaN)).getTime();
    return end <= Date.now() + this.offset();
  }

  /** Whether the organiser has closed the batch before its last day. */
  wasClosedEarly({ status, endDate }: Partial<CourseBatch> = {}): boolean {
    return status === LearningStatus.COMPLETED && !this.isOver(endDate);
  }
}
