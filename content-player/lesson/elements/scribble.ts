/*
 * Provides a pad on which the pointer draws lines. A press notes the starting point, and the moves
 * that follow join it to the new position and make that the next start. The strokes go into a
 * brush node of their own, above a paper drawn by the shape plugin, so clearing removes the
 * strokes and leaves the paper. Showing, hiding and toggling share one method.
 */
import { AppLables } from '../../core/texts';
import { numberOf } from '../document/attributes';
import type { Numeric } from '../document/types';
import { PluginManager } from '../plugin-manager';
import { lines, rect, ShapeNode, Ticker, type ContainerNode, type Point, type ScenePointerEvent } from '../scene';
import { Plugin } from './element';
import { containerFor } from './group';
import type { ShapeRecord } from './shape';

interface ScribbleRecord extends ShapeRecord {
  color?: string;
  thickness?: Numeric;
}

/** The pen keeps this many pixels from the edges. */
const MARGIN = 5;

/** A pad to draw on. */
export class ScribblePlugin extends Plugin<ScribbleRecord, ContainerNode> {
  override _type = 'scribble';
  override _isContainer = true;
  private readonly brush = new ShapeNode();
  private lastPoint: Point = { x: 0, y: 0 };

  override initPlugin(data: ScribbleRecord): void {
    const pad = (this._self = containerFor(this));
    pad.hitArea = rect(0, 0, this.dimensions().w, this.dimensions().h);
    Object.assign(pad.spoken, { name: AppLables.pen, places: () => [] });
    // Pointer positions arrive in stage coordinates, while strokes are drawn in the pad's own, so
    // both handlers convert them first.
    pad.on('mousedown', ({ stageX, stageY }) => (this.lastPoint = pad.globalToLocal(stageX, stageY)));
    pad.on('pressmove', (pointer) => this.drawTo(pointer));
    Ticker.framerate = 50;
    const { fill, stroke, opacity } = data;
    const paper = { type: 'rect', w: 100, h: 100, fill, stroke, 'stroke-width': data['stroke-width'], opacity };
    PluginManager.invoke('shape', paper, this, this._stage, this._theme);
    // Added after the paper, so that the strokes lie on top of it.
    pad.addChild(this.brush);
  }

  /** The paper's outline is the border. */
  override drawBorder(): void {}

  clear(): void {
    this.brush.clear();
  }

  override show(): void {
    this.setVisible(true);
  }

  override hide(): void {
    this.setVisible(false);
  }

  override toggleShow(): void {
    this.setVisible(!this._self.visible);
  }

  /** The group around a pad holds its tools, and goes with it. The stage stays: nothing could bring it back. */
  private setVisible(visible: boolean): void {
    this._self.visible = visible;
    if (this._parent._type !== 'stage' && this._parent._self) this._parent._self.visible = visible;
  }

  private drawTo({ stageX, stageY }: ScenePointerEvent): void {
    const point = this._self.globalToLocal(stageX, stageY);
    const { w, h } = this.dimensions();
    // Leaves lastPoint as it was, so the next point inside is joined to the last accepted one by a
    // straight line. On a pad 200 wide, x 196 is 4 from the edge and is ignored.
    if (Math.min(point.x, point.y, w - point.x, h - point.y) <= MARGIN) return;
    const thickness = numberOf(this._data.thickness);
    // A missing or fractional thickness, such as 2.5, becomes 3, and a missing or empty colour
    // becomes black.
    const pen = { stroke: this._data.color || '#000', strokeWidth: Number.isInteger(thickness) ? thickness : 3 };
    this.brush.draw(lines([this.lastPoint, point]), { ...pen, roundCaps: true });
    this.lastPoint = point;
  }
}
