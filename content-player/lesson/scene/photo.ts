import { openSmaller, pixelsSeen, sizeOf, type Size } from '../../core/seen-pixels';
import type { Rect } from './figures';

/** A picture that is held in fewer pixels than it has. */
interface Photo extends Size {
  /** Opens it in all its pixels, once. */
  whole: () => Promise<ImageBitmap>;
}

const photos = new WeakMap<Size, Photo>();

/** Where a picture is shown by so much larger than it is held, all its pixels are needed. */
const ENLARGED = 1.05;

let lastTurn: Promise<unknown> = Promise.resolve();

/**
 * Opens a picture in as many pixels as a stage can show of it: a page may have ten photos. `signal` frees it. Rejects for a
 * vector drawing, which has none.
 */
export async function openPicture(file: Blob, signal: AbortSignal): Promise<ImageBitmap> {
  const size = await sizeOf(file);
  const held = pixelsSeen(size);
  const keep = async (opening: Promise<ImageBitmap>) => {
    const bitmap = await opening;
    if (signal.aborted) bitmap.close();
    else signal.addEventListener('abort', () => bitmap.close());
    return bitmap;
  };
  const openWhole = () => keep(createImageBitmap(file));
  if (!held) return openWhole();
  const picture = await inTurn(signal, () => keep(openSmaller(file, held)));
  let whole: Promise<ImageBitmap> | undefined;
  photos.set(picture, { ...size, whole: () => (whole ??= inTurn(signal, openWhole)) });
  return picture;
}

/** The size of the picture itself. Nothing is left of one that was freed. */
export function fullSize(picture: Size): Size {
  return (picture.width && photos.get(picture)) || picture;
}

/** Where a part of the picture itself lies in the pixels that are held. */
export function heldPart(picture: Size, part: Rect): Rect {
  const [across, down] = sharesHeld(picture);
  return { x: part.x * across, y: part.y * down, width: part.width * across, height: part.height * down };
}

/** All the pixels of a picture, if it is being drawn larger than it is held. */
export function enlarged(picture: Size, context: CanvasRenderingContext2D): Promise<ImageBitmap> | undefined {
  const photo = photos.get(picture);
  if (!photo) return undefined;
  const { a, b, c, d } = context.getTransform();
  const [across, down] = sharesHeld(picture);
  return Math.max(Math.hypot(a, b) / across, Math.hypot(c, d) / down) > ENLARGED ? photo.whole() : undefined;
}

function sharesHeld(picture: Size): [across: number, down: number] {
  const { width, height } = photos.get(picture) ?? picture;
  return [picture.width / width, picture.height / height];
}

/** One after the other: each takes all its pixels while it is opened. */
function inTurn<T>(signal: AbortSignal, open: () => Promise<T>): Promise<T> {
  const turn = lastTurn.then(() => {
    signal.throwIfAborted();
    return open();
  });
  lastTurn = turn.catch(() => undefined);
  return turn;
}
