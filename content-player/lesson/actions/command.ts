import { Class } from '../../core/class';
import { flagOf, listOf, textOf } from '../document/attributes';
import type { Plugin } from '../elements/element';
import { PluginManager } from '../plugin-manager';
import { currentStage, currentTheme } from '../running';
import type { Action } from './action';
import { CommandManager } from './command-manager';

/** One run of an action, with the actions that are chained to it. */
export class Command extends Class {
  _name = '';
  /** The target's operation that `invoke` calls. */
  _methodName = '';
  /** The command completes when its target says so, not when `invoke` returns. */
  _isAsync = false;
  _action!: Action;

  override init(action: Action): void {
    this._action = action;
    CommandManager._setDataAttributes(action);
    action.cb = ({ status }) => {
      if (status === 'success' && currentTheme()) this._invokeRelatedActions('children');
    };
    this.invoke(action);
    this._invokeRelatedActions('siblings');
    if (!this._isAsync) action.cb({ status: 'success' });
  }

  getPluginObject(): Plugin | undefined {
    const { asset, source, target, parent, pluginObj } = this._action;
    const element = target ?? PluginManager.getPluginObject<Plugin>(textOf(asset), source);
    return (flagOf(parent) ? element?._parent : undefined) ?? element ?? pluginObj;
  }

  invoke(_action: Action): void {
    this.callTarget(this._methodName);
  }

  /** Throws when there is no target, or it has no such operation. */
  callTarget(name: string): void {
    const target = this.getPluginObject();
    const operation: unknown = target && Reflect.get(target, name);
    if (typeof operation !== 'function') throw new Error(`No element "${this._action.asset}" can ${name}.`);
    Reflect.apply(operation, target, [this._action]);
  }

  /** What belongs to a stage that has been left must not act on the next. */
  _invokeRelatedActions(relation: 'siblings' | 'children'): void {
    const { stageInstanceId, [relation]: related } = this._action;
    for (const action of listOf(related)) {
      if (!stageInstanceId || stageInstanceId === currentStage()?._stageInstanceId)
        CommandManager.handle({ ...action });
    }
  }
}
