/*
 * Collects vector figures into layers of path and paint, and replays them on a canvas context.
 * Drawing adds a layer or extends the last, widens the bounds and reports the change; painting and
 * hit testing then walk the same layers. Both set the pen through one function, so a stroke is hit
 * at the width at which it is painted.
 */
import { boxAround, cornersOf, isInside, measuringContext, type Figure, type Point, type Rect } from './figures';
import { Leaf } from './node';

export interface Paint {
  fill?: string;
  stroke?: string;
  /** 1 by default. */
  strokeWidth?: number;
  roundCaps?: boolean;
}

/**
 * Filled figures never merge: in one path, overlapping areas could cancel out, and outlines would
 * all come after the fills.
 */
const isSamePen = (a: Paint, b: Paint) =>
  !a.fill && !b.fill && a.stroke === b.stroke && a.strokeWidth === b.strokeWidth && a.roundCaps === b.roundCaps;

function takePen(context: CanvasPathDrawingStyles, { strokeWidth, roundCaps }: Paint): void {
  // A width of 0 also becomes 1, since a canvas ignores 0 and would keep the previous pen's width.
  context.lineWidth = strokeWidth || 1;
  context.lineCap = roundCaps ? 'round' : 'butt';
  context.lineJoin = roundCaps ? 'round' : 'miter';
}

/** Figures, painted in the order in which they were drawn. */
export class ShapeNode extends Leaf {
  private layers: { path: Path2D; paint: Paint }[] = [];
  private bounds?: Rect;

  draw({ path, bounds }: Figure, paint: Paint): this {
    // Only the last layer may grow; joining an earlier one would change what covers what.
    const last = this.layers.at(-1);
    // The thousands of strokes of a scribble stay one path.
    if (last && isSamePen(last.paint, paint)) last.path.addPath(path);
    else this.layers.push({ path: new Path2D(path), paint });
    this.bounds = boxAround([bounds, this.bounds ?? bounds].flatMap(cornersOf));
    this.changed();
    return this;
  }

  clear(): this {
    this.layers = [];
    this.bounds = undefined;
    this.changed();
    return this;
  }

  getBounds(): Rect | undefined {
    return this.bounds;
  }

  protected paint(context: CanvasRenderingContext2D): void {
    const { shadowColor } = context;
    for (const { path, paint } of this.layers) {
      if (paint.fill) {
        context.fillStyle = paint.fill;
        context.fill(path);
      }
      if (!paint.stroke) continue;
      takePen(context, paint);
      context.strokeStyle = paint.stroke;
      // The outline's shadow would fall on the fill.
      if (paint.fill) context.shadowColor = 'transparent';
      context.stroke(path);
      // Restored so that the next layer's fill casts its shadow again.
      if (paint.fill) context.shadowColor = shadowColor;
    }
  }

  protected paints(point: Point): boolean {
    const context = measuringContext();
    return this.layers.some((layer) => {
      if (layer.paint.fill && isInside(layer, point)) return true;
      // Must precede the stroke test, which measures with the context's current pen.
      takePen(context, layer.paint);
      return !!layer.paint.stroke && context.isPointInStroke(layer.path, point.x, point.y);
    });
  }

  protected copy(): ShapeNode {
    const copy = new ShapeNode();
    // Paths are cloned because later strokes extend them in place.
    copy.layers = this.layers.map(({ path, paint }) => ({ path: new Path2D(path), paint }));
    copy.bounds = this.bounds;
    return copy;
  }
}
