import type { PluginReference } from '@platform/player/types';
import { buildConfig, flattenMetadata, type ContentMetadata, type Launch, type LaunchSettings } from '../core/config';
import { EventBus } from '../core/event-bus';
import type { LoadPhase } from '../core/events';
import { GlobalContext } from '../core/global-context';
import { content, enableUserSwitcher, globalConfig, nowInSeconds, PLAYER_START_TIME, showUser } from '../core/state';
import { AppLables } from '../core/texts';
import { contentService } from '../host/content-service';
import { getPreviewMode, getUrlParameter, isInApp, isMobile } from '../host/page';
import { authorization } from '../host/web-service';
import { contentNotAvailable } from './exit';
import { launchersFor } from './plugins/launchers';
import { pluginManager } from './plugins/plugin-manager';
import { isRendererRunning, renderContent } from './render-content';
import { loadType, splashScreen } from './splash';
import { startTelemetry } from './start-telemetry';

/** What `setContentData` was told. */
export const pageSettings: LaunchSettings = { showEndPage: true, showHTMLPages: true };

/** Starts the player; when it runs already, plays the content of this launch in it. */
export function initializePreview(launch: Launch): void {
  (isRendererRunning() ? relaunch(launch) : firstStart(launch)).catch(contentNotAvailable);
}

export function setContentData(metadata: Launch['metadata'], body?: unknown, settings: LaunchSettings = {}): void {
  Object.assign(pageSettings, settings);
  if (!pageSettings['showHTMLPages']) pageSettings.showEndPage = false;
  if (body) initializePreview({ config: settings, data: body, metadata });
}

export function setGlobalConfig(launch: Launch): void {
  const config = (globalConfig.value = buildConfig(launch, getPreviewMode));
  Object.assign(AppLables, config.languageInfo);
  showUser.value = config.overlay.showUser;
  enableUserSwitcher.value = config.overlay.enableUserSwitcher;
  splashScreen.show();
}

/** Makes a content of the device the current one. */
export async function getContentMetadata(id: string, callback?: (record: ContentMetadata) => void): Promise<void> {
  try {
    content.value = await contentService.getContent(id);
    callback?.(content.value);
  } catch (error) {
    contentNotAvailable(error);
  }
}

/** Loads what this content needs, and launches it. */
export async function startGame(metadata: ContentMetadata): Promise<void> {
  PLAYER_START_TIME.value = nowInSeconds();
  content.value = metadata;
  const config = globalConfig.value;
  GlobalContext.setGame(config.contentId || metadata.identifier, metadata.pkgVersion || '1.0');
  const basepath = metadata.streamingUrl || config.basepath || metadata.baseDir || metadata.basepath;
  globalConfig.value = { ...config, basepath };

  const configured = config.config.plugins ?? [];
  const launchers = launchersFor(metadata.mimeType);
  // Fetched side by side, though they are started in turn.
  pluginManager.prefetch([...launchers, ...configured]);
  await loadPhase(loadType.corePlugins, config.defaultPlugins);
  const repos = config.config.repos ?? (isMobile ? config.devicePluginspath : config.previewPluginspath);
  EventBus.dispatch('renderer:repo:create', undefined, [repos].flat());
  // Plugins from outside derive from classes that only the lessons' launcher puts on the window.
  const isOwn = ({ id }: PluginReference) => pluginManager.packaged.has(id);
  const bases = configured.every(isOwn) ? [] : launchers.filter(isOwn);
  await loadPhase(loadType.externalPlugins, [...bases, ...configured]);
  EventBus.dispatch('renderer:repo:create', undefined, { path: config.corePluginspath, position: 0 });
  await loadPhase(loadType.contentPlugins, [...launchers, ...controls()]);

  if (await startTelemetry()) EventBus.dispatch('renderer:launcher:load', undefined, metadata);
}

async function firstStart(launch: Launch): Promise<void> {
  // The app's objects are left alone, and belong to another window.
  const copy: Launch = JSON.parse(JSON.stringify(launch));
  const id = getUrlParameter('id');
  if (typeof id === 'string') copy.context = { contentId: id, ...copy.context };
  setGlobalConfig(copy);
  const { metadata, defaultMetadata, data, uid, actor, contentId } = globalConfig.value;
  GlobalContext.user = { uid: uid ?? actor?.id };
  if (data || isInApp) await startGame({ ...(metadata ?? defaultMetadata), body: data });
  else await startGame(await readFromPlatform(contentId ?? metadata?.identifier));
}

async function relaunch({ metadata, data }: Launch): Promise<void> {
  const record = JSON.parse(typeof metadata === 'string' ? metadata : JSON.stringify(metadata ?? null));
  renderContent({ ...flattenMetadata(record ?? globalConfig.value.defaultMetadata), ...(!!data && { body: data }) });
}

async function readFromPlatform(id?: string): Promise<ContentMetadata> {
  if (!id) throw new Error('No content is named.');
  const [{ localData }, { body }] = await Promise.all([
    contentService.getContentMetadata(id, authorization()),
    contentService.getContentBody(id, authorization()),
  ]);
  return { ...(localData as ContentMetadata), body };
}

async function loadPhase(phase: LoadPhase, plugins: PluginReference[]): Promise<void> {
  if (plugins.length) EventBus.dispatch('renderer:content:progress', { name: phase, files: plugins });
  await pluginManager.loadAllPlugins(plugins);
}

/** The plugins that the settings switch on. Of the two user switchers only one may listen. */
function controls(): PluginReference[] {
  const { showEndPage, overlay } = globalConfig.value;
  const wanted = {
    'org.drovan.endpage': showEndPage,
    'org.drovan.userswitcher': overlay.showUser && !pluginManager.isPluginDefined('org.quorvel.player.userswitcher'),
    'org.drovan.overlay': overlay.showOverlay,
  };
  return Object.entries(wanted).flatMap(([id, isWanted]) => (isWanted ? { id, ver: '1.0', type: 'plugin' } : []));
}
