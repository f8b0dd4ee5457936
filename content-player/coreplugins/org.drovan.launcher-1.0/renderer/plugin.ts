/*
 * Starts content by its MIME type and brings the player to the front. Register events fill a map
 * from type to launch event and plugin id, and the load event looks the type up there, fetching
 * its launcher plugins first when the map has no entry. The content that is current at
 * initialization takes the same road: once telemetry has started, it is dispatched as a load event
 * that this class itself hears. A type that still has no usable launcher ends in a logged error
 * and an alert.
 */
import type { ContentMetadata } from '../../../core/config';
import { EventBus } from '../../../core/event-bus';
import type { RegisteredLauncher } from '../../../core/events';
import { GlobalContext } from '../../../core/global-context';
import { content, globalConfig, pageId } from '../../../core/state';
import { AppLables, tellError } from '../../../core/texts';
import { BaseLauncher } from '../../../player/base-launcher';
import { logErrorEvent } from '../../../player/errors';
import { Plugin } from '../../../player/plugin';
import { controls, launchersFor, loadPhase } from '../../../player/plugins/launchers';
import { pluginManager } from '../../../player/plugins/plugin-manager';
import { loadType } from '../../../player/splash';
import { startTelemetry } from '../../../player/start-telemetry';
import { pageElement } from '../../../player/view';
import { keepAnswers } from './answers';

/** Knows which launcher plays which type, starts it, and shows and hides the player. */
export default class LauncherRegistry extends Plugin {
  /**
   * All types of one registration share a single entry object, and a later registration of the
   * same type replaces the earlier one.
   */
  readonly rendererMap = new Map<string, { event: `renderer:launch:${string}`; pluginId: string }>();
  private isInitialized = false;

  override initialize(): void {
    EventBus.on('renderer:launcher:register', ({ target }) => this.registerLauncher(target));
    // The target of this event is the callback to run once loading has succeeded.
    EventBus.on('renderer:launcher:loadRendererPlugins', ({ target }) => this.loadLauncherPlugins().then(target));
    EventBus.on('renderer:player:init', () => this.initializePlayer());
    EventBus.on('renderer:launcher:load', (_, metadata) => this.start(metadata));
    EventBus.on('renderer:player:show', () => (pageElement('player').hidden = false));
    EventBus.on('renderer:player:hide', () => (pageElement('player').hidden = true));
    EventBus.on('renderer:content:replay', () => {
      EventBus.dispatch('renderer:overlay:unmute');
      this.showPlayer();
    });
    keepAnswers();
  }

  /**
   * A manifest can name several types, and each becomes a key of its own. Without a type list the
   * plugin is logged and left out of the map.
   */
  private registerLauncher({ _constants, manifest }: RegisteredLauncher): void {
    if (!_constants?.mimeType) return console.error('Plugin mimetype is not defined ', manifest.id);
    const entry = { event: _constants.events.launchEvent, pluginId: manifest.id };
    for (const mimeType of _constants.mimeType) this.rendererMap.set(mimeType, entry);
  }

  private async loadLauncherPlugins(): Promise<void> {
    const { corePluginspath } = globalConfig.value;
    EventBus.dispatch('renderer:repo:create', undefined, { path: corePluginspath, position: 0 });
    // The launchers for the current content stand first in the list, followed by the controls.
    await loadPhase(loadType.contentPlugins, [...launchersFor(content.value.mimeType), ...controls()]);
  }

  /** Launches the page's first content. Any other is launched by whoever chooses it. */
  private async initializePlayer(): Promise<void> {
    this.showPlayer();
    if (this.isInitialized) return;
    // Set before the wait for telemetry, so that a second init event during that wait shows the
    // player but does not launch the content twice.
    this.isInitialized = true;
    if (await startTelemetry()) EventBus.dispatch('renderer:launcher:load', undefined, content.value);
  }

  private async start(metadata: ContentMetadata): Promise<void> {
    const { identifier, mimeType } = metadata;
    // Goes out before the new content is stored. On this event the kept answers are dropped and
    // the overlay resets its stage, popup and submit state.
    EventBus.dispatch('renderer:launcher:clean');
    content.value = metadata;
    GlobalContext.currentContentId = identifier;
    GlobalContext.currentContentMimeType = mimeType;
    // Launchers measure the page as they start.
    this.showPlayer();
    if (!this.rendererMap.has(mimeType)) {
      await pluginManager.loadAllPlugins(launchersFor(mimeType));
      // Another start may have run during the wait. If A is still loading when B is chosen, the
      // current content is B by the time A resumes, so A gives up and does not launch over it.
      if (content.value !== metadata) return;
    }
    EventBus.dispatch('telemetryPlugin:intialize');
    // Read only after the loading, because the plugins loaded above may have registered themselves
    // meanwhile.
    const entry = this.rendererMap.get(mimeType);
    const launcher = entry && pluginManager.pluginObjs[entry.pluginId];
    if (!entry || !(launcher instanceof BaseLauncher)) return this.refuse(mimeType);
    EventBus.dispatch(entry.event, undefined, undefined, (error) => {
      console.error(error);
      // Its own words are for developers.
      launcher.throwError({ stack: (error as Error).stack });
    });
  }

  private showPlayer(): void {
    // The overlay reads this id when a popup closes, to tell the end page from a stage in its
    // telemetry.
    pageId.value = 'ContentApp-Renderer';
    EventBus.dispatch('renderer:player:show');
  }

  /**
   * The user reads one of two texts: a part is missing when launchers are known for the type, or
   * no plugin is available when the list is empty. The technical sentence goes to the log and into
   * the alert's data.
   */
  private refuse(mimeType: string): void {
    // A launcher is kept on the phone only once a content of its kind has been downloaded or played.
    const text = tellError(launchersFor(mimeType).length ? AppLables.missingPart : 'Plugin not available');
    const data = `No plugin available to handle '${mimeType}' Mimetype`;
    logErrorEvent({ stack: `${data} in launch manager` }, { severity: 'fatal', type: 'content', action: 'play' });
    EventBus.dispatch('renderer:splash:hide');
    EventBus.dispatch('renderer:alert:show', undefined, { title: 'Error', text, type: 'error', data: { text, data } });
  }
}
