import type { Group } from 'konva/lib/Group';
import { Shape, shapes } from 'konva/lib/Shape';
import { Emitter } from '../emitter';
import { isInside, type Figure, type Point, type Rect } from './figures';

export const POINTER_TYPES = [
  'click',
  'dblclick',
  'mousedown',
  'pressmove',
  'pressup',
  'mouseover',
  'mouseout',
  'rollover',
  'rollout',
] as const;

export type PointerType = (typeof POINTER_TYPES)[number];

export const isPointerType = (type: string): type is PointerType => POINTER_TYPES.includes(type as PointerType);

export interface ScenePointerEvent {
  readonly type: PointerType;
  /** The node that the pointer met. */
  readonly target: SceneNode;
  /** The node that is being told: the target, or a container of it. */
  readonly currentTarget: SceneNode;
  /** Canvas coordinates, in CSS pixels. */
  readonly stageX: number;
  readonly stageY: number;
  stopPropagation(): void;
}

/** "change" is a sprite's new frame; the director tells of "sceneenter" and "sceneexit". */
export type NodeEvents = Record<PointerType, ScenePointerEvent> &
  Record<'change' | 'sceneenter' | 'sceneexit' | 'destroy', void>;

/** In pixels of the canvas, whatever the node's scale. */
export interface Shadow {
  color: string;
  offsetX: number;
  offsetY: number;
  blur: number;
}

/** What those who hear a node, or use it with keys, can't learn from its drawing. */
export interface Spoken {
  /** For a node without texts. */
  name?: string;
  isChosen?: () => boolean;
  /** Where it can be put down. Without them that is anywhere. */
  places?: () => (SceneNode | undefined)[];
  /** The one of its places on which it lies. */
  place?: () => SceneNode | undefined;
}

/** What a node needs of the container that holds it. */
export interface Parent extends SceneNode {
  readonly children: readonly SceneNode[];
  addChild<T extends SceneNode>(child: T): T;
  removeChild(child: SceneNode): void;
}

/** The fields that place a node, with Konva's names for them. */
const PLACING = {
  x: 'x',
  y: 'y',
  scaleX: 'scaleX',
  scaleY: 'scaleY',
  rotation: 'rotation',
  regX: 'offsetX',
  regY: 'offsetY',
  alpha: 'opacity',
} as const;

export const NUMERIC_FIELDS = [...(Object.keys(PLACING) as (keyof typeof PLACING)[]), 'width', 'height'] as const;

/** A box blur of 25 by 25 pixels looks like a Gaussian one of 8. */
export const BLUR_RADIUS = 8;

/** Something on the canvas. A change to what it shows asks for a redraw by itself. */
export abstract class SceneNode extends Emitter<NodeEvents> {
  declare x: number;
  declare y: number;
  declare scaleX: number;
  declare scaleY: number;
  /** Degrees, clockwise. */
  declare rotation: number;
  /** The point of the node that stands at `x` and `y`, and that it turns around. */
  declare regX: number;
  declare regY: number;
  declare alpha: number;

  static {
    for (const [field, attribute] of Object.entries(PLACING)) {
      Object.defineProperty(this.prototype, field, {
        get(this: SceneNode) {
          return this.drawn[attribute]();
        },
        set(this: SceneNode, value: number) {
          if (!Number.isFinite(value) || value === this.drawn[attribute]()) return;
          if (this.frame && (field === 'x' || field === 'y')) this.frame[field] += value - this[field];
          this.drawn[attribute](field === 'alpha' ? Math.min(Math.max(value, 0), 1) : value);
          this.changed();
        },
      });
    }
  }

  /** The box that the element was given. It sizes nothing. */
  width = 0;
  height = 0;
  /** Where a dragged node returns to. */
  origX = 0;
  origY = 0;
  id?: string;
  type?: string;
  'z-index'?: number;
  /** Whatever else an element wants to keep with its node. */
  extra: Record<string, unknown> = {};
  spoken: Spoken = {};
  /** A CSS cursor for a mouse over the node. */
  cursor?: string;
  /** Takes the place of the painted pixels in the hit test, in the node's own coordinates. */
  hitArea?: Figure;
  /** When false, the pointer passes through the node and all that it holds. */
  mouseEnabled = true;
  /** Kept by the container. */
  parent?: Parent;
  /** An outline beside the node, which goes wherever the node goes. */
  frame?: SceneNode;
  isDestroyed = false;

  /** Konva's node. Only this folder uses it. */
  abstract readonly drawn: Group | Shape;

  private ownShadow?: Shadow;
  private isBlurred = false;
  private caching?: { box?: Rect; isBuilt: boolean };

  /** The natural size, in the node's own coordinates; nothing for a node that has none (yet). */
  abstract getBounds(): Rect | undefined;

  /** Whether the node itself has painted this point of its own coordinates. */
  protected abstract paints(point: Point): boolean;

  /** A new node with the same content. */
  protected abstract copy(): SceneNode;

  get visible(): boolean {
    return this.drawn.visible();
  }

  set visible(visible: boolean) {
    if (visible === this.visible) return;
    this.drawn.visible(visible);
    this.parent?.changed();
  }

  /** A container's shadow is cast by each thing in it. */
  get shadow(): Shadow | undefined {
    return this.ownShadow;
  }

  set shadow(shadow: Shadow | undefined) {
    this.ownShadow = shadow;
    if (this.caching) this.cache(this.caching.box);
    this.changed();
  }

  get filters(): readonly 'blur'[] {
    return this.isBlurred ? ['blur'] : [];
  }

  /** A blurred node is cached, and stands still, until its filters are emptied. */
  set filters(filters: readonly 'blur'[]) {
    this.isBlurred = filters.includes('blur');
    if (this.isBlurred) this.cache(this.caching?.box);
    else this.uncache();
  }

  /** From the next drawing on, shows one bitmap of this box of its own coordinates; by default of all it paints. */
  cache(box?: Rect): void {
    this.caching = { box, isBuilt: false };
    this.changed();
  }

  /** A blur stays: it has no other way to be drawn. */
  uncache(): void {
    this.caching = this.isBlurred ? { isBuilt: false } : undefined;
    this.drawn.clearCache();
    this.changed();
  }

  localToGlobal(x: number, y: number): Point {
    return this.drawn.getAbsoluteTransform().point({ x, y });
  }

  globalToLocal(x: number, y: number): Point {
    return this.drawn.getAbsoluteTransform().copy().invert().point({ x, y });
  }

  /** Whether the node shows at this point of the canvas, by its hit area or its painted pixels. */
  covers(point: Point): boolean {
    if (!this.visible || !this.mouseEnabled) return false;
    const own = this.globalToLocal(point.x, point.y);
    return this.hitArea ? isInside(this.hitArea, own) : this.paints(own);
  }

  /** The topmost node at this point that cares for the pointer. Others let it through: a label doesn't block a button. */
  targetAt(point: Point): SceneNode | undefined {
    const cares = !!this.cursor || POINTER_TYPES.some((type) => this.hasListener(type));
    return cares && this.covers(point) ? this : undefined;
  }

  /** The node and its containers, from the inside out. */
  lineage(): SceneNode[] {
    return [this, ...(this.parent?.lineage() ?? [])];
  }

  moveToTop(): void {
    this.parent?.addChild(this);
    if (this.frame) this.parent?.addChild(this.frame);
  }

  remove(): void {
    this.parent?.removeChild(this);
  }

  /** A deep copy, without parent, listeners or cache. */
  clone(): this {
    const clone = this.copy();
    for (const field of NUMERIC_FIELDS) clone[field] = this[field];
    const { origX, origY, id, type, cursor, hitArea, mouseEnabled, visible, shadow, filters } = this;
    Object.assign(clone, { origX, origY, id, type, cursor, hitArea, mouseEnabled, visible, shadow, filters });
    return Object.assign(clone, { 'z-index': this['z-index'], extra: { ...this.extra } }) as this;
  }

  /** Removes the node for good, with all that it holds: listeners, tweens, bitmaps, page elements. */
  destroy(): void {
    if (this.isDestroyed) return;
    this.isDestroyed = true;
    this.dispatch('destroy');
    this.removeAllListeners();
    this.remove();
    this.drawn.destroy();
  }

  /** Asks the scene for a redraw. */
  changed(): void {
    if (this.visible) this.parent?.changed();
  }

  /** Called by the scene before each drawing. */
  prepare(pixelRatio: number): void {
    if (!this.caching || this.caching.isBuilt || !this.visible) return;
    this.caching.isBuilt = true;
    this.drawn.clearCache();
    const box = this.caching.box ?? this.getBounds();
    if (!box?.width || !box.height) return;
    const scale = this.drawn.getAbsoluteScale();
    // A stage that grows from nothing is cached for the size that it will have.
    const isStage = !this.parent?.parent;
    const zoom = Math.max(Math.abs(scale.x), Math.abs(scale.y), isStage ? 1 : 0) || 1;
    this.drawn.filters(this.isBlurred ? [`blur(${BLUR_RADIUS / zoom}px)`] : []);
    // Blur, outlines and shadows reach beyond the bounds.
    const offset = this.isBlurred || !this.caching.box ? Math.ceil((3 * BLUR_RADIUS) / zoom) : 0;
    // A blur needs no fine pixels, and takes three times as long with them.
    this.drawn.cache({ ...box, offset, pixelRatio: this.isBlurred ? zoom : pixelRatio * zoom });
  }

  /** Called when the node, or a container of it, is taken out of its parent. */
  detached(): void {}
}

/** A node that paints by itself. */
export abstract class Leaf extends SceneNode {
  readonly drawn: Shape = new Shape({
    listening: false,
    perfectDrawEnabled: false,
    sceneFunc: ({ _context, canvas }) => {
      this.castShadow(_context, canvas.getPixelRatio());
      this.paint(_context);
    },
  });

  constructor() {
    super();
    // Konva keeps every shape for its own hit test. Ours needs no second canvas, and a forgotten node is collected.
    delete shapes[this.drawn.colorKey];
  }

  protected abstract paint(context: CanvasRenderingContext2D): void;

  private castShadow(context: CanvasRenderingContext2D, pixelRatio: number): void {
    const shadow = shadowOver(this);
    if (!shadow) return;
    context.shadowColor = shadow.color;
    context.shadowBlur = shadow.blur * pixelRatio;
    context.shadowOffsetX = shadow.offsetX * pixelRatio;
    context.shadowOffsetY = shadow.offsetY * pixelRatio;
  }
}

const shadowOver = (node?: SceneNode): Shadow | undefined => node && (node.shadow ?? shadowOver(node.parent));
