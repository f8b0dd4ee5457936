/*
 * Takes a launch from its settings to a playing content. The first launch builds `globalConfig`,
 * finds the content's record in the launch or on the platform, and gives it to `startGame`, which
 * loads the plugins phase by phase before the player is told to begin. A launch that comes while
 * the renderer runs keeps that configuration and only hands its record to `renderContent`. The
 * steps share `globalConfig` and `content`, so both must be set before plugins are loaded.
 */
import type { PluginReference } from '@platform/player/types';
import {
  buildConfig,
  COLLECTION_MIMETYPE,
  flattenMetadata,
  type ContentMetadata,
  type Launch,
  type LaunchSettings,
} from '../core/config';
import { EventBus } from '../core/event-bus';
import { GlobalContext } from '../core/global-context';
import { content, enableUserSwitcher, globalConfig, nowInSeconds, PLAYER_START_TIME, showUser } from '../core/state';
import { AppLables } from '../core/texts';
import { contentService } from '../host/content-service';
import { getPreviewMode, getUrlParameter, isInApp, isMobile } from '../host/page';
import { authorization } from '../host/web-service';
import { contentNotAvailable } from './exit';
import { launchersFor, loadPhase } from './plugins/launchers';
import { pluginManager } from './plugins/plugin-manager';
import { isRendererRunning, renderContent } from './render-content';
import { loadType, splashScreen } from './splash';

/** What `setContentData` was told. */
export const pageSettings: LaunchSettings = { showEndPage: true, showHTMLPages: true };

/** Starts the player; when it runs already, plays the content of this launch in it. */
export function initializePreview(launch: Launch): void {
  // Both ways are async functions, so even what they throw at once, such as a parse error of the
  // metadata, arrives in this `catch`.
  (isRendererRunning() ? relaunch(launch) : firstStart(launch)).catch(contentNotAvailable);
}

export function setContentData(metadata: Launch['metadata'], body?: unknown, settings: LaunchSettings = {}): void {
  // Settings add up over calls: one that is not named keeps its earlier value. Without a body
  // nothing is started.
  Object.assign(pageSettings, settings);
  // The end page depends on the HTML pages: `{ showHTMLPages: false, showEndPage: true }` leaves
  // both off. It then stays off until a later call names `showEndPage` itself.
  if (!pageSettings['showHTMLPages']) pageSettings.showEndPage = false;
  if (body) initializePreview({ config: settings, data: body, metadata });
}

export function setGlobalConfig(launch: Launch): void {
  const config = (globalConfig.value = buildConfig(launch, getPreviewMode));
  // Changed in place, so labels that the configuration leaves out keep their text.
  Object.assign(AppLables, config.languageInfo);
  showUser.value = config.overlay.showUser;
  enableUserSwitcher.value = config.overlay.enableUserSwitcher;
  splashScreen.show();
}

/** Makes a content of the device the current one. */
export async function getContentMetadata(id: string, callback?: (record: ContentMetadata) => void): Promise<void> {
  try {
    const record = await contentService.getContent(id);
    setContentMetadata(record);
    // Inside the `try` as well: a callback that throws ends like a content that could not be read.
    callback?.(record);
  } catch (error) {
    contentNotAvailable(error);
  }
}

export function setContentMetadata(record: ContentMetadata, callback?: () => void): void {
  // A shallow copy: replacing a field of the current content leaves the caller's record alone, but
  // nested objects are shared.
  content.value = { ...record };
  GlobalContext.currentContentId = record.identifier;
  GlobalContext.currentContentMimeType = record.mimeType;
  GlobalContext.setGame(record.identifier, record.pkgVersion || '1');
  callback?.();
}

/** Loads what this content needs, and launches it. */
export async function startGame(metadata: ContentMetadata): Promise<void> {
  // START reports the seconds since this moment, so its duration includes the loading of the
  // plugins.
  PLAYER_START_TIME.value = nowInSeconds();
  content.value = metadata;
  const config = globalConfig.value;
  GlobalContext.setGame(config.contentId || metadata.identifier, metadata.pkgVersion || '1.0');
  // The first address that is not empty wins. With no `streamingUrl` and an empty
  // `config.basepath`, a `baseDir` of `a` beats any `basepath`.
  const basepath = metadata.streamingUrl || config.basepath || metadata.baseDir || metadata.basepath;
  globalConfig.value = { ...config, basepath };

  // Fetched side by side, though they are started in turn.
  pluginManager.prefetch([...launchersFor(metadata.mimeType), ...(config.config.plugins ?? [])]);
  await loadDefaultPlugins();
  await loadExternalPlugins();
  // Only a collection is offered to the collection's plugin. If that plugin is missing, the
  // collection goes the ordinary way through `renderer:player:init`.
  const isShown = metadata.mimeType === COLLECTION_MIMETYPE && (await showCollection());
  if (!isShown) EventBus.dispatch('renderer:player:init');
}

export async function loadDefaultPlugins(callback?: () => void): Promise<void> {
  await loadPhase(loadType.corePlugins, globalConfig.value.defaultPlugins);
  callback?.();
}

/** The plugins that the configuration names, then the launchers and the player's controls. */
export async function loadExternalPlugins(callback?: () => void): Promise<void> {
  addRepos();
  const configured = globalConfig.value.config.plugins ?? [];
  // Plugins from outside derive from classes that only the lessons' launcher puts on the window.
  const isOwn = ({ id }: PluginReference) => pluginManager.packaged.has(id);
  // One plugin from outside is enough to bring this content's own launchers to the front of the
  // phase. With own plugins alone, or none, the list stays empty.
  const bases = configured.every(isOwn) ? [] : launchersFor(content.value.mimeType).filter(isOwn);
  await loadPhase(loadType.externalPlugins, [...bases, ...configured]);
  // The listener gets `done` as the event's target and has to call it, or the start waits here
  // without end.
  await new Promise<void>((done) => EventBus.dispatch('renderer:launcher:loadRendererPlugins', done));
  callback?.();
}

/** The folders of plugins from outside. */
export function addRepos(): void {
  const { config, devicePluginspath, previewPluginspath } = globalConfig.value;
  // A list in the configuration replaces the default folder, even when it is empty. One folder or
  // several both become a flat list.
  const repos = config.repos ?? (isMobile ? devicePluginspath : previewPluginspath);
  EventBus.dispatch('renderer:repo:create', undefined, [repos].flat());
}

async function firstStart(launch: Launch): Promise<void> {
  // The app's objects are left alone, and belong to another window.
  const copy: Launch = JSON.parse(JSON.stringify(launch));
  const id = getUrlParameter('id');
  // The id of the address only fills a gap: a `contentId` in the launch's own context is spread
  // later and wins.
  if (typeof id === 'string') copy.context = { contentId: id, ...copy.context };
  setGlobalConfig(copy);
  const { metadata, defaultMetadata, data, uid, actor, contentId } = globalConfig.value;
  GlobalContext.user = { uid: uid ?? actor?.id };
  // `body` is set even when `data` is undefined, so in the app a body inside the metadata does not
  // get through.
  if (data || isInApp) await startGame({ ...(metadata ?? defaultMetadata), body: data });
  else await startGame(await readFromPlatform(contentId ?? metadata?.identifier));
}

async function relaunch({ metadata, data }: Launch): Promise<void> {
  const record = JSON.parse(typeof metadata === 'string' ? metadata : JSON.stringify(metadata ?? null));
  // Missing metadata was parsed to null, which selects the default record. Without `data` nothing
  // is spread, and the record keeps its own body.
  renderContent({ ...flattenMetadata(record ?? globalConfig.value.defaultMetadata), ...(!!data && { body: data }) });
}

async function readFromPlatform(id?: string): Promise<ContentMetadata> {
  if (!id) throw new Error('No content is named.');
  // The record and its body are asked for together, and the failure of either rejects the whole.
  const [{ localData }, { body }] = await Promise.all([
    contentService.getContentMetadata(id, authorization()),
    contentService.getContentBody(id, authorization()),
  ]);
  return { ...(localData as ContentMetadata), body };
}

/** A collection is shown by a plugin from outside. False when there is none. */
async function showCollection(): Promise<boolean> {
  const id = 'org.drovan.collection';
  await pluginManager.loadAllPlugins([{ id, ver: '1.0' }]);
  // Loading has to be over before this look-up, because the plugin's instance is the only sign
  // that it was found.
  if (pluginManager.pluginObjs[id]) EventBus.dispatch('renderer:collection:show');
  return !!pluginManager.pluginObjs[id];
}
