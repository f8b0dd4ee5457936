import { contains, type Point, type Rect } from './figures';
import { Leaf } from './node';

export type Picture = HTMLImageElement | HTMLCanvasElement | ImageBitmap;

export const isPicture = (asset: unknown): asset is Picture =>
  [HTMLImageElement, HTMLCanvasElement, ImageBitmap].some((kind) => asset instanceof kind);

/** The whole picture; nothing while it loads, or when it is broken. */
export function areaOf(image?: Picture): Rect | undefined {
  const isElement = image instanceof HTMLImageElement;
  if (!image || (isElement && !image.complete)) return undefined;
  const [width, height] = isElement ? [image.naturalWidth, image.naturalHeight] : [image.width, image.height];
  return width && height ? { x: 0, y: 0, width, height } : undefined;
}

function isPainted(image: Picture, { x, y }: Point): boolean {
  const context = new OffscreenCanvas(1, 1).getContext('2d', { willReadFrequently: true })!;
  try {
    context.drawImage(image, -Math.floor(x), -Math.floor(y));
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
    if (!area || !this.image) return;
    context.drawImage(this.image, area.x, area.y, area.width, area.height, 0, 0, area.width, area.height);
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
