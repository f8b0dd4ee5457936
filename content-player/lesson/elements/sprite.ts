import { isRecord } from '../../core/config';
import type { Action } from '../actions/action';
import { numberOf, textOf } from '../document/attributes';
import type { ElementRecord, MediaRecord } from '../document/types';
import { isPicture, SpriteNode, type Picture } from '../scene';
import { Plugin } from './element';

interface SpriteRecord extends ElementRecord {
  /** The animation that plays at once. */
  start?: string;
}

/** An animated picture. Its animations never report an end, so no action can follow them. */
export class SpritePlugin extends Plugin<SpriteRecord, SpriteNode | undefined> {
  override _type = 'sprite';

  override initPlugin(data: SpriteRecord): void {
    const sheet = this._theme.getAsset(textOf(data.asset)) as MediaRecord | undefined;
    const image = isRecord(sheet) && sheet.frames && this.imageOf(sheet);
    if (!image) return console.error('Sprite sheet definition or image not found.');
    sheet.images = [image];
    const { x, y, w, h } = this.relativeDims();
    const [scaleX, scaleY] = [w / numberOf(sheet.frames?.width, w), h / numberOf(sheet.frames?.height, h)];
    this._self = Object.assign(new SpriteNode(image, sheet), { x, y, scaleX, scaleY });
    if (data.start) this._self.play(data.start);
  }

  override play(action?: Action): void {
    if (!this._self) return;
    this._self.visible = true;
    this._self.play(textOf(action?.['animation']));
  }

  override togglePlay(action?: Action): void {
    if (this._self?.paused) this._self.play(textOf(action?.['animation']));
    else this.pause();
  }

  override pause(): void {
    this._self?.pause();
  }

  override stop(): void {
    this._self?.stop();
  }

  /** No stage waits for the sheets, so the first one may be built while its sheet is on the way. */
  private imageOf({ id, src }: MediaRecord): Picture | undefined {
    const loaded = this._theme.getAsset(`${id}_image`);
    if (isPicture(loaded)) return loaded;
    return src ? Object.assign(new Image(), { src }) : undefined;
  }
}
