/*
 * Draws rectangles, circles, ellipses and polygons into a scene node placed at the element's box.
 * Types with a simple figure are painted directly; the rest become polygons, with points from the
 * table of outlines or from JSON in the element's config. A hotspot takes the same path but
 * without a fill.
 */
import { isRecord } from '../../core/config';
import { dataOf, flagOf, listOf, numberOf, textOf } from '../document/attributes';
import type { BoxRecord, DocumentRecord, ElementRecord, Flag, Numeric } from '../document/types';
import { circle, ellipse, polygon, rect, roundRect, ShapeNode, type Figure, type Point } from '../scene';
import { boxIn, type Box } from './box';
import { Plugin } from './element';
import { shapes } from './outlines';

export interface ShapeRecord extends ElementRecord {
  type?: string;
  fill?: string;
  strokeWidth?: Numeric;
  radius?: Numeric;
  hitArea?: Flag;
  opacity?: Numeric;
  sides?: Numeric;
  corners?: Numeric;
  /** Holds `points` as JSON text. */
  config?: DocumentRecord;
}

/**
 * A shape without a type is a rectangle, and upper case makes no difference.
 */
const typeOf = (data: ShapeRecord) => textOf(data.type).toLowerCase() || 'rect';

function namedFigure(data: ShapeRecord, { w, h }: Box): Figure | undefined {
  switch (typeOf(data)) {
    case 'rect':
      return rect(0, 0, w, h);
    case 'roundrect':
      return roundRect(0, 0, w, h, numberOf(data.radius, 10));
    // Around the element's position, with its whole width as the radius.
    case 'circle':
      return circle(0, 0, w);
    case 'ellipse':
      return ellipse(0, 0, w, h);
    default:
      return undefined;
  }
}

export class ShapePlugin extends Plugin<ShapeRecord, ShapeNode> {
  override _type = 'shape';
  readonly shapes = shapes;

  override initPlugin(data: ShapeRecord): void {
    const box = this.relativeDims();
    this._self = Object.assign(new ShapeNode(), { x: box.x, y: box.y, alpha: numberOf(data.opacity, 1) });
    const figure = namedFigure(data, box);
    // `sides` and `corners` count only from here on, so they have no effect on a type that
    // namedFigure knows.
    if (!figure) return this.drawPolygon(data, box);
    this.paint(figure, data);
    // A rounded rectangle can be tapped in its full box, including the corners that the rounding
    // cuts off.
    if (flagOf(data.hitArea)) this._self.hitArea = typeOf(data) === 'roundrect' ? rect(0, 0, box.w, box.h) : figure;
  }

  /** The outline is the border. */
  override drawBorder(): void {}

  drawPolygon(data: ShapeRecord, box: Box): void {
    // The points are percentages, and boxIn turns them into positions in this box.
    const points = this.getPoints(data);
    if (points?.length) this.paint(polygon(points.map((point) => boxIn(box, point as BoxRecord))), data);
    else console.warn('Unsupported shape', data.type);
  }

  /** In percent of the box. */
  getPoints(data: ShapeRecord): Partial<Point>[] | undefined {
    const type = typeOf(data);
    // Sides win over corners, and both over the type, except for a trapezium. With sides of 5 the
    // key is "5polygon"; with corners of 5 and no sides it is "5star".
    const counted = data.sides ? `${data.sides}polygon` : data.corners ? `${data.corners}star` : type;
    const key = type === 'trapezium' ? type : counted;
    // Checks own keys only, since the type is free text and could match a name that objects
    // inherit.
    if (Object.hasOwn(this.shapes, key)) return this.shapes[key];
    try {
      const config = dataOf(data.config?.__cdata);
      return isRecord(config) ? listOf(config['points']).filter(isRecord) : undefined;
    } catch {
      console.warn('Points array not available');
      return undefined;
    }
  }

  private paint(figure: Figure, data: ShapeRecord): void {
    // The spelling `strokeWidth` wins; the hyphenated one is read when it gives no number.
    const strokeWidth = numberOf(data.strokeWidth) ?? numberOf(data['stroke-width']);
    this._self.draw(figure, { fill: data.fill, stroke: data.stroke, strokeWidth });
  }
}

/** A place to tap that shows nothing, or only its outline. */
export class HotspotPlugin extends ShapePlugin {
  override _type = 'hotspot';

  override initPlugin(data: ShapeRecord): void {
    // Passes on a changed copy, so the lesson's record keeps its own fill.
    super.initPlugin({ ...data, fill: undefined, hitArea: true });
  }
}
