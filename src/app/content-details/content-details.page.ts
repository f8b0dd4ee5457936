/*
 * Runs the screen of one lesson. Each time the page is shown, enter settles what the user was away
 * for, reads the record through load, and then asks for a rating, plays or downloads as the entry
 * wants. The loader holds the current lesson, and telemetry, download and play work beside it, so
 * changing the loader's entry turns the same page to another lesson. The visit marks one stay in
 * front: work that has awaited something checks that it is still open before it touches the
 * screen. All ways out end in popToPreviousPage.
 */
import { ChangeDetectionStrategy, Component, computed, DestroyRef, inject, signal } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { IonContent } from '@ionic/angular/ion-content';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { type Content } from '@sdk';
import { QvDownloadPopupComponent } from '@src/app/components/popups/qv-download-popup/qv-download-popup.component';
import { QvSharePopupComponent } from '@src/app/components/popups/qv-share-popup/qv-share-popup.component';
import { EventTopics, InteractSubtype, PageId, ShareItemType } from '@src/app/constants';
import { TranslatePipe } from '@src/pipes/translate.pipe';
import { AppGlobalService } from '@src/services/app-global.service';
import { AppHeaderService } from '@src/services/app-header.service';
import { CardPictureService } from '@src/services/content/card-picture.service';
import { ContentDeleteHandler } from '@src/services/content/content-delete-handler';
import { ContentPlayerHandler } from '@src/services/content/player/content-player-handler';
import { isWithdrawn, WithdrawnNoticeService } from '@src/services/content/withdrawn-notice.service';
import { CourseContextService } from '@src/services/courses/course-context.service';
import { Events } from '@src/services/events.service';
import { LoaderService } from '@src/services/loader.service';
import { LandingService } from '@src/services/landing.service';
import { NavigationService } from '@src/services/navigation.service';
import { NetworkService } from '@src/services/network.service';
import { PopoverService } from '@src/services/popover.service';
import { RatingHandler } from '@src/services/rating/rating-handler';
import { ToastService } from '@src/services/toast.service';
import type { Topics } from '@src/services/topics';
import { onBack } from '@src/util/on-back';
import { onTopic } from '@src/util/on-topic';
import { oneAtATime } from '@src/util/one-at-a-time';
import { openUrlInBrowser } from '@src/util/open-address';
import { type Visit, whileShown } from '@src/util/while-shown';
import { addIcons } from 'ionicons';
import { arrowBack, cloudDownload, print, refresh, shareSocial, star, starOutline, trash } from 'ionicons/icons';
import { timer } from 'rxjs';
import { ContentAboutComponent } from './content-about/content-about.component';
import { ContentDetailsDownload } from './content-details-download';
import { ContentDetailsLoader, isLimitedShare } from './content-details-loader';
import { ContentDetailsPlay } from './content-details-play';
import { ContentDetailsTelemetry } from './content-details-telemetry';
import type { ContentDetailsNavState } from './nav-state';
import { printSheet } from './print-sheet';

addIcons({ arrowBack, cloudDownload, print, refresh, shareSocial, star, starOutline, trash });

/** The user sees for a moment what the link has opened, before the player covers it. */
const AUTO_PLAY_AFTER = 1000;

/** One lesson: what it is, and the controls to play, download, delete, share, rate and print it. */
@Component({
  selector: 'app-content-details',
  imports: [ContentAboutComponent, IonContent, IonIcon, IonSpinner, QvDownloadPopupComponent, TranslatePipe],
  providers: [ContentDetailsLoader, ContentDetailsDownload, ContentDetailsPlay, ContentDetailsTelemetry],
  templateUrl: './content-details.page.html',
  styleUrl: './content-details.page.scss',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class ContentDetailsPage {
  private readonly loaders = inject(LoaderService);
  private readonly network = inject(NetworkService);
  private readonly toasts = inject(ToastService);
  private readonly courseContext = inject(CourseContextService);
  private readonly deleteHandler = inject(ContentDeleteHandler);
  private readonly events = inject(Events);
  private readonly header = inject(AppHeaderService);
  private readonly landing = inject(LandingService);
  private readonly playerHandler = inject(ContentPlayerHandler);
  private readonly popovers = inject(PopoverService);
  private readonly ratingHandler = inject(RatingHandler);
  /**
   * Provided by the component, like the loader, download and play below, so each page in the
   * history has its own lesson and its own telemetry state.
   */
  private readonly telemetry = inject(ContentDetailsTelemetry);
  private readonly withdrawnNotice = inject(WithdrawnNoticeService);
  protected readonly appGlobal = inject(AppGlobalService);
  protected readonly pictures = inject(CardPictureService);
  protected readonly loader = inject(ContentDetailsLoader);
  protected readonly download = inject(ContentDetailsDownload);
  protected readonly play = inject(ContentDetailsPlay);

  protected readonly showMoreFlag = signal(false);
  /**
   * The order of the checks matters. A running update hides the rest; a lesson on the device
   * plays, unless it needs the internet and there is none. So offline, a downloaded PDF gives
   * 'play' and a downloaded online film 'offline'. Online and not downloaded, a streaming address
   * decides between 'stream' and 'download'.
   */
  protected readonly mainControl = computed(() => {
    if (this.download.isUpdating()) return 'updating';
    const isOffline = !this.network.networkInfo().isNetworkAvailable;
    if (this.loader.contentDownloadable() && !(isOffline && this.loader.isOnlineOnly())) return 'play';
    if (isOffline) return 'offline';
    return this.loader.streamingUrl() ? 'stream' : 'download';
  });

  /** Of the scan that has led here, also when the page has gone on to another lesson. */
  private readonly source = inject(NavigationService).state<ContentDetailsNavState>().source;
  /**
   * The latest stay in front, kept for showImported, which is set off by an import and not by
   * entering. Undefined until the page is first shown.
   */
  private visit?: Visit;

  /**
   * The field initialisers have run by now, so the handlers below may use handleBack and
   * popToPreviousPage although these are declared further down. takeUntilDestroyed and inject need
   * the injection context, and so must be called here and not in a later callback.
   */
  constructor() {
    this.ratingHandler.resetRating();
    whileShown((visit) => this.enter(visit));
    onBack((isNavBack) => this.handleBack(isNavBack));
    onTopic(EventTopics.NEXT_CONTENT, (next) => this.showNextContent(next));
    this.download.imported$.pipe(takeUntilDestroyed()).subscribe(() => void this.showImported());
    // A course may have been resumed without its own page.
    if (this.loader.entry().isResumedCourse)
      inject(DestroyRef).onDestroy(() => void this.courseContext.forgetOutsideCourse());
  }

  /**
   * Shares handleBack with the device's back button; true marks the button on the page, which
   * telemetry reports as a different subtype.
   */
  protected handleNavBackButton(): Promise<void> {
    return this.handleBack(true);
  }

  protected rateContent(content: Content): Promise<void> {
    const { correlationList, rollUp } = this.telemetry.contentInfo();
    return this.ratingHandler.showRatingPopup(false, content, 'manual', correlationList, rollUp);
  }

  /**
   * The lesson's place and telemetry are read before the popup is awaited, so they describe the
   * lesson it was opened for. The loader is changed only when the handler answers that the content
   * is gone.
   */
  protected readonly showDeletePopup = oneAtATime(async (content: Content) => {
    const isChild = this.loader.isChildContent();
    const info = this.telemetry.contentInfo();
    const isGone = await this.deleteHandler.showContentDeletePopup(content, isChild, info, PageId.CONTENT_DETAIL);
    if (isGone) this.loader.takeAsDeleted();
  });

  /**
   * A lesson inside a book or course is shared as a leaf, one that stands alone as a root.
   */
  protected readonly share = oneAtATime((content: Content) =>
    this.popovers.openPopover(QvSharePopupComponent, {
      content,
      corRelationList: this.telemetry.corRelationList(),
      objRollup: this.telemetry.objRollup(),
      pageId: PageId.CONTENT_DETAIL,
      shareItemType: this.loader.isChildContent() ? ShareItemType.LEAF_CONTENT : ShareItemType.ROOT_CONTENT,
    }),
  );

  /**
   * The click is recorded whether or not the sheet can be printed. A failure of printSheet, be it
   * a missing file or a refused address, ends in the same toast.
   */
  protected readonly openPDFPreview = oneAtATime(async (content: Content) => {
    this.telemetry.touched(InteractSubtype.PRINT_PDF_CLICKED);
    try {
      await this.loaders.withLoader(printSheet(content));
    } catch (error) {
      console.error('A sheet was not printed', error);
      this.toasts.showToast('ERROR_COULD_NOT_OPEN_FILE');
    }
  });

  protected openinBrowser(url: string): void {
    try {
      openUrlInBrowser(url);
    } catch (error) {
      console.error('A licence was not opened', error);
      this.toasts.showToast('SOMETHING_WENT_WRONG');
    }
  }

  protected readLessorReadMore(): void {
    // Read before the flag is turned: an unfolded page is about to fold, so true gives the
    // read-less event.
    const subtype = this.showMoreFlag() ? InteractSubtype.READ_LESS_CLICKED : InteractSubtype.READ_MORE_CLICKED;
    // The explicit undefined values override the context that touched would otherwise fill in.
    this.telemetry.touched(subtype, { rollup: undefined, correlation: undefined });
    this.showMoreFlag.update((isUnfolded) => !isUnfolded);
  }

  /**
   * Runs at each showing, also on return from the player or from picking a user, so every step
   * must bear repeating.
   */
  private async enter(visit: Visit): Promise<void> {
    this.visit = visit;
    this.header.hideHeader();
    if (!this.loader.identifier()) return this.popToPreviousPage();
    visit.onTopic(EventTopics.DEEPLINK_CONTENT_PAGE_OPEN, (link) => this.showLinkedContent(link, visit));
    // Of a resumed course's lesson nothing but the identifier is known yet.
    if (!this.loader.entry().isResumedCourse) this.telemetry.generateTelemetry();

    // Says what the user was away for: 'player', 'users', or nothing on a plain entry. The played
    // lesson is taken before switching users, because that step may return early and the stored
    // identifier has to be cleared by then.
    const errand = this.play.endErrand();
    const playedId = this.takePlayed(errand?.to === 'player');
    if (errand?.to === 'player' && (await this.play.switchToSelectedUser(errand.user))) return;
    // The play for the picked user follows, and must not depend on a load that can fail.
    if (errand?.to !== 'users') await this.showContent(visit, playedId);
  }

  /** Answers the lesson from whose play the user comes, if she does, and forgets it. */
  private takePlayed(wasInPlayer: boolean): string {
    const lastPlayed = this.playerHandler.getLastPlayedContentId();
    if (!wasInPlayer && lastPlayed !== this.loader.identifier()) return '';
    this.playerHandler.setContentPlayerLaunchStatus(false);
    this.playerHandler.setLastPlayedContentId('');
    return lastPlayed;
  }

  /** Reads the lesson anew, and goes on with what the user has come for. */
  private async showContent(visit: Visit, playedId: string): Promise<void> {
    // Remembered before the load, because the record itself may reveal the limit. A limited lesson
    // known beforehand is checked at once, one found out later is checked after the load, and
    // neither is checked twice.
    const wasLimited = this.loader.limitedShareContentFlag();
    if (wasLimited) this.checkLimitedContentSharingFlag(visit);
    const content = await this.load(visit, true);
    // With a user selected, nothing is rated, played or downloaded from here.
    if (!content || this.appGlobal.getSelectedUser()) return;
    if (!wasLimited && isLimitedShare(content)) this.checkLimitedContentSharingFlag(visit);
    // Not awaited, so the play or download below does not wait for the popup, and a failure is
    // only logged.
    if (playedId)
      this.askForRating(playedId, content, visit).catch((error) => console.error('No rating was asked', error));
    // A limited lesson stops here, as its play starts from checkLimitedContentSharingFlag.
    if (!this.play.downloadAndPlay() || this.loader.limitedShareContentFlag()) return;
    // A local copy with an update waiting still plays at once, unless the entry wants updates
    // first. Then it is downloaded like a missing lesson, and showImported plays it after the
    // import.
    const isDue = content.isUpdateAvailable && this.loader.entry().updatesFirst;
    if (content.isAvailableLocally && !isDue) await this.play.handleContentPlay(false);
    else this.download.downloadContent();
  }

  /** Answers the record if the page can go on with it. A lesson that can't be shown says so, and the page is left. */
  private async load(visit: Visit, refresh: boolean): Promise<Content | undefined> {
    const content = await this.loader.setContentDetails(refresh).catch(async (error) => {
      // Once the user has gone, a failed read must neither show a toast nor leave the page that is
      // now in front.
      if (visit.closed) return undefined;
      const [offline, refused] = ['ERROR_NO_INTERNET_MESSAGE', 'ERROR_CONTENT_NOT_AVAILABLE'] as const;
      this.toasts.showToast(this.network.readFailure(error, offline, refused));
      return void (await this.popToPreviousPage());
    });
    if (!content || visit.closed) return undefined;
    // Does nothing if enter has already reported the lesson; for a resumed course, or a lesson the
    // page has gone on to, this is the first report. It comes before the withdrawn check, so a
    // withdrawn lesson is reported as viewed too.
    this.telemetry.generateTelemetry();
    this.telemetry.generateDetailsInteractEvent(this.play.downloadAndPlay());
    if (!isWithdrawn(content)) return content;
    await this.withdrawnNotice.show(content.identifier);
    // The user may have left while the notice was open; leaving again would then take away another
    // page.
    if (!visit.closed) await this.popToPreviousPage();
    return undefined;
  }

  /** A page that is covered loads anyway when it is in front again. */
  private async showImported(): Promise<void> {
    if (!this.visit || this.visit.closed) return;
    // Passes false where entering passes true for the refresh. The record is still read again,
    // because the import has changed whether the lesson is on the device.
    const content = await this.load(this.visit, false);
    if (!content) return;
    // An import that leaves no local copy has failed, whatever its signal said.
    if (!content.isAvailableLocally) this.toasts.showToast('SOMETHING_WENT_WRONG');
    else if (this.play.downloadAndPlay()) await this.play.handleContentPlay(false);
  }

  /**
   * More than one lesson page may hear the topic; only the one whose player is open on its own
   * lesson goes on. END is sent before the loader changes, so it names the old lesson, and it
   * clears the way for the START of the next.
   */
  private showNextContent({ content, course }: Topics[typeof EventTopics.NEXT_CONTENT]): void {
    if (!this.play.isInPlayer || this.playerHandler.getLastPlayedContentId() !== this.loader.identifier()) return;
    this.telemetry.generateEndEvent();
    this.loader.getNavParams({ content, course });
  }

  /**
   * Takes a link that arrives while the page is in front. An unlimited lesson only resets the
   * rating. For another lesson the order is END, new entry, START; for the one already shown these
   * are skipped, and just the quiz wish and the sign-in check follow.
   */
  private showLinkedContent(link: Topics[typeof EventTopics.DEEPLINK_CONTENT_PAGE_OPEN], visit: Visit): void {
    this.ratingHandler.resetRating();
    if (!isLimitedShare(link.content)) return;
    if (link.content.identifier !== this.loader.identifier()) {
      this.telemetry.generateEndEvent();
      this.loader.getNavParams(link);
      this.telemetry.generateTelemetry();
    }
    this.play.autoPlayQuizContent.set(!!link.autoPlayQuizContent);
    this.checkLimitedContentSharingFlag(visit);
  }

  /** Asks a guest to sign in; for a user who is, the quiz starts by itself if the link has asked for that. */
  private checkLimitedContentSharingFlag(visit: Visit): void {
    if (!this.appGlobal.isUserLoggedIn()) return void this.play.promptToLogin();
    if (!this.play.autoPlayQuizContent()) return;
    // Lowered before the timer starts, so a second check within that second does not start the
    // quiz twice.
    this.play.autoPlayQuizContent.set(false);
    visit.add(timer(AUTO_PLAY_AFTER).subscribe(() => void this.play.handleContentPlay(true)));
  }

  /** The player may have gone on from the lesson of this page, or this page from the one that was played. */
  private async askForRating(playedId: string, shown: Content, visit: Visit): Promise<void> {
    const { correlationList, rollUp } = this.telemetry.contentInfo();
    const isShown = playedId === shown.identifier;
    const shouldNavigateBack = isShown && this.loader.entry().shouldNavigateBack;
    const played = isShown ? shown : await this.loader.read(playedId);
    if (visit.closed) return;
    await this.ratingHandler.showRatingPopup(false, played, 'automatic', correlationList, rollUp, shouldNavigateBack);
  }

  /**
   * The events are sent while the loader still holds the lesson, and the recently viewed list is
   * told before the page goes.
   */
  private readonly handleBack = oneAtATime(async (isNavBack: boolean) => {
    this.telemetry.back(isNavBack);
    this.events.publish('event:update_recently_viewed');
    await this.popToPreviousPage();
  });

  /** A screen that opens the page by itself gives up its own place in the history for it. */
  private readonly popToPreviousPage = oneAtATime(() => this.landing.leave({ source: this.source }));
}
