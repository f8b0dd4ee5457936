import { contains, type Point, type Rect } from './figures';
import { Leaf } from './node';
import { enlarged, fullSize, heldPart } from './photo';

export type Picture = HTMLImageElement | HTMLCanvasElement | ImageBitmap;

export const isPicture = (asset: unknown): asset is Picture =>
  [HTMLImageElement, HTMLCanvasElement, ImageBitmap].some((kind) => asset instanceof kind);

/** The whole picture; nothing while it loads, or when it is broken. */
export function areaOf(image?: Picture): Rect | undefined {
  const isElement = image instanceof HTMLImageElement;
  if (!image || (isElement && !image.complete)) return undefined;
  const { width, height } = isElement ? { width: image.naturalWidth, height: image.naturalHeight } : fullSize(image);
  return width && height ? { x: 0, y: 0, width, height } : undefined;
}

/** Draws a part of a picture into the corner of a canvas. */
function drawPart(context: CanvasDrawImage, image: Picture, part: Rect): void {
  const { x, y, width, height } = heldPart(image, part);
  context.drawImage(image, x, y, width, height, 0, 0, part.width, part.height);
}

function isPainted(image: Picture, { x, y }: Point): boolean {
  const context = new OffscreenCanvas(1, 1).getContext('2d', { willReadFrequently: true })!;
  try {
    drawPart(context, image, { x: Math.floor(x), y: Math.floor(y), width: 1, height: 1 });
    return context.getImageData(0, 0, 1, 1).data[3] > 0;
  } catch {
    // The pixels of another origin's picture cannot be read: its whole box counts.
    return true;
  }
}

/** A picture at its natural size. It may still be loading, and can be exchanged. */
export class PictureNode extends Leaf {
  private shown?: Picture;

  constructor(image?: Picture) {
    super();
    this.image = image;
  }

  get image(): Picture | undefined {
    return this.shown;
  }

  set image(image: Picture | undefined) {
    this.shown = image;
    if (image instanceof HTMLImageElement && !areaOf(image)) {
      image.addEventListener('load', () => this.changed(), { once: true });
    }
    this.changed();
  }

  getBounds(): Rect | undefined {
    const area = this.shownArea();
    return area && { ...area, x: 0, y: 0 };
  }

  /** The part of the image that shows. */
  protected shownArea(): Rect | undefined {
    return areaOf(this.image);
  }

  protected paint(context: CanvasRenderingContext2D): void {
    const area = this.shownArea();
    const { image } = this;
    if (!area || !image) return;
    drawPart(context, image, area);
    const sharpen = (whole: Picture) => this.image === image && (this.image = whole);
    // Without memory for all of it, it stays as it is.
    enlarged(image, context)?.then(sharpen, () => undefined);
  }

  protected paints({ x, y }: Point): boolean {
    const area = this.shownArea();
    if (!area || !this.image) return false;
    const pixel = { x: area.x + x, y: area.y + y };
    return contains(area, pixel) && isPainted(this.image, pixel);
  }

  protected copy(): PictureNode {
    return new PictureNode(this.image);
  }
}
