import {
  ChangeDetectionStrategy,
  Component,
  DestroyRef,
  type ElementRef,
  inject,
  signal,
  viewChild,
} from '@angular/core';
import { AlertController } from '@ionic/angular/alert-controller';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { prepareContentOrigin } from '@platform/content-origin';
import { fileAddress } from '@platform/files';
import { onPause } from '@platform/lifecycle';
import type { PlayerHost } from '@platform/player/types';
import { removeAllRecordings } from '@platform/recorder';
import { hideStatusBar, lockOrientation, showStatusBar, unlockOrientation } from '@platform/screen';
import type { PlayerLaunchConfig, Profile } from '@sdk';
import { CloseIconComponent } from '@src/app/components/popups/close-icon.component';
import { EventTopics, RouterLinks } from '@src/app/constants';
import { COURSE_SERVICE } from '@src/config/sdk-tokens';
import { TranslatePipe } from '@src/pipes/translate.pipe';
import { AppGlobalService } from '@src/services/app-global.service';
import { AppHeaderService } from '@src/services/app-header.service';
import { CanvasPlayerService } from '@src/services/canvas-player.service';
import type { NextContent } from '@src/services/content/content-info';
import { ContentPlayerHandler } from '@src/services/content/player/content-player-handler';
import { CourseContextService } from '@src/services/courses/course-context.service';
import { Events } from '@src/services/events.service';
import { NavigationService } from '@src/services/navigation.service';
import { TextService } from '@src/services/text.service';
import { ToastService } from '@src/services/toast.service';
import { onBack } from '@src/util/on-back';
import { oneAtATime } from '@src/util/one-at-a-time';
import { type Visit, whileShown } from '@src/util/while-shown';
import { firstValueFrom } from 'rxjs';
import { createNativeBridge } from './native-bridge';
import type { PlayerNavState } from './nav-state';
import { PlayerFrame } from './player-frame';
import { PLAYER_LABELS } from './player-labels';

/** Time for the page below to turn to the next content before it is seen again. */
const NEXT_CONTENT_DELAY = 1000;

/** The screens whose play has begun. One may wait below a page that a link has opened, where another begins. */
const playing = new Set<PlayerPage>();

interface Play {
  frame: PlayerFrame;
  /** The present or last one. */
  visit: Visit;
  /** Has what is played count for the same course again. */
  returnToCourse: Promise<() => Promise<void>>;
  /** In front: the player can go on to other contents. */
  content: NextContent;
  hasFailed?: boolean;
  /** The last content before it that has opened. */
  former?: NextContent;
  isEnding?: boolean;
}

/** What there is to rate. */
const lastOpened = ({ content, hasFailed, former }: Play) => (hasFailed ? former : content);

/** Gives the whole screen to the content player, and passes on all that ends a play. */
@Component({
  selector: 'app-player',
  imports: [CloseIconComponent, IonSpinner, TranslatePipe],
  host: { class: 'whole-window' },
  template: `
    <h1 class="only-heard">{{ navParams.config?.metadata?.contentData?.name }}</h1>
    <div #place class="content-player"></div>
    @if (isLoading()) {
      <div class="loading">
        <ion-spinner name="crescent" [attr.aria-label]="'LOADING' | translate" />
        <app-close-icon (closed)="closeIframe()" />
      </div>
    }
  `,
  styleUrl: './player.page.scss',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class PlayerPage {
  private readonly courses = inject(COURSE_SERVICE);
  private readonly alerts = inject(AlertController);
  private readonly appGlobal = inject(AppGlobalService);
  private readonly canvasPlayer = inject(CanvasPlayerService);
  private readonly courseContext = inject(CourseContextService);
  private readonly texts = inject(TextService);
  private readonly toasts = inject(ToastService);
  private readonly events = inject(Events);
  private readonly header = inject(AppHeaderService);
  private readonly navigation = inject(NavigationService);
  private readonly playerHandler = inject(ContentPlayerHandler);
  private readonly nativeBridge = createNativeBridge();

  protected readonly navParams = this.navigation.state<PlayerNavState>();
  private readonly place = viewChild.required<ElementRef<HTMLElement>>('place');
  protected readonly isLoading = signal(true);

  /** Until it is closed, which happens once. While another page lies above, it waits. */
  private play?: Play;

  constructor() {
    this.canvasPlayer.handleAction();
    whileShown((visit) => this.enter(visit));
    onBack(() => this.play?.frame.back() || this.showConfirm());
    inject(DestroyRef).onDestroy(() => this.endPlay());
  }

  /** Ends the play and leaves the screen. */
  protected async closeIframe(content?: NextContent): Promise<void> {
    const { config, isFromTOC, corRelation } = this.navParams;
    if (!this.play || !config) return;
    const played = this.isLoading() ? undefined : lastOpened(this.play);
    this.endPlay();
    // The page that opens for the next content of a book is there for its download, and asks nothing.
    const rated = isFromTOC && content ? undefined : played;
    this.playerHandler.setLastPlayedContentId(rated?.identifier ?? '');
    this.events.publish(EventTopics.PLAYER_CLOSED, { selectedUser: this.appGlobal.getSelectedUser() });
    if (!isFromTOC) return this.navigation.back();
    const state = { content: content ?? played ?? config.metadata, corRelation, shouldNavigateBack: true };
    await this.navigation.open(RouterLinks.CONTENT_DETAILS, state, { replace: true });
  }

  private readonly showConfirm = oneAtATime(async () => {
    if (!this.play) return;
    const { frame, visit } = this.play;
    const question = frame.askToExit();
    const leave = () => {
      question.confirm();
      void this.closeIframe();
    };
    const alert = await this.alerts.create({
      header: this.texts.translateMessage('CONFIRM'),
      message: this.texts.translateMessage('CONTENT_PLAYER_EXIT_PERMISSION'),
      buttons: [
        { text: this.texts.translateMessage('CANCEL'), role: 'cancel', handler: () => question.cancel() },
        { text: this.texts.translateMessage('OKAY'), handler: leave },
      ],
    });
    const answered = alert.onWillDismiss();
    await alert.present();
    // The player may close by itself meanwhile.
    visit.add(() => void alert.dismiss());
    await answered;
  });

  private enter(visit: Visit): void {
    this.header.hideHeader();
    const { config } = this.navParams;
    if (!config) return void this.leaveAfterReload();

    this.takeScreen(visit);
    this.answerPlayer(visit);
    visit.onTopic('endPelmaCanvas', ({ showConfirmBox }) => (showConfirmBox ? this.showConfirm() : this.closeIframe()));
    visit.add(onPause(() => this.play?.frame.pause()));
    if (this.play) this.goOn(this.play, visit);
    else this.startPlay(config, visit);
    visit.add(() => this.play?.frame.cover());
  }

  /** Back from what a link has opened, where something else may have been played. */
  private goOn(play: Play, visit: Visit): void {
    this.play = { ...play, visit, isEnding: false };
    this.playerHandler.setLastPlayedContentId(this.navParams.config!.metadata.identifier);
    void play.returnToCourse.then((set) => set());
  }

  private startPlay(config: PlayerLaunchConfig, visit: Visit): void {
    playing.add(this);
    this.isLoading.set(true);
    const frame = new PlayerFrame(this.place().nativeElement, {
      config: this.withTexts(forWebView(config)),
      nativeBridge: this.nativeBridge,
      onStarted: () => this.isLoading.set(false),
      onFailed: () => this.giveUp(),
      onScore: () => void firstValueFrom(this.courses.syncAssessmentEvents()),
    });
    this.play = { frame, visit, returnToCourse: this.courseContext.keep(), content: config.metadata };
  }

  private endPlay(): void {
    if (!this.play) return;
    const { frame } = this.play;
    this.play = undefined;
    frame.endTelemetry();
    frame.remove();
    void prepareContentOrigin();
    playing.delete(this);
    // Only the play that made a recording can play it back.
    if (playing.size) return;
    removeAllRecordings().catch((error) => console.error('Recordings were not removed', error));
  }

  private withTexts(launch: PlayerLaunchConfig): PlayerLaunchConfig {
    // The player fills them itself.
    const placeholders = { '%s': '{0}', total: '{1}' };
    const labels = Object.entries(PLAYER_LABELS).map(([label, key]) => [
      label,
      this.texts.translateMessage(key, placeholders),
    ]);
    const languageInfo: Record<string, string> = Object.fromEntries(labels);
    return { ...launch, config: { ...launch.config, languageInfo } };
  }

  /** A hand-over lives in memory only. */
  private async leaveAfterReload(): Promise<void> {
    this.toasts.showToast('SOMETHING_WENT_WRONG');
    await this.navigation.back();
  }

  private goOnTo(content: NextContent): void {
    if (this.play) this.play = { ...this.play, content, hasFailed: false, former: lastOpened(this.play) };
  }

  private noteFailure(): void {
    if (this.play) this.play.hasFailed = true;
  }

  private giveUp(): void {
    // It is tried again when the user comes back to it.
    if (this.play?.visit.closed) return this.endPlay();
    this.noteFailure();
    this.toasts.showToast('PLAYER_PART_MISSING');
    void this.closeIframe();
  }

  /** In this order: a browser turns the screen only for a page that fills it. */
  private takeScreen(visit: Visit): void {
    void hideStatusBar().then(() => (visit.closed ? showStatusBar() : lockOrientation('landscape')));
    visit.add(() => {
      unlockOrientation();
      void showStatusBar().then(() => lockOrientation('portrait'));
    });
  }

  /** The records that the player passes are copied: one that the app kept would keep the whole frame in memory. */
  private answerPlayer(visit: Visit): void {
    const host: Omit<PlayerHost, 'handleAction'> = {
      onContentNotFound: (identifier, hierarchyInfo) =>
        this.onContentNotFound(structuredClone({ identifier, hierarchyInfo }), visit),
      onContentChange: (identifier, hierarchyInfo) => this.goOnTo(structuredClone({ identifier, hierarchyInfo })),
      onUserSwitch: ({ uid }) => this.appGlobal.setSelectedUser({ uid } as Profile),
      onPlayFailed: () => this.noteFailure(),
    };
    Object.assign(window, host);
    const none = Object.fromEntries(Object.keys(host).map((name) => [name, undefined]));
    visit.add(() => Object.assign(window, none));
  }

  /** Only the first tap counts: after it the page below takes the next content for the one that was played. */
  private onContentNotFound(content: NextContent, visit: Visit): void {
    if (!this.play || this.play.isEnding) return;
    this.play.isEnding = true;
    const closing = setTimeout(() => void this.closeIframe(content), NEXT_CONTENT_DELAY);
    visit.add(() => clearTimeout(closing));
    this.events.publish(EventTopics.NEXT_CONTENT, { content, course: this.navParams.course });
  }
}

/** A copy of the hand-over with the addresses under which a frame loads the device's files. */
function forWebView(config: PlayerLaunchConfig): PlayerLaunchConfig {
  const { basePath, contentData, isAvailableLocally } = config.metadata;
  const streamingUrl = isAvailableLocally ? fileAddress(basePath) : contentData.streamingUrl;
  const metadata = {
    ...config.metadata,
    basePath: fileAddress(basePath),
    contentData: { ...contentData, streamingUrl },
  };
  return structuredClone({ ...config, uid: config.context.actor.id, metadata });
}
