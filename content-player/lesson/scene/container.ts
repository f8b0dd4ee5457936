/*
 * Keeps two lists in step: its own nodes, which decide about order, hits and bounds, and the
 * children of a Konva group, which get drawn. Whatever adds, removes or sorts has to change both,
 * or a pointer would hit something other than what is seen on top. Most other work is handed down
 * to the children.
 */
import { Group } from 'konva/lib/Group';
import { boxAround, cornersOf, type Point, type Rect } from './figures';
import { SceneNode } from './node';

/** Holds nodes, the last one on top, and moves them as one. */
export class ContainerNode extends SceneNode {
  /**
   * Konva's own hit detection is off; `targetAt` finds what lies under a pointer.
   */
  readonly drawn: Group = new Group({ listening: false });
  private readonly nodes: SceneNode[] = [];

  get children(): readonly SceneNode[] {
    return this.nodes;
  }

  /** Puts a node on top, taking it from where it was. */
  addChild<T extends SceneNode>(child: T): T {
    return this.addChildAt(child, this.nodes.length);
  }

  addChildAt<T extends SceneNode>(child: T, index: number): T {
    // Has to come before the splice, or a node that is already here would be listed twice. `index`
    // thus counts without it, and one past the end still means the top.
    child.remove();
    child.parent = this;
    this.nodes.splice(index, 0, child);
    this.drawn.add(child.drawn);
    // Konva adds on top, so only a node further down needs moving.
    if (child !== this.nodes.at(-1)) child.drawn.zIndex(this.nodes.indexOf(child));
    this.changed();
    return child;
  }

  /** The node can be added again. One that is done with is destroyed instead. */
  removeChild(child: SceneNode): void {
    // Without this, a stranger's index of -1 would make the splice take out the last node.
    if (child.parent !== this) return;
    this.nodes.splice(this.nodes.indexOf(child), 1);
    child.parent = undefined;
    child.drawn.remove();
    child.detached();
    this.changed();
  }

  removeChildAt(index: number): void {
    this.nodes[index]?.remove();
  }

  destroyChildren(): void {
    // Goes through a copy, as a child that leaves the list while being destroyed would make the
    // loop skip the next.
    for (const child of [...this.nodes]) child.destroy();
  }

  /** By "z-index", where none counts as -1. Equals keep their order. */
  sortChildren(): void {
    this.nodes.sort((a, b) => (a['z-index'] ?? -1) - (b['z-index'] ?? -1));
    // Raised one by one from the lowest, they end up in the sorted order.
    for (const child of this.nodes) child.drawn.moveToTop();
    this.changed();
  }

  getBounds(): Rect | undefined {
    // All four corners go through the child's transform, so that a turned child fits in too.
    // Hidden ones don't count.
    const corners = this.nodes.flatMap((child) => {
      const bounds = child.visible && child.getBounds();
      return bounds ? cornersOf(bounds).map((corner) => child.drawn.getTransform().point(corner)) : [];
    });
    return corners.length ? boxAround(corners) : undefined;
  }

  override targetAt(point: Point): SceneNode | undefined {
    if (!this.visible || !this.mouseEnabled) return undefined;
    // From the top down, so the node that is seen gets the hit; the container itself comes last.
    for (const child of this.nodes.toReversed()) {
      const target = child.targetAt(point);
      if (target) return target;
    }
    return super.targetAt(point);
  }

  override prepare(pixelRatio: number): void {
    for (const child of this.nodes) child.prepare(pixelRatio);
    super.prepare(pixelRatio);
  }

  override detached(): void {
    for (const child of this.nodes) child.detached();
  }

  override destroy(): void {
    this.destroyChildren();
    super.destroy();
  }

  protected paints({ x, y }: Point): boolean {
    const point = this.localToGlobal(x, y);
    return this.nodes.some((child) => child.covers(point));
  }

  protected copy(): ContainerNode {
    const copy = new ContainerNode();
    // Clones, because adding the children themselves would take them out of this container.
    for (const child of this.nodes) copy.addChild(child.clone());
    return copy;
  }
}
