import { Location } from '@angular/common';
import { inject, Injectable } from '@angular/core';
import {
  type Event,
  NavigationCancel,
  NavigationCancellationCode,
  NavigationEnd,
  NavigationError,
  NavigationSkipped,
  Router,
} from '@angular/router';
import { NavController } from '@ionic/angular/nav-controller';
import { RouterLinks } from '@src/app/constants';
import { filter, firstValueFrom } from 'rxjs';

const TABS = `/${RouterLinks.TABS}`;

interface OpenOptions {
  /** The page takes the place of the present one: back doesn't return there. */
  replace?: boolean;
  /** What is too big for the browser's history, like a whole table of contents. Gone after a reload. */
  inMemory?: object;
}

/** Opens pages and goes back. Use it instead of the router, which shows an old page again when only its content differs. */
@Injectable({ providedIn: 'root' })
export class NavigationService {
  private readonly router = inject(Router);
  private readonly location = inject(Location);
  private readonly controller = inject(NavController);

  /**
   * Opens a new page, or the tabs, which exist once. The page reads the small records of `state` with `state()`; they come
   * back with it after a reload.
   */
  open(route: string, state?: object, { replace = false, inMemory }: OpenOptions = {}): Promise<boolean> {
    const url = `/${route.replace(/^\//, '')}`;
    const isTab = isInTabs(url);
    const depth = isTab ? 0 : this.depth() + (replace ? 0 : 1);
    this.controller.setDirection(isTab ? 'root' : 'forward');
    return this.router.navigateByUrl(isTab ? url : asNewPage(url), {
      state: { ...state, depth },
      info: inMemory,
      replaceUrl: replace,
    });
  }

  /**
   * Goes back to the page before, or by several; when there are not so many, to the tabs or where `otherwise` says.
   * Resolves when that page is shown.
   */
  async back(steps = 1, otherwise = TABS): Promise<void> {
    if (this.depth() < steps) {
      await this.open(otherwise, undefined, { replace: true });
      return;
    }
    const arrived = this.nextPage();
    this.controller.setDirection('back');
    this.location.historyGo(-steps);
    await arrived;
  }

  /** What the page was opened with. Read it while the page is created. */
  state<T extends object>(): Partial<T> {
    const { state, info } = this.router.currentNavigation()?.extras ?? {};
    return { ...state, ...(info as object) } as Partial<T>;
  }

  /** Resolves when the first page is shown and no other is about to be opened. */
  async settled(): Promise<void> {
    if (!this.router.navigated || this.router.currentNavigation()) await this.nextPage();
  }

  private nextPage(): Promise<Event> {
    return firstValueFrom(this.router.events.pipe(filter(isLastEvent)));
  }

  /** How many pages lie between this one and the tabs, or the start of the app. Kept in the history, as it must survive a reload. */
  private depth(): number {
    return (this.location.getState() as { depth?: number } | null)?.depth ?? 0;
  }
}

const isInTabs = (url: string): boolean => url === TABS || url.startsWith(`${TABS}/`);

/** The kit finds its pages by their address, so each one gets its own. */
function asNewPage(url: string): string {
  const [, path, rest] = /^([^?#]*)(.*)$/.exec(url)!;
  return `${path};n=${Date.now().toString(36)}${rest}`;
}

function isLastEvent(event: Event): boolean {
  if (event instanceof NavigationCancel) return event.code !== NavigationCancellationCode.Redirect;
  return event instanceof NavigationEnd || event instanceof NavigationError || event instanceof NavigationSkipped;
}
