import { DOCUMENT, inject, Injectable } from '@angular/core';
import { MenuController } from '@ionic/angular/menu-controller';
import { scanner } from '@platform/scanner';
import { closeOverlays } from '@src/app/close-overlays';
import { PageId, RouterLinks } from '@src/app/constants';
import { newestOnly } from '@src/util/newest-only';
import { AppGlobalService } from './app-global.service';
import { ContentPlayerHandler } from './content/player/content-player-handler';
import { Events } from './events.service';
import { FirstStartService } from './first-start.service';
import { LoaderService } from './loader.service';
import { NavigationService } from './navigation.service';

const { COURSE_TAB, DISTRICT_MAPPING, PLAYER, PROFILE_SETTINGS, TABS } = RouterLinks;
const REPLACE = { replace: true };
const FIRST_START: (PageId | undefined)[] = [PageId.ONBOARDING_PROFILE_PREFERENCES, PageId.PERMISSION];

/** How a page was reached, as its navigation state tells. */
export interface Landing {
  /** Where the scan began that has led there by itself. */
  source?: PageId;
  /** The code has led to this collection alone. */
  isSingleContent?: boolean;
  /** The first start wasn't over. */
  isOnboardingSkipped?: boolean;
  /** A link of an organisation has answered the first start by itself. */
  isFromChannelDeeplink?: boolean;
}

/** Knows where the user goes on from a page that a scan, a link or an opened file has led to. */
@Injectable({ providedIn: 'root' })
export class LandingService {
  private readonly document = inject(DOCUMENT);
  private readonly menu = inject(MenuController);
  private readonly appGlobal = inject(AppGlobalService);
  private readonly events = inject(Events);
  private readonly firstStart = inject(FirstStartService);
  private readonly loaders = inject(LoaderService);
  private readonly navigation = inject(NavigationService);
  private readonly player = inject(ContentPlayerHandler);

  /** For what comes from outside and may open a page: tells whether something newer has come since, which opens instead. */
  readonly beginArrival = newestOnly();

  /**
   * Before a page opens that the one in front knows nothing of: waits for what is opening, and closes what lies above.
   * Answers whether the page may still open.
   */
  async makeWay(isOutdated: () => boolean): Promise<boolean> {
    await this.navigation.settled();
    if (isOutdated()) return false;
    scanner.stop();
    // A play that goes on waiting below is over for no other page: there is nothing to rate yet.
    this.player.setLastPlayedContentId('');
    await Promise.all([closeOverlays(this.document), this.menu.close()]);
    return !isOutdated();
  }

  /** Goes back, or on with the first start. */
  leave(landing: Landing): Promise<unknown> {
    return this.leadsOn(landing) ? this.goOn(landing) : this.navigation.back();
  }

  /** Whether the way back from there is the next step of the first start. */
  leadsOn({ source, isSingleContent, isOnboardingSkipped, isFromChannelDeeplink }: Landing): boolean {
    // The user goes back to a play that waits below, and not past it.
    if (this.navigation.isOpen(PLAYER)) return false;
    const isAlone = isSingleContent && this.appGlobal.isGuestUser();
    return !!(isAlone || isOnboardingSkipped || isFromChannelDeeplink) || FIRST_START.includes(source);
  }

  /** To the step that is due, or to the tabs. */
  async goOn({ source, isOnboardingSkipped, isFromChannelDeeplink }: Landing): Promise<unknown> {
    if (isFromChannelDeeplink) return this.navigation.open(COURSE_TAB, undefined, REPLACE);
    const hasLeft = this.navigation.watchPage();
    const next = await this.loaders.withLoader(this.firstStart.nextStep());
    if (hasLeft()) return undefined;
    // The page may lie below this one, and still wait for a scan.
    if (next === PROFILE_SETTINGS) this.events.publish('first-start:class-due');
    if (next && (await this.navigation.backTo(next))) return undefined;
    if (next === DISTRICT_MAPPING) return this.navigation.open(next, { isShowBackButton: false }, REPLACE);
    if (next) return this.askForClass(!!isOnboardingSkipped && !source);
    await this.appGlobal.setOnBoardingCompleted();
    const isUser = isOnboardingSkipped && this.appGlobal.isUserLoggedIn();
    if (isUser) return this.navigation.open(COURSE_TAB, undefined, REPLACE);
    return this.navigation.open(TABS, { loginMode: 'guest' }, REPLACE);
  }

  private askForClass(isFromLink: boolean): Promise<boolean> {
    // None of the steps before may have been seen: the user goes through them from here backwards.
    const steps = { ...REPLACE, alone: true, query: { reOnboard: 'true' } };
    if (isFromLink) return this.navigation.open(PROFILE_SETTINGS, {}, steps);
    const state = { hideBackButton: true, showFrameworkCategoriesMenu: true };
    return this.navigation.open(PROFILE_SETTINGS, state, REPLACE);
  }
}
