/*
 * Shows a sprite sheet from the theme's assets, scaled to the element's box, and plays its named
 * animations. The node is created before its picture is there, and showSheet adds the picture once
 * it is found. Until a valid sheet has given it a node, the playback methods do nothing.
 */
import { isRecord } from '../../core/config';
import type { Action } from '../actions/action';
import { numberOf, textOf } from '../document/attributes';
import type { ElementRecord, MediaRecord } from '../document/types';
import { SpriteNode, type Picture } from '../scene';
import { Plugin } from './element';
import { withPicture } from './image';

interface SpriteRecord extends ElementRecord {
  /** The animation that plays at once. */
  start?: string;
}

/** An animated picture. Its animations never report an end, so no action can follow them. */
export class SpritePlugin extends Plugin<SpriteRecord, SpriteNode | undefined> {
  override _type = 'sprite';

  override initPlugin(data: SpriteRecord): void {
    const sheet = this._theme.getAsset(textOf(data.asset)) as MediaRecord | undefined;
    if (!isRecord(sheet) || !sheet.frames) return console.error('Sprite sheet definition or image not found.');
    const { x, y, w, h } = this.relativeDims();
    // Scales one frame to the box: a box 100 wide with frames of 50 gives 2. Without a frame size
    // the scale is 1.
    const [scaleX, scaleY] = [w / numberOf(sheet.frames?.width, w), h / numberOf(sheet.frames?.height, h)];
    this._self = Object.assign(new SpriteNode(undefined, sheet), { x, y, scaleX, scaleY });
    // No stage waits for the sheets, so this one may still be on its way.
    withPicture(this, `${sheet.id}_image`, (picture) => this.showSheet(sheet, picture));
    if (data.start) this._self.play(data.start);
  }

  override play(action?: Action): void {
    if (!this._self) return;
    this._self.visible = true;
    this._self.play(textOf(action?.['animation']));
  }

  override togglePlay(action?: Action): void {
    // Only a paused sprite starts again here; otherwise the call pauses it.
    if (this._self?.paused) this._self.play(textOf(action?.['animation']));
    else this.pause();
  }

  override pause(): void {
    this._self?.pause();
  }

  override stop(): void {
    this._self?.stop();
  }

  private showSheet(sheet: MediaRecord, picture?: Picture): void {
    if (!picture) return console.error('Sprite sheet definition or image not found.');
    // Also stored in the sheet's record, which belongs to the theme and outlasts this element.
    sheet.images = [picture];
    if (this._self) this._self.image = picture;
  }
}
