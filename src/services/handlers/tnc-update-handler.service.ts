import { DOCUMENT, inject, Injectable } from '@angular/core';
import { untilSilent } from '@platform/http/silence';
import { CachedItemRequestSourceFrom, type Profile, type ServerProfile } from '@sdk';
import { logFailure } from '@sdk/util/log-failure';
import { overlaysAnswered, SHOWN } from '@src/app/close-overlays';
import { PreferenceKey, RouterLinks } from '@src/app/constants';
import { AUTH_SERVICE, PROFILE_SERVICE, SHARED_PREFERENCES } from '@src/config/sdk-tokens';
import { activeProfile, serverProfile, signedInUserId } from '@src/util/active-profile';
import { newestOnly } from '@src/util/newest-only';
import { isUserLocationAvalable } from '@src/util/user-places';
import { firstValueFrom } from 'rxjs';
import { AppGlobalService } from '../app-global.service';
import { ExternalIdVerificationService } from '../externalid-verification.service';
import { FormAndFrameworkUtilService } from '../form-and-framework-util.service';
import { LoaderService } from '../loader.service';
import { LocalCourseService } from '../local-course.service';
import { NavigationService } from '../navigation.service';
import { NetworkService } from '../network.service';
import { PopoverService } from '../popover.service';
import { SplashScreenService } from '../splash-screen.service';
import { ScreensService } from '../user-groups/screens.service';

/** The question for a rating follows a play within this time, unless the phone or the line is slow. */
const AFTER_PLAY = 2000;

/** What the checks lead to. The district screen goes on with them when the user is done there. */
type Step = { termsOf: ServerProfile } | 'district' | 'teacher id' | 'nothing';

/** Finds out what a signed-in user still owes the platform, after a sign-in and at each start, and leads there. */
@Injectable({ providedIn: 'root' })
export class TncUpdateHandlerService {
  private readonly document = inject(DOCUMENT);
  private readonly auth = inject(AUTH_SERVICE);
  private readonly profiles = inject(PROFILE_SERVICE);
  private readonly preferences = inject(SHARED_PREFERENCES);
  private readonly appGlobal = inject(AppGlobalService);
  private readonly loaders = inject(LoaderService);
  private readonly network = inject(NetworkService);
  private readonly externalId = inject(ExternalIdVerificationService);
  private readonly forms = inject(FormAndFrameworkUtilService);
  private readonly localCourses = inject(LocalCourseService);
  private readonly navigation = inject(NavigationService);
  private readonly popovers = inject(PopoverService);
  private readonly screens = inject(ScreensService);
  private readonly splashScreen = inject(SplashScreenService);

  private readonly beginRun = newestOnly();

  /** Settles when the user is where the checks lead. One that fails shows nothing: the next start tries again. */
  async checkForTncUpdate(): Promise<void> {
    this.appGlobal.isSignInOnboardingCompleted.set(false);
    // They have an address too: who came by it answers them first.
    await this.navigation.outOf(RouterLinks.TERMS_AND_CONDITIONS);
    if (await firstValueFrom(this.preferences.getString(PreferenceKey.BATCH_DETAIL_KEY))) {
      await this.localCourses.checkCourseRedirect();
    }
    await this.goOn((userId) => this.firstStep(userId));
  }

  /** True for a user of a state's organisation. Rejects when the platform's own one can't be found out. */
  async isSSOUser({ serverProfile }: Pick<Profile, 'serverProfile'>): Promise<boolean> {
    return serverProfile?.rootOrg?.rootOrgId !== (await this.forms.getCustodianOrgId());
  }

  private async firstStep(userId: string): Promise<Step> {
    // The stored record would lead to screens that can't be passed without a connection.
    if (!this.network.networkInfo().isNetworkAvailable) return 'nothing';
    const user = await serverProfile(this.profiles, userId, CachedItemRequestSourceFrom.SERVER);
    if (hasProfileTncUpdated(user)) return { termsOf: user };
    const profile = await activeProfile(this.profiles);
    const hasCategories = profile.grade?.length || profile.medium?.length || profile.syllabus?.length;
    // Who has chosen none on the platform either would never get any further.
    if (!hasCategories && (await this.takeCategories(user, profile))) return 'nothing';
    return this.checkDistrictMapping(user).catch(() => 'teacher id');
  }

  private async stepAfterTerms(userId: string): Promise<Step> {
    const user = await serverProfile(this.profiles, userId, CachedItemRequestSourceFrom.SERVER);
    await this.takeCategories(user, await activeProfile(this.profiles));
    return this.checkDistrictMapping(user);
  }

  private async takeCategories(user: ServerProfile, profile: Profile): Promise<boolean> {
    // Somebody else may have become the active user while the platform was asked.
    return profile.uid === user.id && (await this.forms.updateLoggedInUser(user, profile)).status;
  }

  private async checkDistrictMapping(user: ServerProfile): Promise<Step> {
    const isPlaced = isUserLocationAvalable(user) || (await this.isSSOUser({ serverProfile: user }));
    return isPlaced ? 'teacher id' : 'district';
  }

  private async goOn(findStep: (userId: string) => Promise<Step>): Promise<void> {
    const isOutdated = this.beginRun();
    const userId = await signedInUserId(this.auth);
    if (!userId) return this.appGlobal.closeSigninOnboardingLoader();
    try {
      const step = await findStep(userId);
      if (isOutdated()) return;
      await this.appGlobal.closeSigninOnboardingLoader();
      if ((await signedInUserId(this.auth)) === userId) await this.take(step);
    } catch (error) {
      logFailure('The checks of the signed-in user were cut short', error, 'warn');
      if (!isOutdated()) await this.externalId.resumePending();
    }
  }

  private async take(step: Step): Promise<unknown> {
    switch (step) {
      case 'district':
        // After a reload it may be in front already.
        return this.navigation.isInFront(RouterLinks.DISTRICT_MAPPING) || this.askForDistrict();
      case 'teacher id':
        return this.externalId.showExternalIdVerificationPopup();
      case 'nothing':
        return this.externalId.resumePending();
      default:
        return this.presentTncPage(step.termsOf);
    }
  }

  /** The answer leads to the tabs and closes all other pages: a play ends first, and what is asked after it is answered. */
  private async askForDistrict(): Promise<void> {
    // A popover that is still rising would lie over it, too.
    const isCovered = !!this.document.querySelector(`${SHOWN}, ion-popover`);
    if (!isCovered && !this.navigation.isOpen(RouterLinks.PLAYER)) await this.navigateToDistrictMapping();
    void this.askAgain();
  }

  /** Begins the checks anew if the question had to wait, or the user's way back from another page has overtaken it. */
  private async askAgain(): Promise<void> {
    await this.navigation.outOf(RouterLinks.DISTRICT_MAPPING);
    await this.screens.playEnded();
    await new Promise((resolve) => setTimeout(resolve, AFTER_PLAY));
    if (this.appGlobal.isSignInOnboardingCompleted()) return;
    await overlaysAnswered(this.document);
    await this.goOn((userId) => this.firstStep(userId));
  }

  private async presentTncPage(profile: ServerProfile): Promise<void> {
    const { TermsAndConditionsPage } = await untilSilent(
      import('@src/app/terms-and-conditions/terms-and-conditions.page'),
    );
    const userId = await signedInUserId(this.auth);
    const shown = await this.popovers.openUnasked(async () => {
      // She may have signed out meanwhile.
      if ((await signedInUserId(this.auth)) !== userId) return undefined;
      return this.popovers.showModal(TermsAndConditionsPage, { profile }, { backdropDismiss: false });
    });
    void shown?.closed.then((isAccepted) => this.continueAfterTerms(isAccepted));
  }

  /** Who could neither accept nor sign out is asked again at the next start. */
  private async continueAfterTerms(isAccepted = false): Promise<void> {
    if (!isAccepted) return this.goOn(async () => 'nothing');
    await this.goOn((userId) => this.loaders.withLoader(this.stepAfterTerms(userId)));
    void this.splashScreen.handleQuorvelSplashScreenActions();
  }

  private navigateToDistrictMapping(): Promise<boolean> {
    return this.navigation.open(RouterLinks.DISTRICT_MAPPING, { isShowBackButton: false });
  }
}

function hasProfileTncUpdated({ promptTnC, tncLatestVersion, tncLatestVersionUrl }: ServerProfile): boolean {
  return !!(promptTnC && tncLatestVersion && tncLatestVersionUrl);
}
