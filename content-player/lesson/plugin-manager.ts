import type { Class } from '../core/class';
import { pluginManager, type PluginClass } from '../player/plugins/plugin-manager';
import { burst } from './burst';
import type { DocumentRecord } from './document/types';
import type { Plugin } from './elements/element';
import type { StagePlugin } from './elements/stage';
import { Emitter } from './emitter';
import { currentTheme } from './running';

export interface ElementEvent {
  type: string;
  target: object;
}

/** What every element can do: events by name, such as "enter" or "correct_answer". */
export interface ElementEvents {
  on(type: string, listener: (event: ElementEvent) => unknown): () => void;
  dispatchEvent(event: string | { type: string }): void;
}

const emitters = new WeakMap<object, Emitter<Record<string, ElementEvent>>>();

export const elementEvents: ElementEvents = {
  on(type, listener) {
    const emitter = emitters.get(this) ?? new Emitter();
    emitters.set(this, emitter);
    return emitter.on(type, listener);
  },
  dispatchEvent(event) {
    const told = typeof event === 'string' ? { type: event } : event;
    emitters.get(this)?.dispatch(told.type, { ...told, target: this });
  },
};

/** An element, or what a plugin from outside takes for one. */
interface Registered {
  id: string;
  ownStage?: StagePlugin;
}

/** The lesson's side of the plugin framework: element classes by type, elements by id. */
class ElementRegistry {
  /** Font sizes are declared in pixels of a parent this wide. */
  readonly defaultResWidth = 1920;
  readonly defaultResHeight = 1200;
  readonly pluginMap = pluginManager.plugins;
  readonly pluginObjMap: Record<string, object | undefined> = Object.create(null);
  private readonly inBounds = burst();

  /** A later class replaces the earlier one of its type. */
  registerPlugin(type: string, elementClass: PluginClass): void {
    pluginManager._registerPlugin(type, undefined, elementClass);
  }

  isPlugin(type: string): boolean {
    return pluginManager.isPluginDefined(type);
  }

  /** Builds an element, which registers itself and joins its parent. */
  invoke<T extends Class>(type: string, data: DocumentRecord, parent?: object, stage?: object, theme?: object) {
    return this.inBounds(() => pluginManager.invokeRenderer(type, data, parent, stage, theme)) as T | undefined;
  }

  registerPluginObject(element: Registered): void {
    const page = element.ownStage;
    if (page && page !== element) {
      const { elements } = page.scope;
      elements[element.id] = [...without(elements[element.id], element), element as Plugin];
    }
    this.pluginObjMap[element.id] = element;
    pluginManager.addPluginInstance(element);
  }

  /** The page's element with this id, the nearest one to `from`; else the one that was built last under it. */
  getPluginObject<T extends object>(id: string, from?: Plugin): T | undefined {
    const own = nearest(currentTheme()?.newestStage?.scope.elements[id] ?? [], from) as T | undefined;
    return own ?? pluginManager.getPluginInstance<T>(id);
  }

  /** Lets go of an element, unless another has taken its id since. Made-up ids would pile up otherwise. */
  forget(element: Registered): void {
    const elements = element.ownStage?.scope.elements;
    const others = without(elements?.[element.id], element);
    if (others.length) elements![element.id] = others;
    else delete elements?.[element.id];
    if (this.pluginObjMap[element.id] !== element) return;
    delete this.pluginObjMap[element.id];
    delete pluginManager.pluginInstances[element.id];
  }

  addError(error: string): void {
    pluginManager.addError(error);
  }

  getErrors(): string[] {
    return pluginManager.getErrors();
  }

  getPlugins(): string[] {
    return Object.keys(pluginManager.plugins);
  }

  /** Lets go of the lesson's elements. The classes stay, and so do the player's own plugins. */
  cleanUp(): void {
    for (const id of Object.keys(this.pluginObjMap)) {
      delete this.pluginObjMap[id];
      delete pluginManager.pluginInstances[id];
    }
    pluginManager.getErrors().length = 0;
  }
}

const without = (elements: Plugin[] = [], gone: object) => elements.filter((element) => element !== gone);

/** The one that shares the innermost container with an element. Of several there, the last. */
function nearest(elements: Plugin[], from?: Plugin): Plugin | undefined {
  for (let container = from; container && elements.length > 1; container = container._parent) {
    const inside = elements.findLast((element) => isInside(element, container));
    if (inside) return inside;
  }
  return elements.at(-1);
}

function isInside(element: Plugin, container: Plugin | undefined): boolean {
  let each: Plugin | undefined = element;
  while (each && each !== container) each = each._parent;
  return !!each;
}

export const PluginManager = new ElementRegistry();
