import type { LessonRenderer } from '../core/lesson';
import { Renderer } from '../core/state';
import { addStyles, pageElement, removeHtmlElements } from '../player/view';
import { AnimationManager } from './actions/animation-manager';
import { CommandManager } from './actions/command-manager';
import { registerCommands } from './actions/commands';
import { cleanUpControllers, ControllerManager } from './controllers';
import type { ThemeRecord } from './document/types';
import { registerElements } from './elements';
import { StagePlugin } from './elements/stage';
import { ThemePlugin } from './elements/theme';
import { fitGameArea, releaseGameArea } from './game-area';
import { defineLessonGlobals } from './globals';
import css from './lesson.css?inline';
import { AssetManager } from './media/asset-manager';
import { AudioManager } from './media/audio-manager';
import { RecorderManager } from './media/recorder-manager';
import { Sound } from './media/sound';
import { OverlayManager } from './overlay-manager';
import { PluginManager } from './plugin-manager';
import { Ticker } from './scene';

/** Once for the page, before its first lesson. */
export function installRenderer(): void {
  addStyles(css);
  registerCommands();
  registerElements();
  PluginManager.registerPlugin('theme', ThemePlugin);
  PluginManager.registerPlugin('stage', StagePlugin);
  defineLessonGlobals();
}

const assetRecord = (id: string) => AssetManager.strategy?.assetMap[id];

/** One play of a lesson, from its launch to its clean-up. */
export class RunningLesson implements LessonRenderer {
  running = true;
  theme?: ThemePlugin;
  readonly divIds = { gameArea: 'gameArea', canvas: 'gameCanvas', contentArea: 'player' };
  readonly managers = {
    commands: CommandManager,
    controllers: ControllerManager,
    recorder: RecorderManager,
    assets: {
      getAsset: assetRecord,
      loadAsset: (stageId: string, id: string) => AssetManager.loadAsset(stageId, id, assetRecord(id)?.src),
    },
  };

  private readonly life = new AbortController();
  private letGo?: () => void;

  /** Aborts at the clean-up. */
  get signal(): AbortSignal {
    return this.life.signal;
  }

  /** Nothing ever waits here: the scene takes the request at once, and draws at its next tick. */
  get update(): boolean {
    return false;
  }

  set update(isWanted: boolean) {
    if (isWanted) this.theme?._self.changed();
  }

  /** Takes the game area, and plays the lesson whose files are in this folder. */
  play(data: ThemeRecord, folder: string): void {
    pageElement('gameCanvas').hidden = false;
    fitGameArea(this.signal, (width, height) => this.theme?.updateCanvas(width, height));
    this.theme = PluginManager.invoke<ThemePlugin>('theme', { ...data, canvasId: this.divIds.canvas });
    if (!this.theme) return;
    this.theme.baseDir = folder;
    this.theme.start(folder);
  }

  /** Nothing of it sounds, moves or comes to its turn until `resume`. */
  pause(): void {
    if (this.letGo) return;
    Ticker.hold(true);
    const letSoundsGo = Sound.hold();
    const films = [...document.querySelectorAll('video')].filter(({ paused }) => !paused);
    for (const film of films) film.pause();
    this.letGo = () => {
      Ticker.hold(false);
      letSoundsGo();
      for (const film of films) film.play().catch((error) => console.warn('A film stays paused', error));
    };
  }

  resume(): void {
    this.letGo?.();
    this.letGo = undefined;
  }

  /** Takes the shown stage away with all that it has set going. The results stay, for an end page to read. */
  stop(): void {
    OverlayManager.reset();
    this.theme?.halt();
    this.theme?._director.clear();
  }

  /** Leaves the page as it was before the lesson. */
  cleanUp(): void {
    if (this.signal.aborted) return;
    this.life.abort();
    RecorderManager.cleanUp();
    this.stop();
    this.theme?.cleanUp();
    this.theme = undefined;
    OverlayManager.destroy();
    AssetManager.destroy();
    AudioManager.cleanUp();
    AnimationManager.cleanUp();
    PluginManager.cleanUp();
    cleanUpControllers();
    removeHtmlElements();
    pageElement('gameCanvas').hidden = true;
    releaseGameArea();
    Ticker.hold(false);
    if (Renderer.value === this) Renderer.value = undefined;
  }
}
