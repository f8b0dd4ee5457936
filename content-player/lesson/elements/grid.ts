/*
 * Splits a layout's own box into table cells, in percent of it, for the base class to draw.
 */
import { LayoutPlugin, type LayoutRecord } from './layout';
import { tableCells, type TableRecord } from './table';

/** A layout in rows and columns. */
export class GridlayoutPlugin extends LayoutPlugin<LayoutRecord & TableRecord> {
  override _type = 'grid';

  override generateLayout(): void {
    this._cells = tableCells(this._cellsCount, { ...this._data, x: 0, y: 0, w: 100, h: 100 });
  }
}
