import { flagOf } from '../document/attributes';
import type { ElementRecord, Flag } from '../document/types';
import { PluginManager } from '../plugin-manager';
import { ContainerNode, rect } from '../scene';
import { Plugin } from './element';

export interface GroupRecord extends ElementRecord {
  hitArea?: Flag;
}

/** An empty container at the element's place. */
export function containerFor(element: Plugin): ContainerNode {
  const { x, y } = element.relativeDims();
  return Object.assign(new ContainerNode(), { x, y });
}

/** The same for a stage or a group, which fills its parent unless it is told its size. */
export function groupFor(element: Plugin): ContainerNode {
  element._data.w ??= 100;
  element._data.h ??= 100;
  return containerFor(element);
}

export function refreshChildren(parent: Plugin): void {
  for (const id of [...parent._childIds]) PluginManager.getPluginObject<Plugin>(id, parent)?.refresh();
}

/** A group: its children are laid out in percent of its box, and move with it. */
export class ContainerPlugin extends Plugin<GroupRecord, ContainerNode> {
  override _type = 'g';
  override _isContainer = true;

  override initPlugin(data: GroupRecord): void {
    this._self = groupFor(this);
    const { w, h } = this.dimensions();
    if (flagOf(data.hitArea)) this._self.hitArea = rect(0, 0, w, h);
    this.invokeChildren(data);
  }

  override refresh(): void {
    refreshChildren(this);
  }
}
