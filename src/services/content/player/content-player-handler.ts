import { inject, Injectable } from '@angular/core';
import { fileAddress, files } from '@platform/files';
import { type Content, type CorrelationData, MimeType, type PlayerLaunchOptions } from '@sdk';
import { ContentFilterConfig, Environment, InteractSubtype, PageId, RouterLinks } from '@src/app/constants';
import type { PlayerNavState } from '@src/app/player/nav-state';
import { COURSE_SERVICE, PLAYER_SERVICE } from '@src/config/sdk-tokens';
import { AppGlobalService } from '@src/services/app-global.service';
import { CanvasPlayerService } from '@src/services/canvas-player.service';
import { CourseContextService } from '@src/services/courses/course-context.service';
import { NavigationService } from '@src/services/navigation.service';
import { ToastService } from '@src/services/toast.service';
import { screenTelemetry } from '@src/util/screen-telemetry';
import { firstValueFrom } from 'rxjs';
import { type ContentInfo, eventContext } from '../content-info';

/** How a content is played, and what the player screen is to know beside its configuration. */
export interface PlayRequest extends Omit<PlayerNavState, 'config'> {
  options: PlayerLaunchOptions;
  /** Whether the user can be changed inside the player. Absent: as the SDK's configuration says. */
  canSwitchUser?: boolean;
  /** Whether the play was begun from a course. Any other counts for none, whatever page lies below. */
  isCourse?: boolean;
}

/** Turns a content into a running player, and remembers it for the screen that the user comes back to. */
@Injectable({ providedIn: 'root' })
export class ContentPlayerHandler {
  private readonly courses = inject(COURSE_SERVICE);
  private readonly player = inject(PLAYER_SERVICE);
  private readonly appGlobal = inject(AppGlobalService);
  private readonly canvasPlayer = inject(CanvasPlayerService);
  private readonly courseContext = inject(CourseContextService);
  private readonly toasts = inject(ToastService);
  private readonly navigation = inject(NavigationService);
  private readonly telemetry = screenTelemetry(PageId.CONTENT_DETAIL, Environment.HOME);

  private isPlayerLaunched = false;
  private lastPlayedContentId = '';

  /** Records the play and opens the player; answers like `openPlayer`. */
  launchContentPlayer(
    content: Content,
    isStreaming: boolean,
    shouldDownloadnPlay: boolean,
    contentInfo: ContentInfo,
    isCourse: boolean,
    isFromTextbookTOC?: boolean,
  ): Promise<boolean> {
    const { correlationList, course } = contentInfo;
    const values = { autoAfterDownload: shouldDownloadnPlay, isStreaming };
    this.telemetry.touched(InteractSubtype.CONTENT_PLAY, { ...eventContext(contentInfo), values });
    const attempt = isCourse ? this.attemptAt(content, contentInfo) : undefined;
    return this.openPlayer(content, {
      options: {
        ...(isStreaming && { streaming: true }),
        correlationData: attempt ? [...(correlationList ?? []), attempt] : correlationList,
      },
      canSwitchUser: !isCourse && content.contentData.status !== ContentFilterConfig.CONTENT_STATUS_UNLISTED,
      isCourse,
      course,
      isFromTOC: isFromTextbookTOC,
      corRelation: correlationList,
    });
  }

  /**
   * Opens the player above the page in front, and answers whether it did. A failure is told to the user here. Nothing
   * opens when that page is left meanwhile.
   */
  async openPlayer(content: Content, { options, canSwitchUser, isCourse, ...state }: PlayRequest): Promise<boolean> {
    const hasLeft = this.navigation.watchPage();
    this.appGlobal.isPlayerLaunched.set(true);
    try {
      // The SDK writes into the record, and the caller's screen still shows its own.
      const record = { ...content, basePath: content.basePath ?? '', contentData: { ...content.contentData } };
      const config = await firstValueFrom(this.player.getPlayerConfig(record, options));
      const { overlay } = config.config;
      if (canSwitchUser !== undefined) overlay.enableUserSwitcher = canSwitchUser;
      if (canSwitchUser === false) overlay.showUser = false;
      const isLessonOnDevice = record.mimeType === MimeType.VKML && !options.streaming;
      config.data = isLessonOnDevice ? await this.readLesson(record.basePath) : {};
      if (hasLeft()) return false;
      if (!isCourse) await this.courseContext.set();
      else if (state.course) await this.courseContext.returnTo(state.course);

      const hasOpened = await this.navigation.open(RouterLinks.PLAYER, { ...state, config }, { inMemory: ['config'] });
      // Else the lesson's page would ask for a rating of what was never played.
      if (hasOpened) {
        this.isPlayerLaunched = true;
        this.lastPlayedContentId = content.identifier;
      }
      return hasOpened;
    } catch (error) {
      console.error('The player was not opened', error);
      this.isPlayerLaunched = false;
      this.lastPlayedContentId = '';
      this.toasts.showToast('ERROR_CONTENT_NOT_AVAILABLE');
      return false;
    }
  }

  /** True from a launch until the screen that the user comes back to takes it back. */
  isContentPlayerLaunched(): boolean {
    return this.isPlayerLaunched;
  }

  setContentPlayerLaunchStatus(flag: boolean): void {
    this.isPlayerLaunched = flag;
  }

  getLastPlayedContentId(): string {
    return this.lastPlayedContentId;
  }

  setLastPlayedContentId(id: string): void {
    this.lastPlayedContentId = id;
  }

  /** The answers of each play in a course are graded as an attempt of their own. */
  private attemptAt({ identifier, contentData }: Content, { course }: ContentInfo): CorrelationData | undefined {
    if (!contentData.totalQuestions || !course) return undefined;
    const { identifier: courseId = '', batchId = '', userId = '' } = course;
    const id = this.courses.generateAssessmentAttemptId({ courseId, batchId, contentId: identifier, userId });
    return { id, type: 'AttemptId' };
  }

  private async readLesson(folder: string): Promise<string | object> {
    const address = fileAddress(folder);
    const markup = await files.getFile(folder, 'index.vkml').catch(() => undefined);
    if (!markup) return this.canvasPlayer.readJSON(`${address}/index.json`);
    return JSON.stringify(await this.canvasPlayer.xmlToJSon(`${address}/index.vkml`));
  }
}
