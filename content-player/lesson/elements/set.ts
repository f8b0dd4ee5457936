/*
 * Writes values into the parameters of the app, the theme, the stage or the parent element. The
 * first value is set on initialisation, from a model path, an expression or a plain attribute;
 * later actions set further ones. A source given by `ev-value` or `ev-model` is kept in `_model`,
 * and stepping through it moves `_index`.
 */
import { isRecord } from '../../core/config';
import { GlobalContext } from '../../core/global-context';
import type { Action } from '../actions/action';
import { numberOf, textOf } from '../document/attributes';
import type { DocumentRecord, ElementRecord } from '../document/types';
import { isPresent, memberOf } from '../expressions/values';
import { Plugin } from './element';

interface SetRecord extends ElementRecord {
  param?: string;
  scope?: string;
  model?: string;
  value?: unknown;
}

/** Sets a parameter when its stage starts, and again at each SET command, which can step through a list. */
export class SetPlugin extends Plugin<SetRecord, undefined> {
  override _type = 'set';
  override _render = false;
  /** The source of values; `_index` is the position in it. */
  _model: unknown;

  override initPlugin(data: SetRecord): void {
    // An `ev-value` takes precedence over `model`. The plain value counts only when there is no
    // source at all.
    const readsModel = data.model && !isPresent(data['ev-value']);
    const value = readsModel ? this._stage.getModelValue(data.model) : this.takeSource(data, data.value);
    this.setParam(textOf(data.param), value, undefined, data.scope);
  }

  setParamValue(action: Action): void {
    const value = this.valueFor(action);
    const maximum = numberOf(this.evaluateExpr(action['param-max']));
    // At the maximum the parameter starts again from 0 without an increment: with a maximum of 5,
    // a value of 5 is stored as 0. A value that isn't a number counts as minus infinity, so it
    // doesn't wrap.
    const wraps = maximum !== undefined && numberOf(value, -Infinity) >= maximum;
    const increment = wraps ? 0 : numberOf(action['param-incr']);
    this.setParam(textOf(action.param), wraps ? 0 : value, increment, textOf(action['scope']), maximum);
  }

  setParam(name: string, value: unknown, increment?: number, scope?: string, maximum?: number): void {
    const change = [name, value, increment, maximum] as const;
    switch (textOf(scope).toLowerCase()) {
      case 'app':
        return GlobalContext.setParam(...change);
      case 'stage':
        return this._stage.setParam(...change);
      case 'parent':
        return this._parent.setPluginParam(...change);
      default:
        return this._theme.setParam(...change);
    }
  }

  override getParam(name: string): unknown {
    // Looks from the widest scope to the narrowest. Only null and undefined pass the search on; 0,
    // false and an empty text end it.
    const outer = GlobalContext.getParam(name) ?? this._theme.getParam(name);
    return outer ?? this._stage.getParam(name) ?? this._parent.getPluginParam(name);
  }

  private valueFor(action: Action): unknown {
    const { 'param-index': direction, 'param-key': key } = action;
    // Any direction other than "previous" steps forward.
    if (direction) return this.step(direction === 'previous' ? -1 : 1);
    if (key) return (isRecord(this._model) ? memberOf(this._model, key) : undefined) ?? '';
    return this.takeSource(action, action['param-value']);
  }

  private step(by: number): unknown {
    if (!Array.isArray(this._model)) return this._model;
    const { length } = this._model;
    // Adding the length keeps the index from going negative: in a list of three, one step back
    // from 0 gives 2. An empty list leaves the index at 0, where the remainder would be NaN.
    this._index = length && (this._index + by + length) % length;
    return this._model[this._index];
  }

  /** Keeps what `ev-value` or `ev-model` gives, and answers its first value. */
  private takeSource({ 'ev-value': expression, 'ev-model': path }: DocumentRecord, plain: unknown): unknown {
    if (isPresent(expression)) this._model = this.evaluateExpr(expression);
    else if (path) this._model = this._stage.getModelValue(this.replaceExpressions(textOf(path)));
    else return plain;
    // A new source starts from its first entry, whatever position the old one had reached.
    this._index = 0;
    return Array.isArray(this._model) ? this._model[0] : this._model;
  }
}
