import { inject, Injectable } from '@angular/core';
import type { ContentData, CorrelationData, CourseBatch, Rollup, TelemetryObject } from '@sdk';
import { Environment, InteractSubtype, PageId, PreferenceKey } from '@src/app/constants';
import { AUTH_SERVICE, SHARED_PREFERENCES } from '@src/config/sdk-tokens';
import { screenTelemetry } from '@src/util/screen-telemetry';
import { firstValueFrom } from 'rxjs';
import { LocalCourseService } from '../local-course.service';
import { LoginHandlerService } from '../login-handler.service';
import { type Answer, QuestionService } from '../question.service';

/** The course that is being joined, and what telemetry is told about it. */
export interface JoinedCourse {
  course: ContentData;
  telemetryObject?: TelemetryObject;
  objRollup?: Rollup;
  corRelationList?: CorrelationData[];
}

/** What happens when a batch is chosen, on the course's page or in the list of its batches. */
@Injectable({ providedIn: 'root' })
export class CourseJoinService {
  private readonly auth = inject(AUTH_SERVICE);
  private readonly preferences = inject(SHARED_PREFERENCES);
  private readonly localCourses = inject(LocalCourseService);
  private readonly loginHandler = inject(LoginHandlerService);
  private readonly questions = inject(QuestionService);
  private readonly telemetry = screenTelemetry(PageId.SIGNIN_POPUP, Environment.HOME);

  /**
   * Enrols the signed-in user, and answers whether that worked; the user has been told either way. A guest is asked to
   * sign in instead, and is enrolled by `LocalCourseService` afterwards.
   */
  async enrollIntoBatch(batch: CourseBatch, joined: JoinedCourse): Promise<boolean> {
    const session = await firstValueFrom(this.auth.getSession()).catch(() => undefined);
    if (!session) {
      await this.promptToLogin(batch, joined);
      return false;
    }
    const courseId = batch.courseId || joined.course.identifier;
    const request = { ...joined, userId: session.userToken, batch, courseId, pageId: PageId.COURSE_BATCHES };
    return this.localCourses.join(request).then(
      () => true,
      () => false,
    );
  }

  /** For a tap on a lesson of a course that the user isn't in. Answers whether the user wants to join. */
  joinTraining(): Promise<Answer> {
    return this.questions.ask({
      heading: 'JOIN_TRAINING_QUESTION',
      title: 'YOU_MUST_JOIN_AN_ACTIVE_BATCH',
      note: 'REGISTER_TO_COMPLETE_ACCESS',
      yes: 'JOIN_TRAINING',
    });
  }

  private async promptToLogin(batch: CourseBatch, { course, ...about }: JoinedCourse): Promise<void> {
    const context = { object: about.telemetryObject, rollup: about.objRollup, correlation: about.corRelationList };
    this.telemetry.viewed(context);
    const isWanted = await this.questions.ask({
      heading: 'OVERLAY_SIGN_IN',
      title: 'YOU_MUST_JOIN_TO_ACCESS_TRAINING_DETAIL',
      note: 'TRAININGS_ONLY_REGISTERED_USERS',
      yes: 'OVERLAY_SIGN_IN',
    });
    if (!isWanted) return;

    // Not waited for: the login window opens only right after the tap.
    this.keep(PreferenceKey.BATCH_DETAIL_KEY, { ...batch, courseId: batch.courseId || course.identifier });
    this.keep(PreferenceKey.COURSE_DATA_KEY, course);
    this.keep(PreferenceKey.CDATA_KEY, about.corRelationList ?? []);
    this.telemetry.touched(InteractSubtype.LOGIN_CLICKED, context);
    void this.loginHandler.signIn({ keepPending: 'enrolment' });
  }

  private keep(key: string, value: object): void {
    firstValueFrom(this.preferences.putString(key, JSON.stringify(value))).catch((error) =>
      console.error('The chosen batch was not kept for after the sign-in', error),
    );
  }
}
