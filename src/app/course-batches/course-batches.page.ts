/*
 * Shows the running and the upcoming batches of a course and lets the user join one. Nothing is
 * loaded here: the lists, the course and the telemetry data come with the navigation state, which
 * is read once when the page is built. A tap in the list goes to `enrollIntoBatch`, which records
 * it, leaves the enrolment to `CourseJoinService` and steps back once the user is in. The bar's
 * arrow and the back button share `goBack`.
 */
import { ChangeDetectionStrategy, Component, inject } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import type { CourseBatch } from '@sdk';
import { Environment, InteractSubtype, PageId } from '@src/app/constants';
import { TranslatePipe } from '@src/pipes/translate.pipe';
import { AppGlobalService } from '@src/services/app-global.service';
import { AppHeaderService } from '@src/services/app-header.service';
import { CourseJoinService } from '@src/services/courses/course-join.service';
import { LocalCourseService } from '@src/services/local-course.service';
import { NavigationService } from '@src/services/navigation.service';
import { onBack } from '@src/util/on-back';
import { oneAtATime } from '@src/util/one-at-a-time';
import { screenTelemetry } from '@src/util/screen-telemetry';
import { whileShown } from '@src/util/while-shown';
import { BatchListComponent } from '../components/batch-list/batch-list.component';
import { PageBarComponent } from '../components/page-bar/page-bar.component';
import type { CourseBatchesNavState } from './nav-state';

/** The open batches of a course that has several. Joining one leads back to the course. */
@Component({
  selector: 'app-course-batches',
  imports: [BatchListComponent, IonContent, PageBarComponent, TranslatePipe],
  template: `
    <app-page-bar [heading]="'BATCHES_FOR_THIS_COURSE' | translate" (back)="goBack()" />
    <ion-content>
      <app-batch-list
        [ongoing]="ongoingBatches"
        [upcoming]="upcommingBatches"
        (enrolChosen)="enrollIntoBatch($event)"
      />
    </ion-content>
  `,
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class CourseBatchesPage {
  private readonly appGlobal = inject(AppGlobalService);
  private readonly header = inject(AppHeaderService);
  private readonly joining = inject(CourseJoinService);
  private readonly localCourses = inject(LocalCourseService);
  private readonly navigation = inject(NavigationService);
  private readonly telemetry = screenTelemetry(PageId.COURSE_BATCHES, Environment.HOME);
  private readonly isShown = whileShown(() => this.header.hideHeader());

  private readonly state = this.navigation.state<CourseBatchesNavState>();
  /**
   * The state may be missing altogether; the list then gets empty arrays until the page leaves.
   */
  protected readonly ongoingBatches = this.state.ongoingBatches ?? [];
  protected readonly upcommingBatches = this.state.upcommingBatches ?? [];

  constructor() {
    onBack(() => this.goBack());
  }

  ionViewDidEnter(): void {
    // Without a course no batch can be joined, so the page gives way as soon as it has been
    // entered.
    if (!this.state.course) void this.goBack();
  }

  /**
   * Wrapped so that a second tap during the step back doesn't leave two pages.
   */
  protected readonly goBack = oneAtATime(() => this.navigation.back());

  protected readonly enrollIntoBatch = oneAtATime(async (batch: CourseBatch) => {
    const { course, telemetryObject, objRollup, corRelationList } = this.state;
    if (!course) return;
    // A guest's request names no user.
    const userId = this.appGlobal.getSessionData()?.userToken;
    // Built for the telemetry values alone; the join below gets the batch itself. `userId` stands
    // after the spread, so the one of the session wins.
    const request = { ...this.localCourses.prepareEnrollCourseRequest('', batch), userId };
    this.telemetry.touched(InteractSubtype.ENROLL_CLICKED, {
      object: telemetryObject,
      rollup: objRollup,
      correlation: corRelationList,
      values: this.localCourses.prepareRequestValue(request),
    });
    const isEnrolled = await this.joining.enrollIntoBatch(batch, {
      course,
      telemetryObject,
      objRollup,
      corRelationList,
    });
    // The answer can take a while. If the user has left the page meanwhile, a step back would
    // close another one. After a refusal the list stays for another try.
    if (isEnrolled && this.isShown()) await this.goBack();
  });
}
