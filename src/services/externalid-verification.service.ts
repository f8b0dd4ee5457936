/*
 * Runs what is left to do after a sign-in: closes the loader, marks the onboarding as completed,
 * then opens a waiting quiz, or else resumes a waiting enrolment and, if wanted, asks for the
 * teacher id. Both public methods go through `finish`, which fixes this order and logs failures
 * instead of passing them on. The waiting quiz and the enrolment flag live in `AppGlobalService`
 * and are cleared before they are acted on.
 */
import { inject, Injectable } from '@angular/core';
import { logFailure } from '@sdk/util/log-failure';
import type { TenantMessages } from '@src/app/components/popups/teacher-id-verification-popup/teacher-id-verification-popup.component';
import { AUTH_SERVICE, PROFILE_SERVICE } from '@src/config/sdk-tokens';
import { serverProfile, signedInUserId } from '@src/util/active-profile';
import { firstValueFrom } from 'rxjs';
import { AppGlobalService } from './app-global.service';
import { FormAndFrameworkUtilService } from './form-and-framework-util.service';
import { LocalCourseService } from './local-course.service';
import { NetworkService } from './network.service';
import { PopoverService } from './popover.service';
import { LinksService } from './quorvel-splashscreen/links.service';

const INVITATION = 'orgmigrationaction';

/** The last step after a sign-in: asks an invited teacher for her id, and resumes the quiz or enrolment that has waited. */
@Injectable({ providedIn: 'root' })
export class ExternalIdVerificationService {
  private readonly auth = inject(AUTH_SERVICE);
  private readonly profiles = inject(PROFILE_SERVICE);
  private readonly appGlobal = inject(AppGlobalService);
  private readonly network = inject(NetworkService);
  private readonly forms = inject(FormAndFrameworkUtilService);
  private readonly links = inject(LinksService);
  private readonly localCourses = inject(LocalCourseService);
  private readonly popovers = inject(PopoverService);

  /** Never rejects, and doesn't wait for the popup's answer. */
  showExternalIdVerificationPopup(): Promise<void> {
    return this.finish(() => this.askForTeacherId());
  }

  /** Ends the steps after a sign-in without the popup. Never rejects. */
  resumePending(): Promise<void> {
    return this.finish();
  }

  private async finish(ask?: () => Promise<void>): Promise<void> {
    try {
      await this.appGlobal.closeSigninOnboardingLoader();
      this.appGlobal.isSignInOnboardingCompleted.set(true);
      // A waiting quiz ends the steps: neither the enrolment nor the question follows, as the user
      // has been taken elsewhere.
      if (await this.checkQuizContent()) return;
      // Returning here leaves the enrolment flag set, so a later call with a network can still
      // resume it.
      if (!this.network.networkInfo().isNetworkAvailable) return;
      // First: its loader would lie over the question.
      await this.checkJoinTraining();
      // Without `ask` the whole chain is skipped, `catch` included. With it, a failure is logged
      // here as a warning and doesn't reach the outer `catch`.
      await ask?.().catch((error) => logFailure('The teacher id was not asked for', error, 'warn'));
    } catch (error) {
      console.error('What waited for the sign-in was not resumed', error);
    }
  }

  private async checkQuizContent(): Promise<boolean> {
    const contentId = this.appGlobal.limitedShareQuizContent();
    if (!contentId) return false;
    // Cleared first, so that a navigation that fails isn't tried again after the next sign-in.
    this.appGlobal.resetSavedQuizContent();
    await this.links.navigateContent(contentId);
    return true;
  }

  private async askForTeacherId(): Promise<void> {
    if (!(await firstValueFrom(this.profiles.isDefaultChannelProfile()))) return;
    const userId = await signedInUserId(this.auth);
    if (!userId) return;
    const [userFeed] = await firstValueFrom(this.profiles.getUserFeed());
    // Only the first entry of the feed counts. Its category is compared in lower case, so
    // `OrgMigrationAction` matches too, and an invitation that names no channels asks nothing.
    if (userFeed?.category?.toLowerCase() !== INVITATION || !userFeed.data?.prospectChannels?.length) return;

    const { rootOrg } = await serverProfile(this.profiles, userId);
    const [messages] = await this.forms.getTenantSpecificMessages(rootOrg?.rootOrgId ?? '');
    const tenantMessages = (messages?.['range'] as TenantMessages[] | undefined)?.[0] ?? {};
    // Without the question, her "No" would decline what she hasn't been asked.
    if (!tenantMessages.headerLabel) return;
    const { TeacherIdVerificationComponent } =
      await import('@src/app/components/popups/teacher-id-verification-popup/teacher-id-verification-popup.component');
    const options = { backdropDismiss: false, cssClass: 'popover-alert popoverPosition' };
    await this.popovers.openUnasked(async () => {
      // Checked again just before the popup is shown: someone else may have signed in meanwhile,
      // and this feed belongs to `userId`.
      if ((await signedInUserId(this.auth)) !== userId) return undefined;
      return this.popovers.showPopover(TeacherIdVerificationComponent, { userFeed, tenantMessages }, options);
    });
  }

  private async checkJoinTraining(): Promise<void> {
    if (!this.appGlobal.isJoinTraningOnboardingFlow()) return;
    this.appGlobal.isJoinTraningOnboardingFlow.set(false);
    await this.localCourses.checkCourseRedirect();
  }
}
