import { Rendition, type Book, type Contents, type Location } from '@likecoin/epub-ts';
import { effect } from '@preact/signals';
import { muted } from '../../../core/state';
import { onStandstill } from '../../../player/standstill';
import { reportFailure } from '../../failure';
import { openWebLink } from '../../media/open-web-link';
import { outsideAddress, placeInBook } from './addresses';
import { beginningOfPage } from './beginning';
import { hasOwnSize, isOnePage } from './chapters';
import { PageCounts } from './page-counts';

export interface Place {
  page: number;
  /** False while `page` is a guess, and for a page outside the reading order. */
  isNumbered: boolean;
  /** 0 until the pages are counted. */
  total: number;
  isLast: boolean;
}

/** `isTurn` is false when the reader stays where they are and only the numbers change. */
export type PlaceListener = (place: Place, isTurn: boolean) => void;

/** Seconds after which a page doesn't come any more. */
const PATIENCE = 30;

/** How long a changed size has to stay before the book is laid out anew. */
const RESIZE_REST = 150;

/** The library leaves a twelfth of the page free beside the text. */
const TEXT_SHARE = 11 / 12;
/** Smaller ones can't be read, and have their words broken instead. */
const SMALLEST_TABLE = 0.5;

const XLINK = 'http://www.w3.org/1999/xlink';

/** A book shown one page at a time, its pages numbered through all chapters. */
export class PagedBook {
  private readonly view: Rendition;
  private readonly counts: PageCounts;
  /** Ends the count that is running. */
  private counting?: AbortController;
  /** While the view is being moved, what it reports on the way isn't told, and further presses are ignored. */
  private isMoving = false;
  /** Where the page begins to which the reader last turned. */
  private anchor?: string;
  /** Where the reader has left the reading order, by a link to a note. */
  private wayBack?: string;

  /** `signal` frees the book. */
  constructor(
    private readonly book: Book,
    private readonly host: HTMLElement,
    private readonly onPlace: PlaceListener,
    private readonly signal: AbortSignal,
  ) {
    // Before the library measures a chapter, and so those that are only counted, too.
    const onChapter = ({ target }: Event) => {
      const frame = target as HTMLIFrameElement;
      const section = book.spine.get(Number(frame.parentElement!.getAttribute('ref')))!;
      const chapter = frame.contentDocument!;
      // It is moved to the middle from the left edge.
      if (hasOwnSize(section)) return setDirection(chapter.body, 'ltr');
      keepPageOrder(chapter, book);
      shrinkWide(chapter, host.clientWidth * TEXT_SHARE);
    };
    host.addEventListener('load', onChapter, true);
    this.counts = new PageCounts(book.spine.spineItems);
    this.counts.begin(host.clientWidth, host.clientHeight);
    this.view = this.newRendition();
    // The text was laid out anew, or has settled.
    this.view.on('relocated', () => this.isMoving || this.tell(false));
    this.view.hooks.content.register((chapter: Contents) => this.wireLinks(chapter));
    const obeyMenu = () => {
      const isMuted = muted.value;
      for (const each of this.sounds()) each.muted = isMuted;
    };
    this.view.hooks.content.register(obeyMenu);
    const leaveMenu = effect(obeyMenu);
    signal.addEventListener('abort', () => {
      leaveMenu();
      this.counting?.abort();
      this.view.destroy();
      book.destroy();
    });
  }

  /** Resolves when the first page shows. */
  async open(): Promise<void> {
    await this.view.attachTo(this.host);
    await this.first();
    this.watchSize();
    void this.count();
  }

  first(): Promise<void> {
    return this.goTo(this.book.spine.first()!.index);
  }

  next(): Promise<void> {
    const { page, total } = this.view.location!.start.displayed;
    if (page >= total && this.isAside()) return this.goTo(this.wayBack);
    return this.move(() => arrival(this.view, () => this.view.next()));
  }

  previous(): Promise<void> {
    if (this.view.location!.start.displayed.page === 1 && this.isAside()) return this.goTo(this.wayBack);
    return this.move(async () => {
      const from = this.view.location?.start.index;
      let { start } = await arrival(this.view, () => this.view.prev());
      // A chapter can grow after it was shown; its last page is then further on.
      while (start.index !== from && start.displayed.page < start.displayed.total) {
        ({ start } = await arrival(this.view, () => this.view.next()));
      }
    });
  }

  /** Stops its sounds and films: nobody looks at it. */
  pause(): void {
    for (const each of this.sounds()) each.pause();
  }

  private sounds(): HTMLMediaElement[] {
    return this.view
      .getContents()
      .flatMap(({ document }) => [...document.querySelectorAll<HTMLMediaElement>('audio, video')]);
  }

  /** The library's own way knows no link out of the book, and leaves an empty page where a chapter is missing. */
  private wireLinks({ document, sectionIndex }: Contents): void {
    const follow = (click: MouseEvent) => {
      const link = (click.target as Element).closest('a, area');
      const address = link?.getAttribute('href') ?? link?.getAttributeNS(XLINK, 'href');
      if (!address) return;
      click.preventDefault();
      click.stopPropagation();
      this.follow(address, sectionIndex).catch(reportFailure);
    };
    document.addEventListener('click', follow, true);
  }

  private async follow(link: string, from: number): Promise<void> {
    const chapter = this.book.spine.get(from)!;
    const outside = outsideAddress(link, chapter.url);
    if (outside) return void (await openWebLink(outside));
    const place = placeInBook(this.book, link, chapter);
    if (place === undefined) throw new Error(`The book has no "${link}".`);
    if (chapter.linear) this.wayBack = this.anchor;
    await this.goTo(place);
  }

  private goTo(place?: string | number): Promise<void> {
    return this.move(() => arrival(this.view, () => this.view.display(place)));
  }

  /** The reader looks at a chapter outside the reading order, to which only links lead. */
  private isAside(): boolean {
    return !this.book.spine.get(this.view.location!.start.index)!.linear;
  }

  private async move(step: () => Promise<unknown>): Promise<void> {
    if (this.isMoving) return;
    this.isMoving = true;
    try {
      await step();
    } catch (error) {
      // The reader has left meanwhile.
      if (this.signal.aborted) return;
      throw error;
    } finally {
      this.isMoving = false;
    }
    this.anchor = beginningOfPage(this.view, this.host);
    this.tell(true);
  }

  private tell(isTurn: boolean): void {
    if (!this.view.location || this.signal.aborted) return;
    const { start } = this.view.location;
    this.counts.set(start.index, start.displayed.total);
    const page = this.counts.sum(start.index) + start.displayed.page;
    const isNumbered = this.book.spine.get(start.index)!.linear! && !this.counts.missing(start.index).length;
    const total = this.counts.missing().length ? 0 : this.counts.sum();
    // In vertical text the library says so one page too early.
    const isLast = start.index === this.book.spine.last()!.index && start.displayed.page >= start.displayed.total;
    this.onPlace({ page, isNumbered, total, isLast }, isTurn);
  }

  /** The library knows only the pages of the chapter that it shows: each chapter is laid out once, unseen. */
  private async count(): Promise<void> {
    this.counting?.abort();
    const { signal } = (this.counting = new AbortController());
    const box = this.host.appendChild(document.createElement('div'));
    // The library's views make themselves visible, whatever is said of the box.
    box.style.cssText = 'position: absolute; top: 0; opacity: 0; pointer-events: none';
    box.inert = true;
    const ruler = this.newRendition();
    // Each rendition adds a hook to the book, which would outlive it and then fail at every chapter.
    const { content: hooks } = this.book.spine.hooks;
    hooks.deregister(hooks.list().at(-1)!);
    signal.addEventListener('abort', () => {
      ruler.destroy();
      box.remove();
    });
    await ruler.attachTo(box);
    for (const chapter of this.counts.missing()) {
      const section = this.book.spine.get(chapter)!;
      const layOut = async () => {
        await section.load((...file) => this.book.load(...file));
        // Its pictures needn't be unpacked to know that.
        return isOnePage(section) ? undefined : arrival(ruler, () => ruler.display(chapter));
      };
      const at = await layOut().catch(() => undefined);
      if (signal.aborted) return;
      section.unload();
      this.counts.set(chapter, at?.start.displayed.total ?? 1);
    }
    this.counting.abort();
    if (!this.isMoving) this.tell(false);
  }

  private watchSize(): void {
    let restTime: number | undefined;
    const reflow = async () => {
      const { clientWidth: width, clientHeight: height } = this.host;
      // Behind the end page the book has no size.
      if (!width || (width === this.view.settings.width && height === this.view.settings.height)) return;
      this.counting?.abort();
      this.counts.begin(width, height);
      await arrival(this.view, async () => this.view.resize(width, height, this.anchor));
      void this.count();
    };
    const observer = new ResizeObserver(() => {
      clearTimeout(restTime);
      restTime = window.setTimeout(reflow, RESIZE_REST);
    });
    observer.observe(this.host);
    this.signal.addEventListener('abort', () => {
      observer.disconnect();
      clearTimeout(restTime);
    });
  }

  private newRendition(): Rendition {
    const { clientWidth: width, clientHeight: height } = this.host;
    // A book may ask for two pages side by side; no screen is wide enough to grant it.
    const singlePages = { spread: 'none', minSpreadWidth: Infinity, flow: 'paginated', layout: 'reflowable' };
    return new Rendition(this.book, { width, height, ...singlePages, allowScriptedContent: false });
  }
}

/**
 * The columns of a chapter run as its text does, but the library turns them as the whole book says, and many a book from
 * right to left says nothing. Its pages would come last to first.
 */
function keepPageOrder({ documentElement: root, body }: Document, { packaging: { metadata } }: Book): void {
  // Lines that run from top to bottom have their pages below each other.
  const isVertical = getComputedStyle(body).writingMode.startsWith('vertical');
  const direction = (!isVertical && metadata.direction) || 'ltr';
  // Chapters of such a book needn't repeat it.
  if (direction === 'rtl') root.style.direction = direction;
  setDirection(body, direction);
}

/** Browsers take the direction of a page from its body. What is in there runs on as it did. */
function setDirection(body: HTMLElement, direction: string): void {
  if (getComputedStyle(body).direction === direction) return;
  const parts = Array.from(body.children as HTMLCollectionOf<HTMLElement>);
  const directions = parts.map((part) => getComputedStyle(part).direction);
  body.parentElement!.style.direction = body.style.direction = direction;
  parts.forEach((part, i) => (part.style.direction = directions[i]));
}

/** Styles alone don't keep tables and formulas in their page. The frame of a chapter that was just loaded has no width. */
function shrinkWide({ body }: Document, width: number): void {
  const wide = Array.from(body.querySelectorAll<HTMLElement>('table:not(table table), math:not(table math)'));
  // All before the first one changes, or each would have the whole chapter laid out anew.
  const shares = wide.map((element) => width / Math.max(element.scrollWidth, element.getBoundingClientRect().width));
  for (const [i, element] of wide.entries()) {
    if (shares[i] >= 1) continue;
    const isTable = element.matches('table');
    element.style.zoom = String(isTable ? Math.max(shares[i], SMALLEST_TABLE) : shares[i]);
    if (isTable && shares[i] < SMALLEST_TABLE) element.style.overflowWrap = 'anywhere';
  }
}

/** Where a view stands after a step. The step's own promise resolves before that is known, and the library may never tell. */
async function arrival(view: Rendition, step: () => Promise<unknown>): Promise<Location> {
  const wait = new AbortController();
  try {
    return await new Promise((resolve, reject) => {
      onStandstill(PATIENCE, () => reject(new Error('The page does not come.')), wait.signal);
      step().then(() => wait.signal.aborted || view.on('relocated', resolve), reject);
      wait.signal.addEventListener('abort', () => view.off('relocated', resolve));
    });
  } finally {
    wait.abort();
  }
}
