import { PDFLinkService } from 'pdfjs-dist/legacy/web/pdf_viewer.mjs';
import { openWebLink } from '../../media/open-web-link';

/** Where a destination says how high on the page it lies. */
const HEIGHT_AT: Record<string, number> = { XYZ: 3, FitH: 2, FitBH: 2, FitR: 5 };

/** Follows the links of a document. */
export class Links extends PDFLinkService {
  /** The references of all pages, where they are known. */
  pages: readonly string[] = [];

  /** To find a page's number, the library would read all pages before it. */
  override async goToDestination(destination: string | unknown[]): Promise<void> {
    const named = typeof destination === 'string';
    let place: unknown[] | null = named ? await this.pdfDocument.getDestination(destination) : destination;
    const kind = place?.[1] as { name: string } | undefined;
    // Without a height it is the page's head. The library would look for that by the size that the page is shown in.
    if (place && kind && typeof place[HEIGHT_AT[kind.name]] !== 'number') place = [place[0], { name: 'Fit' }];
    const { num, gen } = (place?.[0] ?? {}) as { num?: number; gen?: number };
    const index = this.pages.indexOf(`${num} ${gen} R`);
    return super.goToDestination(place && index >= 0 ? place.with(0, index) : (place ?? destination));
  }

  override addLinkAttributes(link: HTMLAnchorElement, url: string): void {
    Object.assign(link, { href: url, title: url });
    link.onclick = () => {
      void openWebLink(url);
      return false;
    };
  }
}
