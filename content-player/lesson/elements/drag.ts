import { numberOf } from '../document/attributes';
import { PluginManager } from '../plugin-manager';
import type { SceneNode, ScenePointerEvent } from '../scene';
import type { Plugin } from './element';

/** Lets a node follow the pointer. With a target, it snaps to it or returns to where it came from. */
export function makeDraggable(node: SceneNode, snapTo?: string): void {
  let grip = { x: 0, y: 0 };
  node.cursor = 'pointer';
  const inParent = ({ stageX, stageY }: ScenePointerEvent) => node.parent?.globalToLocal(stageX, stageY) ?? node;
  node.on('mousedown', (event) => {
    const { x, y } = inParent(event);
    node.moveToTop();
    grip = { x: node.x - x, y: node.y - y };
  });
  node.on('pressmove', (event) => {
    const { x, y } = inParent(event);
    node.x = x + grip.x;
    node.y = y + grip.y;
  });
  if (!snapTo) return;
  offerPlace(node, snapTo);
  node.on('pressup', () => drop(node, PluginManager.getPluginObject<Plugin>(snapTo)));
}

/** For a node that returns to where it came from when it is let go elsewhere. */
export function offerPlace(node: SceneNode, snapTo: string): void {
  const target = () => PluginManager.getPluginObject<Plugin>(snapTo)?._self;
  const isHome = () => node.x === node.origX && node.y === node.origY;
  Object.assign(node.spoken, { places: () => [target()], place: () => (isHome() ? undefined : target()) });
}

function drop(node: SceneNode, target?: Plugin): void {
  if (!target || !isOver(node, target)) {
    node.x = node.origX;
    node.y = node.origY;
    return;
  }
  const { x, y, w, h } = target.dimensions();
  const [snapX, snapY] = [numberOf(target._data.snapX), numberOf(target._data.snapY)];
  if (snapX) node.x = x + (w * snapX) / 100;
  if (snapY) node.y = y + (h * snapY) / 100;
}

/** Half of the node may hang over each edge. */
function isOver(node: SceneNode, target: Plugin): boolean {
  const { x, y, w, h } = target.dimensions();
  const [centreX, centreY] = [node.x + node.width / 2, node.y + node.height / 2];
  return centreX >= x && centreX <= x + w && centreY >= y && centreY <= y + h;
}
