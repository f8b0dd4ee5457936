/*
 * Plays an EPUB: a launch event starts the loading, and arrow clicks are obeyed only once a book
 * is open. Moves come back from the book through `arrive`, which updates the `place` signal that
 * the progress bar draws and the set of pages from which progress is reckoned. Each start makes
 * its own abort controller for the loading and the open book; `cleanUp` aborts it, so that a load
 * that finishes late can't show itself.
 */
import { signal, type ReadonlySignal } from '@preact/signals';
import { EventBus } from '../../../core/event-bus';
import { AppLables } from '../../../core/texts';
import { onAppPause } from '../../../host/app-window';
import { BaseLauncher, UNREADABLE } from '../../../player/base-launcher';
import { addStyles, mountView } from '../../../player/view';
import { TelemetryService } from '../../../telemetry/telemetry-service';
import { contentAddress } from '../../media/content-address';
import manifest from '../manifest.json';
import css from './epub.css?inline';
import { loadBook, LockedBookError } from './load-book';
import { PagedBook, type Place } from './paged-book';

const BEGINNING: Place = { page: 1, isNumbered: true, total: 0, isLast: false };

/** Shows an EPUB one page at a time, turned by the overlay's arrows. */
export default class EpubLauncher extends BaseLauncher {
  override readonly _constants = {
    mimeType: manifest.mimeTypes,
    events: { launchEvent: 'renderer:launch:epub' },
  } as const;

  private book?: PagedBook;
  /** Ends all that belongs to the book that is open. */
  private reading?: AbortController;
  private readonly place = signal(BEGINNING);
  /** The pages that the reader has left, and the total in which they are numbered. */
  private seen = { pages: new Set<number>(), total: 0 };
  private removeProgressElements?: () => void;

  override initLauncher(): void {
    addStyles(css);
    EventBus.on(this._constants.events.launchEvent, () => this.start());
    EventBus.on('nextClick', () => this.next());
    EventBus.on('previousClick', () => this.previous());
    onAppPause(() => this.book?.pause());
    EventBus.on('actionContentClose', () => {
      if (this.sleepMode) return;
      this.logTelemetryInteract(this.place.value.page);
      this.removeProgressElements?.();
    });
  }

  override start(): void {
    super.start();
    this.place.value = BEGINNING;
    this.seen = { pages: new Set(), total: 0 };
    const { signal } = (this.reading = new AbortController());
    // Loading that is cut short rejects too. That is no failure to report, so a rejection reaches
    // `fail` only while the signal is unaborted.
    this.renderEpub(contentAddress().address, signal).catch((cause: unknown) => signal.aborted || this.fail(cause));
  }

  override end(): void {
    this.book?.pause();
    this.removeProgressElements?.();
    super.end();
  }

  override cleanUp(): void {
    super.cleanUp();
    this.reading?.abort();
    this.book = undefined;
    this.removeProgressElements?.();
  }

  /** The page that shows counts too. */
  override contentProgress(): number {
    const { page, isNumbered } = this.place.value;
    // Adds to a copy, since the page that shows joins `seen` only when the reader turns away from
    // it. With pages 1 and 2 left, page 3 showing and a total of 10, this passes on 3 and 10.
    const pages = isNumbered ? new Set(this.seen.pages).add(page) : this.seen.pages;
    return this.progres(pages.size, this.seen.total);
  }

  private async renderEpub(url: string, signal: AbortSignal): Promise<void> {
    const block = Object.assign(document.createElement('div'), { className: 'qv-epub' });
    const host = block.appendChild(Object.assign(document.createElement('div'), { className: 'qv-epub-page' }));
    this.addToGameArea(block);
    const loaded = await loadBook(url, signal);
    // No `PagedBook` holds the loaded book yet, so it has to be destroyed here.
    if (signal.aborted) return loaded.destroy();
    const book = new PagedBook(loaded, host, (place, isTurn) => this.arrive(place, isTurn), signal);
    await book.open();
    // The player may have been cleaned up while the book opened. Without this, `book` would be set
    // again and a progress bar mounted for a play that is over.
    signal.throwIfAborted();
    this.book = book;
    this.removeProgressElements = mountView(<Progress place={this.place} />);
    EventBus.dispatch('renderer:splash:hide');
    EventBus.dispatch('renderer:overlay:show');
    EventBus.dispatch('renderer:stagereload:hide');
    EventBus.dispatch('renderer:navigation:load', { tempName: '' });
  }

  private next(): void {
    // Unset until the book is open and again after `cleanUp`; clicks at those times do nothing.
    if (!this.book) return;
    EventBus.dispatch('sceneEnter', this);
    if (this.place.value.isLast) EventBus.dispatch('renderer:content:end');
    else this.book.next().catch((cause: unknown) => this.fail(cause));
  }

  private previous(): void {
    if (!this.book) return;
    EventBus.dispatch('sceneEnter', this);
    this.book.previous().catch((cause: unknown) => this.fail(cause));
  }

  get currentPage(): number {
    return this.place.value.page;
  }

  private arrive(place: Place, isTurn: boolean): void {
    // Read before `place` is overwritten below: the page that is left is what counts as seen and
    // what telemetry names.
    const { page: left, isNumbered } = this.place.value;
    if (isTurn && isNumbered) this.seen.pages.add(left);
    this.place.value = place;
    // A total of 0 leaves `seen` alone, so the former total stays there for converting the page
    // numbers later.
    if (place.total) this.renumberSeen(place.total, isTurn);
    if (!isTurn || place.page === left) return;
    this.logTelemetryInteract(left);
    TelemetryService.navigate(String(left), String(place.page));
  }

  /** A turned phone breaks the same text into other pages: what was read stays the same share of the book. */
  private renumberSeen(total: number, isTurn: boolean): void {
    const { pages, total: former } = this.seen;
    // Takes the middle of a new page and finds the old page that held this spot. From 10 pages to
    // 20, new pages 5 and 6 give 2.25 and 2.75, both rounded up to old page 3, so both count as
    // seen if that one was.
    const wasSeen = (page: number) => pages.has(Math.ceil(((page - 0.5) * former) / total));
    // The first total (`former` is 0) converts nothing: pages left before it was known keep their
    // numbers.
    const isLaidOutAnew = !isTurn && former > 0 && former !== total;
    const all = Array.from({ length: total }, (_, i) => i + 1);
    this.seen = { total, pages: isLaidOutAnew ? new Set(all.filter(wasSeen)) : pages };
  }

  private logTelemetryInteract(page: number): void {
    const empty = { subtype: '', extype: '', id: '', tid: '', uri: '', pos: [], values: [] };
    TelemetryService.interact('TOUCH', '', '', { stageId: String(page), type: 'TOUCH', ...empty });
  }

  private fail(cause: unknown): void {
    const message = cause instanceof LockedBookError ? AppLables.lockedBook : UNREADABLE;
    this.throwError(new Error(message, { cause }));
  }
}

function Progress({ place }: { place: ReadonlySignal<Place> }) {
  // Reading the signal's value here redraws the bar whenever the place changes. Page 3 of 12 fills
  // 25%; without a total the bar stays empty and the page number stands alone.
  const { page, isNumbered, total } = place.value;
  return (
    <div class="qv-epub-progress" role="status">
      <div>
        <div style={{ width: `${isNumbered && total ? (page / total) * 100 : 0}%` }} />
      </div>
      {isNumbered && (total ? AppLables.pageOf.replace('{0}', `${page}`).replace('{1}', `${total}`) : page)}
    </div>
  );
}
