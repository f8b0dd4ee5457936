/**
 * Pairs a canvas path with the box it was built from, so that a shape can paint an outline and a
 * node can test hits against the same object. The makers pass through `figure`, which traces the
 * path once and keeps the box beside it. Points and boxes are plain values in the coordinates of
 * whoever made them, and nothing here transforms them.
 */
export interface Point {
  x: number;
  y: number;
}

export interface Rect extends Point {
  width: number;
  height: number;
}

/** An outline, to be painted by a shape or to serve as a hit area. */
export interface Figure {
  readonly path: Path2D;
  readonly bounds: Rect;
}

function figure(bounds: Rect, trace: (path: Path2D) => void): Figure {
  const path = new Path2D();
  trace(path);
  return { path, bounds };
}

/** The smallest box around these points. */
export function boxAround(points: readonly Point[]): Rect {
  // Points (2, 5) and (8, 1) give x 2, y 1, width 6, height 4. An empty list gives a corner at
  // Infinity and sizes of -Infinity.
  const [xs, ys] = [points.map(({ x }) => x), points.map(({ y }) => y)];
  const [x, y] = [Math.min(...xs), Math.min(...ys)];
  return { x, y, width: Math.max(...xs) - x, height: Math.max(...ys) - y };
}

export const cornersOf = ({ x, y, width, height }: Rect): Point[] => [
  { x, y },
  { x: x + width, y },
  { x: x + width, y: y + height },
  { x, y: y + height },
];

export const middleOf = ({ x, y, width, height }: Rect): Point => ({ x: x + width / 2, y: y + height / 2 });

/**
 * The right and bottom edges lie outside: a box from 0 with width 10 holds 9.9 but not 10, so
 * boxes side by side don't share a point.
 */
export const contains = (box: Rect, { x, y }: Point): boolean =>
  x >= box.x && x < box.x + box.width && y >= box.y && y < box.y + box.height;

export const rect = (x: number, y: number, width: number, height: number): Figure =>
  figure({ x, y, width, height }, (path) => path.rect(x, y, width, height));

/**
 * A negative radius would make the path's `roundRect` throw.
 */
export const roundRect = (x: number, y: number, width: number, height: number, radius: number): Figure =>
  figure({ x, y, width, height }, (path) => path.roundRect(x, y, width, height, Math.max(radius, 0)));

/** The ellipse inside this box. */
export const ellipse = (x: number, y: number, width: number, height: number): Figure =>
  figure({ x, y, width, height }, (path) =>
    path.ellipse(x + width / 2, y + height / 2, Math.abs(width / 2), Math.abs(height / 2), 0, 0, 2 * Math.PI),
  );

export const circle = (centreX: number, centreY: number, radius: number): Figure =>
  ellipse(centreX - radius, centreY - radius, 2 * radius, 2 * radius);

/** Straight lines from point to point. */
export const lines = (points: readonly Point[]): Figure =>
  figure(boxAround(points), (path) => points.forEach(({ x, y }) => path.lineTo(x, y)));

export function polygon(points: readonly Point[]): Figure {
  const outline = lines(points);
  // The closing side joins two points that are already in the box, so the bounds still hold.
  outline.path.closePath();
  return outline;
}

/**
 * Made at the first call, then shared: state that one caller sets on it is there for the next.
 */
let scratch: OffscreenCanvasRenderingContext2D | undefined;

/** A context that is never shown, for measuring texts and testing paths. */
export const measuringContext = () => (scratch ??= new OffscreenCanvas(1, 1).getContext('2d')!);

export const isInside = ({ path }: Pick<Figure, 'path'>, { x, y }: Point): boolean =>
  measuringContext().isPointInPath(path, x, y);
