import { Location } from '@angular/common';
import { computed, inject, Injectable } from '@angular/core';
import {
  type Event,
  NavigationCancel,
  NavigationCancellationCode,
  NavigationEnd,
  NavigationError,
  NavigationSkipped,
  NavigationStart,
  Router,
} from '@angular/router';
import { NavController } from '@ionic/angular/nav-controller';
import { RouterLinks } from '@src/app/constants';
import type { RoutePath, RouteStates } from '@src/app/routes/route-states';
import { type ContentLike, identifierOf } from '@src/util/content-util';
import { filter, firstValueFrom, type Observable, Subject } from 'rxjs';

const TABS = `/${RouterLinks.TABS}`;

/** What the browser's history keeps with a page, beside what the page was opened with. It survives a reload. */
export interface PageState {
  /** The pages below, down to the tabs or the start of the app, with all that it takes to open them again. */
  trail?: { url: string; state?: object }[];
  /** The link that has led here. */
  link?: string;
}

interface OpenOptions<State> {
  /** The page takes the place of the present one: back doesn't return there. */
  replace?: boolean;
  /** With `replace`: nothing lies below it any more. */
  alone?: boolean;
  /** The link that leads there. When the page in front has come of the same one, the new page takes its place. */
  link?: string;
  query?: Record<string, string>;
  /** The members of the state that are too big for the browser's history, like a table of contents. Gone after a reload. */
  inMemory?: readonly (keyof State)[];
}

/** A state can be left out when the screen needs nothing of it. */
export type OpenArguments<State> = State extends void
  ? [state?: undefined, options?: OpenOptions<State>]
  : object extends State
    ? [state?: State, options?: OpenOptions<State>]
    : [state: State, options?: OpenOptions<State>];

/** The routes whose screens can do without a state. */
type StatelessRoute = { [Route in RoutePath]: [] extends OpenArguments<RouteStates[Route]> ? Route : never }[RoutePath];

/** Opens pages and goes back. Use it instead of the router, which shows an old page again when only its content differs. */
@Injectable({ providedIn: 'root' })
export class NavigationService {
  private readonly router = inject(Router);
  private readonly location = inject(Location);
  private readonly controller = inject(NavController);
  private lastPageMark = 0;

  /** Emits whenever the way to another page begins. */
  readonly leaving$: Observable<unknown> = this.router.events.pipe(filter((event) => event instanceof NavigationStart));

  /** Emits when all pages make way for new ones. */
  readonly rebuilding$ = new Subject<void>();
  private builds = 0;

  /** Whether a page is on its way to the front. */
  readonly isOpening = computed(() => !!this.router.currentNavigation());

  /**
   * Opens a new page, or the tabs, which exist once. The page reads the small records of `state` with `state()`; they come
   * back with it after a reload.
   */
  open<Route extends RoutePath>(route: Route, ...rest: OpenArguments<RouteStates[Route]>): Promise<boolean>;
  open(route: RoutePath, state: object = {}, options: OpenOptions<Record<string, unknown>> = {}): Promise<boolean> {
    const { alone = false, link, query, inMemory = [] } = options;
    const replace = options.replace || (!!link && link === this.link);
    const path = pathOf(route);
    const isTab = isInTabs(path);
    const isRoot = isTab || alone;
    const { trail = [], ...own } = this.history();
    const below = replace ? trail : [...trail, { url: this.url, state: own }];
    const small = Object.entries(state).filter(([name]) => !inMemory.includes(name));
    const url = (isTab ? path : this.asNewPage(path)) + (query ? `?${new URLSearchParams(query)}` : '');
    this.controller.setDirection(isRoot ? 'root' : 'forward');
    return this.router.navigateByUrl(url, {
      state: { ...Object.fromEntries(small), ...(!isRoot && { trail: below, link }) },
      info: state,
      replaceUrl: replace,
    });
  }

  /** The address of the page in front. */
  get url(): string {
    return this.router.url;
  }

  /** Fetches the program of a screen that is likely to be opened next. */
  async prefetch(route: RoutePath): Promise<void> {
    await this.router.config.find(({ path }) => path === route)?.loadComponent?.();
  }

  /** Whether the page in front is of this screen. */
  isInFront(route: RoutePath): boolean {
    return this.url.startsWith(pathOf(route));
  }

  /** Whether the page in front, or one below it, is of this screen. */
  isOpen(route: RoutePath): boolean {
    const path = pathOf(route);
    return [...this.below(), pathOf(this.url)].some((open) => open === path || open.startsWith(`${path}/`));
  }

  /** Whether the page in front is of this screen, and was opened for this content. */
  shows(route: RoutePath, contentId: string): boolean {
    const { content } = this.history() as { content?: ContentLike };
    return this.isInFront(route) && !!content && identifierOf(content) === contentId;
  }

  /** Call it before a wait: answers what tells afterwards whether another page is in front, which a late answer leaves alone. */
  watchPage(): () => boolean {
    const { url, builds } = this;
    return () => this.url !== url || this.builds !== builds;
  }

  /** Call it when all pages are built anew: the one in front is another then, though its address may be the same. */
  countBuild(): void {
    this.builds++;
    this.rebuilding$.next();
  }

  /** The link that has led to the page in front. */
  get link(): string | undefined {
    return this.history().link;
  }

  /**
   * Goes back to the page before, or by several; when there are not so many, to the tabs or where `otherwise` says.
   * Resolves when that page is shown.
   */
  async back(steps = 1, otherwise: StatelessRoute = RouterLinks.TABS): Promise<void> {
    if (this.below().length < steps) {
      await this.open(otherwise, undefined, { replace: true });
      return;
    }
    const arrived = this.nextPage();
    this.controller.setDirection('back');
    this.location.historyGo(-steps);
    await arrived;
  }

  /** The page that is being opened is one of those that the user has come from. */
  get isGoingBack(): boolean {
    return this.router.currentNavigation()?.trigger === 'popstate';
  }

  /** Goes back if this screen is the page before, and answers whether it was. */
  async backTo(route: RoutePath): Promise<boolean> {
    const isBelow = this.below().at(-1) === pathOf(route);
    if (isBelow) await this.back();
    return isBelow;
  }

  /** Stays here when a page is still being loaded to lie on this one; answers whether that was so. */
  cancelOpening(): boolean {
    const opening = this.router.currentNavigation();
    if (opening?.trigger !== 'imperative' || opening.extras.replaceUrl) return false;
    if (isInTabs(opening.initialUrl.toString())) return false;
    opening.abort();
    return true;
  }

  /** What the page was opened with. Read it while the page is created. */
  state<T extends object>(): Partial<T> {
    const { state, info } = this.router.currentNavigation()?.extras ?? {};
    const given: Record<string, unknown> = { ...state, ...(info as object) };
    for (const name of ['trail', 'link']) delete given[name];
    return given as Partial<T>;
  }

  /** Resolves when the first page is shown and no other is about to be opened. */
  async settled(): Promise<void> {
    if (!this.router.navigated || this.router.currentNavigation()) await this.nextPage();
  }

  /** Resolves when the user is in the library or on another tab. */
  async atHome(): Promise<void> {
    while (!isInTabs(this.url) && !this.url.startsWith(`/${RouterLinks.RESOURCES}`)) await this.nextPage();
  }

  /** Resolves when this screen is neither in front nor below the page that is, or no more. */
  async outOf(route: RoutePath): Promise<void> {
    while (this.isOpen(route)) await this.nextPage();
  }

  /** Ionic finds its pages by their address, so each one gets its own: also after a reload, or within one millisecond. */
  private asNewPage(path: string): string {
    this.lastPageMark = Math.max(Date.now(), this.lastPageMark + 1);
    return `${path};n=${this.lastPageMark.toString(36)}`;
  }

  private nextPage(): Promise<Event> {
    return firstValueFrom(this.router.events.pipe(filter(isLastEvent)));
  }

  /** The paths of the pages below this one, down to the tabs or the start of the app. */
  private below(): string[] {
    return (this.history().trail ?? []).map(({ url }) => pathOf(url));
  }

  private history(): PageState {
    return this.location.getState() ?? {};
  }
}

/** Without what tells one page of a screen from another. */
const pathOf = (url: string): string => `/${url.replace(/^\//, '').split(/[;?]/)[0]}`;

const isInTabs = (url: string): boolean => url === TABS || url.startsWith(`${TABS}/`);

function isLastEvent(event: Event): boolean {
  if (event instanceof NavigationCancel) return event.code !== NavigationCancellationCode.Redirect;
  return event instanceof NavigationEnd || event instanceof NavigationError || event instanceof NavigationSkipped;
}
