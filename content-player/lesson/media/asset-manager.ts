import type { Action } from '../actions/action';
import { listOf } from '../document/attributes';
import type { ThemeRecord } from '../document/types';
import { LoadByStageStrategy } from './load-by-stage';

/** What is needed of the audio manager, which itself stands on the assets. */
interface StageSounds {
  stop(action: Action): void;
  destroy(stageId: string, assetId: string): void;
}

/** The one way to the files of the running lesson. It also knows which sounds each stage has played. */
class Assets {
  strategy?: LoadByStageStrategy;
  stageAudios: Record<string, string[] | undefined> = Object.create(null);
  private sounds?: StageSounds;

  init(theme: ThemeRecord, basePath: string, sounds: StageSounds): void {
    this.destroy();
    this.sounds = sounds;
    for (const { id } of listOf(theme.stage)) this.stageAudios[id] = [];
    this.strategy = new LoadByStageStrategy(theme, basePath, (stageId) => {
      for (const assetId of this.stageAudios[stageId]?.splice(0) ?? []) sounds.destroy(stageId, assetId);
    });
  }

  /** The loaded picture, sound or data, or a sprite sheet's record; while it is not loaded, its address. */
  getAsset(stageId: string, assetId: string): unknown {
    return this.strategy?.getAsset(stageId, assetId);
  }

  /** Calls back when the stage's files are there, if it is still the current one. */
  initStage(stageId: string, nextId?: string, previousId?: string, callback?: () => void): void {
    for (const id of [nextId, previousId]) if (id && id !== stageId) this.stopStageAudio(id);
    this.strategy?.initStage(stageId, nextId, previousId, callback);
  }

  loadAsset(stageId: string, assetId?: string, path?: string, callback?: () => void): void {
    if (this.strategy) this.strategy.loadAsset(stageId, assetId, path, callback);
    else console.info('asset not loaded because AssetManager not initialised or failed to initialize.');
  }

  /** Makes a sound playable that the current stage does not name itself. Answers whether the lesson has one of this id. */
  needSound(assetId: string): boolean {
    return !!this.strategy?.needSound(assetId);
  }

  stopStageAudio(stageId: string): void {
    for (const asset of this.stageAudios[stageId] ?? []) this.sounds?.stop({ stageId, asset, disableTelemetry: true });
  }

  addStageAudio(stageId: string, assetId: string): void {
    const played = this.stageAudios[stageId];
    if (played && !played.includes(assetId)) played.push(assetId);
  }

  destroy(): void {
    this.strategy?.destroy();
    this.strategy = undefined;
    this.stageAudios = Object.create(null);
  }

  /** The media that the stages list in their own manifests. */
  getManifest(theme: ThemeRecord): { media: { assetId?: string }[] } {
    const manifests = listOf(theme.stage).flatMap(({ manifest }) => listOf(manifest));
    return { media: manifests.flatMap(({ media }) => listOf(media)) };
  }
}

export const AssetManager = new Assets();
