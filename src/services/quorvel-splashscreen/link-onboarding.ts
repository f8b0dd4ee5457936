import { inject, Injectable } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { FrameworkCategoryCode, type Profile, ProfileSource, ProfileType } from '@sdk';
import { FIRST_GUEST } from '@sdk/profile/guest-name';
import { PreferenceKey } from '@src/app/constants';
import { FRAMEWORK_SERVICE, FRAMEWORK_UTIL_SERVICE, PROFILE_SERVICE, SHARED_PREFERENCES } from '@src/config/sdk-tokens';
import { activeProfile, isProfileComplete } from '@src/util/active-profile';
import { readTerms } from '@src/util/framework-categories';
import { firstValueFrom } from 'rxjs';
import { AppGlobalService } from '../app-global.service';
import { ContainerService, GUEST_TEACHER_TABS, initTabs } from '../container.service';
import { Events } from '../events.service';
import { LoginHandlerService } from '../login-handler.service';
import { PushTopicsService } from '../push-topics.service';
import { TextService } from '../text.service';

/** What a link says of its reader. A value that the app doesn't know counts as none. */
export interface DefaultOnboardingParams {
  userType?: string | null;
  langCode?: string | null;
}

const { BOARD, MEDIUM, GRADE_LEVEL } = FrameworkCategoryCode;

/** Answers the questions of the first start for a user who has come by a link to a course. */
@Injectable({ providedIn: 'root' })
export class LinkOnboarding {
  private readonly frameworks = inject(FRAMEWORK_SERVICE);
  private readonly frameworkUtil = inject(FRAMEWORK_UTIL_SERVICE);
  private readonly preferences = inject(SHARED_PREFERENCES);
  private readonly profiles = inject(PROFILE_SERVICE);
  private readonly appGlobal = inject(AppGlobalService);
  private readonly pushTopics = inject(PushTopicsService);
  private readonly container = inject(ContainerService);
  private readonly events = inject(Events);
  private readonly loginHandler = inject(LoginHandlerService);
  private readonly texts = inject(TextService);
  private readonly translate = inject(TranslateService);

  /** What the user has chosen already stays. The link's language is shown from the next start on. */
  async setDefaultLanguageAndUserType({ userType, langCode }: DefaultOnboardingParams): Promise<void> {
    const { code, name } = this.texts.languageWithoutAnswer(langCode);
    await this.fill(PreferenceKey.SELECTED_LANGUAGE_CODE, code);
    await this.fill(PreferenceKey.SELECTED_LANGUAGE, name);
    const type = Object.values(ProfileType).find((known) => known === userType);
    await this.fill(PreferenceKey.SELECTED_USER_TYPE, type ?? ProfileType.TEACHER);
  }

  /** The first board of a channel, and a medium and class of that board; none for a user who has chosen hers. */
  async missingChoices(channelId: string): Promise<Partial<Profile>> {
    if (isProfileComplete(await activeProfile(this.profiles))) return {};
    const { defaultFramework } = await firstValueFrom(this.frameworks.getChannelDetails({ channelId }));
    if (!defaultFramework) throw new Error(`The channel ${channelId} has no framework.`);
    const board = await this.firstTerm(defaultFramework, BOARD);
    const medium = await this.firstTerm(defaultFramework, MEDIUM, board);
    const grade = await this.firstTerm(defaultFramework, GRADE_LEVEL, medium);
    return {
      syllabus: [defaultFramework],
      board: [board.code],
      medium: [medium.code],
      grade: [grade.code],
      gradeValue: { [grade.code]: grade.name },
    };
  }

  /** Ends the first start with these choices. What the user has answered stays. */
  async setCourseOnboardingFlow(choices: Partial<Profile>, hints: DefaultOnboardingParams): Promise<void> {
    await this.setDefaultLanguageAndUserType(hints);
    const profileType = (await this.stored(PreferenceKey.SELECTED_USER_TYPE)) as ProfileType;
    const known = await activeProfile(this.profiles);
    // The profile of a fresh install has no name yet.
    const newcomer = !known.handle && { handle: FIRST_GUEST, profileType, source: ProfileSource.LOCAL };
    const profile = await firstValueFrom(this.profiles.updateProfile({ ...known, ...choices, ...newcomer }));
    initTabs(this.container, GUEST_TEACHER_TABS);
    this.appGlobal.guestUserProfile.set(profile);
    this.pushTopics.follow();
    await this.loginHandler.setDefaultProfileDetails();
    await this.appGlobal.setOnBoardingCompleted();
    this.appGlobal.skipCoachScreenForDeeplink.set(true);
    this.events.publish('onboarding-card:completed', { isOnBoardingCardCompleted: true });
    this.events.publish('refresh:profile');
  }

  /** The first term of a category that goes with the one chosen `above`. */
  private async firstTerm(frameworkId: string, category: string, above?: { category: string; code: string }) {
    const [term] = await readTerms(this.frameworkUtil, {
      frameworkId,
      language: this.translate.getCurrentLang() ?? 'en',
      currentCategoryCode: category,
      ...(above && { prevCategoryCode: above.category, selectedTermsCodes: [above.code] }),
    });
    if (!term) throw new Error(`The framework ${frameworkId} has no ${category}.`);
    return { category, code: term.code, name: term.name };
  }

  /** Stores a value where there is none. */
  private async fill(key: string, value: string): Promise<void> {
    if (!(await this.stored(key))) await firstValueFrom(this.preferences.putString(key, value));
  }

  private stored(key: string): Promise<string | undefined> {
    return firstValueFrom(this.preferences.getString(key));
  }
}
