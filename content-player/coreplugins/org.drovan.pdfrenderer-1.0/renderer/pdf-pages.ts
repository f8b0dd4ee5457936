// The legacy build runs on the older browsers of cheap phones. The viewer needs the library to be loaded before it.
import {
  AnnotationEditorType,
  AnnotationMode,
  getDocument,
  GlobalWorkerOptions,
  PasswordException,
  PDFWorker,
  type PDFDocumentLoadingTask,
  type PDFDocumentProxy,
  type PDFPageProxy,
} from 'pdfjs-dist/legacy/build/pdf.mjs';
import { EventBus, PDFViewer, RenderingStates } from 'pdfjs-dist/legacy/web/pdf_viewer.mjs';
import { AppLables } from '../../../core/texts';
import { Links } from './links';
import { showNotes } from './notes';
import { openPdf, type PdfFile, type Reading, type Source } from './pdf-file';
import { toBytes } from './pdf-objects';
import { asSheet, EMPTY_DOCUMENT, lacksPicture, type PageView } from './sheet';

/**
 * In bytes. A picture with more pixels than a page that was scanned for print, such as a camera's photo, is opened in a part of
 * them: it would take some fifty megabytes, for more than can be seen.
 */
const LARGEST_SCAN = 4 * 9_000_000;
const DEFAULT_SCALE_VALUE = 'auto';

type Open = (source: Source) => Promise<PDFDocumentProxy>;

/** What the viewer tells when it has drawn a page. */
interface Drawn {
  source: PageView;
  /** Only what is seen of it was drawn, since all of it is too large. */
  isDetailView: boolean;
  /** It was only stretched. */
  cssTransform: boolean;
  error: unknown;
}

/** The document doesn't bring the letters of its script, and they can't be fetched now. */
class MissingLettersError extends Error {}

/** The library's own files are not on the phone, and can't be fetched now. */
class MissingPartError extends Error {}

/** What the reader is told of an error that keeps a document from opening. */
export function messageOf(cause: unknown): string {
  if (cause instanceof PasswordException) return AppLables.lockedDocument;
  if (cause instanceof MissingLettersError) return AppLables.missingLetters;
  return cause instanceof MissingPartError ? AppLables.missingPart : 'Missing PDF';
}

/** The pages of one document, drawn one below the other into the first child of a scrolling container. */
export class PdfPages {
  private readonly events = new EventBus();
  private readonly links = new Links({ eventBus: this.events, ignoreDestinationZoom: true });
  private readonly viewer: PDFViewer;
  private readonly loading: PDFDocumentLoadingTask[] = [];
  /** The numbers of those pages that can't be read. An empty one stands in for each. */
  private readonly damaged = new Set<number>();

  /** The signal of `reading` ends the load and frees the document and its worker. */
  constructor(
    private readonly container: HTMLDivElement,
    private readonly reading: Reading,
  ) {
    const options = {
      container,
      eventBus: this.events,
      linkService: this.links,
      abortSignal: reading.signal,
      textLayerMode: 0,
      annotationMode: AnnotationMode.ENABLE,
      annotationEditorMode: AnnotationEditorType.DISABLE,
      enableAutoLinking: false,
    };
    this.viewer = new PDFViewer(options);
    this.links.setViewer(this.viewer);
    this.events.on('pagerendered', (drawn: Drawn) => this.afterDrawing(drawn));
    this.events.on('annotationlayerrendered', ({ source }: Drawn) => showNotes(source).catch(console.warn));
  }

  /** Resolves when the pages are laid out. `libraries` is the folder of the worker and the files that it may ask for. */
  async load(url: string, libraries: string): Promise<void> {
    const { signal } = this.reading;
    GlobalWorkerOptions.workerSrc = `${libraries}pdf.worker.min.js`;
    // It gets ready while the file is looked at.
    const worker = new PDFWorker();
    // It fails, too, when the reader has left before it was ready, and nobody waits for it any more.
    worker.promise.catch(() => undefined);
    signal.addEventListener('abort', async () => {
      this.viewer.setDocument(null as never);
      // Emptied before it had the first page, the viewer passes that failure on to a promise that nobody waits for.
      this.viewer._pagesCapability.promise.catch(() => undefined);
      await Promise.all(this.loading.map((each) => each.destroy()));
      worker.destroy();
    });
    const file = await openPdf(url, this.reading);
    await worker.promise.catch((cause) => Promise.reject(new MissingPartError('The worker', { cause })));
    const open: Open = (source) => {
      signal.throwIfAborted();
      const loading = getDocument({
        ...source,
        worker,
        BinaryDataFactory: libraryFiles(this.reading.onLost),
        // Only the parts that are looked at are fetched.
        disableAutoFetch: true,
        disableStream: true,
        canvasMaxAreaInBytes: LARGEST_SCAN,
        cMapUrl: `${libraries}cmaps/`,
        standardFontDataUrl: `${libraries}standard_fonts/`,
        wasmUrl: `${libraries}wasm/`,
        iccUrl: `${libraries}iccs/`,
      });
      this.loading.push(loading);
      return loading.promise;
    };
    const document = await openByTree(file, open);
    signal.throwIfAborted();
    this.preparePages(document, open);
    this.links.pages = file.tree?.pages ?? [];
    this.links.setDocument(document);
    await new Promise<void>((resolve, reject) => {
      this.events.on('pagesinit', resolve);
      this.viewer.setDocument(document);
      this.viewer.pagesPromise?.catch(reject);
    });
    this.fitToWidth();
  }

  get count(): number {
    return this.viewer.pagesCount;
  }

  get current(): number {
    return this.viewer.currentPageNumber;
  }

  /** A page that the document doesn't have is ignored. */
  goTo(page: number): void {
    if (page >= 1 && page <= this.count) this.viewer.currentPageNumber = page;
  }

  /** What lies at this place of the window stays there. */
  zoom(step: (scale: number) => number, x: number, y: number): void {
    const page = document.elementFromPoint(x, y)?.closest('.page') ?? this.viewer.getPageView(this.current - 1).div;
    const before = page.getBoundingClientRect();
    this.viewer.currentScale = step(this.viewer.currentScale);
    const after = page.getBoundingClientRect();
    const growth = after.width / before.width;
    this.container.scrollBy(after.x + (x - before.x) * growth - x, after.y + (y - before.y) * growth - y);
  }

  /** The viewer would show nothing for a page that fails, and draw one that is larger than the first at any size. */
  private preparePages(document: PDFDocumentProxy, open: Open): void {
    const getPage = document.getPage.bind(document);
    let empty: Promise<PDFDocumentProxy> | undefined;
    document.getPage = async (number) => {
      const page = await getPage(number).catch(async (error) => {
        console.warn(`Page ${number} can't be read`, error);
        this.damaged.add(number);
        empty ??= open({ data: toBytes(EMPTY_DOCUMENT) });
        return (await empty).getPage(1);
      });
      const view: PageView | undefined = this.viewer.getPageView(number - 1);
      if (view) view.outputScale = undefined;
      return asSheet(page);
    };
  }

  private afterDrawing({ source, isDetailView, cssTransform, error }: Drawn): void {
    if (!isDetailView && !cssTransform) {
      const isDamaged = error || this.damaged.has(source.id) || lacksPicture(source);
      if (isDamaged) source.div.dataset['damaged'] = AppLables.damagedPage;
      else delete source.div.dataset['damaged'];
      // The library would name it in English.
      delete source.div.dataset['l10nId'];
      source.div.ariaLabel = `${AppLables.page} ${source.id}`;
    }
    // A drawn page takes up to twenty megabytes and its photo some fifty. The viewer would keep ten of them.
    const visible = this.viewer._getVisiblePages() as Partial<Record<'first' | 'last', { id: number }>>;
    const { first = source, last = source } = visible;
    for (const view of this.viewer.getCachedPageViews() as Set<PageView>) {
      const { id, renderingState, pdfPage } = view;
      if (id < first.id - 1 || id > last.id + 1) view.destroy();
      else if (id !== this.current && renderingState === RenderingStates.FINISHED) pdfPage?.cleanup();
    }
    // The page may have another height than the first one, by which it was laid out.
    this.viewer.update();
  }

  /** Now and whenever the phone is turned, until the reader zooms. */
  private fitToWidth(): void {
    this.viewer.currentScaleValue = DEFAULT_SCALE_VALUE;
    let width = this.container.clientWidth;
    const observer = new ResizeObserver(() => {
      const { clientWidth } = this.container;
      if (!clientWidth) return;
      const isFitted = this.viewer.currentScaleValue === DEFAULT_SCALE_VALUE;
      if (isFitted && clientWidth !== width) this.viewer.currentScaleValue = DEFAULT_SCALE_VALUE;
      width = clientWidth;
      this.viewer.update();
    });
    observer.observe(this.container);
    this.reading.signal.addEventListener('abort', () => observer.disconnect());
  }
}

/**
 * The tree names pages that nobody has looked at. One that isn't there, or is none, is taken from the document as it came:
 * there the library reads page by page, and mends what it finds.
 */
async function openByTree({ source, tree }: PdfFile, open: Open): Promise<PDFDocumentProxy> {
  if (!tree) return open(source);
  const document = await open(tree.source);
  const getPage = document.getPage.bind(document);
  let original: Promise<PDFDocumentProxy> | undefined;
  document.getPage = async (number) => {
    const page = await getPage(number).catch(() => undefined);
    if (page && referenceOf(page) === tree.pages[number - 1]) return page;
    original ??= open(source);
    return (await original).getPage(number);
  };
  return document;
}

const referenceOf = ({ ref }: PDFPageProxy) => ref && `${ref.num} ${ref.gen} R`;

/**
 * How the library gets its own files. Without those of a script or of a kind of picture, it would show white pages and say
 * nothing.
 */
const libraryFiles = (onLost: Reading['onLost']) =>
  class {
    constructor(private readonly folders: Record<string, string>) {}

    async fetch({ kind, filename }: { kind: string; filename: string }): Promise<Uint8Array> {
      try {
        const response = await fetch(this.folders[kind] + filename);
        if (!response.ok) throw new Error(`"${filename}" answers ${response.status}.`);
        return new Uint8Array(await response.arrayBuffer());
      } catch (cause) {
        if (kind === 'cMapUrl') onLost(new MissingLettersError(filename, { cause }));
        if (kind === 'wasmUrl') onLost(new MissingPartError(filename, { cause }));
        throw cause;
      }
    }
  };
