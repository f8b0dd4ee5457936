/*
 * Takes one action at a time through `handle`, which either parks it with TimerManager, to come
 * back to the same method without its delay, or creates the command registered under its name.
 * Creating a command runs it, and its siblings and children return here as copies. The steps write
 * their results into the action itself, so their order matters: condition, rewriting of
 * animations, target, then lookup.
 */
import { create, type Class } from '../../core/class';
import { lessonStageId } from '../../core/state';
import { logErrorEvent } from '../../player/errors';
import { showToaster } from '../../player/toast';
import { pageElement } from '../../player/view';
import { numberOf, textOf } from '../document/attributes';
import { burst } from '../burst';
import type { Plugin } from '../elements/element';
import { plainCondition } from '../expressions/expressions';
import { PluginManager } from '../plugin-manager';
import { currentStage, currentTheme } from '../running';
import type { Action } from './action';
import { TimerManager } from './timer-manager';

/** Runs actions: waits out their delay, tests their condition, finds their target and starts their command. */
class Commands {
  readonly commandMap: Record<string, (new () => Class) | undefined> = Object.create(null);
  /** The `display` that each hidden element of the page had before. */
  private readonly displays = new WeakMap<HTMLElement, string>();
  private readonly inBounds = burst();

  /**
   * Lookups use the name in capitals, so one registered as `show` would not be found. A second
   * class under the same name replaces the first.
   */
  registerCommand(name: string, commandClass: new () => Class): void {
    this.commandMap[name] = commandClass;
  }

  /** Never throws: a command that fails is reported, and the lesson goes on. */
  handle(action: Action): void {
    try {
      action.stageInstanceId = currentStage()?._stageInstanceId;
      // The copy that comes back has no delay and passes this line, so the condition is tested
      // after the wait, not before it.
      if (numberOf(action.delay)) return TimerManager.start(action, (due) => this.handle(due));
      const element = action.source ?? PluginManager.getPluginObject<Plugin>(textOf(action.pluginId));
      if (!meetsCondition(action, element)) return console.info('action ev-if failed. So, it is not called.');
      // An action of type `animation` becomes `ANIMATE` before the name is read below; any later,
      // and the lookup would miss it.
      if (action.type === 'animation') Object.assign(action, { type: 'command', command: 'ANIMATE' });
      if (element) resolveTarget(action, element);

      const name = textOf(action.command).toUpperCase();
      const command = this.commandMap[name];
      if (command) this.inBounds(() => create(command, action));
      else console.warn('No command registered with name: ', name);
    } catch (error) {
      this.reportFailure(error, action);
    }
  }

  /**
   * Also serves commands whose promise fails after `handle` has returned, out of reach of its
   * `catch`.
   */
  reportFailure(error: unknown, action?: Action): void {
    logErrorEvent(error, { type: 'asset', action: action?.command, asset: action?.asset, objectId: action?.id });
    showToaster('error', action ? `${action.command}: Command failed` : 'Command failed');
    console.warn('A command failed', error);
  }

  _setDataAttributes(action: Action): void {
    const fields = Object.entries(action).filter(([name]) => /^data-/i.test(name));
    action.dataAttributes = Object.fromEntries(fields.map(([name, value]) => [name.slice(5).toLowerCase(), value]));
    action.stageId = lessonStageId();
  }

  /** Shows or hides the lesson's elements of the page. The overlay stays: it holds the way out. */
  displayAllHtmlElements(visible: boolean): void {
    // An element at `flex` is stored, hidden, and later shown as `flex` again. A second hiding
    // skips what is already `none`, so the stored value survives.
    for (const element of pageElement('gameArea').querySelectorAll<HTMLElement>(':scope > :not(canvas, #overlay)')) {
      const { display } = element.style;
      if (!visible && display !== 'none') this.displays.set(element, display);
      if (!visible) element.style.display = 'none';
      else if (display === 'none') element.style.display = this.displays.get(element) ?? '';
    }
  }
}

/**
 * An empty condition holds; one that finds no scopes to read from fails.
 */
function meetsCondition({ 'ev-if': condition }: Action, element?: Plugin): boolean {
  if (!textOf(condition)) return true;
  const scopes = (element ?? currentStage() ?? currentTheme())?.scopes;
  return !!scopes && plainCondition(condition, scopes);
}

/**
 * `asset_param` wins over `asset_model`, and both over a declared asset. An action with none of
 * them gets the element itself as its target.
 */
function resolveTarget(action: Action, element: Plugin): void {
  const stage = element.ownStage;
  if (!stage) return;
  if (action.param) action.value = stage.getParam(action.param) ?? '';
  if (action['asset_param']) action.asset = textOf(stage.getParam(textOf(action['asset_param'])));
  else if (action.asset_model) action.asset = textOf(stage.getModelValue(action.asset_model));
  else if (!action.asset) Object.assign(action, { asset: element._id, target: element });
}

export const CommandManager = new Commands();
