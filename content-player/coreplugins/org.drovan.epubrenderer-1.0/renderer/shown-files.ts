import type { Archive } from '@likecoin/epub-ts';
import { isEndless } from '@platform/player/drawing';
import { openSmaller, pixelsSeen, sizeOf } from '../../../core/seen-pixels';
import { outsideAddress, pathInBook } from './addresses';

/** Names of files, as style sheets write them. */
const IN_STYLES = /(url\(\s*|@import\s+)("[^"]*"|'[^']*'|[^"')\s]+(?=\s*\)))/g;

/**
 * The pictures, sounds and style sheets of a chapter. They are unpacked and have an address in memory for as long as the
 * chapter is open: a picture book can be larger than the memory of a cheap phone.
 */
export class ShownFiles {
  private readonly addresses = new Map<string, string | undefined>();

  constructor(
    private readonly archive: Archive,
    private readonly signal: AbortSignal,
  ) {}

  /** Puts addresses where a chapter names its files. `url` is the chapter's own. */
  async link(chapter: Element, url: string): Promise<void> {
    // Of several kinds and sizes of a picture, one is enough.
    for (const other of chapter.querySelectorAll('picture > source')) other.remove();
    for (const element of chapter.querySelectorAll('[src]:not(script), [poster], [data], link, image, use')) {
      element.removeAttribute('srcset');
      for (const attribute of element.attributes) {
        if (!/^(src|poster|data|(xlink:)?href)$/.test(attribute.name)) continue;
        attribute.value = (await this.addressOf(attribute.value, url)) ?? attribute.value;
      }
    }
    for (const element of chapter.querySelectorAll('[style*="url("]')) {
      element.setAttribute('style', await this.linkStyles(element.getAttribute('style')!, url));
    }
    for (const sheet of chapter.querySelectorAll('style')) {
      sheet.textContent = await this.linkStyles(sheet.textContent, url);
    }
  }

  /**
   * Has a linked chapter show its pictures in no more pixels than the screen has. Browsers hold those of each page that was
   * seen, until the phone has no memory left.
   */
  async fitPictures(chapter: Element): Promise<void> {
    for (const picture of chapter.querySelectorAll('img[src^="blob:"]')) {
      // What can't be opened is left as it is.
      const smaller = await smallerSource(picture.getAttribute('src')!).catch(() => undefined);
      if (!smaller) continue;
      picture.setAttribute('srcset', `${this.addressFor(smaller.file)} ${smaller.density}x`);
      // Browsers would choose this one, for its density.
      picture.removeAttribute('src');
    }
  }

  private async linkStyles(text: string, url: string): Promise<string> {
    const links = new Map<string, string>();
    for (const [, , quoted] of text.matchAll(IN_STYLES)) {
      const address = await this.addressOf(quoted.replace(/^["']|["']$/g, ''), url);
      if (address) links.set(quoted, `"${address}"`);
    }
    return text.replace(IN_STYLES, (_, before: string, quoted: string) => before + (links.get(quoted) ?? quoted));
  }

  private async addressOf(link: string, from: string): Promise<string | undefined> {
    if (link.startsWith('#') || outsideAddress(link, from)) return undefined;
    const { path, hash } = pathInBook(link, from);
    if (!this.addresses.has(path)) {
      // A style sheet may lead back to itself.
      this.addresses.set(path, undefined);
      const address = await this.unpack(path).catch((error) => console.error(`"${path}" can't be shown`, error));
      this.addresses.set(path, address ?? undefined);
    }
    const address = this.addresses.get(path);
    return address && address + hash;
  }

  private async unpack(path: string): Promise<string | undefined> {
    const url = encodeURI(path);
    let file = await this.archive.getBlob(url);
    // No chapter shows another one.
    if (!file || /html/.test(file.type)) return undefined;
    const { type } = file;
    if (type === 'text/css') {
      const text = await this.archive.getText(url);
      file = new Blob([await this.linkStyles(text!, url)], { type });
    }
    // It would keep the whole app from answering.
    if (type.startsWith('image/svg') && isEndless(await file.text())) return undefined;
    return this.addressFor(file);
  }

  private addressFor(file: Blob): string | undefined {
    if (this.signal.aborted) return undefined;
    const address = URL.createObjectURL(file);
    this.signal.addEventListener('abort', () => URL.revokeObjectURL(address));
    return address;
  }
}

/** By its density, the browser gives a picture the size that it had. */
async function smallerSource(address: string): Promise<{ file: Blob; density: number } | undefined> {
  const file = await (await fetch(address)).blob();
  // Others may move.
  if (!/^image\/(jpeg|png)$/.test(file.type)) return undefined;
  const size = await sizeOf(file);
  const seen = pixelsSeen(size);
  if (!seen) return undefined;
  const bitmap = await openSmaller(file, seen);
  const canvas = new OffscreenCanvas(seen.width, seen.height);
  canvas.getContext('2d')!.drawImage(bitmap, 0, 0);
  bitmap.close();
  const type = file.type === 'image/png' ? 'image/webp' : file.type;
  return { file: await canvas.convertToBlob({ type, quality: 0.9 }), density: seen.width / size.width };
}
