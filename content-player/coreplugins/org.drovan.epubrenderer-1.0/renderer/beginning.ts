import type { Rendition } from '@likecoin/epub-ts';

/**
 * Where the page that shows begins, for the library to find it again in another layout. By itself it looks for text alone,
 * and so names another page when this one holds only a picture.
 */
export function beginningOfPage(view: Rendition, host: HTMLElement): string | undefined {
  const text = view.location?.start.cfi;
  const [chapter] = view.getContents();
  const frame = chapter?.window.frameElement?.getBoundingClientRect();
  if (!text || !chapter || !frame) return text;
  const page = host.getBoundingClientRect();
  const isOnPage = ({ left, top }: { left: number; top: number }) =>
    frame.left + left >= page.left &&
    frame.left + left < page.right &&
    frame.top + top >= page.top &&
    frame.top + top < page.bottom;
  if (isOnPage(chapter.locationOf(text))) return text;
  const pictures = [...chapter.document.querySelectorAll('img, svg')];
  const picture = pictures.find((each) => isOnPage(each.getBoundingClientRect()));
  return picture ? chapter.cfiFromNode(picture) : text;
}
