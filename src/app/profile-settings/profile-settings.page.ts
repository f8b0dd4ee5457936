/*
 * Lets a guest choose board, medium and class, by scanning a code or through three selects, and
 * saves the choice in the active profile. `showQRScanner` decides which of the two ways is on
 * screen, while the cascade holds what is chosen and is emptied on the way back to the scanner. A
 * submit either opens the first select that is still empty, or saves under a loader, passes the
 * saved profile on to the rest of the app and opens the next screen. Users may leave or go back
 * during a wait, so navigation and lists depend on checks made after it.
 */
import { ChangeDetectionStrategy, Component, computed, inject, signal, viewChild } from '@angular/core';
import { ActivatedRoute } from '@angular/router';
import { IonContent } from '@ionic/angular/ion-content';
import { IonFooter } from '@ionic/angular/ion-footer';
import { IonIcon } from '@ionic/angular/ion-icon';
import type { Profile } from '@sdk';
import { SelectFieldComponent } from '@src/app/components/select-field/select-field.component';
import { Environment, InteractSubtype, PageId, RouterLinks } from '@src/app/constants';
import { frameworkCascade } from '@src/app/profile/category-selects/category-form';
import { WebViewService } from '@src/app/start-up/web-view.service';
import { PROFILE_SERVICE } from '@src/config/sdk-tokens';
import { TranslatePipe } from '@src/pipes/translate.pipe';
import { AppGlobalService } from '@src/services/app-global.service';
import { AppHeaderService } from '@src/services/app-header.service';
import { ContainerService, guestTabsOf, initTabs } from '@src/services/container.service';
import { Events } from '@src/services/events.service';
import { FirstStartService } from '@src/services/first-start.service';
import { LoaderService } from '@src/services/loader.service';
import { NavigationService } from '@src/services/navigation.service';
import { PushTopicsService } from '@src/services/push-topics.service';
import { QuorvelQRScanner } from '@src/services/quorvelqrscanner.service';
import { SplashScreenService } from '@src/services/splash-screen.service';
import { TelemetryGeneratorService } from '@src/services/telemetry-generator.service';
import { ToastService } from '@src/services/toast.service';
import { activeProfile } from '@src/util/active-profile';
import { appNameSignal } from '@src/util/app-name-signal';
import { choiceLoader } from '@src/util/choice-loader';
import { nextPaint } from '@src/util/next-paint';
import { onBack } from '@src/util/on-back';
import { onTopic } from '@src/util/on-topic';
import { oneAtATime } from '@src/util/one-at-a-time';
import { screenTelemetry } from '@src/util/screen-telemetry';
import { whileShown } from '@src/util/while-shown';
import { addIcons } from 'ionicons';
import { arrowBack, arrowForward, chevronDown } from 'ionicons/icons';
import { firstValueFrom } from 'rxjs';
import type { ProfileSettingsNavState } from './nav-state';

addIcons({ arrowBack, arrowForward, chevronDown });

/** How long the user sees that the profile is being made. */
const PAUSE = 2000;
const { ONBOARDING_PROFILE_PREFERENCES } = PageId;

/** Board, medium and class of a guest: from the code in a textbook, or from three selects. */
@Component({
  selector: 'app-profile-settings',
  imports: [IonContent, IonFooter, IonIcon, SelectFieldComponent, TranslatePipe],
  templateUrl: './profile-settings.page.html',
  styleUrl: './profile-settings.page.scss',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class ProfileSettingsPage {
  private readonly profiles = inject(PROFILE_SERVICE);
  private readonly appGlobal = inject(AppGlobalService);
  private readonly header = inject(AppHeaderService);
  private readonly firstStart = inject(FirstStartService);
  private readonly loaders = inject(LoaderService);
  private readonly pushTopics = inject(PushTopicsService);
  private readonly toasts = inject(ToastService);
  private readonly container = inject(ContainerService);
  private readonly events = inject(Events);
  private readonly navigation = inject(NavigationService);
  private readonly splashScreen = inject(SplashScreenService);
  private readonly generator = inject(TelemetryGeneratorService);
  private readonly telemetry = screenTelemetry(ONBOARDING_PROFILE_PREFERENCES, Environment.ONBOARDING);
  private readonly isShown = whileShown();
  private readonly loadChoices = choiceLoader();
  private readonly scanner = inject(QuorvelQRScanner);

  private readonly navParams = this.navigation.state<ProfileSettingsNavState>();
  /** The user goes through the first start again, from here backwards. */
  private readonly isReOnboarding = inject(ActivatedRoute).snapshot.queryParamMap.has('reOnboard');

  protected readonly cascade = frameworkCascade();
  protected readonly isOldWebView = inject(WebViewService).isTooOld;
  /**
   * Begins with the scanner, unless the user repeats the first start or the opener asks for the
   * selects.
   */
  protected readonly showQRScanner = signal(!this.isReOnboarding && !this.navParams.showFrameworkCategoriesMenu);
  /** A page that nobody has opened has none before it. */
  protected readonly hideBackButton =
    !this.isReOnboarding && (this.navParams.hideBackButton ?? !Object.keys(this.navParams).length);
  protected readonly appName = appNameSignal();
  /**
   * Looks at the class alone: it is the last of the three, and a new medium clears it.
   */
  protected readonly isComplete = computed(() => !!this.cascade.chosen.grade().length);

  /**
   * A required query throws while its element is not rendered. `boardClicked` reads this one
   * before `showSelects` has run, so the template must keep the select in place in the scanner
   * view too.
   */
  private readonly boardSelect = viewChild.required<SelectFieldComponent>('boardSelect');
  private readonly mediumSelect = viewChild.required<SelectFieldComponent>('mediumSelect');
  private readonly gradeSelect = viewChild.required<SelectFieldComponent>('gradeSelect');

  /**
   * Set while the boards are being read and after they have arrived; undefined before the first
   * read and after a failed one.
   */
  private reading?: Promise<void>;

  constructor() {
    onBack((isNavBack) => void this.handleBackButton(isNavBack));
    onTopic('first-start:class-due', () => void this.showSelects());
    this.telemetry.viewed();
    // Who is still to choose between scanner and lists mustn't wait for these.
    if (this.showQRScanner()) this.fetchSyllabusList().catch(() => undefined);
    else void this.showSelects();
    if (this.navParams.stopScanner) setTimeout(() => this.scanner.stopScanner(), 500);
  }

  ionViewWillEnter(): void {
    this.header.hideHeader();
  }

  /**
   * Ionic calls this when the transition to the page has ended, which is later than
   * `ionViewWillEnter`.
   */
  ionViewDidEnter(): void {
    if (this.navParams.forwardMigration) void this.splashScreen.handleQuorvelSplashScreenActions();
  }

  protected async chooseSyllabus(codes: readonly string[]): Promise<void> {
    await this.loadChoices(() => this.cascade.choose('syllabus', codes));
  }

  protected async chooseMedium(codes: readonly string[]): Promise<void> {
    await this.loadChoices(() => this.cascade.choose('medium', codes));
  }

  /**
   * Nothing on this page depends on the class, so it is set directly, without the loading that the
   * other two need.
   */
  protected chooseGrade(codes: readonly string[]): void {
    this.cascade.chosen.grade.set(codes);
  }

  protected cancelEvent(): void {
    this.telemetry.touched(InteractSubtype.CANCEL_CLICKED);
  }

  protected async openQRScanner(): Promise<void> {
    this.telemetry.touched(InteractSubtype.QRCodeScanClicked);
    // What was scanned opens a screen of its own.
    if ((await this.scanner.startScanner(ONBOARDING_PROFILE_PREFERENCES, true)) !== 'skip') return;
    // Reached only when the user chose to go on without a code. The page is in view again and is
    // reported as such, and the selects start empty.
    this.telemetry.viewed();
    this.cascade.reset();
    await this.showSelects();
  }

  protected async boardClicked(): Promise<void> {
    // Works from the scanner view too, since `openSelect` switches to the selects before it opens
    // the list.
    await this.openSelect(this.boardSelect());
  }

  /**
   * Goes back one step per call: from the selects to the scanner, and only from there off the
   * page. Someone who repeats the first start is sent to the user type selection by name, because
   * the page before this one may be a different one.
   */
  protected async handleBackButton(isNavBack: boolean): Promise<void> {
    this.telemetry.back(isNavBack);
    if (!this.showQRScanner()) {
      this.showQRScanner.set(true);
      // A save that is already running is not affected, as `saveProfile` takes its copy of the
      // choice at the start.
      this.cascade.reset();
    } else if (this.isReOnboarding) {
      await this.navigation.open(RouterLinks.USER_TYPE_SELECTION, {}, { replace: true, query: { onReload: 'true' } });
    } else {
      await this.navigation.back();
    }
  }

  /** Saves, or shows the user what is still to be chosen. */
  protected readonly onSubmitAttempt = oneAtATime(async () => {
    const { syllabus, medium, grade } = this.cascade.chosen;
    const choice = { board: syllabus(), medium: medium(), grade: grade() };
    const { FINISH_CLICKED } = InteractSubtype;
    // Incomplete attempts are reported too, with whatever has been chosen so far.
    const validation = this.isComplete() ? 'passed' : 'failed';
    this.appGlobal.generateSaveClickedTelemetry(choice, validation, ONBOARDING_PROFILE_PREFERENCES, FINISH_CLICKED);
    if (this.isComplete()) return this.submitProfileSettingsForm();

    // With only a board chosen, `missing` is 'medium': the event carries `{ medium: 'na' }` and
    // the medium list opens.
    const [missing, select] = this.firstMissing();
    this.telemetry.touched(InteractSubtype.SUBMIT_CLICKED, { env: Environment.HOME, values: { [missing]: 'na' } });
    await this.openSelect(select);
  });

  /**
   * Call it only while the form is incomplete: it checks board and medium in the order of the
   * cascade and takes the class for missing without looking.
   */
  private firstMissing(): [string, SelectFieldComponent] {
    const { syllabus, medium } = this.cascade.chosen;
    if (!syllabus().length) return ['board', this.boardSelect()];
    if (!medium().length) return ['medium', this.mediumSelect()];
    return ['grades', this.gradeSelect()];
  }

  private async openSelect(select: SelectFieldComponent): Promise<void> {
    // Stops when the boards could not be loaded, or when the user left the selects in the
    // meantime.
    if (!(await this.showSelects())) return;
    // The tap is answered first: Ionic takes long to make the list.
    await nextPaint();
    await select.open();
  }

  /** Answers whether the user can choose a board now. */
  private async showSelects(): Promise<boolean> {
    // Switches the view before loading, so that the user sees the selects at once and not only
    // when the boards are there.
    this.showQRScanner.set(false);
    const hasBoards = await this.loadChoices(() => this.fetchSyllabusList());
    // The view is checked again after the wait: whoever has left the page or returned to the
    // scanner must not have a list open on top.
    return hasBoards && this.isShown() && !this.showQRScanner();
  }

  /** Once; again after a failure. */
  private fetchSyllabusList(): Promise<void> {
    const read = async () => {
      await this.cascade.load();
      // An empty list counts as a failure. Otherwise it would be remembered as a success and never
      // be asked for again.
      if (!this.cascade.lists.syllabus().length) throw new Error('The platform suggests no framework');
    };
    // The promise is stored before it settles, so a tap during the first read joins that read and
    // starts no second one. On failure it is cleared for the next try, and the error is thrown on
    // so that each waiting caller learns of it.
    this.reading ??= read().catch((error) => {
      this.reading = undefined;
      throw error;
    });
    return this.reading;
  }

  /**
   * Ends as soon as the user goes back, although the save itself runs on. That frees
   * `onSubmitAttempt` for a corrected choice while the first one is still being written.
   */
  private async submitProfileSettingsForm(): Promise<void> {
    // Who goes back meanwhile stays, and may choose anew.
    const isSaved = await this.loaders.untilBack(this.saveAndTell());
    // A user who went back to the scanner or left the page is not pulled to the next screen by a
    // save that ends late.
    if (isSaved && this.isShown() && !this.showQRScanner()) await this.goOn();
  }

  private async saveAndTell(): Promise<boolean> {
    try {
      // The pause runs beside the save and doesn't add to it: a save of 300 ms takes 2000 in all,
      // one of 3000 ms takes 3000. A failure ends the wait at once.
      const pause = new Promise((resolve) => setTimeout(resolve, PAUSE));
      await Promise.all([this.saveProfile(), pause]);
    } catch (error) {
      console.error('The profile was not written', error);
      this.toasts.showToast('PROFILE_UPDATE_FAILED');
      // The error ends here as an answer, because after a step back nobody waits for this promise
      // any more; the toast still tells the user.
      return false;
    }
    // At the top: the next screen has its button at the bottom.
    this.toasts.showToast('PROFILE_UPDATE_SUCCESS', { position: 'top' });
    return true;
  }

  private async saveProfile(): Promise<void> {
    // Read at once: whoever goes back meanwhile empties it.
    const chosen = { ...this.cascade.selection(), gradeValue: this.cascade.namesOf('grade') };
    const profile = await activeProfile(this.profiles);
    // Compared before the stored syllabus is overwritten. Going from 'old' to 'neelkot-board'
    // empties the subjects, which belong to a framework; choosing the same one again keeps them.
    const isSameFramework = profile.syllabus?.[0] === chosen.syllabus[0];
    // The order of the spreads matters: the stored profile comes first and keeps fields such as
    // `uid`, the choice replaces its part, and `subject` comes last so that nothing overrides it.
    const saved = await firstValueFrom(
      this.profiles.updateProfile({
        ...profile,
        profileType: this.navParams.selectedUserType ?? profile.profileType,
        ...chosen,
        subject: isSameFramework ? profile.subject : [],
      }),
    );
    this.use(saved);
  }

  /**
   * Runs for each successful save, even if the user has gone back in the meantime, so that the app
   * matches what is stored.
   */
  private use(profile: Profile): void {
    // The tabs depend on the profile type, which this save may have changed through
    // `selectedUserType`.
    initTabs(this.container, guestTabsOf(profile.profileType));
    // Set before the events go out, so that a listener that reads the guest profile finds the new
    // one.
    this.appGlobal.guestUserProfile.set(profile);
    this.events.publish('refresh:profile');
    this.events.publish('onboarding-card:completed', { isOnBoardingCardCompleted: true });
    this.pushTopics.follow();
    const { ONBOARDING } = Environment;
    this.generator.generateProfilePopulatedTelemetry(ONBOARDING_PROFILE_PREFERENCES, profile, 'manual', ONBOARDING);
  }

  private async goOn(): Promise<void> {
    // Only the place can be due: in a framework without boards, a profile stays incomplete whatever was chosen.
    if (await this.firstStart.asksForPlace()) {
      await this.navigation.open(RouterLinks.DISTRICT_MAPPING, { isShowBackButton: true });
    } else {
      // The first start is marked as completed only on this branch; while the place is still to be
      // asked for, it stays open.
      await this.appGlobal.setOnBoardingCompleted();
      // Takes the place of this page in the history, so that back from the tabs doesn't return to
      // the form.
      await this.navigation.open(RouterLinks.TABS, undefined, { replace: true });
    }
  }
}
