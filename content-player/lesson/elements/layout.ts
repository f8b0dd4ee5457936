import { MOST_AT_ONCE } from '../burst';
import { numberOf, textOf } from '../document/attributes';
import type { BoxRecord, ElementRecord, EventRecord, Numeric } from '../document/types';
import { PluginManager } from '../plugin-manager';
import type { ContainerNode } from '../scene';
import { actionsOf, eventsOf, fixAsset } from './declared-events';
import { Plugin } from './element';
import { groupFor, type GroupRecord } from './group';

export interface LayoutRecord extends ElementRecord {
  /** The model path of a list. */
  iterate?: string;
  count?: Numeric;
  /** The template variable that names each cell's item. */
  var?: string;
}

/** The base of elements that repeat their children in cells, once for each item of a list. */
export class LayoutPlugin<Data extends LayoutRecord = LayoutRecord> extends Plugin<Data, ContainerNode> {
  override _isContainer = true;
  /** The events go to the cells. */
  override _enableEvents = false;
  _cells: BoxRecord[] = [];
  _cellsCount = 0;
  _iterateModel = '';

  override initPlugin(data: Data): void {
    this._self = groupFor(this);
    const count = numberOf(data.count);
    if (!data.iterate && count === undefined) return console.warn('LayoutPlugin require iterate or count', data);
    this._cellsCount = Math.min(count ?? 0, MOST_AT_ONCE);
    if (data.iterate) {
      this._iterateModel = this._stage.scope.resolve(this.replaceExpressions(data.iterate));
      const list = this._stage.getModelValue(this._iterateModel);
      if (Array.isArray(list)) this._cellsCount = Math.min(count || Infinity, list.length);
    }
    this.generateLayout();
    this.renderLayout();
  }

  /** The cells have it. */
  override drawBorder(): void {}

  /** Fills `_cells` with boxes in percent of the layout's. */
  generateLayout(): void {
    PluginManager.addError('Subclasses of layout plugin should implement generateLayout()');
  }

  renderLayout(): void {
    const { var: variable, stroke, snapX, snapY, shadow, blur, offsetX, offsetY } = this._data;
    const look = { stroke, 'stroke-width': this._data['stroke-width'], shadowColor: shadow, blur, offsetX, offsetY };
    this._cells.forEach((box, index) => {
      if (variable) this._stage.scope.variables[variable] = `${this._iterateModel}[${index}]`;
      const event = this.resolveActionModelValues(this.getCellEvents());
      const children = structuredClone(this.getInnerVKML());
      const cell: GroupRecord = { ...box, ...look, snapX, snapY, ...children, event, hitArea: true };
      PluginManager.invoke('g', cell, this, this._stage, this._theme);
    });
  }

  getCellEvents(): EventRecord[] {
    return eventsOf(this._data);
  }

  /** A copy of the events with the model values of the current cell's item. */
  resolveActionModelValues(events: EventRecord[]): EventRecord[] {
    const copy = structuredClone(events);
    for (const action of actionsOf(copy)) {
      fixAsset(action, this._stage);
      if (!action['ev-model']) continue;
      action.value = action['param-value'] = this._stage.getModelValue(textOf(action['ev-model']));
      delete action['ev-model'];
    }
    return copy;
  }
}
