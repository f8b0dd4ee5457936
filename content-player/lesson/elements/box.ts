import { flagOf, numberOf } from '../document/attributes';
import type { BoxRecord } from '../document/types';
import type { Rect } from '../scene';

/** In pixels of the parent's space. */
export type Box = { x: number; y: number; w: number; h: number; stretch?: boolean };

/** The box that a declaration takes in a parent of this size. */
export function boxIn(parent: Pick<Box, 'w' | 'h'>, data: BoxRecord): Box {
  return {
    x: (parent.w * numberOf(data.x, 0)) / 100,
    y: (parent.h * numberOf(data.y, 0)) / 100,
    w: (parent.w * numberOf(data.w, 0)) / 100,
    h: (parent.h * numberOf(data.h, 0)) / 100,
    stretch: flagOf(data.stretch, true),
  };
}

/** The size of a picture in its box. A side that is missing follows the picture's shape, as far as the parent allows. */
export function sizeIn(box: Box, parent: Box, { width, height }: Rect): Pick<Box, 'w' | 'h'> {
  let { w, h } = box;
  if (box.stretch === false && w && h) {
    if (height > width) h = 0;
    else w = 0;
  }
  if (!h) {
    h = (w * height) / width;
    if (h > parent.h) [w, h] = [(parent.h * width) / height, parent.h];
  }
  if (!w) {
    w = (h * width) / height;
    if (w > parent.w) [w, h] = [parent.w, (parent.w * height) / width];
  }
  return { w, h };
}
