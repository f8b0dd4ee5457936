import { isRecord } from '../../core/config';
import { listOf, textOf } from '../document/attributes';
import type { DocumentRecord, Many, ThemeRecord } from '../document/types';

export interface BroughtPlugin {
  id: string;
  ver: string;
}

/** How the plugins of packages are named, unlike the player's own elements. */
const OUTSIDE_ID = /^[a-z][\w-]*(\.[\w-]+)+$/i;
const IN_PACKAGE = /(?:^|\/)content-plugins\/([\w.-]+)-(\d+(?:\.\d+)*)\//;

/**
 * The plugins that a lesson brings in its package, since the player has none of their names: `isOwn` tells. It names them in its
 * `plugin-manifest`, as elements of its stages, and as the units (`pluginId`) of question sets. The version stands in the
 * same place, or in the address of a file of the plugin; one that stands nowhere is 1.0.
 */
export function pluginsOf(theme: ThemeRecord, isOwn: (id: string) => boolean): BroughtPlugin[] {
  const versions = new Map<string, string>();
  const add = (id: string, ver: unknown) => {
    if (id && !isOwn(id)) versions.set(id, textOf(ver) || versions.get(id) || '');
  };
  const declared = theme['plugin-manifest'] as { plugin?: Many<DocumentRecord> } | undefined;
  for (const plugin of listOf(declared?.plugin)) add(textOf(plugin['id']), plugin['ver']);
  for (const { src } of listOf(theme.manifest?.media)) {
    const [, id = '', ver] = IN_PACKAGE.exec(textOf(src)) ?? [];
    add(id, ver);
  }
  /** What lies inside a plugin's element is its own affair, but for the units that it names. */
  const walk = (record: DocumentRecord, isInside = false): void => {
    if (isInside) add(textOf(record['pluginId']), record['pluginVer']);
    for (const [name, member] of Object.entries(record)) {
      const isElement = !isInside && OUTSIDE_ID.test(name);
      for (const child of listOf(member as Many<unknown>).filter(isRecord)) {
        if (isElement) add(name, child['pluginVer'] ?? child['ver']);
        walk(child, isInside || isElement);
      }
    }
  };
  for (const stage of listOf(theme.stage)) walk(stage);
  return [...versions].map(([id, ver]) => ({ id, ver: ver || '1.0' }));
}
