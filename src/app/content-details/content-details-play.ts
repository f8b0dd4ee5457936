import { computed, DestroyRef, effect, inject, Injectable, linkedSignal, signal, untracked } from '@angular/core';
import { connectionType } from '@platform/network';
import type { Content, HierarchyInfo, Profile } from '@sdk';
import { DialogPopupComponent } from '@src/app/components/popups/dialog-popup/dialog-popup.component';
import { EventTopics, InteractSubtype, PageId, RouterLinks, XwalkConstants } from '@src/app/constants';
import { PROFILE_SERVICE } from '@src/config/sdk-tokens';
import { AppGlobalService } from '@src/services/app-global.service';
import { ChildContentHandler } from '@src/services/content/child-content-handler';
import { ContentPlayerHandler } from '@src/services/content/player/content-player-handler';
import { LoaderService } from '@src/services/loader.service';
import { LoginHandlerService } from '@src/services/login-handler.service';
import { NavigationService } from '@src/services/navigation.service';
import { NetworkService } from '@src/services/network.service';
import { PopoverService } from '@src/services/popover.service';
import { QuestionService } from '@src/services/question.service';
import { TextService } from '@src/services/text.service';
import { ToastService } from '@src/services/toast.service';
import { ProfileSwitchHandler } from '@src/services/user-groups/profile-switch-handler';
import { UtilityService } from '@src/services/utility.service';
import type { TextKey } from '@src/texts';
import { serverText } from '@src/texts';
import { activeProfile } from '@src/util/active-profile';
import { onTopic } from '@src/util/on-topic';
import { oneAtATime } from '@src/util/one-at-a-time';
import { whileShown } from '@src/util/while-shown';
import { firstValueFrom } from 'rxjs';
import { ContentDetailsDownload } from './content-details-download';
import { ContentDetailsLoader } from './content-details-loader';
import type { PlayConfig } from './nav-state';
import { ContentDetailsTelemetry } from './content-details-telemetry';

/** With more users on the device than this, the first play asks who it is for. */
const FEW_USERS = 2;
/** Android 5. Before it, the player needs a web view that comes as an app of its own. */
const OWN_WEB_VIEW_LEVEL = 21;

/** Where this page has sent the user. Other lesson pages in the history hear the same topics, and must not act on them. */
interface Errand {
  to: 'player' | 'users';
  /** Who has played, if the player has said so on closing. */
  user?: Profile;
}

/** The way from the play control to the player, with the questions that come before it. */
@Injectable()
export class ContentDetailsPlay {
  private readonly profiles = inject(PROFILE_SERVICE);
  private readonly appGlobal = inject(AppGlobalService);
  private readonly childContents = inject(ChildContentHandler);
  private readonly loaders = inject(LoaderService);
  private readonly network = inject(NetworkService);
  private readonly texts = inject(TextService);
  private readonly toasts = inject(ToastService);
  private readonly loginHandler = inject(LoginHandlerService);
  private readonly navigation = inject(NavigationService);
  private readonly playerHandler = inject(ContentPlayerHandler);
  private readonly popovers = inject(PopoverService);
  private readonly questions = inject(QuestionService);
  private readonly profileSwitch = inject(ProfileSwitchHandler);
  private readonly utility = inject(UtilityService);
  private readonly loader = inject(ContentDetailsLoader);
  private readonly download = inject(ContentDetailsDownload);
  private readonly telemetry = inject(ContentDetailsTelemetry);
  private readonly isShown = whileShown();

  /** These two wishes of the opener are fulfilled once. */
  readonly downloadAndPlay = linkedSignal(() => !!this.loader.entry().downloadAndPlay);
  readonly autoPlayQuizContent = linkedSignal(() => !!this.loader.entry().autoPlayQuizContent);

  /** A course is played by the user who is enrolled in it. */
  private readonly isPlayedFromCourse = computed(() => {
    const { isCourse, course } = this.loader.entry();
    return !!(isCourse || course) || this.loader.cardData().hierarchyInfo?.[0]?.contentType === 'course';
  });

  /** A page that has taken the player's place ends that play as its own. */
  private errand?: Errand = this.loader.entry().shouldNavigateBack ? { to: 'player' } : undefined;

  constructor() {
    this.hearPickedUser();
    onTopic(EventTopics.PLAYER_CLOSED, ({ selectedUser: user }) => {
      if (this.isInPlayer) this.errand = { to: 'player', user };
    });
  }

  get isInPlayer(): boolean {
    return this.errand?.to === 'player';
  }

  /** For the page that is in front again: where the user has been. */
  endErrand(): Errand | undefined {
    const { errand } = this;
    this.errand = undefined;
    return errand;
  }

  readonly handleContentPlay = oneAtATime(async (isStreaming: boolean) => {
    if (!this.loader.limitedShareContentFlag()) return this.showSwitchUserAlert(isStreaming);
    if (!this.loader.content()?.contentData.streamingUrl) {
      return this.toasts.showToast('ERROR_CONTENT_NOT_AVAILABLE');
    }
    // Not awaited: the play that follows the sign-in comes through here again.
    if (!this.appGlobal.isUserLoggedIn()) return void this.promptToLogin();
    return this.showSwitchUserAlert(true);
  });

  /** Gives the app to the user who was picked for the play or during it. Answers whether the page is left for that. */
  async switchToSelectedUser(user = this.appGlobal.getSelectedUser()): Promise<boolean> {
    if (!user) return false;
    try {
      // The player names a user by the id alone.
      const next = user.profileType ? user : await activeProfile(this.profiles);
      await this.loaders.withLoader(this.profileSwitch.switchUser(next));
      return true;
    } catch (error) {
      console.error('The app was not given to the selected user', error);
      this.toasts.showToast('SOMETHING_WENT_WRONG');
      return false;
    }
  }

  readonly promptToLogin = oneAtATime(async () => {
    this.telemetry.signInPromptViewed();
    const isWanted = await this.questions.ask({
      heading: 'OVERLAY_SIGN_IN',
      title: 'YOU_MUST_LOGIN_TO_ACCESS_QUIZ_CONTENT',
      note: 'QUIZ_CONTENTS_ONLY_REGISTERED_USERS',
      yes: 'OVERLAY_SIGN_IN',
    });
    if (!isWanted) return;
    this.telemetry.touched(InteractSubtype.LOGIN_CLICKED, { pageId: PageId.SIGNIN_POPUP });
    this.appGlobal.limitedShareQuizContent.set(this.loader.identifier());
    void this.loginHandler.signIn({ keepPending: 'quiz' });
  });

  /**
   * The users' screen names who plays as soon as it has gone back. That is told to the page at the present address, which
   * may not be in front yet, and after a reload hasn't even its lesson.
   */
  private hearPickedUser(): void {
    const address = this.navigation.url;
    const waiting = signal<PlayConfig | undefined>(undefined);
    onTopic('playConfig', (config) => {
      if (this.navigation.url !== address) return;
      this.appGlobal.setSelectedUser(config.selectedUser);
      waiting.set(config);
    });
    effect(() => {
      const config = waiting();
      if (!config || !this.isShown() || !this.loader.content()) return;
      waiting.set(undefined);
      untracked(() => void this.playAs(config));
    });
    // The picked user is the active one already, also when the lesson can't be loaded.
    inject(DestroyRef).onDestroy(() => waiting() && void this.switchToSelectedUser());
  }

  private async playAs({ streaming }: PlayConfig): Promise<void> {
    if (!(await this.playContent(streaming)) && this.isShown()) await this.switchToSelectedUser();
  }

  private async showSwitchUserAlert(isStreaming: boolean): Promise<void> {
    if (isStreaming && this.network.refusesOffline('INTERNET_CONNECTIVITY_NEEDED')) return;
    const networkType = connectionType();
    const subtype = isStreaming ? InteractSubtype.PLAY_ONLINE : InteractSubtype.PLAY_FROM_DEVICE;
    this.telemetry.touched(subtype, { values: { networkType } });

    if (networkType === '2g' && this.loader.contentDownloadable()) return void (await this.playContent(isStreaming));
    // What can't be downloaded has no other way.
    const hasChoice = networkType === '2g' && !this.loader.limitedShareContentFlag();
    if (hasChoice && !(await this.confirmSlowStream())) return;
    if (await this.shouldAskPlayAs()) await this.openPlayAsPopup(isStreaming);
    else await this.playContent(isStreaming);
  }

  /** Offers a download instead. Answers whether the user wants to play all the same. */
  private async confirmSlowStream(): Promise<boolean> {
    const playsOnline = await this.questions.ask({
      heading: 'LOW_BANDWIDTH',
      title: 'LOW_BANDWIDTH_DETECTED',
      text: 'CONSIDER_DOWNLOAD',
      icon: { md: 'md-sad', ios: 'ios-sad' },
      tone: 'warning',
      yes: 'PLAY_ONLINE',
      no: 'DOWNLOAD',
      yesFirst: true,
    });
    if (playsOnline === false) this.download.downloadContent();
    return !!playsOnline;
  }

  private async shouldAskPlayAs(): Promise<boolean> {
    if (this.appGlobal.isPlayerLaunched() || this.isPlayedFromCourse()) return false;
    if (this.loader.limitedShareContentFlag()) return false;
    return (await this.calculateAvailableUserCount()) > FEW_USERS && this.isShown();
  }

  private async calculateAvailableUserCount(): Promise<number> {
    try {
      const users = await firstValueFrom(this.profiles.getAllProfiles({ local: true, server: false }));
      return users.filter(({ handle }) => handle).length + Number(this.appGlobal.isUserLoggedIn());
    } catch (error) {
      console.error('The users of the device were not counted', error);
      return 0;
    }
  }

  private async openPlayAsPopup(streaming: boolean): Promise<void> {
    const title = serverText(this.appGlobal.getCurrentUser()?.handle ?? '');
    const staysUser = await this.questions.ask({
      heading: 'PLAY_AS',
      title,
      yes: 'YES',
      no: 'CHANGE_USER',
      yesFirst: true,
    });
    if (staysUser) await this.playContent(streaming);
    if (staysUser === false) {
      this.errand = { to: 'users' };
      await this.navigation.open(RouterLinks.USER_AND_GROUPS, { playConfig: { playContent: true, streaming } });
    }
  }

  /** Answers whether the player has opened. */
  private async playContent(isStreaming: boolean): Promise<boolean> {
    const content = this.loader.content();
    if (!content) return false;
    const [lacksWebView, hierarchyInfo] = await Promise.all([this.lacksWebView(), this.findHierarchy(content)]);
    if (!this.isShown()) return false;
    if (lacksWebView) {
      await this.showPopupDialog();
      return false;
    }
    const isAfterDownload = this.downloadAndPlay();
    this.downloadAndPlay.set(false);
    this.errand = { to: 'player' };
    const hasOpened = await this.playerHandler.launchContentPlayer(
      { ...content, hierarchyInfo },
      isStreaming,
      isAfterDownload,
      { ...this.telemetry.contentInfo(), hierachyInfo: hierarchyInfo, course: this.loader.entry().course },
      this.isPlayedFromCourse(),
    );
    if (!hasOpened) this.errand = undefined;
    return hasOpened;
  }

  /** A resumed course names no more than the lesson, and the player needs its place to find the next one. */
  private async findHierarchy({ identifier, hierarchyInfo }: Content): Promise<HierarchyInfo[] | undefined> {
    const { isResumedCourse, resumedCourseCardData: course } = this.loader.entry();
    const courseId = isResumedCourse && (course?.contentId || course?.identifier);
    return (courseId && (await this.childContents.setChildContents(courseId, 0, identifier))) || hierarchyInfo;
  }

  /** A phone that doesn't answer may try. */
  private async lacksWebView(): Promise<boolean> {
    try {
      if ((await this.utility.getDeviceAPILevel()) >= OWN_WEB_VIEW_LEVEL) return false;
      return (await this.utility.checkAppAvailability(XwalkConstants.APP_ID)) === 'false';
    } catch {
      return false;
    }
  }

  private async showPopupDialog(): Promise<void> {
    const inputs = {
      title: this.text('ANDROID_NOT_SUPPORTED'),
      body: this.text('ANDROID_NOT_SUPPORTED_DESC'),
      buttonText: this.text('INSTALL_CROSSWALK'),
    };
    await this.popovers.openPopover(DialogPopupComponent, inputs, { cssClass: 'popover-alert' });
  }

  private text(key: TextKey): string {
    return this.texts.translateMessage(key);
  }
}
