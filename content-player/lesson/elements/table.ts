import { numberOf } from '../document/attributes';
import type { BoxRecord, Numeric } from '../document/types';
import type { Box } from './box';

export interface TableRecord extends BoxRecord {
  cols?: Numeric;
  rows?: Numeric;
  marginX?: Numeric;
  marginY?: Numeric;
}

/** The cells of a table, row by row. `cols` goes before `rows`; with neither there are none. */
export function tableCells(count: number, table: TableRecord): Box[] {
  const [wantedCols, wantedRows] = [table.cols, table.rows].map((side) => Math.floor(Math.max(numberOf(side, 0), 0)));
  if (!wantedCols && !wantedRows) return [];
  const cols = wantedCols || Math.ceil(count / wantedRows);
  const rows = wantedCols ? Math.ceil(count / cols) : wantedRows;
  const [marginX, marginY] = [numberOf(table.marginX, 0), numberOf(table.marginY, 0)];
  const w = (numberOf(table.w, 0) - (cols - 1) * marginX) / cols;
  const h = (numberOf(table.h, 0) - (rows - 1) * marginY) / rows;
  return Array.from({ length: count }, (_, index) => ({
    x: numberOf(table.x, 0) + (index % cols) * (w + marginX),
    y: numberOf(table.y, 0) + Math.floor(index / cols) * (h + marginY),
    w,
    h,
  }));
}

/** The side of the largest squares of which so many fit into a box, in rows. */
export function squareSide(count: number, width: number, height: number): number {
  const fit = (along: number, across: number) => {
    const lines = Math.ceil(Math.sqrt((count * across) / along));
    const perLine = (lines * along) / across;
    return Math.floor(perLine) * lines < count ? along / Math.ceil(perLine) : across / lines;
  };
  return Math.max(fit(width, height), fit(height, width));
}
