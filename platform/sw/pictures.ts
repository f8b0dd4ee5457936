import { imageDimensionsFromStream } from 'image-dimensions';

/** Of no use on a phone, and four bytes of memory each. */
const MOST_PIXELS = 50e6;
/** A photo may say a good deal of itself before it comes to its size. */
const HEAD = 2 ** 20;

/** A detailed map has some ten thousand. */
const MOST_PARTS = 100_000;

/** Up to the end of the next tag. Of one that begins an element or is one, the attributes; what else there is holds none. */
const TAGS =
  /[^<]*<(?:!--[^]*?-->|!\[CDATA\[[^]*?\]\]>|[!?][^>]*>|(\/)?[\w:.-]+(?=[\s/>])((?:[^<>"']|"[^"]*"|'[^']*')*?)(\/)?>)/gy;
const NAME = /\s(?:id|result)\s*=\s*["']([^"']+)/;
/** Also the other steps of a filter, on which one of its steps works. */
const REFERENCES = /(?:#|\sin2?\s*=\s*["'])([^\s"')]+)/g;
/** A word that stands for tags or for a name would hide them. */
const HIDING = /<!ENTITY\s[^<>"']*["'](?:#|[^"']*[<&])/;

/**
 * Whether a browser would choke on the picture: a file of some kilobytes can unfold to half a gigabyte, and as the icon of a
 * download it would keep its list from opening, where it could be deleted.
 */
export async function isOversized(picture: Blob, type: string): Promise<boolean> {
  if (type === 'image/svg+xml') return isEndless(await picture.text());
  const size = await imageDimensionsFromStream(picture.slice(0, HEAD).stream()).catch(() => undefined);
  return !!size && size.width * size.height > MOST_PIXELS;
}

interface Part {
  /** What it holds, and the names of what it draws once more. */
  links: (Part | string)[];
  size?: number;
}

/** A part of a drawing can repeat others by their names, which do the same: a browser unfolds them while its pages stand still. */
function isEndless(drawing: string): boolean {
  const named = new Map<string, Part>();
  const whole: Part = { links: [] };
  const open = [whole];
  for (const [, isEnd, attributes, isEmpty] of drawing.matchAll(TAGS)) {
    if (isEnd) open.pop();
    if (isEnd || attributes === undefined) continue;
    const part: Part = { links: [...attributes.matchAll(REFERENCES)].map(([, name]) => name) };
    const name = NAME.exec(attributes)?.[1];
    if (name && !named.has(name)) named.set(name, part);
    open.at(-1)?.links.push(part);
    if (!isEmpty) open.push(part);
  }

  const sizeOf = (part?: Part): number => {
    if (!part) return 0;
    if (part.size !== undefined) return part.size;
    // What repeats itself is not drawn.
    part.size = 0;
    const sizes = part.links.map((link) => sizeOf(typeof link === 'string' ? named.get(link) : link));
    return (part.size = sizes.reduce((sum, size) => sum + size, 1));
  };
  try {
    return HIDING.test(drawing) || sizeOf(whole) > MOST_PARTS;
  } catch {
    // One that is nested too deeply to be counted can't be drawn either.
    return true;
  }
}
