import { ChangeDetectionStrategy, Component, input, output } from '@angular/core';
import { courseData } from '../samples';
import { TapDirective } from '../shared/tap.directive';
import type { CardClickEvent, Course, Maybe } from '../types';
import { CardSkeletonComponent } from './card-skeleton.component';
import { CourseHeadingComponent } from './course-heading.component';

/** A course that can be joined. A tap is reported, and travels on to the card's element. */
@Component({
  selector: 'qv-course-card',
  imports: [CardSkeletonComponent, CourseHeadingComponent, TapDirective],
  templateUrl: './course-card.component.html',
  styleUrls: ['./card.scss', './course-card.scss'],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class CourseCardComponent<T extends Maybe<Course> = Course> {
  readonly course = input(courseData as Course as T);
  readonly isMobile = input(false);
  readonly isOffline = input(false);
  readonly cardImg = input<Maybe<string>>(courseData.appIcon);
  /** The notice below the course, as markup. It is sanitised. */
  readonly section = input<Maybe<string>>('');
  readonly isLoading = input<Maybe<boolean>>(false);
  readonly cardClick = output<CardClickEvent<T>>();

  protected onClick(event: Event) {
    this.cardClick.emit({ event, data: this.course() });
  }
}
