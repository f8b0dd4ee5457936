/*
 * Gathers the player's services, state and functions under the names by which plugins find them on
 * the window. Most names are plain values, copied once; those whose value is replaced while the
 * player runs become accessors over the shared signals, so that outside code and the player's own
 * see the same state. The names exist only after `defineGlobals` has run, so it must come before
 * code that looks them up.
 */
import type { PlayerWindow, PluginReference } from '@platform/player/types';
import type { Signal } from '@preact/signals';
import { Class } from './core/class';
import { AppConfig, COLLECTION_MIMETYPE, mergeJSON, type ContentMetadata } from './core/config';
import { EventBus } from './core/event-bus';
import { DrovanRendererEvents } from './core/events';
import { GlobalContext } from './core/global-context';
import * as state from './core/state';
import { AppErrors, AppLables, AppMessages } from './core/texts';
import { pelmaservice } from './host/canvas-interface';
import { telemetry, telemetry_web } from './host/canvas-telemetry-interface';
import { contentService, renderer } from './host/content-service';
import { getAsseturl, getPreviewMode, getUrlParameter, isbrowserpreview, isMobile, urlparameter } from './host/page';
import { webService } from './host/web-service';
import { BaseEndepage } from './player/base-endpage';
import { BaseLauncher } from './player/base-launcher';
import * as bootstrap from './player/bootstrap';
import { contentExitCall, contentNotAvailable, exitApp } from './player/exit';
import * as pageFunctions from './player/page-functions';
import { Plugin } from './player/plugin';
import { pluginManager, type PluginClass } from './player/plugins/plugin-manager';
import { iRepo, loadViewModules, resourceManager } from './player/plugins/repositories';
import { DrovanRendererAPI } from './player/renderer-api';
import { splashScreen } from './player/splash';
import { showToaster } from './player/toast';
import { deviceDispatcher, IDispatcher, webDispatcher } from './telemetry/dispatchers';
import { TelemetryService } from './telemetry/telemetry-service';
import { legacyTime } from './telemetry/telemetry-util';

/** The base of services that plugins from outside bring. */
const mainService = Class.extend({
  // Hands its value on to `initService`, so a service built on this base can override that method
  // alone.
  init(this: { initService(value: unknown): void }, value: unknown) {
    this.initService(value);
  },
  initService: () => undefined,
  initialize: () => undefined,
  // Reads the configuration at each call, so a value that is set later is found too.
  getAPISlug: () => state.globalConfig.value.apislug,
});

/** Loads views for plugins from outside. One of them may leave a loader of its own here for the others. */
const controller = {
  loadViewModules,
  loadTemplates: undefined as ((...values: unknown[]) => void) | undefined,
  // A later loader replaces the earlier one, since there is a single place for it.
  injectTemplate: (loader: (...values: unknown[]) => void): void => void (controller.loadTemplates = loader),
  // Does nothing until a loader has been left.
  inject: (first: unknown, second: unknown): void => controller.loadTemplates?.(first, second),
};

/**
 * The constant's name is also the public one, through the shorthand in `contentrenderer`; renaming
 * it would break plugins that call it.
 */
const registerPlguin = (id: string, type: PluginClass) => pluginManager._registerPlugin(id, undefined, type);

const forTheApp = {
  initializePreview: bootstrap.initializePreview,
  DrovanRendererAPI,
  DrovanRendererEvents,
  TelemetryService,
} satisfies PlayerWindow;

/**
 * Plugins reach this as `org.drovan`, so the nesting and the spelling of its keys are part of the
 * public interface.
 */
const drovan = {
  pluginframework: { pluginManager, resourceManager, iRepo },
  service: {
    content: contentService,
    controller,
    mainService,
    renderer,
    web: webService,
    telemetry_web,
  },
  contentrenderer: {
    baseLauncher: BaseLauncher,
    baseEndepage: BaseEndepage,
    IDispatcher,
    webDispatcher,
    deviceDispatcher,
    initializePreview: bootstrap.initializePreview,
    setContent: bootstrap.setContentData,
    startGame: bootstrap.startGame,
    getContentMetadata: bootstrap.getContentMetadata,
    setContentMetadata: bootstrap.setContentMetadata,
    loadDefaultPlugins: bootstrap.loadDefaultPlugins,
    loadExternalPlugins: bootstrap.loadExternalPlugins,
    addRepos: bootstrap.addRepos,
    urlparameter,
    isStreamingContent: state.isStreamingContent,
    registerPlguin,
    // Takes one plugin or a list: both `a` and `[a]` reach the manager as `[a]`.
    loadPlugins: (plugins: PluginReference | PluginReference[], others?: PluginReference[], callback?: () => void) =>
      pluginManager.loadAllPlugins([plugins].flat(), others, callback),
  },
};

/** Where a plugin that shows collections keeps its place. */
const collectionState = {
  stack: [],
  collectionChildrenIds: [],
  collectionPath: [],
  collectionPathMap: {},
  collectionChildren: true,
};

/**
 * The spreads come first, so a name written out below wins over the same name in them.
 */
const forPlugins = {
  ...pageFunctions,
  ...collectionState,
  org: { drovan },
  AppConfig,
  AppErrors,
  AppLables,
  AppMessages,
  Class,
  COLLECTION_MIMETYPE,
  EventBus,
  GlobalContext,
  Plugin,
  config: bootstrap.pageSettings,
  contentExitCall,
  contentNotAvailable,
  exitApp,
  getAsseturl,
  getCurrentStageId: state.getCurrentStageId,
  getCurrentTime: () => Date.now(),
  getPreviewMode,
  // The argument matters only for telemetry version 1.0; otherwise the answer is the present time.
  // The version is looked up at each call.
  getTime: (time: number) => (TelemetryService._version === '1.0' ? legacyTime(time) : Date.now()),
  getUrlParameter,
  isbrowserpreview,
  isMobile,
  mergeJSON,
  pelmaservice,
  setContentData: bootstrap.setContentData,
  showToaster,
  splashScreen,
  telemetry,
  version: AppConfig.version,
};

/** Puts the public names on the window. The player's own code imports them instead. */
export function defineGlobals(): void {
  // Copies the values as they stand now, which would go stale for anything held in a signal; those
  // names follow below.
  Object.assign(window, forTheApp, forPlugins);

  // `content` is kept out of the loop because it needs accessors of its own.
  const { globalConfig, Renderer, currentUser, userList, PLAYER_START_TIME, PLAYER_STAGE_START_TIME, content } = state;
  const changing = { globalConfig, Renderer, currentUser, userList, PLAYER_START_TIME, PLAYER_STAGE_START_TIME };
  for (const [name, held] of Object.entries<Signal<unknown>>(changing)) {
    // An assignment such as `currentUser = user` on the window sets the signal, so views that read
    // it update. Properties defined this way can't be redefined, so a second run on the same page
    // would throw.
    Object.defineProperty(window, name, { get: () => held.value, set: (value) => (held.value = value) });
  }
  // Plugins read the content both as the record itself and as its `metadata`.
  Object.defineProperty(window, 'content', {
    // `content.name` and `content.metadata.name` give the same value. Each read makes a new proxy,
    // so two reads are never identical objects. Writing a field through it changes the record
    // itself but doesn't notify the signal; only assigning a whole content does.
    get: () => new Proxy(content.value, { get: (own, name) => (name === 'metadata' ? own : Reflect.get(own, name)) }),
    // Takes either form: `{ metadata: { name: 'A' }, body }` is stored as `{ name: 'A', body }`,
    // and a bare record as a copy of itself. The body is taken from the outer object, even when
    // the metadata has one.
    set: (value: ContentMetadata & { metadata?: ContentMetadata }) =>
      (content.value = { ...(value.metadata ?? value), body: value.body }),
  });
}
