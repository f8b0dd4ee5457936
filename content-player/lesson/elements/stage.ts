import { EventBus } from '../../core/event-bus';
import { nextParamValue } from '../../core/global-context';
import { randomId } from '../../core/ids';
import { nowInSeconds, PLAYER_STAGE_START_TIME } from '../../core/state';
import { TelemetryService } from '../../telemetry/telemetry-service';
import type { Action } from '../actions/action';
import { ControllerManager, type Controller } from '../controllers';
import { flagOf, listOf, textOf } from '../document/attributes';
import type { ControllerRecord, ParamRecord, StageRecord } from '../document/types';
import { forgetUnits } from '../evaluators/evaluators';
import type { EvaluationResult } from '../evaluators/item';
import { plainCondition } from '../expressions/expressions';
import { readPath } from '../expressions/paths';
import { isPresent, memberOf } from '../expressions/values';
import { AssetManager } from '../media/asset-manager';
import { OverlayManager } from '../overlay-manager';
import type { ContainerNode } from '../scene';
import { Plugin } from './element';
import { groupFor } from './group';
import { shiftForKeyboard } from './keyboard-shift';
import { noteQuestion, shareOfQuestions, type AskedQuestions } from './progress';
import { Scope } from './scope';

declare module '../../core/events' {
  interface PlayerEvents {
    evaluated: { target: EvaluationResult | undefined; data: undefined };
  }
}

/** A stage's parameters, among them the states of its elements. */
export interface StageState extends Record<string, unknown> {
  isEvaluated?: boolean;
}

/** What a stage finds again at its next visit. */
export interface StageMemory {
  stageId: string;
  state: StageState;
  /** Which question the answers belong to. A restart draws other questions for the same places. */
  itemKey?: string;
  askedQuestions?: AskedQuestions;
  /** A plugin has failed here, so the stage doesn't count as done. */
  isBroken?: boolean;
}

/** Milliseconds of waiting for files before the loading panel shows. */
const PANEL_DELAY = 500;

/** Under this the theme keeps a stage's memory. Each item of a controller has one of its own. */
export const stateKeyOf = (id: string, items?: Controller): string =>
  items ? `${id}_${items._id}_${items._index}` : id;

/** One screen of a lesson. It is built anew at every visit. */
export class StagePlugin extends Plugin<StageRecord, ContainerNode> {
  override _type = 'stage';
  override _isContainer = true;
  readonly params: Record<string, unknown> = Object.create(null);
  readonly _inputs: { setModelValue(): void }[] = [];
  /** The controller whose items the stage shows, one at each visit. */
  _stageController?: Controller;
  _stageControllerName?: string;
  _stageInstanceId = '';
  memory: StageMemory = { stageId: '', state: {} };
  /** What the names on this page stand for. */
  scope!: Scope;
  _isStageStateChanged?: boolean;
  /** Milliseconds that the loading panel shows before the stage is drawn with what is there. */
  maxTimeToLoad = 5000;

  /** The width of the canvas for which the stage was laid out. */
  private canvasWidth = 0;
  private stateKey = '';
  private endWait?: () => void;
  private isDrawn = false;
  private isShown = false;
  private hasEntered = false;

  override get ownStage(): this {
    return this;
  }

  get _controllerMap(): Scope['controllers'] {
    return this.scope.controllers;
  }

  get _templateVars(): Scope['variables'] {
    return this.scope.variables;
  }

  get _currentState(): StageState {
    return this.memory.state;
  }

  /** How much of the stage lies behind the learner, from 0 to 1: all of it, unless questions are still to come. */
  get shareBehind(): number {
    const { _stageController: items, memory } = this;
    let ofShown = memory.askedQuestions ? shareOfQuestions(memory.askedQuestions, this._data) : 1;
    if (this.isItemScene()) ofShown = Number(memory.state.isEvaluated === true);
    return items?._repeat ? (Math.max(items._index, 0) + ofShown) / items._repeat : ofShown;
  }

  get isBroken(): boolean {
    return !!this.memory.isBroken;
  }

  override initPlugin(data: StageRecord): void {
    const { _controllerMap: lesson, _previousStage: before, _currentScene: left } = this._theme;
    this.scope = new Scope(lesson, before ? left?.scope : undefined);
    this._theme.stageInMaking = this;
    this._self = groupFor(this);
    this._id = this.id = data.id;
    this._stageInstanceId = `${data.id}__${randomId().slice(0, 9)}`;
    this.canvasWidth = this._theme.dimensions().w;
    this.onLeave(shiftForKeyboard(this._self));
    this.onLeave(() => this.stopWaiting());

    this.iterate(data);
    forgetUnits();
    // A controller's condition may read parameters, and a parameter may read a controller.
    this.setDeclaredParams(data);
    for (const controller of listOf(data.controller)) this.addController(controller);
    this.setDeclaredParams(data);
    this.restoreState();
    if (AssetManager.strategy?.isStageAssetsLoaded(data.id) === false) this.waitForAssets();
    else this.draw();
  }

  /** One bitmap moves more smoothly through a transition than many nodes. */
  override render(): void {
    this.cache();
    super.render();
  }

  /** Has something done when the stage has gone, or the lesson ends. */
  onLeave(listener: () => void): void {
    this._self.on('destroy', listener);
  }

  /** Called by the theme when the stage's transition is over. */
  markShown(): void {
    this.isShown = true;
    this.uncache();
    this.fitCanvas();
  }

  /** Fires "enter": once, and only when the stage shows with its elements. */
  enter(): void {
    if (this.hasEntered || !this.isDrawn || !this.isShown || this._theme._currentScene !== this) return;
    this.hasEntered = true;
    this.dispatchEvent('enter');
  }

  /** Scales the stage to a canvas that has changed its size. Building it anew would begin it again. */
  fitCanvas(): void {
    const scale = this._theme.dimensions().w / this.canvasWidth;
    if (!this.isShown || scale === this._self.scaleX) return;
    const { x, y } = this.dimensions();
    Object.assign(this._self, { x: x * scale, y: y * scale, scaleX: scale, scaleY: scale });
  }

  /** The stage is laid out once, for the canvas as it was when the stage was built. */
  override relativeDims() {
    return this._self ? this._dimensions : super.relativeDims();
  }

  /** Builds the elements after a wait. */
  invokeRenderElements(): void {
    if (!this.endWait) return;
    this.stopWaiting();
    this.draw();
    if (this.isShown) OverlayManager.publishSwitches();
    else this.cache();
    this.enter();
  }

  /** A stage that still waits for its files is never drawn after this. */
  stopWaiting(): void {
    this.endWait?.();
    this.endWait = undefined;
  }

  showHideLoader(display: 'block' | 'none'): void {
    this._theme.loadingPanel.show(display === 'block');
  }

  /** The first stage's impression comes from the theme, and the next item of the same stage has none. */
  logImpressionEvent(): void {
    const { _previousStage: from, _currentStage: to } = this._theme;
    if (!from || from === to) return;
    TelemetryService.navigate(from, to, { duration: nowInSeconds() - PLAYER_STAGE_START_TIME.value });
  }

  /** Of two declarations the first holds: a stage's own come before those of its base. */
  setParamValue({ name, value, model }: ParamRecord): void {
    this.params[name] ??= (value || !model) && isPresent(value) ? value : this.getModelValue(model);
  }

  setParam(name: string, value: unknown, increment?: number, maximum?: number): void {
    this.keep(name, nextParamValue(this.params[name], value, increment, maximum));
  }

  /** Takes a value as it is, and a copy of it: the lists of a question change when the next one comes. */
  keep(name: string, value: unknown): void {
    this.params[name] = copyOf(value);
    this.memory.state = copyOf({ ...this._currentState, ...this.params });
  }

  override getParam(path: string): unknown {
    return memberOf(this.params, path) ?? readPath(this.params, path);
  }

  readState(key: string): unknown {
    return copyOf(memberOf(this._currentState, key));
  }

  getStagestateKey(): string {
    return this.stateKey;
  }

  isStageStateChanged(isChanged: boolean): void {
    this._isStageStateChanged = isChanged;
    if (!isChanged) return;
    this._currentState.isEvaluated = false;
    OverlayManager.handleSubmit();
  }

  noteQuestion(id: string, isAnswered: boolean): void {
    this.memory.askedQuestions = noteQuestion(this.memory.askedQuestions, id, isAnswered);
  }

  /** A failed plugin may have switched the arrows off, and the learner must be able to go on. */
  markBroken(): void {
    this.memory.isBroken = true;
    this._theme.saveStageState(this);
    if (this.isShown) OverlayManager.publishSwitches();
  }

  addController(data: ControllerRecord): void {
    if (textOf(data['ev-if']) && !plainCondition(data['ev-if'], this.scopes)) return;
    const controller = ControllerManager.get(data, this._theme.baseDir);
    if (controller) this._controllerMap[textOf(data.name)] = controller;
  }

  getController(name: string): Controller | undefined {
    return this.scope.getController(name);
  }

  getTemplate(controllerName: string): string | undefined {
    return this.getController(controllerName)?.getTemplate();
  }

  /** A controller's name, with or without a path into its current entry. */
  getModelValue(expression?: string): unknown {
    if (!expression) return undefined;
    const { controller, path } = this.scope.locate(expression);
    return controller?.getModelValue(path);
  }

  setModelValue(expression: string, value: unknown): void {
    const { controller, path } = this.scope.locate(expression);
    if (path) controller?.setModelValue(path, value);
  }

  isItemScene(): boolean {
    return !!this._stageController?._model && this._stageController._type === 'items';
  }

  /** A typed answer can be submitted at any time, any other once it has changed. */
  isReadyToEvaluate(): boolean {
    if (!this.isItemScene()) return false;
    const type = textOf(this._stageController?.getModel()?.['type']);
    return type.toLowerCase() === 'ftb' || this._currentState.isEvaluated === false;
  }

  /** Judges the answer and shows how it went; moves on when there is nothing new to judge, or nothing to show. */
  override evaluate(action: Action): void {
    const controller = this._stageController;
    const isJudged = this._isStageStateChanged === false && this._currentState.isEvaluated === true;
    // A set may turn out to have no questions.
    if (!controller?.getModel() || isJudged) return OverlayManager.skipAndNavigateNext();
    // A question that nobody has seen has no wrong answer.
    if (!this.isDrawn) return;

    for (const input of this._inputs) input.setModelValue();
    const result = controller.evalItem();
    this._currentState.isEvaluated = true;
    EventBus.dispatch('evaluated', result);
    this._isStageStateChanged = false;
    // Nobody knows how the answer was. The next tap leads on.
    if (!result && this.isBroken) return;
    const showsVerdict = !result?.isSurvey && flagOf(controller._data?.showImmediateFeedback, true);
    if (!showsVerdict) return OverlayManager.skipAndNavigateNext();

    const isValid = !!result?.pass;
    const event = isValid ? action.success : action.failure;
    const isShown = OverlayManager.showFeeback(isValid);
    if (!isShown && event) this.dispatchEvent(event);
    // Behind the popup, submit waits for another answer. After a right one it leads on.
    if (isShown && !isValid) OverlayManager.handleSubmit();
  }

  /** Builds the stage again, on the same item. */
  override reload(action: Action): void {
    this._stageController?.decrIndex(1);
    this._theme.replaceStage(this._data.id, action);
  }

  private iterate({ id, iterate, var: name }: StageRecord): void {
    const controller = iterate && name ? this._theme._controllerMap[iterate.trim()] : undefined;
    controller?.next();
    this._stageController = controller;
    this._stageControllerName = controller && name?.trim();
    if (this._stageControllerName) this.scope.shown[this._stageControllerName] = controller;
    // Fixed now: RESET moves the controller before the stage is left.
    this.stateKey = stateKeyOf(id, controller);
  }

  private setDeclaredParams({ param }: StageRecord): void {
    for (const { name } of listOf(param)) delete this.params[name];
    for (const declared of listOf(param)) this.setParamValue(declared);
  }

  private restoreState(): void {
    const item = this._stageController?.getModel();
    const itemKey = item && `${textOf(item['identifier'])}:${textOf(item['qindex'])}`;
    const saved = this._theme.memories[this.stateKey];
    const isKept = flagOf(this._stageController?._data?.saveState, true);
    if (saved && isKept && saved.itemKey === itemKey) {
      this.memory = copyOf(saved);
      return;
    }
    this.memory = { stageId: this._data.id, state: {}, itemKey };
    this.setParam('stage', { id: this._data.id, stateId: this.stateKey });
  }

  private waitForAssets(): void {
    const stopListening = EventBus.on(`${this._data.id}_assetsLoaded`, () => this.invokeRenderElements());
    const timers = [
      setTimeout(() => this.showHideLoader('block'), PANEL_DELAY),
      setTimeout(() => this.invokeRenderElements(), PANEL_DELAY + this.maxTimeToLoad),
    ];
    this.endWait = () => {
      stopListening();
      timers.forEach(clearTimeout);
      this.showHideLoader('none');
    };
  }

  private draw(): void {
    this.invokeChildren(this._data);
    this.isDrawn = true;
    this.logImpressionEvent();
  }
}

function copyOf<T>(value: T): T {
  return typeof value === 'object' ? JSON.parse(JSON.stringify(value)) : value;
}
