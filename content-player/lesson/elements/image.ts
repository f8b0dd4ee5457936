/*
 * Shows a picture whose id is fixed in the record or comes from a model value or a parameter.
 * `initPlugin` makes the node at a provisional place, and `showAsset` fills it through
 * `withPicture`, at once or after loading. The first picture to arrive settles scale, size and
 * alignment in `place`; later ones from `refresh` only exchange the image.
 */
import { textOf } from '../document/attributes';
import type { ElementRecord } from '../document/types';
import { AssetManager } from '../media/asset-manager';
import { isPicture, PictureNode, type Picture } from '../scene';
import type { Box } from './box';
import { Plugin } from './element';
import { shareBefore } from './text';

interface ImageRecord extends ElementRecord {
  model?: string;
  param?: string;
  align?: string;
  valign?: string;
}

/** Pictures for which the player has buttons of its own. */
const REPLACED_BY_OVERLAY = ['validate', 'next', 'previous'];

/** Hands over a picture of the lesson: at once, or when it has loaded and the element is still there. */
export function withPicture(element: Plugin, id: string, use: (picture?: Picture) => void): void {
  // Anything that is not a picture is handed over as undefined, so `use` has to cope with none.
  const pictureOf = (asset: unknown) => (isPicture(asset) ? asset : undefined);
  const asset = element._theme.getAsset(id);
  if (typeof asset !== 'string') return use(pictureOf(asset));
  const stageId = element._stage._data.id;
  AssetManager.loadAsset(stageId, id, asset, () => {
    if (!element._self?.isDestroyed) use(pictureOf(AssetManager.getAsset(stageId, id)));
  });
}

export class ImagePlugin extends Plugin<ImageRecord, PictureNode | undefined> {
  override _type = 'image';
  /**
   * The id asked for last. If an earlier picture finishes loading after a newer request,
   * `showAsset` drops it.
   */
  private wanted = '';
  private isPlaced = false;

  override initPlugin(data: ImageRecord): void {
    if (REPLACED_BY_OVERLAY.includes(textOf(data.asset))) data.visible = false;
    const id = textOf(data.asset) || this.computedAsset();
    if (!id) return console.warn('ImagePlugin: Asset not found', data);
    this.relativeDims();
    const { x, y } = this.alignDims();
    this._self = Object.assign(new PictureNode(), { x, y });
    this.showAsset(id, this._self);
  }

  /** Once the picture is there, the box is the one that it fills. */
  override relativeDims(): Box {
    return this.isPlaced ? this.dimensions() : super.relativeDims();
  }

  alignDims(): Box {
    const [box, parent] = [this.dimensions(), this._parent.dimensions()];
    const [across, down] = [shareBefore(this._data.align), shareBefore(this._data.valign)];
    // A parent 400 wide and a box 100 wide with a share of 0.5 give x = 150. Without a share, x
    // stays as it was.
    if (across !== undefined) box.x = (parent.w - box.w) * across;
    if (down !== undefined) box.y = (parent.h - box.h) * down;
    return box;
  }

  /** Exchanges the picture, and keeps place and scale. */
  override refresh(): void {
    // The model or parameter comes first here, whereas `initPlugin` prefers the fixed asset.
    const id = this.computedAsset() ?? textOf(this._data.asset);
    if (id && this._self) this.showAsset(id, this._self);
  }

  private computedAsset(): string | undefined {
    const { model, param } = this._data;
    if (model) return textOf(this._stage.getModelValue(model));
    return param ? textOf(this.getParam(param)) : undefined;
  }

  private showAsset(id: string, node: PictureNode): void {
    this.wanted = id;
    withPicture(this, id, (picture) => {
      if (this.wanted !== id) return;
      node.image = picture;
      if (picture && !this.isPlaced) this.place(node);
    });
  }

  private place(node: PictureNode): void {
    this.setScale();
    this.isPlaced = true;
    const box = this.alignDims();
    // Only an aligned axis is moved, now that the size is known. The resting place, `origX`, moves
    // along with it.
    if (this._data.align) node.x = node.origX = box.x;
    if (this._data.valign) node.y = node.origY = box.y;
    Object.assign(node, { width: box.w, height: box.h });
  }
}
