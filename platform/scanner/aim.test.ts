/*
 * Checks when `aimedAt` is sure of a code that stands beside the middle, on drawn pictures of 720
 * by 720 pixels. The code's middle is 140 pixels from the picture's, within the reach of 200, and
 * each case fills the rest of the page in its own way.
 */
import { expect, test } from 'vitest';
import { aimedAt } from './aim';

const [SIDE, PAPER, INK] = [720, 220, 40];
const CODE = { text: 'WA7E03', x: 500, y: 360, side: 120 };

const isWithin = (x: number, y: number, column: number, side: number) =>
  Math.max(Math.abs(column - x), Math.abs(CODE.y - y)) < side / 2;

/** The code stands beside the middle, and something else on the rest of the page. */
function pictureOf(brightnessAt: (x: number, y: number) => number): ImageData {
  const data = new Uint8ClampedArray(4 * SIDE * SIDE);
  for (let pixel = 0; pixel < SIDE * SIDE; pixel++) {
    const [x, y] = [pixel % SIDE, Math.floor(pixel / SIDE)];
    // Checks of 5 pixels make the code half ink: mean 130, deviation 90. A spot therefore counts
    // as dark below 130 + 90 / 2 = 175, which the blurred code (130) is, and blank paper (220) is
    // not.
    const isInk = (Math.floor(x / 5) + Math.floor(y / 5)) % 2;
    const margin = isWithin(x, y, CODE.x, CODE.side + 30) ? PAPER : brightnessAt(x, y);
    data.fill(isWithin(x, y, CODE.x, CODE.side) ? (isInk ? INK : PAPER) : margin, 4 * pixel, 4 * pixel + 4);
  }
  return { data, width: SIDE, height: SIDE } as ImageData;
}

// The text is about 0.4 × 0.4 = 16% ink, a mean near 191, so it stays above 175. The blurred code
// further away ends at column 195, while spots around the middle begin at about 203 and never
// touch it.
test.each([
  ['blank paper', true, () => PAPER],
  ['printed text', true, (x: number, y: number) => (y % 30 < 12 && x % 10 < 4 ? INK : PAPER)],
  ['a blurred code in the middle', false, (x: number, y: number) => (isWithin(x, y, SIDE / 2, 90) ? 130 : PAPER)],
  ['a blurred code further away', true, (x: number, y: number) => (isWithin(x, y, 150, 90) ? 130 : PAPER)],
])('a code beside the middle, on a page with %s, is surely meant: %s', (_, isSure, brightnessAt) => {
  expect(aimedAt([CODE], pictureOf(brightnessAt), 200)).toEqual({ text: CODE.text, isUnsure: !isSure });
});
