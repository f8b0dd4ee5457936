import { SceneCanvas } from 'konva/lib/Canvas';
import { SceneContext } from 'konva/lib/Context';
import { ContainerNode } from './container';
import type { Point } from './figures';
import { PointerInput } from './pointer';
import { SpokenLayer } from './spoken-layer';
import { Ticker } from './ticker';

/** The root of all nodes, on a canvas of the page. It counts in CSS pixels and draws in the device's. */
export class Scene extends ContainerNode {
  private readonly surface: SceneCanvas;
  private readonly pointer: PointerInput;
  private readonly spokenLayer: SpokenLayer;
  private readonly draw = () => this.update();

  constructor(
    readonly canvas: HTMLCanvasElement,
    width: number,
    height: number,
    private readonly pixelRatio = devicePixelRatio,
  ) {
    super();
    // Konva would bring a canvas of its own, positioned above the page elements.
    this.surface = new SceneCanvas({ pixelRatio });
    this.surface._canvas = canvas;
    this.surface.context = new SceneContext(this.surface);
    this.pointer = new PointerInput(canvas, this);
    this.spokenLayer = new SpokenLayer(canvas, this, this.pointer);
    this.resize(width, height);
  }

  /** Where the pointer was last seen. */
  get pointerPosition(): Point {
    return this.pointer.position;
  }

  resize(width: number, height: number): void {
    this.width = width;
    this.height = height;
    this.surface.setSize(width, height);
    this.changed();
  }

  /** Has the scene drawn at the next tick. */
  override changed(): void {
    if (!this.isDestroyed) Ticker.requestDraw(this.draw);
  }

  /** Draws now. */
  update(): void {
    if (this.isDestroyed) return;
    this.prepare(this.pixelRatio);
    this.clear();
    this.drawn.drawScene(this.surface);
    this.spokenLayer.follow();
  }

  /** Empties the canvas until something changes. The nodes stay. */
  clear(): void {
    Ticker.cancelDraw(this.draw);
    this.surface.getContext().clear();
  }

  /** Deaf to mouse and touch from now on. */
  disableInput(): void {
    this.pointer.destroy();
  }

  /** Destroys every node and frees the canvas's pixels. The canvas stays in the page, and can take a new scene. */
  override destroy(): void {
    if (this.isDestroyed) return;
    this.disableInput();
    this.spokenLayer.destroy();
    super.destroy();
    this.clear();
    this.surface.setSize(0, 0);
    Ticker.resetRate();
  }
}
