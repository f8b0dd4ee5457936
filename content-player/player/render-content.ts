/*
 * Swaps the content that this page plays by rewriting shared state and dispatching events.
 * renderContent ends telemetry first, then puts the new metadata, object, data and base path into
 * the global config, and dispatches the load event last, so that its listeners find the new
 * values.
 */
import type { ContentMetadata } from '../core/config';
import { EventBus } from '../core/event-bus';
import { content, globalConfig, nowInSeconds, PLAYER_START_TIME } from '../core/state';
import { onContentChange } from '../host/app-window';
import { TelemetryService } from '../telemetry/telemetry-service';
import { pluginManager } from './plugins/plugin-manager';

export const isRendererRunning = (): boolean =>
  globalConfig.value.contentLaunchers.some(({ id }) => pluginManager.pluginObjs[id]);

/** Plays another content in this page, with the same settings and context. */
export function renderContent(metadata?: ContentMetadata): void {
  if (!metadata) return console.warn('Invalid Content');
  EventBus.dispatch('renderer:telemetry:end');
  onContentChange(metadata.identifier, metadata.hierarchyInfo);
  const config = globalConfig.value;
  // A replay keeps the rollup and the lesson data of the current config. Another content gets
  // empty ones unless its metadata brings its own.
  const isSame = metadata.identifier === content.value.identifier;
  const folder = metadata.isAvailableLocally === false ? undefined : metadata.basepath;
  // The first address that isn't empty wins. With isAvailableLocally false and no baseDir,
  // basepath is passed over and streamingUrl is next. One slash at the end is cut below.
  const basepath = metadata.baseDir || folder || metadata.streamingUrl || config.basepath;
  const object = { ...config.object, rollup: metadata.rollup ?? (isSame ? config.object.rollup : {}) };
  // The lesson document of the launch belongs to the first content alone.
  const data = metadata.body ?? (isSame ? config.data : {});
  globalConfig.value = { ...config, metadata, object, data, basepath: basepath?.replace(/\/$/, '') };
  TelemetryService._otherData.object = object;
  PLAYER_START_TIME.value = nowInSeconds();
  EventBus.dispatch('renderer:endpage:hide');
  EventBus.dispatch('renderer:launcher:load', undefined, metadata);
}
