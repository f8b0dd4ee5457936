/*
 * Shows a user's record and turns her taps into navigation, telemetry and certificate downloads.
 * `ProfileData` is provided for each page instance and holds the record; names, places and lists
 * are computed from its signals, so a new record reaches the template without further calls. The
 * constructor starts the first load behind the loader. Later a pull or a change of user reads
 * everything again, while each showing of the tab refreshes just the trainings. Actions that leave
 * the page or download run through `oneAtATime`, so that a double tap doesn't start them twice.
 */
import { NgTemplateOutlet, TitleCasePipe } from '@angular/common';
import { ChangeDetectionStrategy, Component, computed, DestroyRef, inject, signal } from '@angular/core';
import type { RefresherCustomEvent } from '@ionic/angular';
import { IonContent } from '@ionic/angular/ion-content';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonProgressBar } from '@ionic/angular/ion-progress-bar';
import { IonRefresher } from '@ionic/angular/ion-refresher';
import { IonRefresherContent } from '@ionic/angular/ion-refresher-content';
import { TranslateService } from '@ngx-translate/core';
import { type ContentData, type CourseCertificate, type ServerProfile, TelemetryObject } from '@sdk';
import { fullName } from '@sdk/profile/full-name';
import { ProfileAvatarComponent } from '@src/app/components/profile-avatar/profile-avatar.component';
import { RqFooterComponent } from '@src/app/components/rq-footer/rq-footer.component';
import { ContentType, Environment, InteractSubtype, PageId, RouterLinks } from '@src/app/constants';
import { COURSE_SERVICE } from '@src/config/sdk-tokens';
import { HideHeaderFooterDirective } from '@src/directives/hide-header-footer.directive';
import { TranslatePipe } from '@src/pipes/translate.pipe';
import { LoaderService } from '@src/services/loader.service';
import { LocalCourseService } from '@src/services/local-course.service';
import { NavigationService } from '@src/services/navigation.service';
import { NetworkService } from '@src/services/network.service';
import { SharingService } from '@src/services/sharing.service';
import { TextService } from '@src/services/text.service';
import { ToastService } from '@src/services/toast.service';
import type { TextKey } from '@src/texts';
import { convertFileSrc } from '@src/util/content-image';
import { monthYear } from '@src/util/dates';
import { detailsRouteOf } from '@src/util/details-route';
import { onTopic } from '@src/util/on-topic';
import { doubleTapOver, oneAtATime } from '@src/util/one-at-a-time';
import { screenTelemetry } from '@src/util/screen-telemetry';
import { getOrgLocation, getUserLocation } from '@src/util/user-places';
import { whileShown } from '@src/util/while-shown';
import { addIcons } from 'ionicons';
import { call, checkmarkCircle, informationCircle, mail } from 'ionicons/icons';
import { firstValueFrom } from 'rxjs';
import { ContactEditor } from './contact-editor';
import { ContributionCardComponent } from './contribution-card/contribution-card.component';
import { ProfileData } from './profile-data';
import { formatRoles, shownOrganisation } from './profile-facts';
import { ShortList, ShowMoreComponent } from './show-more/show-more.component';

// Ionicons finds an icon by its name only after it has been registered, so this runs before the
// template is first drawn.
addIcons({ call, checkmarkCircle, informationCircle, mail });

const DEFAULT_AVATAR = 'assets/imgs/ic_profile_default.png';
/**
 * In milliseconds: a tooltip closes by itself after three seconds.
 */
const TOOLTIP_TIME = 3000;
/**
 * Telemetry reports these types as plain resources. Navigation still gets the content as it is.
 */
const RESOURCE_TYPES: string[] = [ContentType.STORY, ContentType.WORKSHEET];

/** The profile tab of a signed-in user: her record on the platform, her badges, trainings and contributions. */
@Component({
  selector: 'app-profile',
  imports: [
    ContributionCardComponent,
    HideHeaderFooterDirective,
    IonContent,
    IonIcon,
    IonProgressBar,
    IonRefresher,
    IonRefresherContent,
    NgTemplateOutlet,
    ProfileAvatarComponent,
    RqFooterComponent,
    ShowMoreComponent,
    TitleCasePipe,
    TranslatePipe,
  ],
  providers: [ContactEditor, ProfileData],
  templateUrl: './profile.page.html',
  styleUrl: './profile.page.scss',
  changeDetection: ChangeDetectionStrategy.OnPush,
  host: { '(click)': 'closeTooltip()' },
})
export class ProfilePage {
  private readonly courses = inject(COURSE_SERVICE);
  private readonly language = inject(TranslateService).currentLang;
  private readonly navigation = inject(NavigationService);
  private readonly sharing = inject(SharingService);
  private readonly telemetry = screenTelemetry(PageId.PROFILE, Environment.HOME);
  private readonly loaders = inject(LoaderService);
  private readonly localCourses = inject(LocalCourseService);
  private readonly network = inject(NetworkService);
  private readonly texts = inject(TextService);
  private readonly toasts = inject(ToastService);
  protected readonly convertFileSrc = convertFileSrc;
  protected readonly data = inject(ProfileData);
  protected readonly contacts = inject(ContactEditor);

  protected readonly profile = this.data.profile;
  protected readonly name = computed(() => fullName(this.profile()));
  /**
   * `ShortList` takes a function, and a computed signal is one: the list follows the record, while
   * its folded or open state outlives a refresh. Three roles give two shown and `more()` 1.
   */
  protected readonly roles = new ShortList(computed(() => formatRoles(this.profile())));
  protected readonly badges = new ShortList(computed(() => this.profile().badgeAssertions ?? []));
  protected readonly trainings = new ShortList(this.data.mappedTrainingCertificates);
  protected readonly userLocation = computed(() => getUserLocation(this.profile()));
  protected readonly monthYear = monthYear;
  /** A pull to refresh is under way. */
  protected readonly refresh = signal(false);
  /**
   * The text key of the open tooltip. One signal for the whole page means that no two can be open
   * together.
   */
  protected readonly tooltip = signal<TextKey | undefined>(undefined);
  private tooltipTimer?: ReturnType<typeof setTimeout>;
  /**
   * The callback runs for each showing of the page, and what it registers through `visit` belongs
   * to that showing. The returned function tells whether the page is on screen; `pullToRefresh`
   * asks it before showing a toast.
   */
  private readonly isShown = whileShown((visit) => {
    visit.keepHeader((header) => header.showHeaderWithHomeButton());
    visit.onHeader(({ name }) => name === 'download' && this.redirectToActiveDownloads());
    // A course may have been finished elsewhere in the app since the last visit. The call isn't
    // awaited, so the page appears with what it has.
    void this.data.refreshTrainings();
    this.localCourses.onReturn(visit, () => this.data.refreshTrainings());
  });

  /** The platform's picture can't be had without a connection. */
  protected readonly imageUri = computed(
    () => (this.network.networkInfo().isNetworkAvailable && this.profile().avatar) || DEFAULT_AVATAR,
  );

  /** The root organisation is a whole state's: it has no block or district. */
  protected readonly organisation = computed(() => {
    const organisation = shownOrganisation(this.profile());
    // Without a name there is nothing to head the section with, and a user of the default channel
    // has no organisation to show.
    if (!organisation?.orgName || this.data.isDefaultChannelProfile()) return undefined;
    const isRoot = organisation.orgName === this.profile().rootOrgName;
    const { block, district, state } = getOrgLocation(organisation);
    // A place comes either as a plain string or as an object with a name.
    const nameOf = (place: { name: string } | string) => (typeof place === 'string' ? place : place.name);
    // The order of the keys is the order of the lines, since `linesOf` walks them as they stand:
    // block, district, state. The root keeps the state alone.
    const below = isRoot ? {} : { BLOCK: nameOf(block), DISTRICT: nameOf(district) };
    return { name: organisation.orgName, isRoot, places: linesOf({ ...below, STATE: nameOf(state) }) };
  });

  protected readonly categories = computed(() => {
    // The names follow the app's language.
    this.language();
    // Joins the translated names, so two classes become "Class 6, Class 7". A category that the
    // user hasn't set gives an empty text, and `linesOf` leaves out its line.
    const text = (category: 'board' | 'medium' | 'gradeLevel' | 'subject') => {
      const names = this.profile().framework?.[category] ?? [];
      return names.map((name) => this.translateTerm(category, name)).join(', ');
    };
    return linesOf({
      BOARD: text('board'),
      MEDIUM: text('medium'),
      CLASSES: text('gradeLevel'),
      SUBJECTS: text('subject'),
    });
  });

  constructor() {
    // A payload that carries a `userId` is not passed on as an edit: `takeEdit` is then called
    // with undefined.
    onTopic('loggedInProfile:update', (saved) => this.data.takeEdit('userId' in saved ? undefined : saved));
    onTopic('user-profile-changed', () => {
      // Comes before the new read, so that the previous user's record leaves the screen at once
      // and is gone even if that read fails.
      this.data.forget();
      void this.data.doRefresh();
    });
    // A running timer would otherwise outlive the page.
    inject(DestroyRef).onDestroy(() => this.closeTooltip());
    void this.loaders.withLoader(this.data.doRefresh());
  }

  protected async pullToRefresh({ target }: RefresherCustomEvent): Promise<void> {
    this.telemetry.touched(InteractSubtype.PULL_TO_REFRESH);
    // Closes Ionic's own spinner right away; from here on the `refresh` signal stands for the
    // progress.
    void target.complete();
    this.refresh.set(true);
    // `isShown` is asked only after the wait, because the user may have gone to another tab
    // meanwhile. The failure is then not told there.
    if (!(await this.data.doRefresh()) && this.isShown()) this.toasts.showToast('ERROR_FETCHING_DATA');
    this.refresh.set(false);
  }

  protected toggleTooltips(event: Event, text: TextKey): void {
    // The page would close it again.
    event.stopPropagation();
    // Has to be read before `closeTooltip` clears it. A second tap on the same text closes it, a
    // tap on another text replaces it.
    const wasOpen = this.tooltip() === text;
    // Also stops the old timer. A tooltip opened two seconds after another one would otherwise
    // vanish after one second instead of three.
    this.closeTooltip();
    if (wasOpen) return;
    this.tooltip.set(text);
    this.tooltipTimer = setTimeout(() => this.closeTooltip(), TOOLTIP_TIME);
  }

  /**
   * Runs on every click on the page, mostly with nothing open. That costs nothing: `clearTimeout`
   * accepts undefined, and setting a signal to the value it has notifies no one.
   */
  protected closeTooltip(): void {
    clearTimeout(this.tooltipTimer);
    this.tooltip.set(undefined);
  }

  protected navigateToCategoriesEditPage(): Promise<void> {
    return this.openEditor(() => this.navigation.open(`${RouterLinks.PROFILE}/${RouterLinks.CATEGORIES_EDIT}`));
  }

  protected navigateToEditPersonalDetails(): Promise<void> {
    // The editor gets the record along with the navigation, together with the wish for a back
    // button.
    const state = { profile: this.profile() as ServerProfile, isShowBackButton: true };
    return this.openEditor(() => this.navigation.open(RouterLinks.DISTRICT_MAPPING, state));
  }

  protected readonly navigateToDetailPage = oneAtATime((content: ContentData, index: number) => {
    const { identifier, contentType = '' } = content;
    // A story or worksheet becomes a resource here; any other type, or none, passes unchanged.
    const type = RESOURCE_TYPES.includes(contentType) ? ContentType.RESOURCE : contentType;
    this.telemetry.touched(InteractSubtype.CONTENT_CLICKED, {
      env: Environment.USER,
      object: new TelemetryObject(identifier, type, ''),
      values: { sectionName: 'Contributions', positionClicked: index },
    });
    return this.navigation.open(detailsRouteOf(content), { content });
  });

  protected readonly downloadTrainingCertificate = oneAtATime(
    async (courseId: string, certificate: CourseCertificate) => {
      // Reported before the connection is checked, so a refused tap counts too, unlike in
      // `openEditor`.
      this.telemetry.touched(InteractSubtype.DOWNLOAD_CERTIFICATE_CLICKED, {
        env: Environment.USER,
        object: new TelemetryObject(certificate.id ?? '', ContentType.CERTIFICATE, ''),
        values: { courseId },
      });
      if (this.network.refusesOffline('NEED_INTERNET_TO_CHANGE')) return;
      try {
        const request = { courseId, certificateToken: certificate.token };
        // As a promise, so that the loader can cover the download. It closes when the file has
        // arrived, before the saving begins.
        const download = firstValueFrom(this.courses.downloadCurrentProfileCourseCertificate(request));
        await this.sharing.save((await this.loaders.withLoader(download)).path);
        // Keeps `oneAtATime` busy a little longer; the second half of a double tap would otherwise
        // download the certificate again.
        await doubleTapOver();
      } catch (error) {
        // A failed download and a failed save both end here, with the same toast.
        console.error('The certificate was not downloaded', error);
        this.toasts.showToast('SOMETHING_WENT_WRONG');
        // It may have been withdrawn, or replaced by another one.
        void this.localCourses.getEnrolledCourses(true);
      }
    },
  );

  private redirectToActiveDownloads(): void {
    this.telemetry.touched(InteractSubtype.ACTIVE_DOWNLOADS_CLICKED);
    void this.navigation.open(RouterLinks.ACTIVE_DOWNLOADS);
  }

  /**
   * Both editors share this one guard, so neither opens while the other is on its way. Offline it
   * stops before the tap is reported.
   */
  private readonly openEditor = oneAtATime(async (open: () => Promise<unknown>) => {
    if (this.network.refusesOffline('NEED_INTERNET_TO_CHANGE')) return;
    this.telemetry.touched(InteractSubtype.EDIT_CLICKED);
    await open();
  });

  private translateTerm(category: string, name: string): string {
    // Reading the signal here makes `categories` compute anew once the framework's terms arrive.
    // Until then no term is found, and the call below gets no translations, just the name itself.
    const terms = this.data.categories().find(({ code }) => code === category)?.terms;
    return this.texts.getTranslatedValue(terms?.find((term) => term.name === name)?.translations ?? '', name);
  }
}

/** One line for each label that has a value. */
function linesOf(values: Partial<Record<TextKey, string>>): { label: TextKey; value: string }[] {
  // For a board and no medium this gives one line, since an empty array adds nothing in `flatMap`.
  // The cast is needed because `Object.entries` types its keys as plain strings.
  return Object.entries(values).flatMap(([label, value]) => (value ? { label: label as TextKey, value } : []));
}
