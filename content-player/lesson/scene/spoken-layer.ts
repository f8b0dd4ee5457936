import { ContainerNode } from './container';
import { boxAround, contains, cornersOf, type Point, type Rect } from './figures';
import type { SceneNode } from './node';
import { PageElementNode } from './page-element';
import { TextNode } from './text';

/** Nobody listens to a movement. */
const REST_MS = 250;
/** Parts whose upper edges are closer than this share of the canvas stand in one line. */
const LINE = 0.06;

interface Part {
  node: SceneNode;
  box: Rect;
  words: string[];
  isButton: boolean;
}

/**
 * What a canvas lacks for those who hear it or use it with keys: its texts, and a button over each node that answers a
 * tap. Nobody sees this layer, except for the frame around the button that has the focus, and no pointer meets it.
 */
export class SpokenLayer {
  private readonly element = document.createElement('div');
  private readonly spoken = new Map<SceneNode, HTMLElement>();
  private timer?: ReturnType<typeof setTimeout>;

  constructor(
    canvas: HTMLCanvasElement,
    private readonly root: ContainerNode,
    private readonly tap: (node: SceneNode, point: Point) => void,
  ) {
    this.element.className = 'pc-spoken';
    this.element.tabIndex = -1;
    this.element.ariaLive = 'polite';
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
    const parts = inReadingOrder(partsOf(this.root), this.root);
    const nodes = new Set(parts.map(({ node }) => node));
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
    // The stage has changed under the finger: reading goes on at its beginning.
    if (hadFocus && !focused?.isConnected) this.element.focus({ preventScroll: true });
  }

  private speak({ node, box, words, isButton }: Part): HTMLElement {
    const element = this.spoken.get(node) ?? document.createElement(isButton ? 'button' : 'p');
    this.spoken.set(node, element);
    const text = words.join(' ') || node.id || '';
    if (element.textContent !== text) element.textContent = text;
    const { width, height } = this.root;
    const place = [box.x / width, box.y / height, box.width / width, box.height / height];
    const [left, top, w, h] = place.map((share) => `${(share * 100).toFixed(2)}%`);
    Object.assign(element.style, { left, top, width: w, height: h });
    if (!isButton) return element;
    const { isChosen } = node.extra as { isChosen?: () => boolean };
    element.ariaPressed = isChosen ? String(isChosen()) : null;
    element.onclick = () => this.tap(node, { x: box.x + box.width / 2, y: box.y + box.height / 2 });
    return element;
  }
}

/** The texts, and the nodes that answer a tap with the texts that lie in them or on them. */
function partsOf(root: ContainerNode): Part[] {
  const parts: Part[] = [];
  const visit = (node: SceneNode, holder?: Part) => {
    const box = node.visible && !(node instanceof PageElementNode) && boxOf(node);
    if (!box) return;
    const isButton = node.mouseEnabled && node.hasListener('click');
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
  for (const button of parts.filter(({ isButton, words }) => isButton && !words.length)) {
    for (const label of parts.filter(({ isButton }) => !isButton)) {
      const { x, y, width, height } = label.box;
      if (!contains(button.box, { x: x + width / 2, y: y + height / 2 })) continue;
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
