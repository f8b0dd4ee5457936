import { signal } from '@preact/signals';
import { render } from 'preact';
import { EventBus } from '../../../core/event-bus';
import { GlobalContext } from '../../../core/global-context';
import { content, nowInSeconds, PLAYER_STAGE_START_TIME } from '../../../core/state';
import { openInBrowser } from '../../../host/app-window';
import { isInApp } from '../../../host/page';
import { BaseLauncher } from '../../../player/base-launcher';
import { addStyles } from '../../../player/view';
import { TelemetryService } from '../../../telemetry/telemetry-service';
import { contentAddress } from '../../media/content-address';
import manifest from '../manifest.json';
import { messageOf, PdfPages } from './pdf-pages';
import { PdfView } from './pdf-view';
import css from './pdf.css?inline';
import { watchPinch, zoomedIn, zoomedOut } from './zoom';

export { showDocument } from './show-document';

/** The page id of those events that belong to no single page. */
const NO_PAGE = '0';
const SCROLL_REST = 50;

const inMegabytes = (bytes: number) => (bytes / 1e6).toFixed(1);

/** Shows a PDF as one scrolling column of pages. */
export default class PdfLauncher extends BaseLauncher {
  override readonly _constants = {
    mimeType: manifest.mimeTypes,
    events: { launchEvent: 'renderer:launch:pdf' },
  } as const;
  override enableHeartBeatEvent = true;
  override heartBeatData = { stageId: NO_PAGE };

  private pages?: PdfPages;
  /** Ends all that belongs to the document that is open. */
  private reading?: AbortController;
  /** A replay adds to the pages seen; another document or reader begins anew. */
  private seen: { identifier?: string; reader?: string; pages: Set<number> } = { pages: new Set() };
  private readonly state = signal<'loading' | 'shown' | 'failed'>('loading');
  /** How much of the document has come. */
  private readonly progress = signal('');
  private readonly total = signal(0);
  private readonly pageBox = signal('');

  override initLauncher(): void {
    addStyles(css);
    EventBus.on(this._constants.events.launchEvent, () => this.start());
    EventBus.on('nextClick', () => this.nextNavigation());
    EventBus.on('previousClick', () => this.previousNavigation());
  }

  override start(): void {
    super.start();
    const { identifier } = content.value;
    const reader = GlobalContext.user.uid;
    if (identifier !== this.seen.identifier || reader !== this.seen.reader) {
      this.seen = { identifier, reader, pages: new Set() };
    }
    const { from, address } = contentAddress();
    // The arrow keys scroll it once it has the focus.
    const reach = { tabIndex: 0, role: 'group', ariaLabel: content.value.name ?? null };
    const block = Object.assign(document.createElement('div'), { className: 'qv-pdf', ...reach });
    this.addToGameArea(block);
    this.renderPDF(from === 'stream' ? address : `${address}?${new Date().getSeconds()}`, block);
  }

  override cleanUp(): void {
    super.cleanUp();
    this.reading?.abort();
    this.pages = undefined;
  }

  override contentProgress(): number {
    return this.progres(this.seen.pages.size, this.total.value);
  }

  nextNavigation(): void {
    if (!this.pages) return;
    const { current, count } = this.pages;
    TelemetryService.navigate(String(current), String(current + 1));
    if (current === count) EventBus.dispatch('renderer:content:end');
    else this.goTo(current + 1);
  }

  previousNavigation(): void {
    if (!this.pages) return;
    const { current } = this.pages;
    TelemetryService.navigate(String(current), String(current - 1));
    this.goTo(current - 1);
  }

  private renderPDF(path: string, block: HTMLDivElement): void {
    const { signal } = (this.reading = new AbortController());
    EventBus.dispatch('renderer:splash:hide');
    this.state.value = 'loading';
    this.total.value = 0;
    this.progress.value = '';
    render(
      <PdfView
        name={content.value.name}
        state={this.state}
        progress={this.progress}
        total={this.total}
        pageBox={this.pageBox}
        onGo={() => this.jump()}
        onDownload={!isInApp && path ? () => this.download(path) : undefined}
      />,
      block,
    );
    const overlayTime = setTimeout(() => this.enableOverly(), 100);
    signal.addEventListener('abort', () => {
      clearTimeout(overlayTime);
      render(null, block);
    });
    EventBus.dispatch('renderer:navigation:load', { tempName: 'navigationTop' });

    try {
      const onProgress = (loaded: number, total?: number) => {
        const figures = (total ? [loaded, total] : [loaded]).map(inMegabytes);
        // Of a small document they would stay at "0.0" from the first byte to the last.
        if (figures.at(-1) !== '0.0') this.progress.value = `${figures.join(' / ')} MB`;
      };
      const onLost = (error: unknown) => signal.aborted || this.fail(error);
      const pages = (this.pages = new PdfPages(block, { signal, onProgress, onLost }));
      pages
        .load(path, this.resource('renderer/libs/'))
        .then(() => signal.aborted || this.show(pages, block, signal), onLost);
    } catch (error) {
      const plugin = { id: manifest.id, ver: manifest.ver, category: 'core' };
      const err = (error as { code?: string }).code;
      TelemetryService.error({ err, errtype: 'CONTENT', stacktrace: '', pageid: 'PDF-renderer', plugin });
      this.fail(error);
    }
  }

  private show(pages: PdfPages, block: HTMLElement, signal: AbortSignal): void {
    this.state.value = 'shown';
    this.total.value = pages.count;
    this.pageBox.value = String(pages.current);
    this.seen.pages.add(pages.current);
    this.onScrollEvents(pages, block, signal);
    watchPinch(block, (isOpening, x, y) => pages.zoom(isOpening ? zoomedIn : zoomedOut, x, y), signal);
  }

  private fail(cause: unknown): void {
    if (this.state.value === 'loading') this.state.value = 'failed';
    this.throwError(new Error(messageOf(cause), { cause }));
  }

  private enableOverly(): void {
    EventBus.dispatch('renderer:overlay:show');
    EventBus.dispatch('renderer:stagereload:hide');
  }

  private onScrollEvents(pages: PdfPages, block: HTMLElement, signal: AbortSignal): void {
    let restTime: number | undefined;
    let wasAtEnd = false;
    let opening: number | undefined = block.scrollTop;
    const follow = (from: number) => {
      // A hidden block has no height, and so would be at its end.
      if (signal.aborted || !block.clientHeight) return;
      this.notePage(pages.current);
      // On a screen with small pixels the offset has a fraction and never quite gets there.
      const isAtEnd = block.clientHeight + block.scrollTop >= block.scrollHeight - 1;
      this.notePassed(from, isAtEnd ? pages.count : pages.current);
      if (isAtEnd && !wasAtEnd) EventBus.dispatch('renderer:content:end');
      wasAtEnd = isAtEnd;
    };
    const onScroll = () => {
      // The viewer has scrolled to its first page by itself.
      if (block.scrollTop === opening) return;
      opening = undefined;
      // The viewer finds its current page in the next frame. After a jump it knows it already, and nothing was passed.
      const from = pages.current;
      requestAnimationFrame(() => follow(from));
      clearTimeout(restTime);
      restTime = window.setTimeout(() => this.logInteractEvent('SCROLL', 'page', '', NO_PAGE), SCROLL_REST);
    };
    block.addEventListener('scroll', onScroll, { signal });
    signal.addEventListener('abort', () => clearTimeout(restTime));
  }

  private notePage(page: number): void {
    const shown = Number(this.pageBox.value);
    this.pageBox.value = String(page);
    if (shown !== page) this.logInteractEvent('TOUCH', shown > page ? 'previous' : 'next', 'TOUCH', String(page));
  }

  /** What a swipe has passed was on the screen, also when the phone was too slow to draw it. */
  private notePassed(from: number, to: number): void {
    for (let page = Math.min(from, to); page <= Math.max(from, to); page++) this.seen.pages.add(page);
  }

  /** Counts the page at once: the next press may come before the scroll event. */
  private goTo(page: number): void {
    if (!this.pages?.count) return;
    this.pages.goTo(page);
    this.seen.pages.add(this.pages.current);
  }

  private jump(): void {
    const typed = this.pageBox.value;
    this.goTo(Math.trunc(Number(typed)));
    const page = (this.pageBox.value = String(this.pages?.current));
    this.logInteractEvent('TOUCH', 'navigate', 'TOUCH', page);
    TelemetryService.navigate(page, typed, { duration: nowInSeconds() - PLAYER_STAGE_START_TIME.value });
  }

  private download(path: string): void {
    void openInBrowser(new URL(path, location.href).href);
    this.logInteractEvent('TOUCH', 'Download', 'TOUCH', NO_PAGE);
  }

  private logInteractEvent(type: string, id: string, extype: string, stageId: string): void {
    PLAYER_STAGE_START_TIME.value = nowInSeconds();
    TelemetryService.interact(type, id, extype, { stageId, subtype: '' });
  }
}
