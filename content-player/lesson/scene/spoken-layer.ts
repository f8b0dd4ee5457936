import { AppLables } from '../../core/texts';
import { Carried } from './carried';
import { ContainerNode } from './container';
import { boxAround, contains, cornersOf, middleOf, type Point, type Rect } from './figures';
import type { PointerType, SceneNode } from './node';
import { PageElementNode } from './page-element';
import type { PointerInput } from './pointer';
import { TextNode } from './text';

/** Nobody listens to a movement. */
const REST_MS = 250;
/** Parts whose upper edges are closer than this share of the canvas stand in one line. */
const LINE = 0.06;
const MOST_IN_LINE = 20;
/** All that a tap or a drag begins or ends with. */
const TOUCHES: PointerType[] = ['click', 'dblclick', 'mousedown', 'pressmove', 'pressup'];

interface Part {
  node: SceneNode;
  box: Rect;
  words: string[];
  isButton: boolean;
}

/**
 * What a canvas lacks for those who hear it or use it with keys: its texts, and a button over each node that answers a
 * finger. What a finger drags is picked up by its button, and put down by that of a place. Nobody sees this layer, except
 * for the frames around the button that has the focus and around what is carried, and no pointer meets it.
 */
export class SpokenLayer {
  private readonly element = document.createElement('div');
  private readonly spoken = new Map<SceneNode, HTMLElement>();
  private readonly places: HTMLElement[] = [];
  private parts: Part[] = [];
  private carried?: Carried;
  private timer?: ReturnType<typeof setTimeout>;

  constructor(
    canvas: HTMLCanvasElement,
    private readonly root: ContainerNode,
    private readonly pointer: PointerInput,
  ) {
    this.element.className = 'pc-spoken';
    this.element.tabIndex = -1;
    this.element.ariaLive = 'polite';
    this.element.onkeydown = (event) => {
      const { carried } = this;
      if (event.key === 'Escape' && carried) this.putDown(() => carried.putBack());
      else if (!carried?.follow(event.key)) return;
      event.preventDefault();
    };
    canvas.after(this.element);
  }

  /** Follows what was drawn, soon. */
  follow(): void {
    this.timer ??= setTimeout(() => {
      this.timer = undefined;
      this.update();
    }, REST_MS);
  }

  destroy(): void {
    clearTimeout(this.timer);
    this.element.remove();
  }

  private update(): void {
    const focused = document.activeElement;
    const hadFocus = this.element.contains(focused);
    const parts = (this.parts = inReadingOrder(partsOf(this.root), this.root));
    const nodes = new Set(parts.map(({ node }) => node));
    if (this.carried && !nodes.has(this.carried.node)) this.forgetCarried();
    for (const [node, element] of this.spoken) {
      if (nodes.has(node)) continue;
      element.remove();
      this.spoken.delete(node);
    }
    // What stays where it was is not read out again.
    parts.forEach((part, index) => {
      const [element, present] = [this.speak(part), this.element.children[index]];
      if (element !== present) this.element.insertBefore(element, present ?? null);
    });
    // The stage has changed under the finger: reading goes on at its beginning. What has only changed its place keeps it.
    if (hadFocus && document.activeElement !== focused) {
      const next = focused?.isConnected ? (focused as HTMLElement) : this.element;
      next.focus({ preventScroll: true });
    }
  }

  private speak(part: Part): HTMLElement {
    const { node, box, isButton } = part;
    const element = this.spoken.get(node) ?? document.createElement(isButton ? 'button' : 'p');
    this.spoken.set(node, element);
    this.lay(element, box);
    const { isChosen, place } = node.spoken;
    const isMoved = isMovable(node);
    const lying = place?.();
    const name = nameOf(part) + (lying ? ` (${this.nameAt(lying)})` : '');
    const text = isMoved ? AppLables.pickUp.replace('{0}', name) : name;
    if (element.textContent !== text) element.textContent = text;
    if (!isButton) return element;
    const isPressed = isMoved ? this.carried?.node === node : isChosen?.();
    element.ariaPressed = isPressed === undefined ? null : String(isPressed);
    element.classList.toggle('carried', isMoved && !!isPressed);
    element.onclick = () => {
      if (!isMoved || node.hasListener('click')) this.pointer.tap(node, middleOf(box));
      if (isMoved) this.pickUp(part);
    };
    return element;
  }

  private lay(element: HTMLElement, box: Rect): void {
    const { width, height } = this.root;
    const place = [box.x / width, box.y / height, box.width / width, box.height / height];
    const [left, top, w, h] = place.map((share) => `${(share * 100).toFixed(2)}%`);
    Object.assign(element.style, { left, top, width: w, height: h });
  }

  /** What is carried already is put down where it is; another thing goes back first. */
  private pickUp({ node, box }: Part): void {
    const { carried } = this;
    if (carried?.node === node) return this.putDown();
    if (carried) this.putDown(() => carried.putBack());
    if (node.isDestroyed) return;
    const { places, place } = node.spoken;
    const declared = places?.().filter((place) => !!place);
    const others = this.parts.filter((part) => part.node !== node).map((part) => part.node);
    for (const target of declared ?? others) {
      const targetBox = boxOf(target);
      if (targetBox) this.offer(AppLables.putDown.replace('{0}', this.nameAt(target)), targetBox);
    }
    if (place?.()) this.offer(AppLables.putBack, homeOf(node, box));
    this.carried = new Carried(node, box, declared ? [...this.places] : [], this.pointer);
    this.update();
    if (declared) this.places[0]?.focus({ preventScroll: true });
  }

  private offer(name: string, box: Rect): void {
    const button = document.createElement('button');
    button.textContent = name;
    button.onclick = () => this.putDown(() => this.carried?.putOn(this.freeSpotIn(box)));
    this.lay(button, box);
    this.places.push(button);
    this.element.append(button);
  }

  /** The middle, unless something that was carried there would disappear below. */
  private freeSpotIn(place: Rect): Point {
    const node = this.carried?.node;
    const own = this.parts.find((part) => part.node === node)?.box ?? place;
    const taken = this.parts
      .filter((part) => isMovable(part.node) && part.node !== node)
      .map(({ box }) => middleOf(box));
    const fitting = [place.width / own.width, place.height / own.height];
    const [columns, rows] = fitting.map((count) => Math.min(Math.floor(count) || 0, MOST_IN_LINE));
    const spots = Array.from({ length: columns * rows }, (_, index) => ({
      x: place.x + ((index % columns) + 0.5) * own.width,
      y: place.y + (Math.floor(index / columns) + 0.5) * own.height,
    }));
    const isFree = ({ x, y }: Point) =>
      !taken.some((other) => Math.abs(other.x - x) < own.width / 2 && Math.abs(other.y - y) < own.height / 2);
    return [middleOf(place), ...spots].find(isFree) ?? middleOf(place);
  }

  private putDown(move?: () => void): void {
    const { carried } = this;
    move?.();
    this.forgetCarried();
    this.update();
    const next = carried && this.spoken.get(carried.node);
    (next ?? this.element).focus({ preventScroll: true });
  }

  private forgetCarried(): void {
    this.carried?.letGo();
    this.carried = undefined;
    for (const button of this.places.splice(0)) button.remove();
  }

  /** What a place is called: by the texts on it that can't be moved away, if it has some. */
  private nameAt(place: SceneNode): string {
    const box = boxOf(place);
    const lyingThere = this.parts.filter((part) => !isMovable(part.node) && box && contains(box, middleOf(part.box)));
    return lyingThere.flatMap(({ words }) => words).join(' ') || nameOf({ node: place, words: [] });
  }
}

/** A stage, too, can be dragged while the phone's keyboard is open, but that answers nothing. */
const isStage = (node: SceneNode): boolean => !node.parent?.parent;

const isMovable = (node: SceneNode): boolean => !isStage(node) && node.hasListener('pressmove');

const nameOf = ({ node, words }: Pick<Part, 'node' | 'words'>): string =>
  words.join(' ') || node.spoken.name || node.lineage().find(({ id }) => id)?.id || '';

/** The box on the canvas from which a node was moved away. */
function homeOf({ parent, x, y, origX, origY }: SceneNode, box: Rect): Rect {
  const [from, to] = [parent?.localToGlobal(x, y), parent?.localToGlobal(origX, origY)];
  return from && to ? { ...box, x: box.x + to.x - from.x, y: box.y + to.y - from.y } : box;
}

/** The texts, and the nodes that answer a tap with the texts that lie in them or on them. */
function partsOf(root: ContainerNode): Part[] {
  const parts: Part[] = [];
  const visit = (node: SceneNode, holder?: Part) => {
    const box = node.visible && !(node instanceof PageElementNode) && boxOf(node);
    if (!box) return;
    const touches = isStage(node) ? (['click'] as const) : TOUCHES;
    const isButton = node.mouseEnabled && touches.some((type) => node.hasListener(type));
    const part = isButton ? { node, box, words: [], isButton } : holder;
    if (isButton) parts.push(part!);
    if (node instanceof TextNode && node.text.trim()) {
      if (part) part.words.push(node.text);
      else parts.push({ node, box, words: [node.text], isButton });
    }
    if (node instanceof ContainerNode) for (const child of node.children) visit(child, part);
  };
  for (const child of root.children) visit(child);

  const labels = new Set<Part>();
  const isUnnamed = ({ node, isButton, words }: Part) => isButton && !words.length && !isMovable(node);
  for (const button of parts.filter(isUnnamed)) {
    for (const label of parts.filter(({ isButton }) => !isButton)) {
      if (!contains(button.box, middleOf(label.box))) continue;
      button.words.push(...label.words);
      labels.add(label);
    }
  }
  return parts.filter((part) => !labels.has(part));
}

function boxOf(node: SceneNode): Rect | undefined {
  const bounds = node.hitArea?.bounds ?? node.getBounds();
  return bounds && boxAround(cornersOf(bounds).map(({ x, y }) => node.localToGlobal(x, y)));
}

function inReadingOrder(parts: Part[], { height }: SceneNode): Part[] {
  const line = ({ box }: Part) => Math.round(box.y / (height * LINE));
  return parts.sort((a, b) => line(a) - line(b) || a.box.x - b.box.x);
}
