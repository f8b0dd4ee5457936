import { numberOf } from '../document/attributes';
import { middleOf, type SceneNode, type ScenePointerEvent } from '../scene';
import type { Box } from './box';
import type { Plugin } from './element';

type Holder = SceneNode['parent'];
/** It may be built later than what is dragged there. */
type Target = () => Plugin | undefined;

/** Lets a node follow the pointer. With a target, it snaps to it or returns to where it came from. */
export function makeDraggable(node: SceneNode, target?: Target): void {
  let grip = { x: 0, y: 0 };
  node.cursor = 'pointer';
  if (target) letSnap(node, target);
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
}

/** For a node that returns to where it came from when it is let go elsewhere. */
export function offerPlace(node: SceneNode, target: Target): void {
  const isHome = () => node.x === node.origX && node.y === node.origY;
  const place = () => target()?._self;
  Object.assign(node.spoken, { places: () => [place()], place: () => (isHome() ? undefined : place()) });
}

/** Whether a node is seen to lie on an element. Half of it may hang over each edge. */
export function isOver(node: SceneNode, target: Plugin): boolean {
  const bounds = node.hitArea?.bounds ?? node.getBounds() ?? { x: 0, y: 0, width: node.width, height: node.height };
  const { x, y } = middleOf(bounds);
  const middle = node.localToGlobal(x, y);
  const point = holderOf(target)?.globalToLocal(middle.x, middle.y) ?? middle;
  const box = boxNow(target);
  const isInBox = point.x >= box.x && point.x <= box.x + box.w && point.y >= box.y && point.y <= box.y + box.h;
  // A circle is drawn around the corner of its box.
  return isInBox || !!target._self?.covers(middle);
}

/** The two may lie in different groups. */
function letSnap(node: SceneNode, target: Target): void {
  offerPlace(node, target);
  let home: Holder;
  node.on('mousedown', () => {
    home ??= node.parent;
    const place = target();
    // On its way from one group to another it lies above both.
    if (place && holderOf(place) !== home) hang(node, place.ownStage?._self);
  });
  node.on('pressup', () => {
    const place = target();
    if (place && isOver(node, place)) {
      hang(node, holderOf(place));
      snap(node, place);
    } else {
      hang(node, home);
      Object.assign(node, { x: node.origX, y: node.origY });
    }
  });
}

function snap(node: SceneNode, target: Plugin): void {
  const { x, y, w, h } = boxNow(target);
  const [snapX, snapY] = [numberOf(target._data.snapX), numberOf(target._data.snapY)];
  if (snapX) node.x = x + (w * snapX) / 100;
  if (snapY) node.y = y + (h * snapY) / 100;
}

/** Puts a node into another container. On the canvas it stays where it is. */
function hang(node: SceneNode, holder: Holder): void {
  const { parent } = node;
  if (!parent || !holder || parent === holder) return;
  const inHolder = (x: number, y: number) => {
    const point = parent.localToGlobal(x, y);
    return holder.globalToLocal(point.x, point.y);
  };
  const [now, home] = [inHolder(node.x, node.y), inHolder(node.origX, node.origY)];
  holder.addChild(node);
  Object.assign(node, now, { origX: home.x, origY: home.y });
  node.moveToTop();
}

const holderOf = ({ _self, _parent }: Plugin) => (_self?.parent ?? _parent._self) as Holder;

/** An element's box, where it has moved to since it was built. */
function boxNow(element: Plugin): Box {
  const { _self: node } = element;
  const { x, y, w, h } = element.dimensions();
  return node ? { x: x + node.x - node.origX, y: y + node.y - node.origY, w, h } : { x, y, w, h };
}
