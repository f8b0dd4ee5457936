/*
 * Packs a title page and chapters into an EPUB 3 file, as zip bytes. The title page and the
 * chapters first become one list of XHTML bodies, and the manifest, the reading order and the file
 * names take their numbers from the places in that list. The table of contents is numbered to
 * match, and one wrapper gives it and the texts their head, language and direction.
 */
import { strToU8, zipSync } from 'fflate';
import { escapeHtml } from '../pages';

export interface Book {
  id: string;
  title: string;
  language: string;
  direction: 'ltr' | 'rtl';
  /** An SVG picture. */
  cover: string;
  chapters: { title: string; paragraphs: string[] }[];
}

/**
 * Goes into the head of each page unescaped, so it must stay free of the characters that XML
 * reserves. Being inline, it needs no entry in the manifest.
 */
const STYLE = `body { font: 1.1em/1.6 serif; } h1, h2 { font-family: sans-serif; line-height: 1.3; color: #10788a; }
  h1 { margin: 0.4em 0; font-size: 1.6em; text-align: center; } p { margin: 0 0 0.6em; }
  img { display: block; max-width: 100%; height: 65vh; margin: 0 auto; object-fit: contain; }`;

/** A book of a cover and chapters. Its first entry has to be the type, unpacked. */
export function epub({ id, title, language, direction, cover, chapters }: Book, mtime: string): Uint8Array {
  const name = escapeHtml(title);
  const xhtml = (body: string) =>
    strToU8(`<?xml version="1.0" encoding="utf-8"?>
<html xmlns="http://www.w3.org/1999/xhtml" xmlns:epub="http://www.idpf.org/2007/ops" lang="${language}" xml:lang="${language}" dir="${direction}">
<head><title>${name}</title><style>${STYLE}</style></head>
<body>${body}</body></html>`);
  const texts = [
    `<h1>${name}</h1><img src="picture.svg" alt=""/>`,
    ...chapters.map(
      (chapter) =>
        `<h2>${escapeHtml(chapter.title)}</h2>${chapter.paragraphs.map((text) => `<p>${escapeHtml(text)}</p>`).join('')}`,
    ),
  ];
  const items = texts.map((_, i) => `<item id="text${i}" href="text${i}.xhtml" media-type="application/xhtml+xml"/>`);
  const order = texts.map((_, i) => `<itemref idref="text${i}"/>`);
  // Place 0 among the texts is the title page, so the first chapter, at i = 0, links to
  // text1.xhtml.
  const contents = chapters.map(
    (chapter, i) => `<li><a href="text${i + 1}.xhtml">${escapeHtml(chapter.title)}</a></li>`,
  );
  // The entries keep the order of the object's members, so mimetype has to stay at the top. The
  // package's date is mtime with a Z appended, so mtime must come without a zone of its own.
  return zipSync(
    {
      mimetype: [strToU8('application/epub+zip'), { level: 0 }],
      'META-INF/container.xml': strToU8(
        '<?xml version="1.0"?><container version="1.0" xmlns="urn:oasis:names:tc:opendocument:xmlns:container"><rootfiles><rootfile full-path="book.opf" media-type="application/oebps-package+xml"/></rootfiles></container>',
      ),
      'book.opf': strToU8(`<?xml version="1.0" encoding="utf-8"?>
<package xmlns="http://www.idpf.org/2007/opf" version="3.0" unique-identifier="id">
<metadata xmlns:dc="http://purl.org/dc/elements/1.1/"><dc:identifier id="id">${id}</dc:identifier><dc:title>${name}</dc:title><dc:language>${language}</dc:language><meta property="dcterms:modified">${mtime}Z</meta></metadata>
<manifest><item id="nav" href="nav.xhtml" media-type="application/xhtml+xml" properties="nav"/>${items.join('')}<item id="picture" href="picture.svg" media-type="image/svg+xml" properties="cover-image"/></manifest>
<spine page-progression-direction="${direction}">${order.join('')}</spine></package>`),
      'nav.xhtml': xhtml(`<nav epub:type="toc"><ol>${contents.join('')}</ol></nav>`),
      ...Object.fromEntries(texts.map((text, i) => [`text${i}.xhtml`, xhtml(text)])),
      'picture.svg': strToU8(cover),
    },
    { mtime },
  );
}
