import { imageDimensionsFromStream } from 'image-dimensions';
import { isEndless } from '../player/drawing';

/** Of no use on a phone, and four bytes of memory each. */
const MOST_PIXELS = 50e6;
/** A photo may say a good deal of itself before it comes to its size. */
const HEAD = 2 ** 20;

/**
 * Whether a browser would choke on the picture: a file of some kilobytes can unfold to half a gigabyte, and as the icon of a
 * download it would keep its list from opening, where it could be deleted.
 */
export async function isOversized(picture: Blob, type: string): Promise<boolean> {
  if (type === 'image/svg+xml') return isEndless(await picture.text());
  const size = await imageDimensionsFromStream(picture.slice(0, HEAD).stream()).catch(() => undefined);
  return !!size && size.width * size.height > MOST_PIXELS;
}
