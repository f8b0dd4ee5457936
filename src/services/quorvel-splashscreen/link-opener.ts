/*
 * Turns an identifier, a content record or a code into an open screen. An identifier is first read
 * from the content service, and the record then takes the same path as one that a caller already
 * holds. Before a page opens for a record or a code, the landing service has to make way, and the
 * attempt ends there without a message if it doesn't. A quiz branches off after that, since it may
 * have to wait for the checks of a signed-in user. Pages already in front are told by an event or
 * replaced, so that repeated links don't pile up.
 */
import { inject, Injectable } from '@angular/core';
import { type Content, type CorrelationData } from '@sdk';
import {
  ContentFilterConfig,
  CorReleationDataType,
  Environment,
  EventTopics,
  ID,
  InteractType,
  LaunchType,
  PageId,
  RouterLinks,
} from '@src/app/constants';
import { AUTH_SERVICE, CONTENT_SERVICE } from '@src/config/sdk-tokens';
import { detailsRouteOf } from '@src/util/details-route';
import { screenTelemetry } from '@src/util/screen-telemetry';
import { firstValueFrom } from 'rxjs';
import { AppGlobalService } from '../app-global.service';
import { Events } from '../events.service';
import { LandingService } from '../landing.service';
import { LoaderService } from '../loader.service';
import { NavigationService } from '../navigation.service';
import { NetworkService } from '../network.service';
import { sourceOf, TelemetryGeneratorService } from '../telemetry-generator.service';
import { ToastService } from '../toast.service';

/** Tells a screen from which site the link came. */
export const getCorrelationList = (link?: string): CorrelationData[] => [sourceOf(link)];

/** A lesson that only a link leads to, and only for signed-in users. */
export const isQuiz = (content: Content): boolean =>
  content.contentData.status === ContentFilterConfig.CONTENT_STATUS_UNLISTED &&
  detailsRouteOf(content) === RouterLinks.CONTENT_DETAILS;

/** Opens the screen for what a link, a message or an imported package names, over whatever the app shows. */
@Injectable({ providedIn: 'root' })
export class LinkOpener {
  private readonly auth = inject(AUTH_SERVICE);
  private readonly contents = inject(CONTENT_SERVICE);
  private readonly appGlobal = inject(AppGlobalService);
  private readonly loaders = inject(LoaderService);
  private readonly network = inject(NetworkService);
  private readonly toasts = inject(ToastService);
  private readonly events = inject(Events);
  private readonly landing = inject(LandingService);
  private readonly navigation = inject(NavigationService);
  private readonly telemetry = inject(TelemetryGeneratorService);
  /** The event of a quiz's link names no page. */
  private readonly pageless = screenTelemetry('' as PageId, Environment.HOME);

  /** Nothing when it can't be read; the user is then told why. Asking again after `onRefused` gets the same answer. */
  getContentData(contentId: string, onRefused?: () => void): Promise<Content | undefined> {
    // A failed read becomes `undefined` and never a rejection, so callers test for a record
    // instead of catching. The toast comes first, then `onRefused`, which a lost connection
    // doesn't trigger.
    return firstValueFrom(this.contents.getContentDetails({ contentId })).catch((error) => {
      const refused = 'ERROR_CONTENT_NOT_AVAILABLE';
      const reason = this.network.readFailure(error, 'NEED_INTERNET_FOR_DEEPLINK_CONTENT', refused);
      this.toasts.showToast(reason);
      if (reason === refused) onRefused?.();
      return undefined;
    });
  }

  async navigateContent(identifier: string): Promise<void> {
    this.appGlobal.resetSavedQuizContent();
    // Taken before the read, so that the check handed on to `openContent` also covers the time
    // that the read takes.
    const isOutdated = this.landing.beginArrival();
    const content = await this.loaders.untilBack(this.getContentData(identifier));
    if (content) await this.openContent(content, isOutdated);
  }

  async openCode(zorvCode: string, link: string, isOutdated: () => boolean): Promise<void> {
    this.appGlobal.skipCoachScreenForDeeplink.set(true);
    this.telemetry.generateAppLaunchTelemetry(LaunchType.DEEPLINK, link);
    // The launch is already reported and the coach screen already skipped at this point, even when
    // nothing opens.
    if (!(await this.landing.makeWay(isOutdated))) return;
    const state = { zorvCode, source: PageId.HOME, corRelation: getCorrelationList(link) };
    await this.navigation.open(RouterLinks.SEARCH, state, { link });
  }

  /** Opening a tab closes all pages above the tabs. So a play that waits there gets the courses as a page above it. */
  async openAllCourses(link: string, replace = false): Promise<void> {
    const route = this.navigation.isOpen(RouterLinks.PLAYER) ? RouterLinks.COURSES : RouterLinks.COURSE_TAB;
    await this.navigation.open(route, undefined, { link, replace });
  }

  /**
   * Without a `link`, as from `navigateContent`, the same steps run but no launch is reported.
   */
  async openContent(content: Content, isOutdated: () => boolean, link?: string): Promise<void> {
    this.appGlobal.resetSavedQuizContent();
    if (link) this.telemetry.generateAppLaunchTelemetry(LaunchType.DEEPLINK, link);
    const route = detailsRouteOf(content);
    const isInReach = content.isAvailableLocally || this.network.networkInfo().isNetworkAvailable;
    // Comes before `makeWay`, so a lesson out of reach leaves the screen as it was. Other routes
    // go on without a connection.
    if (route === RouterLinks.CONTENT_DETAILS && !isInReach) {
      return this.toasts.showToast('NEED_INTERNET_FOR_DEEPLINK_CONTENT');
    }
    this.appGlobal.skipCoachScreenForDeeplink.set(true);
    if (!(await this.landing.makeWay(isOutdated))) return;
    if (isQuiz(content)) return this.navigateQuizContent(content, link);
    // A collection page in front takes the new content by an event, and no second page is opened
    // from here.
    if (route === RouterLinks.COLLECTION_DETAIL_QRX && this.navigation.isInFront(route)) {
      return this.events.publish(EventTopics.DEEPLINK_COLLECTION_PAGE_OPEN, { content });
    }
    // True when the page for this very content is shown: the new page then takes its place, and
    // one step back leads out of both.
    const replace = this.navigation.shows(route, content.identifier);
    await this.navigation.open(route, { content, corRelation: getCorrelationList(link) }, { link, replace });
  }

  private async navigateQuizContent(content: Content, link?: string): Promise<void> {
    if (link) this.reportQuizLink();
    // Keeps just the identifier, and opens nothing yet. A user without a session, or one whose
    // checks are done, goes on to the page below.
    if ((await firstValueFrom(this.auth.getSession())) && !this.appGlobal.isSignInOnboardingCompleted()) {
      // The last of the checks of a signed-in user opens it.
      return this.appGlobal.limitedShareQuizContent.set(content.identifier);
    }
    const state = { content, autoPlayQuizContent: true };
    // A lesson page in front gets the quiz by an event, without the correlation data that a newly
    // opened page receives.
    if (this.navigation.isInFront(RouterLinks.CONTENT_DETAILS)) {
      return this.events.publish(EventTopics.DEEPLINK_CONTENT_PAGE_OPEN, state);
    }
    const corRelation = getCorrelationList(link);
    await this.navigation.open(RouterLinks.CONTENT_DETAILS, { ...state, corRelation }, { link });
  }

  private reportQuizLink(): void {
    const correlation = [{ id: ID.QUIZ, type: CorReleationDataType.DEEPLINK }];
    this.pageless.interact(InteractType.QUIZ_DEEPLINK, '', { id: ID.DEEPLINK_CLICKED, correlation });
  }
}
