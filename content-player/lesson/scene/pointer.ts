import type { Point } from './figures';
import type { PointerType, SceneNode } from './node';

const HOVER_INTERVAL_MS = 100;
const DOUBLE_CLICK_MS = 400;
/** A finger never lands without sliding a little. */
const TAP_SLOP = 10;
/** In place of a finger's id. */
const KEYS = -1;

interface Press {
  target: SceneNode;
  start: Point;
  isDrag: boolean;
}

/** Turns mouse and touch on a canvas into the pointer events of its nodes. A finger hovers while it is down. */
export class PointerInput {
  /** Where the pointer was last seen, in canvas coordinates. */
  position: Point = { x: 0, y: 0 };
  private readonly presses = new Map<number, Press>();
  private readonly listening = new AbortController();
  private hovered?: SceneNode;
  private hoverTimer?: ReturnType<typeof setTimeout>;
  private lastClick?: { target: SceneNode; time: number };

  constructor(
    private readonly canvas: HTMLCanvasElement,
    private readonly root: SceneNode,
  ) {
    const options = { signal: this.listening.signal };
    canvas.style.touchAction = 'none';
    canvas.addEventListener('pointerdown', (event) => this.press(event), options);
    canvas.addEventListener('pointerleave', () => this.leave(), options);
    // On the document, so that a drag goes on outside the canvas.
    const page = canvas.ownerDocument;
    page.addEventListener('pointermove', (event) => this.move(event), options);
    page.addEventListener('pointerup', (event) => this.release(event), options);
    page.addEventListener('pointercancel', (event) => this.release(event), options);
  }

  destroy(): void {
    this.listening.abort();
    clearTimeout(this.hoverTimer);
    this.presses.clear();
    this.hovered = this.lastClick = undefined;
    this.canvas.style.cursor = '';
  }

  /** Does what a finger's tap at this point of the node would do. */
  tap(target: SceneNode, point: Point): void {
    if (this.listening.signal.aborted) return;
    this.position = point;
    this.tell('mousedown', target);
    this.click(target, performance.now());
    this.tell('pressup', target);
  }

  /** Moves the node as a finger would that presses at the first of these points, and stays down. */
  drag(target: SceneNode, from: Point, to: Point): void {
    if (this.listening.signal.aborted) return;
    if (!this.presses.has(KEYS)) {
      this.position = from;
      this.presses.set(KEYS, { target, start: from, isDrag: true });
      this.tell('mousedown', target);
    }
    this.position = to;
    this.tell('pressmove', target);
  }

  /** Lets go of what `drag` has moved. */
  drop(): void {
    const press = this.presses.get(KEYS);
    this.presses.delete(KEYS);
    if (press) this.tell('pressup', press.target);
  }

  private press(event: PointerEvent): void {
    if (event.button !== 0) return;
    this.locate(event);
    const target = this.root.targetAt(this.position);
    this.hover(target);
    // Two fingers on one node would tear it to and fro.
    const isHeld = [...this.presses].some(([id, press]) => id !== event.pointerId && press.target === target);
    if (!target || isHeld) return;
    this.presses.set(event.pointerId, { target, start: this.position, isDrag: false });
    this.tell('mousedown', target);
  }

  private move(event: PointerEvent): void {
    const press = this.presses.get(event.pointerId);
    const isOverCanvas = event.target === this.canvas;
    if (!press && !isOverCanvas) return;
    this.locate(event);
    if (isOverCanvas) this.hoverSoon();
    if (!press) return;
    const distance = Math.hypot(this.position.x - press.start.x, this.position.y - press.start.y);
    press.isDrag ||= distance > TAP_SLOP && press.target.lineage().some((node) => node.hasListener('pressmove'));
    this.tell('pressmove', press.target);
  }

  private release(event: PointerEvent): void {
    const press = this.presses.get(event.pointerId);
    if (!press) return;
    this.presses.delete(event.pointerId);
    // A cancelled pointer has no position.
    if (event.type === 'pointerup') {
      this.locate(event);
      if (!press.isDrag && this.root.targetAt(this.position) === press.target)
        this.click(press.target, event.timeStamp);
    }
    this.tell('pressup', press.target);
  }

  private click(target: SceneNode, time: number): void {
    const isSecond = this.lastClick?.target === target && time - this.lastClick.time <= DOUBLE_CLICK_MS;
    this.lastClick = isSecond ? undefined : { target, time };
    this.tell('click', target);
    if (isSecond) this.tell('dblclick', target);
  }

  private hoverSoon(): void {
    this.hoverTimer ??= setTimeout(() => {
      this.hoverTimer = undefined;
      this.hover(this.root.targetAt(this.position));
    }, HOVER_INTERVAL_MS);
  }

  private leave(): void {
    clearTimeout(this.hoverTimer);
    this.hoverTimer = undefined;
    this.hover(undefined);
  }

  private hover(target: SceneNode | undefined): void {
    const before = this.hovered;
    if (target === before) return;
    this.hovered = target;
    const [left, entered] = [before?.lineage() ?? [], target?.lineage() ?? []];
    this.canvas.style.cursor = entered.find((node) => node.cursor)?.cursor ?? '';
    if (before) this.tell('mouseout', before);
    for (const node of left) if (!entered.includes(node)) this.tell('rollout', node, [node]);
    if (target) this.tell('mouseover', target);
    for (const node of entered) if (!left.includes(node)) this.tell('rollover', node, [node]);
  }

  private tell(type: PointerType, target: SceneNode, audience = target.lineage()): void {
    const { x: stageX, y: stageY } = this.position;
    let isStopped = false;
    const stopPropagation = () => void (isStopped = true);
    for (const node of audience) {
      if (!isStopped) node.dispatch(type, { type, target, currentTarget: node, stageX, stageY, stopPropagation });
    }
  }

  /** The page may show the canvas larger or smaller than it counts. */
  private locate({ clientX, clientY }: PointerEvent): void {
    const { left, top, width, height } = this.canvas.getBoundingClientRect();
    if (!width || !height) return;
    this.position = {
      x: ((clientX - left) * this.root.width) / width,
      y: ((clientY - top) * this.root.height) / height,
    };
  }
}
