import { Class, create } from '../../core/class';
import { isRecord } from '../../core/config';
import { listOf, textOf } from '../document/attributes';
import type { DocumentRecord } from '../document/types';
import { uniqueId, type Plugin } from '../elements/element';
import { PluginManager } from '../plugin-manager';
import type { SceneNode } from '../scene';
import type { Action, Completion } from './action';

/** The base of every type of animation. One with an id is built once for its element, and played again and again. */
export class AnimationPlugin<Data extends DocumentRecord = DocumentRecord> extends Class {
  _data!: Data;
  _id = '';
  /** It counts in this element's pixels. */
  element?: Plugin;

  override init(data: Data, element: Plugin): void {
    this._data = data;
    this.element = element;
    this._id = textOf(data['id']) || uniqueId('animation');
    this.initPlugin(data, element);
    AnimationManager.registerPluginObject(this);
  }

  initPlugin(_data: Data, _element: Plugin): void {
    PluginManager.addError('Subclasses of AnimationPlugin should implement this function');
  }

  animate(_element: Plugin, _callback?: Completion): void {
    PluginManager.addError('Subclasses of AnimationPlugin should implement play()');
  }
}

/** Animation classes by type, and the animations of the running lesson by id. */
class Animations {
  readonly pluginMap: Record<string, new () => AnimationPlugin> = Object.create(null);
  pluginObjMap: Record<string, AnimationPlugin | undefined> = Object.create(null);

  registerPlugin(type: string, animationClass: new () => AnimationPlugin): void {
    this.pluginMap[type] = animationClass;
  }

  isPlugin(type: string): boolean {
    return type in this.pluginMap;
  }

  /** Plays the animations that the action declares, and completes it when the last has ended. */
  handle(action: Action, element?: Plugin): void {
    if (!action.asset) return;
    if (!element) throw new Error(`The lesson has no element "${action.asset}".`);
    const animations = Object.keys(action)
      .filter((field) => this.isPlugin(field))
      .flatMap((type) =>
        listOf(action[type])
          .filter(isRecord)
          .map((data) => this.animationFor(type, data, element)),
      );
    let running = animations.length;
    for (const animation of animations) animation.animate(element, (response) => --running || action.cb?.(response));
  }

  invokePlugin(type: string, data: DocumentRecord, element: Plugin): AnimationPlugin {
    return create(this.pluginMap[type], data, element);
  }

  /** One without a declared id can never be asked for again, and is not kept. */
  registerPluginObject(animation: AnimationPlugin): void {
    if (!animation._data['id']) return;
    this.pluginObjMap[animation._id] = animation;
    animation.element?.ownStage?.onLeave(() => this.forget(animation));
  }

  getPluginObject(id: string): AnimationPlugin | undefined {
    return this.pluginObjMap[id];
  }

  cleanUp(): void {
    this.pluginObjMap = Object.create(null);
  }

  /** Scales a node so that it fills its `width` and `height`. */
  widthHandler(_event: unknown, node: SceneNode): void {
    const bounds = node.getBounds();
    if (!bounds) return;
    node.scaleX = node.width / bounds.width;
    node.scaleY = node.height / bounds.height;
  }

  /** An id means what the page has first declared under it. Another element needs an animation of its own. */
  private animationFor(type: string, data: DocumentRecord, element: Plugin): AnimationPlugin {
    const known = this.getPluginObject(textOf(data['id']));
    if (!known || known.element?.ownStage !== element.ownStage) return this.invokePlugin(type, data, element);
    console.info('Playing from cache...');
    return known.element === element ? known : this.invokePlugin(type, known._data, element);
  }

  private forget(animation: AnimationPlugin): void {
    if (this.pluginObjMap[animation._id] === animation) delete this.pluginObjMap[animation._id];
  }
}

export const AnimationManager = new Animations();
