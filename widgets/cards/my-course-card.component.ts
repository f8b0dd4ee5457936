import { NgTemplateOutlet } from '@angular/common';
import { ChangeDetectionStrategy, Component, computed, input, output } from '@angular/core';
import { CourseCardTypes } from '../enums';
import { myCourse } from '../samples';
import { TapDirective } from '../shared/tap.directive';
import type { CardClickEvent, EnrolledCourse, Maybe } from '../types';
import { CardSkeletonComponent } from './card-skeleton.component';
import { CourseHeadingComponent } from './course-heading.component';

const RUNNING = '#024f9d';
const DONE = '#07bc81';
const LATE = '#ff4558';

/** A course that the user has joined, with its progress. A tap is reported, and travels on to the card's element. */
@Component({
  selector: 'qv-my-course-card',
  imports: [CardSkeletonComponent, CourseHeadingComponent, NgTemplateOutlet, TapDirective],
  templateUrl: './my-course-card.component.html',
  styleUrls: ['./card.scss', './course-card.scss', './my-course-card.component.scss'],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class MyCourseCardComponent<T extends Maybe<EnrolledCourse> = EnrolledCourse> {
  readonly course = input(myCourse as EnrolledCourse as T);
  readonly isMobile = input(false);
  readonly isOffline = input(false);
  readonly cardImg = input<Maybe<string>>(myCourse.courseLogoUrl);
  /** The notice about the batch, as markup. It is sanitised. */
  readonly section = input<Maybe<string>>('');
  readonly isLoading = input<Maybe<boolean>>(false);
  /** A recently viewed course has the bar under its title and the notice outside the card. */
  readonly type = input<CourseCardTypes>();
  readonly cardClick = output<CardClickEvent<T>>();

  protected readonly isCompact = computed(() => this.type() === CourseCardTypes.RECENTLY_VIEWED);
  protected readonly percent = computed(() => Number(this.course()?.completionPercentage) || 0);

  /** The style of the bar. It depends on the clock, so it is worked out at every drawing. */
  protected fetchProgress() {
    const { completionPercentage: done, batch } = this.course() ?? {};
    const hasEnded = !!batch?.endDate && new Date(batch.endDate).getTime() < Date.now();
    const unfinished = hasEnded ? LATE : RUNNING;
    return {
      width: done === undefined || done === null ? undefined : `${done}%`,
      'background-color': String(done) === '100' ? DONE : unfinished,
    };
  }

  protected onClick(event: Event) {
    this.cardClick.emit({ event, data: this.course() });
  }
}
