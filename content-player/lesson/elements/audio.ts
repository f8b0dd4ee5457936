/*
 * Stands for a sound among the elements of a stage, without drawing anything. Building it asks
 * `AssetManager` for the sound; later commands go on to `AudioManager`, which receives a copy of
 * the action that names this sound.
 */
import type { Action } from '../actions/action';
import { flagOf, textOf } from '../document/attributes';
import type { ElementRecord } from '../document/types';
import { AssetManager } from '../media/asset-manager';
import { AudioManager } from '../media/audio-manager';
import { Plugin } from './element';

/** Names a sound, so that its stage loads it. Commands find it by its id or its sound. */
export class AudioPlugin extends Plugin<ElementRecord, undefined> {
  override _type = 'audio';
  override _render = false;

  override initPlugin({ asset }: ElementRecord): void {
    AssetManager.needSound(textOf(asset));
  }

  override play(action?: Action): void {
    AudioManager.play(this.forSound(action));
  }

  override togglePlay(action?: Action): void {
    AudioManager.togglePlay(this.forSound(action));
  }

  override pause(action?: Action): void {
    AudioManager.pause(this.forSound(action));
  }

  override stop(action: Action = {}): void {
    if (flagOf(action['sound'])) AudioManager.stopAll(action);
    else AudioManager.stop(this.forSound(action));
  }

  stopAll(action?: Action): void {
    AudioManager.stopAll(action);
  }

  private forSound(action?: Action): Action {
    // The element's own sound wins, since the action's `asset` may be the element's id. The copy
    // leaves the caller's action unchanged.
    return { ...action, asset: textOf(this._data.asset) || action?.asset };
  }
}
