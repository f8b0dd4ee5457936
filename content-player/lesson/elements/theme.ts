import { EventBus } from '../../core/event-bus';
import { nextParamValue } from '../../core/global-context';
import { content, getCurrentStageId, nowInSeconds, PLAYER_STAGE_START_TIME } from '../../core/state';
import { logErrorEvent } from '../../player/errors';
import { checkStage, logContentProgress } from '../../player/page-functions';
import { hideToast } from '../../player/toast';
import { pageElement, removeHtmlElements } from '../../player/view';
import { TelemetryService } from '../../telemetry/telemetry-service';
import type { Action } from '../actions/action';
import { TimerManager } from '../actions/timer-manager';
import { ControllerManager, type Controller } from '../controllers';
import { flagOf, listOf, textOf } from '../document/attributes';
import type { ControllerRecord, MediaRecord, StageRecord, TemplateRecord, ThemeRecord } from '../document/types';
import { readPath } from '../expressions/paths';
import { isPresent } from '../expressions/values';
import { reportFault } from '../faults';
import { AssetManager } from '../media/asset-manager';
import { AudioManager } from '../media/audio-manager';
import { LoadingPanel } from '../media/loading-panel';
import { RecorderManager } from '../media/recorder-manager';
import { OverlayManager } from '../overlay-manager';
import { PluginManager } from '../plugin-manager';
import {
  Director,
  getDirection,
  getEase,
  getTransitionEffect,
  Scene,
  Ticker,
  type Point,
  type SceneNode,
} from '../scene';
import { Plugin } from './element';
import { memoryOf, recall } from './memory';
import { withId } from './page-nodes';
import { progressOf } from './progress';
import { stateKeyOf, type StageMemory, type StagePlugin } from './stage';
import { lineageOf, mergeStages, neighbourOf, stageFor, type Side } from './stage-records';

/** Milliseconds that the splash waits for the first stage's files. After them the stage waits, with its panel. */
const MAX_SPLASH_WAIT = 5000;

/** The root of a lesson: it owns the canvas and what all stages share, and leads from stage to stage. */
export class ThemePlugin extends Plugin<ThemeRecord, Scene> {
  override _type = 'theme';
  override _render = false;
  _director!: Director;
  _canvasId = '';
  /** The id of the stage that is shown or being built; none before the start and after the end. */
  _currentStage?: string;
  _previousStage?: string;
  _currentScene?: StagePlugin;
  stageInMaking?: StagePlugin;
  _isSceneChanging = false;
  _animationEffect: Action = { effect: 'moveOut' };
  _controllerMap: Record<string, Controller | undefined> = Object.create(null);
  readonly _templateMap: Record<string, TemplateRecord | undefined> = Object.create(null);
  _contentParams: Record<string, unknown> = Object.create(null);
  /** Of every stage that was visited, by its state key. */
  memories: Record<string, StageMemory | undefined> = Object.create(null);
  _saveState = true;
  _basePath = '';
  /** The folder of the controllers' files. */
  baseDir = '';
  loadingPanel!: LoadingPanel;
  /** The ids of the shown stage's fields. */
  readonly inputs: string[] = [];
  /** The ids of its films. */
  readonly htmlElements: string[] = [];
  /** The learner has gone past the last stage. */
  isFinished = false;
  private startTimer?: ReturnType<typeof setTimeout>;

  readonly getDirection = getDirection;
  readonly getEase = getEase;
  readonly getTransitionEffect = getTransitionEffect;
  readonly mergeStages = mergeStages;
  readonly removeHtmlElements = removeHtmlElements;

  override initPlugin(data: ThemeRecord): void {
    const { clientWidth: w, clientHeight: h } = pageElement('gameArea');
    this._theme = this;
    this.loadingPanel = new LoadingPanel();
    this._canvasId = textOf(data.canvasId);
    this._self = new Scene(document.getElementById(this._canvasId) as HTMLCanvasElement, w, h);
    this._director = new Director(this._self);
    this._dimensions = { x: 0, y: 0, w, h };
    // The text "false" counts as true here: lessons in markup have always kept their answers.
    this._saveState = !!(data.saveState ?? true);
  }

  /** Loads the first stage's files, and then shows it. */
  start(basePath: string): void {
    this.attemptStart(() => {
      this._basePath = basePath;
      RecorderManager.init();
      const stageId = this.chooseStartStage();
      if (stageId === undefined) return checkStage('showAlert');
      AssetManager.init(this._data, basePath, AudioManager);
      const begin = () => {
        clearTimeout(this.startTimer);
        if (!this._currentScene) this.attemptStart(() => this.render());
      };
      this.startTimer = setTimeout(begin, MAX_SPLASH_WAIT);
      AssetManager.initStage(stageId, undefined, undefined, begin);
    });
  }

  /** Makes the controllers anew and shows the first stage. */
  override render(): void {
    const data = this._data;
    this.halt();
    ControllerManager.reset();
    OverlayManager.reset();
    EventBus.dispatch('renderer:content:reset');
    this._controllerMap = Object.create(null);
    for (const controller of listOf(data.controller)) this.addController(controller);
    for (const template of listOf(data.template)) this._templateMap[template.id] = template;
    data.stage = listOf(data.stage);
    for (const stage of data.stage) this.initStageControllers(stage);

    this.isFinished = false;
    this._currentStage = undefined;
    this.invokeStage(textOf(data.startStage));
    this.update();
    EventBus.dispatch('renderer:content:start');
    const duration = nowInSeconds() - PLAYER_STAGE_START_TIME.value;
    TelemetryService.navigate(data.startStage, data.startStage, { duration });
  }

  /** Begins again, with no answers and no parameters. */
  reRender(): void {
    this._contentParams = Object.create(null);
    this.memories = Object.create(null);
    this._director.clear();
    this._currentScene = undefined;
    this.render();
  }

  /** Begins again as a new play, with the content parameters and the saved answers. */
  override restart(): void {
    const isReported = !!TelemetryService.getGameId() && !!TelemetryService.getGameVer();
    TelemetryService.end({ stageid: getCurrentStageId(), progress: logContentProgress() });
    if (isReported) TelemetryService.start(content.value.identifier, content.value.pkgVersion || '1.0', {});
    PLAYER_STAGE_START_TIME.value = nowInSeconds();
    // Reports and courses know only the answers that were judged in the new play.
    for (const memory of Object.values(this.memories).filter(isPresent)) {
      if (memory.state.isEvaluated) memory.state.isEvaluated = false;
      memory.isBroken = false;
    }
    this.render();
  }

  /** The stage that is being built; else the one that is shown, or on its way in. */
  get newestStage(): StagePlugin | undefined {
    return this.stageInMaking ?? this._currentScene;
  }

  get progress(): number {
    return progressOf(this);
  }

  noteQuestion(id: string, isAnswered: boolean): void {
    this.newestStage?.noteQuestion(id, isAnswered);
    EventBus.dispatch('renderer:lesson:progress');
  }

  /** Takes what a plugin has thrown outside of its building. */
  reportFault(error: unknown): void {
    const stage = this.newestStage;
    if (!stage || stage.isBroken || this.isFinished) return;
    logErrorEvent(error, { type: 'plugin', action: 'play' });
    reportFault(stage);
  }

  /** Goes to another item or stage, or to the end page. */
  override transitionTo(action: Action): void {
    if (this._isSceneChanging) return;
    const type = (action.transitionType ??= action.param);
    const stage = this._currentScene;
    const items = stage?._stageController;
    const staysOnStage = (type === 'next' && items?.hasNext()) || (type === 'previous' && items?.hasPrevious());
    const stageId = staysOnStage ? textOf(stage?._data.id) : this.targetOf(action);
    if (type === 'previous' && !stageId) return OverlayManager.leaveFromStart();

    this.saveStageState();
    this._isSceneChanging = type !== 'skip';
    // The stage moves its controller one item on as it is built.
    if (type === 'previous' && staysOnStage) items?.decrIndex(2);
    else if (type === 'previous') items?.setIndex(-1);
    if (staysOnStage) this.replaceStage(stageId, action);
    else this.jumpToStage({ ...action, value: stageId });
  }

  jumpToStage(action: Action): void {
    if (flagOf(action.reset)) this._currentScene?._stageController?.reset();
    const stageId = textOf(action.value);
    if (stageId && stageId !== this._currentStage) this.returnToQuestion(stageId);
    this.replaceStage(stageId, action);
  }

  /** Without a stage to go to, the lesson ends. */
  replaceStage(stageId: string | undefined, action: Action): void {
    this.halt();
    removeHtmlElements();
    this.htmlElements.length = 0;
    this._animationEffect = action;
    if (stageId) this.invokeStage(stageId);
    else OverlayManager.moveToEndPage();
  }

  /** Builds a stage from a copy of its record: its elements write into theirs. */
  invokeStage(stageId: string): void {
    const data = structuredClone(this.recordOf(stageId));
    this._previousStage = this._currentStage;
    this._currentStage = stageId;
    this.inputs.length = 0;
    hideToast();
    // A stage that is jumped to was nobody's neighbour, so its files have not been asked for.
    AssetManager.strategy?.loadStage(stageId, () => undefined);
    const stage = PluginManager.invoke<StagePlugin>('stage', data, this, undefined, this);
    // One that failed half-way is shown as it is: the arrows then lead on.
    if (stage && !stage._self.parent && !stage._self.isDestroyed) stage.render();
  }

  /** Shows a stage that has been built. */
  override addChild(node: SceneNode, stage: StagePlugin): void {
    node.once('sceneenter', () => {
      this._isSceneChanging = false;
      PluginManager.registerPluginObject(this);
      stage.markShown();
      OverlayManager.init();
      this.preloadStages();
    });
    stage.setIndex(this._currIndex++);
    const leaving = this._currentScene;
    this.stageInMaking = undefined;
    if (leaving && !leaving._self.isDestroyed) leaving.dispatchEvent('exit');
    this._currentScene = stage;
    this._director.replace(node, this.getTransitionEffect(this._animationEffect));
    void document.fonts.ready.then(() => this._self.changed());
  }

  /** Keeps the shown stage and its neighbours loaded, and lets the stage enter when its files are there. */
  preloadStages(): void {
    const scene = this._currentScene;
    if (!scene) return;
    const { stage, next, prev } = this.getStagesToPreLoad(scene._data);
    AssetManager.initStage(stage, next, prev, () => scene.enter());
  }

  getStagesToPreLoad(record: StageRecord): { stage: string; next?: string; prev?: string } {
    const [next, prev] = (['next', 'previous'] as const).map((side) => this.neighbourOf(record, side));
    return { stage: textOf(record.id), next, prev };
  }

  neighbourOf(stage: StageRecord, side: Side): string | undefined {
    return neighbourOf(listOf(this._data.stage), stage, side);
  }

  /** All that the lesson knows by now, for `goOnAt`. */
  remember(): string {
    this.saveStageState();
    return memoryOf(this);
  }

  /** Goes on in place of an earlier play that has got this far. */
  goOnAt(stageId: string, memory: string): void {
    recall(this, memory);
    this.replaceStage(stageId, { duration: 0 });
  }

  isStageChanging(): boolean {
    return this._isSceneChanging;
  }

  saveStageState(stage = this._currentScene): void {
    if (stage) this.memories[stage.getStagestateKey()] = { ...stage.memory };
  }

  /** Ends what the shown stage has set going: its sounds, its recording, its delayed actions, its wait for files. */
  halt(): void {
    AudioManager.stopAll();
    RecorderManager.stopRecording();
    TimerManager.destroy();
    this._currentScene?.stopWaiting();
  }

  setParam(name: string, value: unknown, increment?: number, maximum?: number): void {
    this._contentParams[name] = nextParamValue(this._contentParams[name], value, increment, maximum);
  }

  override getParam(name: string): unknown {
    return this._saveState ? this._contentParams[name] : readPath(this._contentParams, name);
  }

  /** Hides the stage's fields from under a plugin's popup: the page draws them over the canvas. */
  disableInputs(): void {
    this.displayInputs('none');
  }

  enableInputs(): void {
    this.displayInputs('block');
  }

  addController(data: ControllerRecord): void {
    const controller = ControllerManager.get(data, this.baseDir);
    if (controller) this._controllerMap[textOf(data.name)] = controller;
  }

  /** Has a stage's controllers load early. One that is broken is reported when its stage is built. */
  initStageControllers(stage: StageRecord): void {
    for (const controller of listOf(stage.controller)) {
      try {
        ControllerManager.get(controller, this.baseDir);
      } catch (error) {
        console.warn(`A controller of the stage "${stage.id}" cannot be read`, error);
      }
    }
  }

  getAsset(assetId: string): unknown {
    return AssetManager.getAsset(this._currentStage ?? '', assetId);
  }

  getMedia(assetId: string): MediaRecord | undefined {
    return listOf(this._data.manifest?.media).find(({ id }) => id === assetId);
  }

  getStageDataById(stageId: string): StageRecord | undefined {
    return listOf(this._data.stage).findLast(({ id }) => textOf(id) === stageId);
  }

  override update(): void {
    this._self.update();
  }

  tick(): void {
    Ticker.tick();
  }

  clearStage(): void {
    this._self.clear();
  }

  updateCanvas(w: number, h: number): void {
    this._dimensions = { x: 0, y: 0, w, h };
    this._self.resize(w, h);
    this._currentScene?.fitCanvas();
    this.update();
  }

  mousePoint(): Point {
    return this._self.pointerPosition;
  }

  override pause(): void {
    if (this._currentStage) AssetManager.stopStageAudio(this._currentStage);
  }

  resume(): void {}

  /** Gives the canvas back, with all that was on it. */
  cleanUp(): void {
    clearTimeout(this.startTimer);
    this._self.destroy();
    this.loadingPanel.destroy();
  }

  private displayInputs(display: 'none' | 'block'): void {
    for (const field of this.inputs.flatMap((id) => [...withId(id)])) field.style.setProperty('display', display);
  }

  private targetOf({ value, param, transitionType }: Action): string {
    const [named, from] = [textOf(value), this._currentStage ?? ''];
    // An action that names its own stage outright begins it again.
    if (!named || (named === from && !param)) return named;
    return stageFor(listOf(this._data.stage), named, from, transitionType === 'previous' ? 'previous' : 'next') ?? '';
  }

  /** With what it has from its bases. */
  private recordOf(stageId: string): StageRecord {
    const record = this.getStageDataById(stageId);
    if (!record) throw new Error(`The lesson has no stage "${stageId}".`);
    return lineageOf(listOf(this._data.stage), record).reduce((merged, base) => mergeStages(merged, base));
  }

  /** A learner who has only looked elsewhere finds the question that was left open. The stage moves one on as it is built. */
  private returnToQuestion(stageId: string): void {
    const items = this._controllerMap[textOf(this.recordOf(stageId).iterate).trim()];
    const left = items?._type === 'items' && this.memories[stateKeyOf(stageId, items)];
    if (left && !left.state.isEvaluated) items.decrIndex();
  }

  /** The stage that the lesson names; else the first that has a parameter, since bases have none. */
  private chooseStartStage(): string | undefined {
    const named = textOf(this._data.startStage);
    if (named && this.getStageDataById(named)) return named;
    const first = listOf(this._data.stage).find(({ param }) => param);
    if (!first) return undefined;
    console.warn(`${named ? 'Startstage is not available' : 'No start stage is defined'}, loading first stage`);
    return (this._data.startStage = textOf(first.id));
  }

  private attemptStart(step: () => void): void {
    try {
      step();
    } catch (error) {
      const errorInfo = { errorStack: error, data: { severity: 'fatal', type: 'content', action: 'play' } };
      const toast = { type: 'error', message: 'Content fails to start', custom: { timeOut: 200_000 }, errorInfo };
      EventBus.dispatch('renderer:toast:show', undefined, toast);
      console.warn('Theme start is failed due to', error);
    }
  }
}
