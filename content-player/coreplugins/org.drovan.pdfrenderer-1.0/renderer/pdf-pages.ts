// The legacy build runs on the older browsers of cheap phones. The viewer needs the library to be loaded before it.
import {
  AnnotationEditorType,
  AnnotationMode,
  getDocument,
  GlobalWorkerOptions,
} from 'pdfjs-dist/legacy/build/pdf.mjs';
import { EventBus, PDFViewer } from 'pdfjs-dist/legacy/web/pdf_viewer.mjs';

const DEFAULT_SCALE_VALUE = 'auto';

interface PageEvent {
  pageNumber: number;
  error?: unknown;
}

/** The pages of one document, drawn one below the other into the first child of a scrolling container. */
export class PdfPages {
  private readonly events = new EventBus();
  private readonly viewer: PDFViewer;

  /** `signal` ends the load and frees the document and its worker. `onLost` is told of a page that could not be drawn. */
  constructor(
    private readonly container: HTMLDivElement,
    private readonly signal: AbortSignal,
    private readonly onLost: (page: number) => void,
  ) {
    const options = {
      container,
      eventBus: this.events,
      abortSignal: signal,
      textLayerMode: 0,
      annotationMode: AnnotationMode.ENABLE,
      annotationEditorMode: AnnotationEditorType.DISABLE,
      enableAutoLinking: false,
      // Zooms by style only: nothing is drawn again.
      maxCanvasPixels: 0,
    };
    this.viewer = new PDFViewer(options);
  }

  /** Resolves when the pages are laid out. `libraries` is the folder of the worker and the files that it may ask for. */
  load(url: string, libraries: string): Promise<void> {
    GlobalWorkerOptions.workerSrc = `${libraries}pdf.worker.min.js`;
    const loading = getDocument({
      url,
      // Only the parts that are looked at are fetched.
      disableAutoFetch: true,
      disableStream: true,
      cMapUrl: `${libraries}cmaps/`,
      standardFontDataUrl: `${libraries}standard_fonts/`,
      wasmUrl: `${libraries}wasm/`,
      iccUrl: `${libraries}iccs/`,
    });
    this.signal.addEventListener('abort', () => {
      this.viewer.setDocument(null as never);
      void loading.destroy();
    });
    return loading.promise.then((document) => {
      this.signal.throwIfAborted();
      return new Promise<void>((resolve, reject) => {
        this.events.on('pagesinit', () => {
          this.fitToWidth();
          resolve();
        });
        this.viewer.setDocument(document);
        this.viewer.pagesPromise?.catch(reject);
        const lose = (page: number) => this.signal.aborted || this.onLost(page);
        this.events.on('pagerendered', ({ pageNumber, error }: PageEvent) => error && lose(pageNumber));
        // Of a page that it can't even read, the viewer tells nobody.
        this.events.on('pagechanging', ({ pageNumber }: PageEvent) => {
          document.getPage(pageNumber).catch(() => lose(pageNumber));
        });
      });
    });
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

  zoom(step: (scale: number) => number): void {
    if (this.count) this.viewer.currentScale = step(this.viewer.currentScale);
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
    this.signal.addEventListener('abort', () => observer.disconnect());
  }
}
