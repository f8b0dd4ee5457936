/*
 * Gives plugins named operations on the lesson that is running. The helpers at the top find the
 * renderer, its theme, an element or the stage. The first three throw a readable error when there
 * is nothing to find, while `stage` answers undefined, so that questions about the stage can have
 * an empty answer. Media and visibility operations become commands for the lesson's command
 * manager, moves between pages are mostly events on the bus, and the rest calls the found object
 * directly.
 */
import { EventBus } from '../core/event-bus';
import { GlobalContext } from '../core/global-context';
import type { LessonElement, LessonRecord, LessonRenderer, LessonStage, LessonTheme } from '../core/lesson';
import { lessonStageId, Renderer } from '../core/state';
import { pluginManager } from './plugins/plugin-manager';

function lesson(): LessonRenderer {
  if (!Renderer.value) throw new Error('No lesson is running.');
  return Renderer.value;
}

function theme(): LessonTheme {
  // A renderer can exist before its theme does, so this is a check of its own.
  const { theme } = lesson();
  if (!theme) throw new Error('The lesson has not been built yet.');
  return theme;
}

function element(id: string): LessonElement {
  const found = pluginManager.getPluginInstance<LessonElement>(id);
  if (!found) throw new Error(`The lesson has no element "${id}".`);
  return found;
}

/** A plugin that is being built means the stage that it is built for. */
function stage(): LessonStage | undefined {
  // Reads `Renderer` directly instead of through `lesson()`, which would throw when no lesson is
  // running.
  const theme = Renderer.value?.theme;
  return theme?.stageInMaking ?? theme?._currentScene;
}

const controller = () => stage()?._stageController;
/**
 * A single item, a list and no controller at all become a list, so callers can index it and take
 * its length.
 */
const items = () => [controller()?._model ?? []].flat();
const invokeAction = (action: LessonRecord) => lesson().managers.commands.handle(action);

/**
 * A lesson with one stage may hold a bare record here instead of a list.
 */
const getAllStages = (): LessonRecord[] => [theme()._data.stage ?? []].flat();

function render(): void {
  lesson().update = true;
}

function changeElement(id: string, change: (element: LessonElement) => void): void {
  // An unknown id throws before anything is changed or a redraw is asked for.
  change(element(id));
  render();
}

function invokeCommand(command: string, asset?: string, extra?: LessonRecord): void {
  // Without an asset, or with an empty one, the command is for the current stage. `extra` comes
  // last and may replace any field, as `tansitionTo` does with `pluginId`.
  invokeAction({ type: 'command', command, asset: asset || lessonStageId(), pluginId: lessonStageId(), ...extra });
}

const recording = (command: string, asset: string) => ({
  type: 'command',
  command,
  asset,
  disableTelemetry: false,
  success: 'recordingInfo',
  stageInstanceId: stage()?._stageInstanceId,
  stageId: lessonStageId(),
});

/**
 * Without a name the answer is all parameters of the stage.
 */
const getStageParam = (name?: string) => (name ? stage()?.getParam(name) : stage()?.params);

/** The part of the API that reaches into the running lesson. Most of it fails when there is none. */
export const lessonApi = {
  getPluginInstance: (id: string) => pluginManager.getPluginInstance(id),
  // The parent's own stage comes first, so a plugin that is added to a stage other than the
  // current one belongs where its parent does.
  instantiatePlugin: (type: string, data: LessonRecord, parent: LessonElement) =>
    pluginManager.invokeRenderer(type, data, parent, parent?.ownStage ?? stage(), theme()),
  setRenderer: (renderer?: LessonRenderer) => void (Renderer.value = renderer),
  getRenderer: () => Renderer.value,
  /** What a plugin registers as it is loaded stays; what the units of a question register is for their page. */
  registerEval(type: string, evaluator: unknown): void {
    // Evaluators lie in two layers: those of the page on the object itself, those of plugins on
    // its prototype. A look-up finds the page's first and falls back to the plugin's. Having a
    // stage decides the layer, and names are kept in lower case.
    const ofPage = GlobalContext.registerEval;
    (stage() ? ofPage : Object.getPrototypeOf(ofPage))[type.toLowerCase()] = evaluator;
  },
  unRegisterEval(type?: string): void {
    const ofPage = GlobalContext.registerEval;
    // Without a type both layers are replaced. There must be two objects again, because
    // `registerEval` writes to the prototype. The inner one has no prototype, so a type named
    // `constructor` finds nothing.
    if (!type) GlobalContext.registerEval = Object.create(Object.create(null));
    else for (const evaluators of [ofPage, Object.getPrototypeOf(ofPage)]) delete evaluators[type.toLowerCase()];
  },

  render,
  cleanRenderer: () => lesson().cleanUp(),
  getManifest: () => theme()._data.manifest,
  getContentData: () => theme()._data,
  getAllStages,
  // The record from the content's data, not the stage object that is playing.
  getStage: (id: string) => getAllStages().find((record) => record['id'] === id),
  getCurrentStage: () => stage() ?? '',
  getCurrentStageId: lessonStageId,
  getBaseURL: () => theme()._basePath,
  getMedia: (id: string) => theme().getMedia(id),
  mergeStages: (first: LessonRecord, second: LessonRecord) => theme().mergeStages(first, second),
  clearStage: () => Renderer.value?.theme?.clearStage(),
  refreshStage: () => EventBus.dispatch('actionReload'),
  isItemScene: () => stage()?.isItemScene() ?? '',
  // On a stage that iterates over items, this goes to the next item first and reaches `value` only
  // after the last.
  tansitionTo: (value: string) =>
    invokeCommand('transitionTo', theme()._id, {
      duration: '100',
      ease: 'linear',
      effect: 'fadeIn',
      value,
      pluginId: theme()._id,
      transitionType: 'next',
    }),

  setParam(scope: string, name: string, value: unknown): void {
    // A scope other than these three is passed over without an error, and `getParam` answers it
    // with an empty string.
    if (scope === 'theme') theme().setParam(name, value);
    if (scope === 'stage') stage()?.setParam(name, value);
    if (scope === 'app') GlobalContext.setParam(name, value);
  },
  getParam(scope: string, name: string): unknown {
    if (scope === 'theme') return theme().getParam(name);
    if (scope === 'stage') return getStageParam(name);
    return scope === 'app' ? GlobalContext.getParam(name) : '';
  },
  getParams(scope: string): unknown {
    if (scope === 'theme') return theme()._contentParams;
    if (scope === 'stage') return stage()?.params;
    return scope === 'app' ? GlobalContext._params : '';
  },
  getStageParam,
  getState: (key: string) => stage()?.getState(key),
  setState: (key: string, value: unknown, changed?: boolean) => stage()?.setState(key, value, changed),

  addController: (data: LessonRecord) => theme().addController(data),
  getController: (type: string, id: string) => lesson().managers.controllers.getControllerInstance(`${type}.${id}`),
  getCurrentController: controller,
  // Without a controller the index is -1, which gives undefined.
  currentItem: () => items()[controller()?._index ?? -1],
  previousItem(): LessonRecord | string {
    const index = controller()?._index ?? 0;
    // Index 1 of two items gives the first. Index 0, a missing controller and an index past the
    // end all give the text.
    return index > 0 && index < items().length ? items()[index - 1] : 'Item not available';
  },
  // The model as it is, one item or a list. The text ends with a full stop, unlike that of
  // `previousItem`, and callers may compare it.
  getStageItems: () => controller()?._model ?? 'Item not available.',

  invokeAction,
  invokeCommand,
  play: (asset?: string) => invokeCommand('play', asset),
  pause: (asset?: string) => invokeCommand('pause', asset),
  stop: (asset?: string) => invokeCommand('stop', asset),
  toggelPlay: (asset?: string) => invokeCommand('togglePlay', asset),
  // The empty asset turns into the current stage's id, and `sound` travels along as an extra
  // field.
  stopAll: () => invokeCommand('stop', '', { sound: true }),
  show: (asset: string, delay = 0) => invokeCommand('show', asset, { delay }),
  hide: (asset: string, delay = 0) => invokeCommand('hide', asset, { delay }),
  toggleShow: (asset: string, delay = 0) => invokeCommand('toggleShow', asset, { delay }),
  next: () => EventBus.dispatch('actionNavigateNext', 'next'),
  previous: () => EventBus.dispatch('actionNavigatePrevious', 'previous'),
  skip: () => EventBus.dispatch('actionNavigateSkip', 'skip'),
  replayContent: (target?: unknown, data?: unknown) => EventBus.dispatch('actionReplay', target, data),

  addChild: (id: string, child: LessonElement) => changeElement(id, (parent) => parent.addChild(child._self, child)),
  removeChildAt: (id: string, index: number) => changeElement(id, (parent) => parent.removeChildAt(index)),
  removeChild: (id: string, child: LessonElement) => changeElement(id, (parent) => parent.removeChild(child._self)),
  dimensions: (id: string) => element(id).dimensions(),
  relativeDims: (id: string) => element(id).relativeDims(),
  addShadow: (id: string) => element(id).addShadow(),
  removeShadow: (id: string) => element(id).removeShadow(),
  toggleShadow: (id: string) => element(id).toggleShadow(),
  hasShadow: (id: string) => element(id).hasShadow(),
  // The border is drawn to the element's dimensions at the time of the call.
  drawBorder: (id: string, data: LessonRecord) => element(id).drawBorder(data, element(id).dimensions()),
  // `Object.assign` returns the element itself, so `rotate` is already set on it when `rotation`
  // runs.
  rotation: (id: string, angle: number) => Object.assign(element(id), { rotate: angle }).rotation(angle),
  blur: (id: string) => element(id).blur(),
  unblur: (id: string) => element(id).unblur(),
  // Parent, stage and theme are taken from the data itself and are undefined when it has none, as
  // with a plain `{ shape: … }`.
  invokeChildren: (id: string, data: LessonRecord) =>
    element(id).invokeChildren(data, data['parent'], data['stage'], data['theme']),

  getAsset: (id: string) => lesson().managers.assets.getAsset(id),
  loadAsset: (id: string) => lesson().managers.assets.loadAsset(lessonStageId(), id),
  // Goes straight to the recorder, so the action is built here in full instead of by
  // `invokeCommand`.
  startRecording: (asset: string) => lesson().managers.recorder.startRecording(recording('startRecord', asset)),
  stopRecording: (asset: string) => lesson().managers.recorder.stopRecording(recording('stopRecord', asset)),
};
