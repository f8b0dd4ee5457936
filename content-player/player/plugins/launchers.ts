import type { PluginReference } from '@platform/player/types';
import { AppConfig } from '../../core/config';
import { EventBus } from '../../core/event-bus';
import type { LoadPhase } from '../../core/events';
import { globalConfig } from '../../core/state';
import { pluginManager } from './plugin-manager';

/**
 * The launchers to load for a content: of the player's own only the one for its type, and all that the configuration
 * adds, since nothing tells what those play before they have registered.
 */
export function launchersFor(mimeType: string): PluginReference[] {
  const { contentLaunchers, mimetypes } = globalConfig.value;
  if (!mimetypes.includes(mimeType)) return [];
  return contentLaunchers.filter(({ id }) =>
    AppConfig.contentLaunchers.some((own) => own.id === id)
      ? pluginManager.packaged.get(id)?.manifest.mimeTypes?.includes(mimeType)
      : true,
  );
}

/** The plugins that the settings switch on. Of the two user switchers only one may listen. */
export function controls(): PluginReference[] {
  const { showEndPage, overlay } = globalConfig.value;
  const wanted = {
    'org.drovan.endpage': showEndPage,
    'org.drovan.userswitcher': overlay.showUser && !pluginManager.isPluginDefined('org.quorvel.player.userswitcher'),
    'org.drovan.overlay': overlay.showOverlay,
  };
  return Object.entries(wanted).flatMap(([id, isWanted]) => (isWanted ? { id, ver: '1.0', type: 'plugin' } : []));
}

/** Loads plugins while the splash counts them. */
export async function loadPhase(phase: LoadPhase, plugins: PluginReference[]): Promise<void> {
  if (plugins.length) EventBus.dispatch('renderer:content:progress', { name: phase, files: plugins });
  await pluginManager.loadAllPlugins(plugins);
}
