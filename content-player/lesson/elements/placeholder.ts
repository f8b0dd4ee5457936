import { isRecord } from '../../core/config';
import { MOST_AT_ONCE } from '../burst';
import { flagOf, numberOf, textOf } from '../document/attributes';
import type { ElementRecord, Flag } from '../document/types';
import { PluginManager } from '../plugin-manager';
import { areaOf, PictureNode, type ContainerNode, type Picture, type Rect, type SceneNode } from '../scene';
import { makeDraggable, offerPlace } from './drag';
import { Plugin } from './element';
import { containerFor } from './group';
import { withPicture } from './image';
import { squareSide } from './table';

interface PlaceholderRecord extends ElementRecord {
  model?: string;
  param?: string;
  /** Whether each copy can be dragged; `enableDrag` drags the whole. */
  enabledrag?: Flag;
}

/** What the placeholder does itself, for whatever it shows. */
const OWN_ATTRIBUTES = 'id model param visible ev-if event events enableDrag stroke shadow rotate'.split(' ');

/** Shows what is chosen while the lesson plays: a picture, a text, or many copies of a picture. */
export class PlaceHolderPlugin extends Plugin<PlaceholderRecord, ContainerNode> {
  override _type = 'placeholder';
  override _isContainer = true;
  /** `type`, `asset` and `count`. */
  param: Record<string, unknown> = {};

  override initPlugin(): void {
    this._self = containerFor(this);
    this.renderPlaceHolder();
  }

  override refresh(): void {
    this._self.destroyChildren();
    this._currIndex = 0;
    this.renderPlaceHolder();
  }

  renderPlaceHolder(): void {
    const settings = this.readSettings();
    this.param = isRecord(settings) ? { ...settings } : {};
    const asset = textOf(this.param['asset']);
    if (!asset) return;
    if (this.param['type'] === 'gridLayout') this.renderGridLayout(asset);
    if (this.param['type'] === 'image') this.renderImage(asset);
    if (this.param['type'] === 'text') this.renderText(asset);
  }

  renderImage(asset: string): void {
    this.adopt('image', { asset });
  }

  renderText(text: string): void {
    this.adopt('text', { $t: text, asset: undefined });
  }

  renderGridLayout(asset: string): void {
    const settings = this.param;
    withPicture(this, asset, (picture) => {
      // Refreshed while the picture was loading.
      if (this.param !== settings) return;
      const area = areaOf(picture);
      const count = Math.min(Math.floor(numberOf(settings['count'], 1)), MOST_AT_ONCE);
      if (picture && area) this.drawCopies(picture, area, count);
      else console.warn(`Unable to find the Bounds value for ${asset},  Source - ${this._theme.getMedia(asset)?.src}`);
    });
  }

  private readSettings(): unknown {
    const { model, param } = this._data;
    if (model) return this._stage.getModelValue(model);
    if (param) return this._stage.params[param.trim()];
    return { type: this.setting('type'), count: this.setting('count'), asset: this.setting('asset') };
  }

  private setting(name: string): unknown {
    const [expression, path] = ['param', 'model'].map((source) => textOf(this._data[`${source}-${name}`]).trim());
    if (textOf(this._data[name])) return this._data[name];
    return expression ? this.evaluateExpr(expression) : path && this._stage.getModelValue(path);
  }

  /** Measured in the parent, like the placeholder; held inside it, so that commands and a refresh reach it. */
  private adopt(type: string, content: ElementRecord): void {
    const shared = Object.entries(this._data).filter(([name]) => !OWN_ATTRIBUTES.includes(name));
    const data = { ...Object.fromEntries(shared), ...content, id: undefined };
    const element = PluginManager.invoke<Plugin>(type, data, this._parent, this._stage, this._theme);
    if (!element?._self) return;
    // Without an id of its own, the placeholder goes by its asset, as the picture does.
    if (element.id === this.id) PluginManager.registerPluginObject(this);
    const { x, y } = this.dimensions();
    const inner = this._self.addChild(Object.assign(containerFor(this), { x: -x, y: -y }));
    inner.addChild(element._self);
  }

  private drawCopies(picture: Picture, { width, height }: Rect, count: number): void {
    const { w, h } = this.dimensions();
    const side = squareSide(count, w, h);
    // A side that divides the width must not lose a column to rounding.
    const perRow = Math.max(Math.floor(w / side + 1e-6), 1);
    const scale = { scaleX: side / width, scaleY: side / height };
    for (let index = 0; index < count; index++) {
      const [x, y] = [(index % perRow) * side, Math.floor(index / perRow) * side];
      const copy = this._self.addChild(Object.assign(new PictureNode(picture), scale, { x, y, origX: x, origY: y }));
      if (flagOf(this._data.enabledrag)) this.letDrag(copy);
    }
  }

  private letDrag(copy: SceneNode): void {
    makeDraggable(copy);
    const { snapTo } = this._data;
    if (!snapTo) return;
    const target = () => PluginManager.getPluginObject<Plugin>(snapTo, this);
    offerPlace(copy, target);
    copy.on('pressup', () => {
      const place = target();
      if (!place || !liesIn(copy, place)) Object.assign(copy, { x: copy.origX, y: copy.origY });
    });
  }
}

/** The two count from different corners, so they meet on the canvas. */
function liesIn(copy: SceneNode, target: Plugin): boolean {
  const corner = copy.localToGlobal(0, 0);
  const { x, y } = target._parent._self?.globalToLocal(corner.x, corner.y) ?? corner;
  const box = target.dimensions();
  return x >= box.x && x <= box.x + box.w && y >= box.y && y <= box.y + box.h;
}
