/*
 * Takes a link that has reached the app and carries it to a screen, a toast or a popup. It
 * registers the arrival, reads the link, offers it to ChannelLinks first, and then follows what
 * has a content id or a code, after checking the required app version and the state of the first
 * start. Outside normal use the link is also kept with the platform, and the steps that settle it
 * here take it back. Newer links can overtake the waits in between, so isOutdated travels with the
 * link and guards the kept one, which is shared.
 */
import { inject, Injectable } from '@angular/core';
import { packageName } from '@platform/app-version';
import { keepLink, takeKeptLink } from '@platform/splash';
import { type Content, ProfileType, TelemetryObject } from '@sdk';
import { CorReleationDataType, PageId, RouterLinks } from '@src/app/constants';
import type { TextKey } from '@src/texts';
import { isCourse } from '@src/util/details-route';
import { queryValues } from '@src/util/query-values';
import { AppGlobalService } from '../app-global.service';
import { FirstStartService } from '../first-start.service';
import { FormAndFrameworkUtilService } from '../form-and-framework-util.service';
import { LandingService } from '../landing.service';
import { LoaderService } from '../loader.service';
import { LoginHandlerService } from '../login-handler.service';
import { NavigationService } from '../navigation.service';
import { NetworkService } from '../network.service';
import { QRScannerResultHandler } from '../qrscanresulthandler.service';
import { type Answer, QuestionService } from '../question.service';
import { PopoverService, type Shown } from '../popover.service';
import { LONGEST_TEXT, recognise, type Recognised, withoutSurroundings } from '../scan/recognise';
import { QR } from '../scan/scan-telemetry';
import { TelemetryGeneratorService } from '../telemetry-generator.service';
import { ToastService } from '../toast.service';
import { UtilityService } from '../utility.service';
import { ChannelLinks, isToAllCourses } from './channel-links';
import { LinkOnboarding } from './link-onboarding';
import { getCorrelationList, isQuiz, LinkOpener } from './link-opener';

/** A link, with what the platform's patterns find in it. */
interface Link {
  url: string;
  zorvCode?: string;
  match?: Recognised['link'];
  /** A newer link has come since. */
  isOutdated: () => boolean;
}

/** Decides what becomes of a link from outside: it opens its screen, waits for the first start, or asks for something. */
@Injectable({ providedIn: 'root' })
export class SplaschreenDeeplinkActionHandlerDelegate {
  private readonly appGlobal = inject(AppGlobalService);
  private readonly channels = inject(ChannelLinks);
  private readonly codes = inject(QRScannerResultHandler);
  private readonly firstStart = inject(FirstStartService);
  private readonly loaders = inject(LoaderService);
  private readonly network = inject(NetworkService);
  private readonly toasts = inject(ToastService);
  private readonly telemetry = inject(TelemetryGeneratorService);
  private readonly forms = inject(FormAndFrameworkUtilService);
  private readonly landing = inject(LandingService);
  private readonly loginHandler = inject(LoginHandlerService);
  private readonly navigation = inject(NavigationService);
  private readonly onboarding = inject(LinkOnboarding);
  private readonly opener = inject(LinkOpener);
  private readonly popovers = inject(PopoverService);
  private readonly questions = inject(QuestionService);
  private readonly utility = inject(UtilityService);

  /**
   * A promise and not the popup itself, because the next link may come while the popup is still
   * being opened.
   */
  private loginPopup?: Promise<Shown<Answer>>;

  /** Of two links that overlap, the newer one opens. */
  async checkDeeplinkMatch(link: string): Promise<void> {
    // Checked before the text is parsed or matched; one of exactly LONGEST_TEXT characters still
    // passes.
    if (link.length > LONGEST_TEXT) return this.toasts.showToast('UNKNOWN_LINK');
    const url = withoutSurroundings(link);
    // Campaigns put any word where their link may stand.
    if (!URL.canParse(url)) return void (await this.readLink(url));
    // Taken before the first wait, so that the order of arrival decides which link is newer, and
    // not the speed of the lookups.
    const isOutdated = this.landing.beginArrival();
    const progress = await this.firstStart.progress();
    // On a bad line it can't be looked up yet: unless it is dealt with now, the library does that.
    if (progress !== 'in use' && !isOutdated()) keepLink(url);
    const reading = this.readLink(url);
    // In use, going back ends the wait and leaves `found` undefined. Otherwise there is no such
    // way out, and the reading is awaited to its end.
    const found = await (progress === 'in use' ? this.loaders.untilBack(reading) : reading);
    // After 'ended' the link has been read and reported, but opens nothing now and isn't taken
    // back.
    if (!found || progress === 'ended') return;
    const { zorvCode, match, certificateId, hasPatterns } = found;

    const address = new URL(url);
    // For another kind of match, the channel check works as if the link named no course.
    const courseId = match?.kind === 'courseId' ? match.id : undefined;
    const outcome = await this.channels.checkCourseChannelSlug(address, courseId, isOutdated);
    if (outcome === 'done') this.drop(isOutdated);
    // 'given up' ends here like 'done', but leaves a kept link where it is.
    if (outcome !== 'not ours') return;
    if (match || zorvCode) return this.follow({ url, zorvCode, match, isOutdated });
    if (isToAllCourses(address)) {
      // An unknown channel has already ended as 'done', so a channel that is still here means that
      // its lookup or the steps after it failed.
      if (address.searchParams.get('channel')) return this.toasts.showToast(this.unreadText());
      return progress === 'in use' ? this.openAllCourses(url, isOutdated) : undefined;
    }
    // Without patterns an unmatched link can't be judged, so it stays kept unless it is a
    // certificate.
    if (hasPatterns || certificateId) this.drop(isOutdated);
    if (certificateId) return this.codes.openCertificate(url);
    this.toasts.showToast(hasPatterns ? 'UNKNOWN_LINK' : this.unreadText());
  }

  /** Finds what the link names, and reports that it has come. */
  private async readLink(url: string) {
    const zorvCode = await this.codes.parseZorvCode(url);
    const identifier = await this.forms.getDeeplinkRegexFormApi();
    const { link: match, certificateId } = recognise(url, { identifier });
    const object = match ? new TelemetryObject(match.id, 'Content', '') : new TelemetryObject(zorvCode ?? '', QR, '');
    const access = { id: CorReleationDataType.DEEPLINK, type: CorReleationDataType.ACCESS_TYPE };
    this.telemetry.generateUtmInfoTelemetry(queryValues(url), PageId.HOME, [access], object);
    // hasPatterns lets the caller tell an unknown link from one that couldn't be checked.
    return { zorvCode, match, certificateId, hasPatterns: !!identifier };
  }

  private async openAllCourses(link: string, isOutdated: () => boolean): Promise<void> {
    if (await this.landing.makeWay(isOutdated)) await this.opener.openAllCourses(link);
  }

  private async follow({ url, zorvCode, match, isOutdated }: Link): Promise<void> {
    const onRefused = () => this.drop(isOutdated);
    const content = match && (await this.loaders.untilBack(this.opener.getContentData(match.id, onRefused)));
    // A code is enough to go on, even when the content wasn't found or the user went back.
    if (!content && !zorvCode) return;
    // With vCode=90 and version 85 the update is offered; with vCode=85, or without one, the link
    // goes on.
    const required = new URL(url).searchParams.get('vCode');
    const current = await this.utility.getAppVersionCode();
    // Asked again, since the first start may have moved on while the content was looked up.
    const progress = await this.firstStart.progress();
    // Stands after the last wait and before the kept link is touched, which may by now be the
    // newer one.
    if (isOutdated()) return;
    // What isn't a number is never reached.
    if (required && !(current && current >= Number(required))) {
      takeKeptLink();
      return this.upgradeAppPopover(required, current);
    }
    // The kept link isn't taken back yet: content that is neither a quiz nor a course stays kept.
    if (progress === 'under way') return this.checkForDeeplinkWithoutOnboarding(url, isOutdated, content);
    if (progress === 'ended') return;
    takeKeptLink();
    // The code wins when a link has both.
    if (zorvCode) await this.opener.openCode(zorvCode, url, isOutdated);
    else if (content) await this.opener.openContent(content, isOutdated, url);
  }

  /** It needn't wait for the library any more. */
  private drop(isOutdated: () => boolean): void {
    // takeKeptLink isn't told which link is meant, so an outdated one must not call it.
    if (!isOutdated()) takeKeptLink();
  }

  private async checkForDeeplinkWithoutOnboarding(
    url: string,
    isOutdated: () => boolean,
    content?: Content,
  ): Promise<void> {
    // Closes the sign-in popup of an earlier quiz link, even if the new link then opens nothing.
    // Not awaited, so the new link isn't held up.
    void this.loginPopup?.then((popup) => popup.dismiss());
    if (!content || (!isQuiz(content) && !isCourse(content))) return;
    takeKeptLink();
    if (isQuiz(content)) return this.showLoginWithoutOnboardingPopup(content.identifier);
    await this.onboarding.setDefaultLanguageAndUserType({ userType: ProfileType.OTHER });
    if (!(await this.landing.makeWay(isOutdated))) return;
    const state = { content, isOnboardingSkipped: true, corRelation: getCorrelationList(url) };
    await this.navigation.open(RouterLinks.ENROLLED_COURSE_DETAILS, state, { link: url });
  }

  private async showLoginWithoutOnboardingPopup(quizId: string): Promise<void> {
    // This quiz is saved only after a yes, below. Resetting first means that a refusal doesn't
    // leave an earlier quiz behind.
    this.appGlobal.resetSavedQuizContent();
    const question = {
      heading: 'OVERLAY_SIGN_IN',
      title: 'YOU_MUST_LOGIN_TO_ACCESS_QUIZ_CONTENT',
      note: 'QUIZ_CONTENTS_ONLY_REGISTERED_USERS',
      yes: 'OVERLAY_SIGN_IN',
      needsInternet: 'NEED_INTERNET_FOR_DEEPLINK_CONTENT',
    } as const;
    // It belongs to the link, and not to the page of the first start that is in front.
    this.loginPopup = this.popovers.openUnasked(() => this.questions.show(question));
    // The inner wait ends when the popup is shown, the outer one with its answer. A refusal and a
    // closing without an answer both stop here.
    if (!(await (await this.loginPopup).closed)) return;
    // Set before the sign-in starts, so that the quiz is there when it completes.
    this.appGlobal.limitedShareQuizContent.set(quizId);
    void this.loginHandler.signIn({ keepPending: 'quiz' });
  }

  private async upgradeAppPopover(requiredVersionCode: string, currentAppVersionCode: number): Promise<void> {
    const link = `${await this.utility.getBuildConfigValue('APP_STORE_URL')}?id=${await packageName()}`;
    await this.appGlobal.openPopover({
      type: 'optional',
      title: 'UPDATE_APP_SUPPORT_TITLE',
      isOnboardingCompleted: await this.firstStart.isCompleted(),
      requiredVersionCode,
      currentAppVersionCode: String(currentAppVersionCode),
      isFromDeeplink: true,
      actionButtons: [{ action: 'yes', label: 'UPDATE_APP_BTN_ACTION_YES', link }],
    });
  }

  private unreadText(): TextKey {
    const { isNetworkAvailable } = this.network.networkInfo();
    return isNetworkAvailable ? 'ERROR_FETCHING_DATA' : 'NEED_INTERNET_FOR_DEEPLINK_CONTENT';
  }
}
