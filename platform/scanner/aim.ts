import type { Code } from './decoder';

/** Of a code's side: a spot that lies on a code has about as much ink as all of it, and one on printed text has less. */
const SPOT = 0.28;

/** A code that was read, and whether a nearer one may not be readable yet. */
export interface Aim {
  text: string;
  isUnsure: boolean;
}

/**
 * Books print their codes side by side: the one nearest to the middle counts, if its own middle is in the frame, which
 * reaches so far from there.
 */
export function aimedAt(codes: Code[], picture: ImageData, reach: number): Aim | undefined {
  const middle = picture.width / 2;
  const away = ({ x, y }: Code) => Math.hypot(x - middle, y - middle);
  const [nearest] = codes
    .filter(({ x, y }) => Math.max(Math.abs(x - middle), Math.abs(y - middle)) <= reach)
    .sort((a, b) => away(a) - away(b));
  return nearest && { text: nearest.text, isUnsure: hidesAnother(picture, away(nearest), nearest, codes) };
}

/**
 * Whether something as dark as this code lies nearer to the middle than `distance`, on none of those that were read. Blur and
 * glare may keep another code from being found at all, but not from being dark.
 */
function hidesAnother(picture: ImageData, distance: number, { x, y, side }: Code, codes: Code[]): boolean {
  const middle = picture.width / 2;
  const spot = side * SPOT;
  const isRead = (left: number, top: number) =>
    codes.some((code) => Math.hypot(left - code.x, top - code.y) < (code.side + spot) * Math.SQRT1_2);
  // The largest square that lies on the code however it is turned.
  const { mean, deviation } = brightness(picture, x, y, side * Math.SQRT1_2);
  for (let down = -distance; down <= distance; down += spot / 2) {
    for (let right = -distance; right <= distance; right += spot / 2) {
      const [left, top] = [middle + right, middle + down];
      if (Math.hypot(right, down) > distance || isRead(left, top)) continue;
      if (brightness(picture, left, top, spot).mean < mean + deviation / 2) return true;
    }
  }
  return false;
}

/** Of a square around this place, by every second pixel. */
function brightness({ data, width, height }: ImageData, x: number, y: number, side: number) {
  let [count, sum, squares] = [0, 0, 0];
  const within = (value: number, limit: number) => Math.min(limit, Math.max(0, Math.round(value)));
  const [right, bottom] = [within(x + side / 2, width), within(y + side / 2, height)];
  for (let row = within(y - side / 2, height); row < bottom; row += 2) {
    for (let column = within(x - side / 2, width); column < right; column += 2) {
      // Green is what the eye calls bright.
      const value = data[4 * (row * width + column) + 1];
      count++;
      sum += value;
      squares += value * value;
    }
  }
  const mean = sum / count;
  return { mean, deviation: Math.sqrt(squares / count - mean * mean) };
}
