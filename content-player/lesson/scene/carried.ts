import { contains, middleOf, type Point, type Rect } from './figures';
import type { SceneNode } from './node';
import type { PointerInput } from './pointer';

/** Pixels of the canvas that an arrow key moves what can lie anywhere. */
const STEP = 12;

const ARROWS: Partial<Record<string, [x: number, y: number]>> = {
  ArrowLeft: [-1, 0],
  ArrowUp: [0, -1],
  ArrowRight: [1, 0],
  ArrowDown: [0, 1],
};

/** Something that was picked up without a finger. The canvas hears of it what it hears of one, once it moves. */
export class Carried {
  private readonly start: Point;
  private point: Point;

  constructor(
    readonly node: SceneNode,
    private readonly box: Rect,
    /** The buttons of the places between which arrows choose. Without them they move it. */
    private readonly choices: readonly HTMLElement[],
    private readonly pointer: PointerInput,
  ) {
    // A pen goes on where it was.
    this.start = this.point = contains(box, pointer.position) ? pointer.position : middleOf(box);
  }

  /** Answers whether the key was an arrow. */
  follow(key: string): boolean {
    const arrow = ARROWS[key];
    if (!arrow) return false;
    const [x, y] = arrow;
    const { choices, point } = this;
    const present = choices.findIndex((choice) => choice === document.activeElement);
    if (choices.length) choices.at((present + x + y) % choices.length)?.focus();
    else this.moveTo({ x: point.x + x * STEP, y: point.y + y * STEP });
    return true;
  }

  /** With its middle at this point. */
  putOn(to: Point): void {
    const from = middleOf(this.box);
    this.moveTo({ x: this.start.x + to.x - from.x, y: this.start.y + to.y - from.y });
    this.letGo();
  }

  putBack(): void {
    if (this.point !== this.start) this.moveTo(this.start);
    this.letGo();
  }

  letGo(): void {
    this.pointer.drop();
  }

  private moveTo(point: Point): void {
    this.pointer.drag(this.node, this.point, point);
    this.point = point;
  }
}
