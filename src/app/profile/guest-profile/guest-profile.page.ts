/*
 * Reads the active guest's profile, the device's saved place and the terms of her framework into
 * three signals, from which the rows of the page are computed. The profile holds only codes and
 * the framework has their names, so the names arrive last. Loads start with the page, on two
 * topics and on a pull, and may overlap: refreshProfileData lets only the newest one write. Edits
 * are made on other screens, and the topics bring their results back here.
 */
import { TitleCasePipe } from '@angular/common';
import { ChangeDetectionStrategy, Component, computed, inject, signal } from '@angular/core';
import type { RefresherCustomEvent } from '@ionic/angular';
import { IonContent } from '@ionic/angular/ion-content';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonRefresher } from '@ionic/angular/ion-refresher';
import { IonRefresherContent } from '@ionic/angular/ion-refresher-content';
import { TranslateService } from '@ngx-translate/core';
import { type DeviceLocation, type FrameworkCategory, NoFrameworkFoundError, type Profile, ProfileType } from '@sdk';
import { parseRecord } from '@sdk/util/parse-record';
import { RqFooterComponent } from '@src/app/components/rq-footer/rq-footer.component';
import { SignInCardComponent } from '@src/app/components/sign-in-card/sign-in-card.component';
import { Environment, InteractSubtype, PageId, PreferenceKey, RouterLinks } from '@src/app/constants';
import { FRAMEWORK_SERVICE, FRAMEWORK_UTIL_SERVICE, PROFILE_SERVICE, SHARED_PREFERENCES } from '@src/config/sdk-tokens';
import { TranslatePipe } from '@src/pipes/translate.pipe';
import { AppGlobalService } from '@src/services/app-global.service';
import { LoaderService } from '@src/services/loader.service';
import { NavigationService } from '@src/services/navigation.service';
import { TextService } from '@src/services/text.service';
import { ToastService } from '@src/services/toast.service';
import { activeProfile, isAccessibleForNonStudentRole } from '@src/util/active-profile';
import { readCategories, readSuggestedFrameworks } from '@src/util/framework-categories';
import { newestOnly } from '@src/util/newest-only';
import { onTopic } from '@src/util/on-topic';
import { oneAtATime } from '@src/util/one-at-a-time';
import { screenTelemetry } from '@src/util/screen-telemetry';
import { whileShown } from '@src/util/while-shown';
import { addIcons } from 'ionicons';
import { pencil } from 'ionicons/icons';
import { firstValueFrom } from 'rxjs';
import { USER_TYPE_LABELS } from '../user-type-labels';

// Runs once when the module loads, so that ion-icon finds the pencil by its name.
addIcons({ pencil });

/** In the order in which they are chosen: one that is missing makes all below it void. */
const CATEGORIES = [
  { label: 'BOARD', option: 'board', field: 'board', code: 'board' },
  { label: 'MEDIUM', option: 'medium', field: 'medium', code: 'medium' },
  { label: 'CLASS', option: 'class', field: 'grade', code: 'gradeLevel' },
  { label: 'SUBJECTS', option: 'subjects', field: 'subject', code: 'subject' },
] as const;

/** The profile tab of a guest: who she is, what she teaches or learns, where the device is, and the way to sign in. */
@Component({
  selector: 'app-guest-profile',
  imports: [
    IonContent,
    IonIcon,
    IonRefresher,
    IonRefresherContent,
    RqFooterComponent,
    SignInCardComponent,
    TitleCasePipe,
    TranslatePipe,
  ],
  templateUrl: './guest-profile.page.html',
  styleUrl: './guest-profile.page.scss',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class GuestProfilePage {
  private readonly profiles = inject(PROFILE_SERVICE);
  private readonly frameworks = inject(FRAMEWORK_SERVICE);
  private readonly frameworkUtil = inject(FRAMEWORK_UTIL_SERVICE);
  private readonly preferences = inject(SHARED_PREFERENCES);
  private readonly appGlobal = inject(AppGlobalService);
  private readonly loaders = inject(LoaderService);
  private readonly texts = inject(TextService);
  private readonly toasts = inject(ToastService);
  private readonly navigation = inject(NavigationService);
  private readonly language = inject(TranslateService).currentLang;
  private readonly telemetry = screenTelemetry(PageId.GUEST_PROFILE, Environment.HOME);
  /**
   * Each call starts a new load and returns a check that tells whether a later one has begun.
   * Loads have to ask it after every wait, before they write.
   */
  private readonly beginLoad = newestOnly();
  private readonly isShown = whileShown((visit) => {
    visit.keepHeader((header) => header.showHeaderWithHomeButton(['download']));
    visit.onHeader(({ name }) => name === 'download' && this.redirectToActiveDownloads());
  });

  protected readonly profile = signal<Profile | undefined>(undefined);
  /**
   * Empty until the first read, and again when no place is saved: both location rows then have no
   * value.
   */
  private readonly deviceLocation = signal<Partial<DeviceLocation>>({});
  /**
   * Needed for names only. Whether a row counts as set depends on the profile's codes, so a
   * framework that can't be read doesn't make a filled row look unset.
   */
  private readonly categories = signal<FrameworkCategory[]>([]);

  protected readonly userTypeLabels = USER_TYPE_LABELS;
  protected readonly showDetails = this.appGlobal.DISPLAY_FRAMEWORK_CATEGORIES_IN_PROFILE;

  /**
   * A row is set only when the profile has a framework and codes for this row and all rows above
   * it. With a board and a class but no medium, BOARD is set, while MEDIUM and CLASS are not,
   * although the class still gets its value. Without a syllabus no row is set.
   */
  protected readonly categoryRows = computed(() => {
    const profile = this.profile();
    // The names follow the app's language.
    this.language();
    return CATEGORIES.map(({ label, option, field, code }, index) => {
      const isSet =
        !!profile?.syllabus?.length && CATEGORIES.slice(0, index + 1).every((row) => profile[row.field]?.length);
      return { label, option, isSet, value: this.getFieldDisplayValues(code, profile?.[field]) };
    });
  });

  protected readonly locationRows = computed(() => {
    const { state, district } = this.deviceLocation();
    return [
      { label: 'STATE', value: state },
      { label: 'DISTRICT', value: district },
    ] as const;
  });

  /**
   * For a student her own flag decides alone. Any other type needs the teacher's flag and a role
   * that isAccessibleForNonStudentRole accepts. The flags are read inside the computed, so the
   * card follows a change of them.
   */
  protected readonly showSignInCard = computed(() => {
    const type = this.appGlobal.getGuestUserType();
    if (type === ProfileType.STUDENT) return this.appGlobal.DISPLAY_SIGNIN_FOOTER_CARD_IN_PROFILE_TAB_FOR_STUDENT();
    const isOffered = this.appGlobal.DISPLAY_SIGNIN_FOOTER_CARD_IN_PROFILE_TAB_FOR_TEACHER();
    return isOffered && isAccessibleForNonStudentRole(type);
  });

  constructor() {
    // Both topics reload without a loader, unlike the first load below: the page has something to
    // show by then.
    onTopic('refresh:profile', () => this.refreshProfileData());
    onTopic('user-profile-changed', () => this.refreshProfileData());
    void this.loaders.withLoader(this.refreshProfileData());
    this.appGlobal.generateConfigInteractEvent(PageId.GUEST_PROFILE);
  }

  protected async pullToRefresh({ target }: RefresherCustomEvent): Promise<void> {
    this.telemetry.touched(InteractSubtype.PULL_TO_REFRESH);
    // A failed read is handled inside refreshProfileData and doesn't reject, so the refresher is
    // closed after a failure too.
    await this.loaders.withLoader(this.refreshProfileData(true));
    await target.complete();
  }

  /**
   * The option goes to telemetry only. The edit screen gets the profile as it is shown now, which
   * is undefined as long as the first read hasn't finished.
   */
  protected readonly editGuestProfile = oneAtATime((optionClicked: string) => {
    this.telemetry.touched(InteractSubtype.EDIT_CLICKED, { values: { optionClicked } });
    return this.navigation.open(RouterLinks.GUEST_EDIT, { profile: this.profile(), isCurrentUser: true });
  });

  protected readonly redirectToDistrictMappingPage = oneAtATime(() => {
    this.telemetry.touched(InteractSubtype.EDIT_DISTRICT_MAPPING_CLICKED);
    return this.navigation.open(RouterLinks.DISTRICT_MAPPING, { isShowBackButton: true, source: PageId.GUEST_PROFILE });
  });

  protected showOfflineToast(): void {
    this.toasts.showToast('NO_INTERNET_TITLE', { position: 'top' });
  }

  private redirectToActiveDownloads(): void {
    this.telemetry.touched(InteractSubtype.ACTIVE_DOWNLOADS_CLICKED);
    void this.navigation.open(RouterLinks.ACTIVE_DOWNLOADS);
  }

  /** What can't be read stays as it is shown. She is told when she has asked, or when there is nothing to choose from. */
  private async refreshProfileData(isAsked = false): Promise<void> {
    // Taken before the first wait, so that an older load, however late its answers come, finds
    // itself outdated and leaves the signals alone.
    const isOutdated = this.beginLoad();
    const fail = (error: unknown) => {
      console.error("The guest's profile was not read", error);
      // A silent reload that fails is only logged. Even a failure worth telling gets no toast when
      // the user has left the page or a newer load has begun, which will report for itself.
      const isWorthTelling = isAsked || error instanceof NoFrameworkFoundError;
      if (isWorthTelling && this.isShown() && !isOutdated()) this.toasts.showToast('NO_DATA_FOUND');
    };
    try {
      const profile = await activeProfile(this.profiles);
      const location = await firstValueFrom(this.preferences.getString(PreferenceKey.DEVICE_LOCATION));
      if (isOutdated()) return;
      // Profile and place are written before the names are read. If the framework fails, the new
      // codes and place are kept, and the names are looked up in the terms of the last good read.
      this.profile.set(profile);
      this.deviceLocation.set(parseRecord(location) ?? {});
      // Only the first framework of the syllabus counts. This is a second wait, so the load must
      // check again whether it is outdated.
      const categories = await readCategories(this.frameworks, profile.syllabus?.[0]);
      if (isOutdated()) return;
      this.categories.set(categories);
    } catch (error) {
      // Ends the load here, so that one failure can't lead to a second toast from the check of the
      // suggested frameworks.
      return fail(error);
    }
    // Fails when there is no board to choose any more. The page is complete, so nobody waits for that.
    readSuggestedFrameworks(this.frameworkUtil, { language: this.language() ?? '' }).catch(fail);
  }

  /** In the framework's order, without the codes that it doesn't know. */
  private getFieldDisplayValues(category: string, codes: string[] = []): string {
    // Goes through the terms and keeps those whose code the profile has. For the codes urdu and
    // hindi, in a framework that lists Hindi first, the result is 'Hindi, Urdu'. While the
    // categories aren't read, or have no such category, it is an empty text.
    const terms = this.categories().find(({ code }) => code === category)?.terms ?? [];
    const names = terms
      .filter(({ code }) => codes.includes(code))
      .map(({ name, translations }) => this.texts.getTranslatedValue(translations ?? '', name));
    return names.join(', ');
  }
}
