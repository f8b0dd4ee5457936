import { PDFLinkService } from 'pdfjs-dist/legacy/web/pdf_viewer.mjs';
import { openWebLink } from '../../media/open-web-link';

/** Follows the links of a document. */
export class Links extends PDFLinkService {
  /** The references of all pages, where they are known. */
  pages: readonly string[] = [];

  /** To find a page's number, the library would read all pages before it. */
  override async goToDestination(destination: string | unknown[]): Promise<void> {
    const named = typeof destination === 'string';
    const place: unknown[] | null = named ? await this.pdfDocument.getDestination(destination) : destination;
    const { num, gen } = (place?.[0] ?? {}) as { num?: number; gen?: number };
    const index = this.pages.indexOf(`${num} ${gen} R`);
    return super.goToDestination(index < 0 ? destination : place!.with(0, index));
  }

  override addLinkAttributes(link: HTMLAnchorElement, url: string): void {
    Object.assign(link, { href: url, title: url });
    link.onclick = () => {
      void openWebLink(url);
      return false;
    };
  }
}
