import type { Action } from '../actions/action';
import { flagOf, textOf } from '../document/attributes';
import type { ElementRecord } from '../document/types';
import { AssetManager } from '../media/asset-manager';
import { AudioManager } from '../media/audio-manager';
import { Plugin } from './element';

/** Names a sound, so that its stage loads it. The sound that a command means is the action's `asset`. */
export class AudioPlugin extends Plugin<ElementRecord, undefined> {
  override _type = 'audio';
  override _render = false;

  override initPlugin({ asset }: ElementRecord): void {
    AssetManager.needSound(textOf(asset));
  }

  override play(action?: Action): void {
    AudioManager.play(action);
  }

  override togglePlay(action?: Action): void {
    AudioManager.togglePlay(action);
  }

  override pause(action?: Action): void {
    AudioManager.pause(action);
  }

  override stop(action: Action = {}): void {
    if (flagOf(action['sound'])) AudioManager.stopAll(action);
    else AudioManager.stop(action);
  }

  stopAll(action?: Action): void {
    AudioManager.stopAll(action);
  }
}
