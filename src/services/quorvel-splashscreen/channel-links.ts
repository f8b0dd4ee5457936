/*
 * Handles links whose address has a `channel` parameter: it starts the switch to that channel and
 * decides whether the link is finished here, given up, or left to the caller. For an
 * explore-course link whose channel is found, the lookup passes on to a second step that settles
 * missing onboarding choices, clears the way and opens a course, other content or the list of
 * courses. Lookups that the user waits for share one helper, where undefined means that the user
 * went back. The caller's isOutdated goes along to the landing and the opener, so that a newer
 * link can win.
 */
import { inject, Injectable } from '@angular/core';
import { RouterLinks } from '@src/app/constants';
import { isCourse } from '@src/util/details-route';
import { FirstStartService } from '../first-start.service';
import { LandingService } from '../landing.service';
import { LoaderService } from '../loader.service';
import { NavigationService } from '../navigation.service';
import { QRScannerResultHandler } from '../qrscanresulthandler.service';
import { ToastService } from '../toast.service';
import { LinkOnboarding } from './link-onboarding';
import { getCorrelationList, LinkOpener } from './link-opener';

/**
 * Tests the path alone, so a query doesn't matter: /explore-course and /explore-course/ match,
 * /explore-course/course/x doesn't.
 */
export const isToAllCourses = ({ pathname }: URL): boolean => /\/explore-course\/?$/.test(pathname);

/** "given up": the user has gone back while it was looked up. */
type Outcome = 'done' | 'given up' | 'not ours';

/** Links that name an organisation: they give the courses tab to it, and may lead to its courses without a first start. */
@Injectable({ providedIn: 'root' })
export class ChannelLinks {
  private readonly codes = inject(QRScannerResultHandler);
  private readonly firstStart = inject(FirstStartService);
  private readonly landing = inject(LandingService);
  private readonly loaders = inject(LoaderService);
  private readonly navigation = inject(NavigationService);
  private readonly onboarding = inject(LinkOnboarding);
  private readonly opener = inject(LinkOpener);
  private readonly toasts = inject(ToastService);

  /** After a failure the link can go the way of all others. */
  async checkCourseChannelSlug(link: URL, courseId: string | undefined, isOutdated: () => boolean): Promise<Outcome> {
    const slug = link.searchParams.get('channel');
    if (!slug) return 'not ours';
    try {
      const search = this.codes.switchChannel(slug);
      if (!link.href.includes('explore-course')) {
        // The switch goes on in the background here, so its failure needs its own catch: the try
        // around it has been left by then.
        search.catch((error) => console.error("A link's channel was not found", error));
        return 'not ours';
      }
      // The id is wrapped in an object, so that a search without a result differs from undefined,
      // which stands for going back.
      const found = await this.wait(search.then((channelId) => ({ channelId })));
      if (!found) return 'given up';
      if (found.channelId) return await this.onChannelDetected(link, found.channelId, courseId, isOutdated);
      if (!isToAllCourses(link)) return 'not ours';
      this.toasts.showToast('UNKNOWN_LINK');
      return 'done';
    } catch (error) {
      console.error("A link didn't lead to the courses of its channel", error);
      return 'not ours';
    }
  }

  private async onChannelDetected(
    link: URL,
    channelId: string,
    courseId: string | undefined,
    isOutdated: () => boolean,
  ): Promise<Outcome> {
    // Read before the onboarding below, which may move the progress on; `replace` needs the state
    // from before.
    const isFirstStart = (await this.firstStart.progress()) === 'under way';
    if (!(await this.firstStart.isOver())) {
      const choices = await this.wait(this.onboarding.missingChoices(channelId));
      if (!choices) return 'given up';
      const hints = { userType: link.searchParams.get('role'), langCode: link.searchParams.get('lang') };
      await this.onboarding.setCourseOnboardingFlow(choices, hints);
    }
    const content = courseId ? await this.wait(this.opener.getContentData(courseId)) : undefined;
    // When the way can't be made, the link still counts as dealt with, so the caller doesn't
    // follow it as well.
    if (!(await this.landing.makeWay(isOutdated))) return 'done';
    // The screen of the first start has nothing left to ask, and this course is shown once.
    const replace =
      (isFirstStart && !this.navigation.isOpen(RouterLinks.PLAYER)) ||
      (!!courseId && this.navigation.shows(RouterLinks.ENROLLED_COURSE_DETAILS, courseId));
    // A course opens its details. Otherwise a first start, or a link without a course id, ends at
    // the list of courses, and other content opens by itself.
    if (content && isCourse(content)) {
      const state = { content, isFromChannelDeeplink: true, corRelation: getCorrelationList(link.href) };
      await this.navigation.open(RouterLinks.ENROLLED_COURSE_DETAILS, state, { replace, link: link.href });
    } else if (!courseId || isFirstStart) await this.opener.openAllCourses(link.href, replace);
    else if (content) await this.opener.openContent(content, isOutdated, link.href);
    return 'done';
  }

  private wait<T>(work: Promise<T>): Promise<T | undefined> {
    return this.loaders.untilBack(work, 'Initilizing profile...');
  }
}
