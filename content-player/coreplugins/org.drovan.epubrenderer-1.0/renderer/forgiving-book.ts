import { Archive, Book } from '@likecoin/epub-ts';
import { asAddress } from './addresses';
import { PackedFiles, type PartedFile } from './packed-files';

/** Reads books over whose texts and lists of files the library would stumble, and of each only what is looked at. */
export class ForgivingBook extends Book {
  constructor(private readonly file: PartedFile) {
    // It would unpack all pictures of the book at once, and hold them.
    super({ replacements: 'none' });
  }

  override unarchive(): ReturnType<Archive['open']> {
    const archive = new ForgivingArchive();
    this.archive = archive;
    return archive.read(this.file);
  }

  override async load(...request: Parameters<Book['load']>): Promise<unknown> {
    const file = await super.load(...request);
    if (file instanceof Document) tidyLists(file);
    return file;
  }
}

/** Reads texts in any encoding, and those with a blank line before the declaration, which no parser of XML allows. */
class ForgivingArchive extends Archive {
  async read(file: PartedFile): ReturnType<Archive['open']> {
    const files = (await PackedFiles.open(file)) as unknown as NonNullable<Archive['zip']>;
    return (this.zip = files);
  }

  override getText(url: string): Promise<string> | undefined {
    const file = this.zip?.file(decodeURIComponent(url.slice(1)));
    return file?.async('uint8array').then((bytes) => decode(bytes).trimStart());
  }
}

function decode(bytes: Uint8Array): string {
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(bytes);
  } catch {
    const head = new TextDecoder('latin1').decode(bytes.subarray(0, 100));
    const byMark = { ÿþ: 'utf-16le', þÿ: 'utf-16be' }[head.slice(0, 2)];
    const [, named] = /encoding=["']([^"']+)/.exec(head) ?? [];
    return new TextDecoder(byMark ?? named).decode(bytes);
  }
}

function tidyLists(file: Document): void {
  for (const attribute of ['full-path', 'href']) {
    for (const entry of file.querySelectorAll(`rootfile[${attribute}], manifest > item[${attribute}]`)) {
      entry.setAttribute(attribute, asAddress(entry.getAttribute(attribute)!));
    }
  }
  // The library waits for the book's outline, which nobody needs here, and waits for ever if it is missing.
  file.querySelector('spine')?.removeAttribute('toc');
  file.querySelector('manifest > item[media-type="application/x-dtbncx+xml"]')?.remove();
  file.querySelector('manifest > item[properties~="nav"]')?.removeAttribute('properties');
  // With this value it would turn chapters instead of pages.
  file.querySelector('spine[page-progression-direction="default"]')?.removeAttribute('page-progression-direction');
}
