/*
 * Draws the bar as a track with a fill inside, whose width is the progress in percent, and gives
 * screen readers the same number through the host's attributes. The two flags choose classes and
 * leave the number alone.
 */
import { ChangeDetectionStrategy, Component, computed, input } from '@angular/core';

/** A thin progress bar. The plain one never looks quite empty. */
@Component({
  selector: 'app-pb-horizontal',
  host: {
    role: 'progressbar',
    'aria-valuemin': '0',
    'aria-valuemax': '100',
    '[attr.aria-valuenow]': 'progress()',
    '[attr.aria-label]': 'progress() + "%"',
  },
  template: `<div [class]="track()"><div [class]="fill()" [style.width.%]="progress()"></div></div>`,
  styleUrl: './pb-horizontal.component.scss',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class PbHorizontalComponent {
  /** In percent. */
  readonly progress = input(0);
  readonly isOnBoardCard = input(false);
  readonly isCourseProgress = input(false);

  protected readonly track = computed(() => (this.isCourseProgress() ? 'progress-outer-course' : 'progress-outer'));
  /**
   * The order decides: a course's bar ignores the other flag and the progress. A plain bar turns
   * from primary to secondary at the end, so 99 is still primary and 100 is secondary.
   */
  protected readonly fill = computed(() => {
    if (this.isCourseProgress()) return 'progress-inner-course';
    if (this.isOnBoardCard()) return 'progress-inner progress-inner-onboard';
    return this.progress() < 100 ? 'progress-inner progress-inner-primary' : 'progress-inner progress-inner-secondary';
  });
}
