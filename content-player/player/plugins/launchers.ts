import type { PluginReference } from '@platform/player/types';
import { AppConfig } from '../../core/config';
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
