/*
 * Checks the layout arithmetic of tables and square grids; for a table the last cell is enough,
 * since its place depends on the columns, the rows and both margins.
 */
import { expect, test } from 'vitest';
import { squareSide, tableCells } from './table';

test.each([
  [5, { cols: 2, marginX: '10' }, { x: 0, y: 80, w: 45, h: 40 }],
  [4, { cols: 2, rows: 9, marginX: 10, marginY: 20 }, { x: 55, y: 70, w: 45, h: 50 }],
  [7, { rows: '2' }, { x: 50, y: 60, w: 25, h: 60 }],
  [1, { cols: 4, x: 10, y: 5, marginX: 'wide' }, { x: 10, y: 5, w: 25, h: 120 }],
  [3, {}, undefined],
])('the last of %i cells in %j', (count, table, cell) => {
  expect(tableCells(count, { w: 100, h: 120, ...table }).at(-1)).toEqual(cell);
});

// Six in 300 by 200 make two rows of three, so the side is 100.
test.each([
  [6, 300, 200, 100],
  [8, 400, 100, 50],
  [1, 300, 200, 200],
  [3, 100, 100, 50],
])('%i squares in %i by %i have a side of %i', (count, width, height, side) => {
  expect(squareSide(count, width, height)).toBe(side);
});
