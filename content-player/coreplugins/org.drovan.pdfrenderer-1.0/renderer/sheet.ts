import type { PDFPageProxy } from 'pdfjs-dist/legacy/build/pdf.mjs';

/** What the viewer makes of a page. Its own types know little of it. */
export interface PageView {
  id: number;
  div: HTMLElement;
  canvas: HTMLCanvasElement | null;
  pdfPage: PDFPageProxy | null;
  renderingState: number;
  /** How its pixels are spread, once that is known. */
  outputScale?: object;
  /** Lets go of all that was drawn. */
  destroy(): void;
}

/** Of a sheet of paper, in points. */
const WIDTH = 595;

/** A document of one white page. */
export const EMPTY_DOCUMENT = `%PDF-1.7
1 0 obj <</Type/Catalog/Pages 2 0 R>> endobj
2 0 obj <</Type/Pages/Count 1/Kids[3 0 R]>> endobj
3 0 obj <</Type/Page/Parent 2 0 R/MediaBox[0 0 ${WIDTH} 842]>> endobj
trailer <</Root 1 0 R>>`;

/**
 * A point may be a pixel of a photo here and a part of a poster there, in one document too. So every page is shown as wide
 * as a sheet of paper: it fits the screen, and the steps of the zoom suit it.
 */
export function asSheet(page: PDFPageProxy): PDFPageProxy {
  const { width } = page.getViewport({ scale: 1 });
  return Object.defineProperty(page, 'userUnit', { value: (page.userUnit * WIDTH) / width, configurable: true });
}

/** Whether a picture could not be read and nothing else is on the page, as happens to scans. */
export function lacksPicture({ canvas, pdfPage }: PageView): boolean {
  if (!canvas || !pdfPage || ![...pdfPage.objs].some(([, picture]) => !picture)) return false;
  const sample = new OffscreenCanvas(32, 32).getContext('2d')!;
  sample.imageSmoothingQuality = 'high';
  sample.drawImage(canvas, 0, 0, 32, 32);
  return sample.getImageData(0, 0, 32, 32).data.every((value) => value === 255);
}
