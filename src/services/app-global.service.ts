import { inject, Injectable, signal } from '@angular/core';
import { appName } from '@platform/app-version';
import {
  type CategoryTerm,
  type EnrolledCourse,
  type FrameworkCategory,
  type OAuthSession,
  type Profile,
  ProfileType,
} from '@sdk';
import {
  Environment,
  EventTopics,
  GenericAppConfig,
  ImpressionSubtype,
  InteractSubtype,
  InteractType,
  PageId,
  PreferenceKey,
} from '@src/app/constants';
import { AUTH_SERVICE, FRAMEWORK_SERVICE, PROFILE_SERVICE, SHARED_PREFERENCES } from '@src/config/sdk-tokens';
import { activeProfile, isProfileComplete } from '@src/util/active-profile';
import { readCategories } from '@src/util/framework-categories';
import { newestOnly } from '@src/util/newest-only';
import { screenTelemetry } from '@src/util/screen-telemetry';
import { defer, firstValueFrom, type Observable } from 'rxjs';
import type { PermissionAskedEnum } from './android-permissions.service';
import { Events } from './events.service';
import { PermissionsAskedService } from './permissions-asked.service';
import type { UpgradeInfo } from './upgrade-info';
import { UpgradePopupService } from './upgrade-popup.service';
import { UtilityService } from './utility.service';

/** Build values that switch something on. */
const FLAGS = [
  'DISPLAY_FRAMEWORK_CATEGORIES_IN_PROFILE',
  'DISPLAY_SIGNIN_FOOTER_CARD_IN_COURSE_TAB_FOR_TEACHER',
  'DISPLAY_SIGNIN_FOOTER_CARD_IN_LIBRARY_TAB_FOR_TEACHER',
  'DISPLAY_SIGNIN_FOOTER_CARD_IN_PROFILE_TAB_FOR_TEACHER',
  'DISPLAY_SIGNIN_FOOTER_CARD_IN_LIBRARY_TAB_FOR_STUDENT',
  'DISPLAY_SIGNIN_FOOTER_CARD_IN_PROFILE_TAB_FOR_STUDENT',
  'TRACK_USER_TELEMETRY',
  'CONTENT_STREAMING_ENABLED',
  'DISPLAY_ONBOARDING_CATEGORY_PAGE',
  'HARLUNEDISCOVERY_ENABLED',
] as const;

/**
 * Who uses the app, and in which state. Read again whenever one of the topics below says that the user has changed;
 * `PROFILE_OBJ_CHANGED` tells when the new profile is there.
 */
@Injectable({ providedIn: 'root' })
export class AppGlobalService {
  static readonly USER_INFO_UPDATED = 'user-profile-changed';
  static readonly PROFILE_OBJ_CHANGED = 'app-global:profile-obj-changed';

  readonly authService = inject(AUTH_SERVICE);
  private readonly preferences = inject(SHARED_PREFERENCES);
  private readonly profileService = inject(PROFILE_SERVICE);
  private readonly frameworkService = inject(FRAMEWORK_SERVICE);
  private readonly utility = inject(UtilityService);
  private readonly telemetry = screenTelemetry(PageId.LIBRARY, Environment.HOME);
  private readonly permissionsAsked = inject(PermissionsAskedService);
  private readonly events = inject(Events);
  private readonly upgradePopup = inject(UpgradePopupService);

  /** False until the session was read for the first time. */
  readonly isGuestUser = signal(false);
  private readonly session = signal<OAuthSession | undefined>(undefined);
  readonly guestProfileType = signal<ProfileType | undefined>(undefined);
  /** The active profile, a signed-in user's too. */
  readonly guestUserProfile = signal<Profile | undefined>(undefined);
  private readonly frameworkData = signal<Record<string, FrameworkCategory>>({});
  /** For events and views, which can't wait. What is still to be asked, `FirstStartService` knows. */
  readonly isOnBoardingCompleted = signal(false);
  /** The same: a guest's profile has all that the library needs. */
  readonly isProfileSettingsCompleted = signal(false);

  readonly DISPLAY_FRAMEWORK_CATEGORIES_IN_PROFILE = signal(false);
  readonly DISPLAY_SIGNIN_FOOTER_CARD_IN_COURSE_TAB_FOR_TEACHER = signal(false);
  readonly DISPLAY_SIGNIN_FOOTER_CARD_IN_LIBRARY_TAB_FOR_TEACHER = signal(false);
  readonly DISPLAY_SIGNIN_FOOTER_CARD_IN_PROFILE_TAB_FOR_TEACHER = signal(false);
  readonly DISPLAY_SIGNIN_FOOTER_CARD_IN_LIBRARY_TAB_FOR_STUDENT = signal(false);
  readonly DISPLAY_SIGNIN_FOOTER_CARD_IN_PROFILE_TAB_FOR_STUDENT = signal(false);
  readonly TRACK_USER_TELEMETRY = signal(false);
  readonly CONTENT_STREAMING_ENABLED = signal(false);
  readonly DISPLAY_ONBOARDING_CATEGORY_PAGE = signal(false);
  readonly HARLUNEDISCOVERY_ENABLED = signal(false);
  readonly SUPPORT_EMAIL = signal('support@example.org');

  // What one screen leaves for another. The screens that write a value also take it away.
  private readonly courseList = signal<EnrolledCourse[] | undefined>(undefined);
  private readonly selectedUser = signal<Profile | undefined>(undefined);
  private readonly selectedBoardMediumGrade = signal<string | undefined>(undefined);
  /** A quiz that a link has opened, kept until the user has signed in. */
  readonly limitedShareQuizContent = signal<string | undefined>(undefined);
  readonly isSignInOnboardingCompleted = signal<boolean | undefined>(undefined);
  readonly isJoinTraningOnboardingFlow = signal<boolean | undefined>(undefined);
  /** Stays over all the steps that follow a sign-in. */
  readonly signinOnboardingLoader = signal<HTMLIonLoadingElement | undefined>(undefined);
  /** Leaves out the next walkthrough. */
  readonly skipCoachScreenForDeeplink = signal(false);
  /** True from the first content that is played on. */
  readonly isPlayerLaunched = signal(false);

  private readonly beginRead = newestOnly();

  constructor() {
    this.initValues();
    for (const topic of [AppGlobalService.USER_INFO_UPDATED, 'refresh:profile', 'refresh:loggedInProfile'] as const) {
      this.events.subscribe(topic, () => this.initValues());
    }
  }

  /** Also true until the session was read for the first time. */
  isUserLoggedIn(): boolean {
    return !this.isGuestUser();
  }
  getGuestUserType(): ProfileType | undefined {
    return this.guestProfileType();
  }
  getCurrentUser(): Profile | undefined {
    return this.guestUserProfile();
  }
  getSessionData(): OAuthSession | undefined {
    return this.session();
  }
  getSelectedUser(): Profile | undefined {
    return this.selectedUser();
  }
  setSelectedUser(user?: Profile): void {
    this.selectedUser.set(user);
  }
  getEnrolledCourseList(): EnrolledCourse[] | undefined {
    return this.courseList();
  }
  setEnrolledCourseList(courses: EnrolledCourse[]): void {
    this.courseList.set(courses);
  }
  getSelectedBoardMediumGrade(): string | undefined {
    return this.selectedBoardMediumGrade();
  }
  setSelectedBoardMediumGrade(text: string): void {
    this.selectedBoardMediumGrade.set(text);
  }
  resetSavedQuizContent(): void {
    this.limitedShareQuizContent.set(undefined);
  }
  getPageIdForTelemetry(): PageId {
    return PageId.LIBRARY;
  }
  getIsPermissionAsked(key: PermissionAskedEnum): Observable<boolean> {
    return defer(() => this.permissionsAsked.get(key));
  }
  setIsPermissionAsked(key: PermissionAskedEnum, value: boolean): void {
    this.permissionsAsked.set(key, value).catch((error) => console.error(error));
  }

  /** The signed-in user's id. Nothing in the first moments of the app, when the session isn't read yet. */
  getUserId(): string | undefined {
    if (!this.session()) {
      firstValueFrom(this.authService.getSession()).then(
        (session) => this.session.set(session),
        (error) => console.error(error),
      );
    }
    return this.session()?.userToken;
  }

  /** The name of a term (by its code) in the active profile's framework. */
  getNameForCodeInFramework(category: string, code: string): string | undefined {
    return this.frameworkData()[category]?.terms?.find((term) => term.code === code)?.name;
  }

  /** The term with this name, in capitals or not, in the active profile's framework. */
  findTermInFramework(category: string, name: string): CategoryTerm | undefined {
    const wanted = name.toLowerCase();
    return this.frameworkData()[category]?.terms?.find((term) => term.name.toLowerCase() === wanted);
  }

  /** For guests only. */
  async setOnBoardingCompleted(): Promise<void> {
    if (await firstValueFrom(this.authService.getSession())) return;
    this.isOnBoardingCompleted.set(true);
    await firstValueFrom(this.preferences.putString(PreferenceKey.IS_ONBOARDING_COMPLETED, 'true'));
  }

  /** Reads which kind of user a guest is. Only for guests: finding one makes the user a guest. */
  async getGuestUserInfo(): Promise<ProfileType | undefined> {
    const stored = await this.storedUserType();
    if (!stored) return undefined;
    this.takeGuest(stored);
    return this.guestProfileType();
  }

  /** False for a signed-in user. */
  async getProfileSettingsStatus(profile = this.getCurrentUser()): Promise<boolean> {
    this.isProfileSettingsCompleted.set(this.isGuestUser() && isProfileComplete(profile));
    return this.isProfileSettingsCompleted();
  }

  openPopover(upgradeData: UpgradeInfo): Promise<void> {
    return this.upgradePopup.open(upgradeData);
  }

  /** Shows how to scan a code, once in the life of the app. */
  async showCouchMarkScreen(): Promise<void> {
    if (this.skipCoachScreenForDeeplink()) return this.skipCoachScreenForDeeplink.set(false);
    if (await firstValueFrom(this.preferences.getBoolean(PreferenceKey.COACH_MARK_SEEN))) return;
    this.events.publish(EventTopics.COACH_MARK_SEEN, { showWalkthroughBackDrop: true, appName: await appName() });
    this.telemetry.viewed({ subtype: ImpressionSubtype.QR_SCAN_WALKTHROUGH, env: Environment.ONBOARDING });
    await firstValueFrom(this.preferences.putBoolean(PreferenceKey.COACH_MARK_SEEN, true));
  }

  async closeSigninOnboardingLoader(): Promise<void> {
    await this.signinOnboardingLoader()?.dismiss();
    this.signinOnboardingLoader.set(undefined);
  }

  /** Tells with which settings a guest sees a tab. */
  generateConfigInteractEvent(pageId: PageId, isOnBoardingCompleted?: boolean): void {
    if (!this.isGuestUser()) return;
    const values = {
      ...(pageId !== PageId.PROFILE && { isProfileSettingsCompleted: isOnBoardingCompleted }),
      isSignInCardConfigEnabled: this.showsSignInCard(pageId),
    };
    this.telemetry.interact(InteractType.OTHER, InteractSubtype.INITIAL_CONFIG, { pageId, values });
  }

  generateAttributeChangeTelemetry(
    oldValue: unknown,
    newValue: unknown,
    pageId: PageId,
    env: Environment = Environment.USER,
  ): void {
    if (!this.TRACK_USER_TELEMETRY()) return;
    const values = { oldValue, newValue };
    this.telemetry.touched(InteractSubtype.PROFILE_ATTRIBUTE_CHANGED, { env, pageId, values });
  }

  /** `validation` is "passed" or "failed". */
  generateSaveClickedTelemetry(
    profile: unknown,
    validation: string,
    pageId: PageId,
    interactSubtype: InteractSubtype,
  ): void {
    if (!this.TRACK_USER_TELEMETRY()) return;
    const values = { profile, validation };
    this.telemetry.touched(interactSubtype, { env: Environment.USER, pageId, values });
  }

  /** Nothing for screens that never show the card. */
  private showsSignInCard(pageId: PageId): boolean | undefined {
    const isStudent = (this.guestProfileType() ?? ProfileType.STUDENT) === ProfileType.STUDENT;
    switch (pageId) {
      case PageId.LIBRARY:
        return isStudent
          ? this.DISPLAY_SIGNIN_FOOTER_CARD_IN_LIBRARY_TAB_FOR_STUDENT()
          : this.DISPLAY_SIGNIN_FOOTER_CARD_IN_LIBRARY_TAB_FOR_TEACHER();
      case PageId.COURSES:
        return isStudent ? undefined : this.DISPLAY_SIGNIN_FOOTER_CARD_IN_COURSE_TAB_FOR_TEACHER();
      case PageId.GUEST_PROFILE:
        return isStudent
          ? this.DISPLAY_SIGNIN_FOOTER_CARD_IN_PROFILE_TAB_FOR_STUDENT()
          : this.DISPLAY_SIGNIN_FOOTER_CARD_IN_PROFILE_TAB_FOR_TEACHER();
      default:
        return undefined;
    }
  }

  private initValues(): void {
    this.readConfig();
    this.readUser().catch((error) => console.error('The signed-in session was not read', error));
    firstValueFrom(this.preferences.getString(PreferenceKey.IS_ONBOARDING_COMPLETED)).then(
      // It is never taken back: a value that was read before the last step of the first start is out of date.
      (value) => this.isOnBoardingCompleted.update((isCompleted) => isCompleted || value === 'true'),
      (error) => console.error(error),
    );
  }

  private readConfig(): void {
    for (const flag of FLAGS) {
      this.utility.getBuildConfigValue(flag).then(
        (value) => this[flag].set(value === 'true'),
        () => this[flag].set(false),
      );
    }
    this.utility.getBuildConfigValue(GenericAppConfig.SUPPORT_EMAIL).then(
      (address) => this.SUPPORT_EMAIL.set(address),
      () => this.SUPPORT_EMAIL.set(''),
    );
  }

  private async readUser(): Promise<void> {
    // A slow answer may tell of a user who has signed in or out meanwhile.
    const isOutdated = this.beginRead();
    const session = await firstValueFrom(this.authService.getSession());
    const userType = session ? undefined : await this.storedUserType();
    if (isOutdated()) return;
    this.session.set(session);
    if (session) {
      this.isGuestUser.set(false);
      this.guestProfileType.set(undefined);
    } else {
      this.takeGuest(userType);
    }
    await this.getCurrentUserProfile(isOutdated);
  }

  private storedUserType(): Promise<string | undefined> {
    return firstValueFrom(this.preferences.getString(PreferenceKey.SELECTED_USER_TYPE));
  }

  private takeGuest(userType?: string): void {
    this.isGuestUser.set(true);
    const type = Object.values(ProfileType).find((known) => known === userType);
    if (type) this.guestProfileType.set(type);
  }

  private async getCurrentUserProfile(isOutdated: () => boolean): Promise<void> {
    const profile = await activeProfile(this.profileService).catch((error) => {
      console.error('The active profile was not read', error);
      return undefined;
    });
    if (isOutdated()) return;
    this.guestUserProfile.set(profile);
    if (profile?.syllabus?.length) void this.getProfileSettingsStatus();
    const categories = await readCategories(this.frameworkService, profile?.syllabus?.[0]).catch(() => []);
    if (isOutdated()) return;
    this.frameworkData.set(Object.fromEntries(categories.map((category) => [category.code, category])));
    this.events.publish(AppGlobalService.PROFILE_OBJ_CHANGED);
  }
}
