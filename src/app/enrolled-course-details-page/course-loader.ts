import { computed } from '@angular/core';
import type { Content, ContentData, HierarchyInfo } from '@sdk';
import { parseRecord } from '@sdk/util/parse-record';
import { BookLoader } from '../collection-detail-qrx/book-loader';
import type { CourseTelemetry } from './course-telemetry';
import type { CourseCard } from './nav-state';

/** Brings a course and its modules onto its page, the way a book comes onto its own. */
export class CourseLoader extends BookLoader {
  /** The course had to be fetched for this page. */
  isNewToDevice = false;

  /** How many modules, lessons and so on the course has, by their content type. */
  readonly courseStructure = computed(() => {
    const ofCourse = this.contentDetail()?.contentData['contentTypesCount'];
    return parseRecord<Record<string, number>>(ofCourse ?? this.content.contentTypesCount);
  });

  constructor(
    private readonly content: CourseCard,
    private readonly courseTelemetry: CourseTelemetry,
    onTree: () => void,
  ) {
    const state = {
      content,
      get corRelation() {
        return courseTelemetry.corRelationList();
      },
    };
    super(state, courseTelemetry, onTree);
  }

  /** Also inside a book: a lesson counts for a course when its path begins there. */
  protected override ancestors(): HierarchyInfo[] {
    return [];
  }

  protected override accepts(course: Content): boolean {
    this.courseTelemetry.loaded(course);
    if (this.turnsAway(course)) return false;
    if (course.isAvailableLocally) return true;
    this.isNewToDevice = true;
    this.courseTelemetry.importStarted(course);
    return true;
  }

  /** A platform that says nothing has it on offer. */
  protected override turnsAway({ contentData: { status = 'Live' } }: Content): boolean {
    if (status === 'Live') return false;
    this.toasts.showToast('COURSE_NOT_AVAILABLE');
    void this.navigation.back();
    return true;
  }

  /** The size in the package is from the day on which that was made. */
  protected override takeServerData(news: Partial<ContentData>): void {
    super.takeServerData(news);
    const { size } = news;
    if (!size) return;
    this.contentDetail.update((course) => course && { ...course, contentData: { ...course.contentData, size } });
  }

  protected override async doWithoutDetails(error: unknown): Promise<void> {
    this.fail(this.network.explains(error) ? 'ERROR_NO_INTERNET_MESSAGE' : 'ERROR_FETCHING_DATA');
  }

  /** The lessons can still be streamed. */
  protected override doWithoutPackage(): void {
    this.childrenData.update((modules) => modules ?? []);
  }
}
