/*
 * Shows a row of course cards and reports taps on a card or on the button for more. The bound list
 * flows into `courses`, a writable copy, from which `shown` cuts the cards to draw and `hasMore`
 * decides on the button. At the start `ngOnInit` may put samples into `courses`; later changes of
 * the input replace them. The type selects between the plain course card and the two cards for
 * enrolled courses.
 */
import { ChangeDetectionStrategy, Component, computed, input, linkedSignal, type OnInit, output } from '@angular/core';
import { CourseCardComponent } from '../cards/course-card.component';
import { MyCourseCardComponent } from '../cards/my-course-card.component';
import { CourseCardGridTypes, CourseCardTypes } from '../enums';
import { courseSection, myCourses } from '../samples';
import type { CardClickEvent, ListedCourse, Maybe } from '../types';
import { firstOf, range } from './card-count';

/**
 * A type that is not listed here yields undefined, which `ngOnInit` takes as a sign to use the
 * plain course samples.
 */
const ENROLLED_CARDS: Partial<Record<string, CourseCardTypes>> = {
  [CourseCardGridTypes.MY_COURSE_CARD_GRID]: CourseCardTypes.MY_COURSE_CARD,
  [CourseCardGridTypes.MY_COURSE_RECENTLY_VIEWED_CARD_GRID]: CourseCardTypes.RECENTLY_VIEWED,
};

/** A titled row of course cards that scrolls sideways. */
@Component({
  selector: 'qv-course-cards-hlist',
  imports: [CourseCardComponent, MyCourseCardComponent],
  templateUrl: './course-cards-hlist.component.html',
  styleUrl: './course-cards-hlist.component.scss',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class CourseCardsHlistComponent<T extends ListedCourse = ListedCourse> implements OnInit {
  readonly title = input<Maybe<string>>(courseSection.name);
  /** Absent at the start, it is filled with samples: bind an empty list while there is none yet. */
  readonly contentList = input<Maybe<readonly T[]>>();
  /** 0 shows them all. */
  readonly maxCardCount = input<Maybe<number>>(10);
  readonly viewMoreButtonText = input('View More');
  readonly isLoading = input<Maybe<boolean>>(false);
  readonly type = input<Maybe<CourseCardGridTypes>>();
  /** Carries the whole list. */
  readonly viewMoreClick = output<CardClickEvent<readonly T[]>>();
  readonly cardClick = output<CardClickEvent<T>>();

  /**
   * Writable, so that `ngOnInit` can set samples; any change of `contentList` discards what was
   * set, even a change to undefined.
   */
  private readonly courses = linkedSignal(this.contentList);
  private readonly kind = computed(() => this.type() ?? CourseCardGridTypes.COURSE_CARD_GRID);
  protected readonly showsCourses = computed(() => this.kind() === CourseCardGridTypes.COURSE_CARD_GRID);
  protected readonly enrolledCard = computed(() => ENROLLED_CARDS[this.kind()]);
  protected readonly shown = computed(() => firstOf(this.courses(), this.maxCardCount()));
  /**
   * A limit of 0 shows all cards and still keeps the button, as 4 > 0; without a limit the
   * comparison is with Infinity and there is none.
   */
  protected readonly hasMore = computed(() => (this.courses()?.length ?? 0) > (this.maxCardCount() ?? Infinity));
  protected readonly placeholders = computed(() => range(this.maxCardCount()));

  /**
   * Inputs have no bound values yet in the constructor, hence this hook. It runs once, so a later
   * change of `type` does not swap the samples.
   */
  ngOnInit() {
    const samples: ListedCourse[] = this.enrolledCard() ? myCourses.courses : courseSection.contents;
    this.courses.set(this.contentList() ?? (samples as T[]));
  }

  protected onViewMoreClick(event: Event) {
    this.viewMoreClick.emit({ event, data: this.courses() ?? [] });
  }

  protected onCardClick(event: Event, data: T) {
    this.cardClick.emit({ event, data });
  }
}
