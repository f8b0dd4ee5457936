/*
 * Asks a new user for a role and turns it into the kind of the guest's profile. Tapping a card
 * runs `selectCard`, which remembers the role and stores its kind; `continue` then lets `goOn`
 * write the profile, announce the change, set up the tabs and open the next screen. That screen is
 * the tabs for a user who has been through the first start and need not give a class, and the
 * permission screen otherwise.
 */
import { ChangeDetectionStrategy, Component, computed, inject, signal } from '@angular/core';
import { ActivatedRoute } from '@angular/router';
import { IonContent } from '@ionic/angular/ion-content';
import { IonFooter } from '@ionic/angular/ion-footer';
import { IonIcon } from '@ionic/angular/ion-icon';
import { type Profile, ProfileSource, ProfileType } from '@sdk';
import { FIRST_GUEST } from '@sdk/profile/guest-name';
import { Environment, InteractSubtype, PageId, PreferenceKey, RouterLinks } from '@src/app/constants';
import { PROFILE_SERVICE, SHARED_PREFERENCES } from '@src/config/sdk-tokens';
import { HasNotSelectedFrameworkGuard } from '@src/guards';
import { TranslatePipe } from '@src/pipes/translate.pipe';
import { AppGlobalService } from '@src/services/app-global.service';
import { AppHeaderService } from '@src/services/app-header.service';
import { ContainerService, GUEST_TEACHER_TABS, initTabs } from '@src/services/container.service';
import { Events } from '@src/services/events.service';
import { FirstStartService } from '@src/services/first-start.service';
import { NavigationService } from '@src/services/navigation.service';
import { SplashScreenService } from '@src/services/splash-screen.service';
import { TextService } from '@src/services/text.service';
import { ToastService } from '@src/services/toast.service';
import type { TextKey } from '@src/texts';
import { activeProfile } from '@src/util/active-profile';
import { firstStartTelemetry } from '@src/util/first-start-telemetry';
import { onBack } from '@src/util/on-back';
import { oneAtATime } from '@src/util/one-at-a-time';
import { addIcons } from 'ionicons';
import { arrowForward } from 'ionicons/icons';
import { firstValueFrom } from 'rxjs';
import type { UserTypeSelectionNavState } from './nav-state';

addIcons({ arrowForward });

interface Role {
  /** The same in every language; without it the card shows the label. */
  title?: string;
  /** Names the role on the button. */
  label: TextKey;
  profileType: ProfileType;
}

/**
 * Several roles share one kind, so neither the profile nor telemetry can tell an SGT from a MEO:
 * both are 'teacher'.
 */
const ROLES: readonly Role[] = [
  { title: 'SGT', label: 'USER_TYPE_SGT', profileType: ProfileType.TEACHER },
  { title: 'SA', label: 'USER_TYPE_SA', profileType: ProfileType.TEACHER },
  { title: 'School complex HM', label: 'USER_TYPE_SCHM', profileType: ProfileType.TEACHER },
  { title: 'MEO', label: 'USER_TYPE_MEO', profileType: ProfileType.TEACHER },
  { title: 'DEO', label: 'USER_TYPE_DEO', profileType: ProfileType.TEACHER },
  { title: 'State official', label: 'USER_TYPE_SO', profileType: ProfileType.TEACHER },
  { label: 'USER_TYPE_Other', profileType: ProfileType.OTHER },
];

/** Who the user is. The role itself is stored nowhere: only whether it is a teacher's. */
@Component({
  selector: 'page-user-type-selection',
  imports: [IonContent, IonFooter, IonIcon, TranslatePipe],
  templateUrl: './user-type-selection.page.html',
  styleUrl: './user-type-selection.page.scss',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UserTypeSelectionPage {
  private readonly preferences = inject(SHARED_PREFERENCES);
  private readonly profiles = inject(PROFILE_SERVICE);
  private readonly appGlobal = inject(AppGlobalService);
  private readonly header = inject(AppHeaderService);
  private readonly texts = inject(TextService);
  private readonly toasts = inject(ToastService);
  private readonly container = inject(ContainerService);
  private readonly events = inject(Events);
  private readonly firstStart = inject(FirstStartService);
  private readonly navigation = inject(NavigationService);
  private readonly splashScreen = inject(SplashScreenService);
  private readonly frameworkGuard = inject(HasNotSelectedFrameworkGuard);
  private readonly telemetry = firstStartTelemetry(PageId.USER_TYPE_SELECTION);
  private readonly navParams = this.navigation.state<UserTypeSelectionNavState>();
  /** The user goes through the first start again, backwards: the page before is another one than the language's. */
  private readonly isReOnboarding = inject(ActivatedRoute).snapshot.queryParamMap.has('onReload');

  protected readonly roles = ROLES;
  protected readonly selectedRole = signal<Role | undefined>(undefined);
  /**
   * Undefined until a card is chosen. The label is translated first and then put into the
   * sentence: for MEO the result is 'Continue as MEO'.
   */
  protected readonly continueAs = computed(() => {
    const role = this.selectedRole();
    return role && this.texts.translateMessage('CONTINUE_AS_ROLE', this.texts.translateMessage(role.label));
  });

  constructor() {
    onBack((isNavBack) => this.goBack(isNavBack));
    this.telemetry.viewed();
  }

  /**
   * Ionic keeps this page alive below the permission screen, so the constructor does not run again
   * on the way back; the header has to be set at each entry.
   */
  ionViewWillEnter(): void {
    this.header.showHeaderWithBackButton();
  }

  /** The first screen of this start has to do what waits since the app was opened. */
  ionViewDidEnter(): void {
    // Acts only when the language screen was skipped and the guard's flag is not set; otherwise
    // the splash screen's actions are not started from here.
    if (!this.navParams.forwardMigration || this.frameworkGuard.guardActivated) return;
    void this.splashScreen.handleQuorvelSplashScreenActions();
  }

  /** Stored at once: who closes the app now is not asked again. */
  protected selectCard(role: Role): void {
    this.selectedRole.set(role);
    // A failure is only logged: the card stays selected and the user can still go on.
    this.preferences
      .putString(PreferenceKey.SELECTED_USER_TYPE, role.profileType)
      .subscribe({ error: (error) => console.error('The kind of user was not stored', error) });
    this.report(InteractSubtype.USER_TYPE_SELECTED, role);
  }

  protected readonly continue = oneAtATime(async () => {
    const role = this.selectedRole();
    // Without a chosen role there is nothing to write or report.
    if (!role) return;
    this.report(InteractSubtype.CONTINUE_CLICKED, role);
    try {
      // The `await` is needed for a rejection to end in the `catch` below. The user then stays on
      // this screen with the role still selected, and can try again.
      await this.goOn(role.profileType);
    } catch (error) {
      console.error('The profile was not written', error);
      this.toasts.showToast('PROFILE_UPDATE_FAILED');
    }
  });

  private async goOn(profileType: ProfileType): Promise<void> {
    // Both conditions must hold. A user who completed the first start but is still asked for a
    // class counts as not onboarded and goes on to the permission screen.
    const isOnboarded = (await this.firstStart.isCompleted()) && !(await this.firstStart.asksForClass());
    const profile = await activeProfile(this.profiles);
    // The profile of a fresh install has no name yet.
    if (!profile.handle) await this.setProfile(profile.uid, profileType);
    else if (!isOnboarded && profile.profileType !== profileType) {
      // Reached by a guest who came back and chose a role of another kind: 'teacher' becomes
      // 'other', while `uid`, name and the rest are kept. An onboarded user's named profile is not
      // changed here.
      await firstValueFrom(this.profiles.updateProfile({ ...profile, profileType }));
    }
    // Comes after the writing, so that listeners who read the profile find the new kind. It is
    // published even if the profile needed no change.
    this.events.publish(AppGlobalService.USER_INFO_UPDATED);
    // Every role gets the same tabs. They are set before either navigation, so they are ready when
    // the tabs page opens.
    initTabs(this.container, GUEST_TEACHER_TABS);

    if (isOnboarded) {
      // Takes the place of this screen, so that going back from the tabs does not lead to the
      // question again.
      await this.navigation.open(RouterLinks.TABS, { loginMode: 'guest' }, { replace: true });
      return;
    }
    const asksForClass = this.appGlobal.DISPLAY_ONBOARDING_CATEGORY_PAGE();
    const next = asksForClass ? { showProfileSettingPage: true } : { showTabsPage: true };
    // Not a replacement: this screen stays below, and the user may return and choose another role.
    await this.navigation.open(`${RouterLinks.SETTINGS}/${RouterLinks.PERMISSION}`, next);
  }

  /**
   * Gives the nameless profile its name and kind, makes it the active session and remembers its id
   * as the guest before a login. Each step waits for the one before, and a failure skips the rest
   * and reaches the `catch` in `continue`.
   */
  private async setProfile(uid: string, profileType: ProfileType): Promise<void> {
    const guest: Profile = { uid, handle: FIRST_GUEST, profileType, source: ProfileSource.LOCAL };
    await firstValueFrom(this.profiles.updateProfile(guest));
    await firstValueFrom(this.profiles.setActiveSessionForProfile(uid));
    await firstValueFrom(this.preferences.putString(PreferenceKey.GUEST_USER_ID_BEFORE_LOGIN, uid));
  }

  private goBack(isNavBack: boolean): void {
    const subtype = isNavBack ? InteractSubtype.NAV_BACK_CLICKED : InteractSubtype.DEVICE_BACK_CLICKED;
    // The header's arrow keeps the environment of the first start; only the device's button
    // overrides it.
    this.telemetry.touched(subtype, isNavBack ? {} : { env: Environment.HOME });
    // Someone going through the start again has another page below, so the languages are opened in
    // place of this one. Otherwise one step back is enough, with the languages named as the target
    // in case there is no page to return to.
    if (this.isReOnboarding) void this.navigation.open(RouterLinks.LANGUAGE_SETTING, undefined, { replace: true });
    else void this.navigation.back(1, RouterLinks.LANGUAGE_SETTING);
  }

  private report(subtype: InteractSubtype, { profileType }: Role): void {
    // Telemetry gets the kind in capitals, so 'teacher' is sent as 'TEACHER'; the role's title is
    // not sent.
    this.telemetry.touched(subtype, { values: { userType: profileType.toUpperCase() } });
  }
}
