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

export const isToAllCourses = ({ pathname }: URL): boolean => /\/explore-course\/?$/.test(pathname);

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

  /** Answers whether the link is dealt with. After any failure it isn't, and can go the way of all others. */
  async checkCourseChannelSlug(link: URL, courseId: string | undefined, isOutdated: () => boolean): Promise<boolean> {
    try {
      const slug = link.searchParams.get('channel');
      const channelId = slug && (await this.codes.switchChannel(slug));
      if (slug && !channelId && isToAllCourses(link)) {
        this.toasts.showToast('UNKNOWN_LINK');
        return true;
      }
      if (!channelId || !link.href.includes('explore-course')) return false;
      const loader = await this.loaders.getLoader(undefined, 'Initilizing profile...');
      await loader.present();
      await this.onChannelDetected(link, channelId, courseId, isOutdated).finally(() => loader.dismiss());
      return true;
    } catch (error) {
      console.error("A link didn't lead to the courses of its channel", error);
      return false;
    }
  }

  private async onChannelDetected(
    link: URL,
    channelId: string,
    courseId: string | undefined,
    isOutdated: () => boolean,
  ) {
    const isFirstStart = !(await this.firstStart.isOver());
    if (isFirstStart) {
      const hints = { userType: link.searchParams.get('role'), langCode: link.searchParams.get('lang') };
      await this.onboarding.setCourseOnboardingFlow(channelId, hints);
    }
    const content = courseId ? await this.opener.getContentData(courseId) : undefined;
    if (!(await this.landing.makeWay(isOutdated))) return;
    // The screen of the first start has nothing left to ask, and this course is shown once.
    const replace =
      isFirstStart || (!!courseId && this.navigation.shows(RouterLinks.ENROLLED_COURSE_DETAILS, courseId));
    const options = { replace, link: link.href };
    if (content && isCourse(content)) {
      const state = { content, isFromChannelDeeplink: true, corRelation: getCorrelationList(link.href) };
      await this.navigation.open(RouterLinks.ENROLLED_COURSE_DETAILS, state, options);
    } else if (!courseId || isFirstStart) await this.navigation.open(RouterLinks.COURSE_TAB, undefined, options);
    else if (content) await this.opener.openContent(content, isOutdated, link.href);
  }
}
