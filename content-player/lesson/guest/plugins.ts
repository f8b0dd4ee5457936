import { isRecord } from '../../core/config';
import { folderVersion } from '../../player/plugins/plugin-manager';
import { iRepo, type PluginManifest } from '../../player/plugins/repositories';
import { listOf, textOf } from '../document/attributes';
import type { DocumentRecord, Many, ThemeRecord } from '../document/types';

export interface BroughtPlugin {
  id: string;
  ver: string;
}

export interface LessonPlugins {
  /** Without these an element of a stage, or a question, has no class. */
  needed: string[];
  /** All that the document names, those too. One can stand here in several versions, the best first. */
  named: BroughtPlugin[];
}

/** It is a folder's name. */
const ID = /^[\w.-]+$/;
/** How the plugins of packages are named, unlike the player's own elements. */
const OUTSIDE_ID = /^[a-z][\w-]*(\.[\w-]+)+$/i;
const IN_PACKAGE = /(?:^|\/)content-plugins\/([\w.-]+)-(\d+(?:\.\d+)*)\/(.*\.js)?/;

interface Names {
  /** The player has it. */
  isOwn(id: string): boolean;
  /** It comes, or has come, with a package. */
  isPlugin(id: string): boolean;
}

const recordsIn = (member: unknown) => listOf(member as Many<unknown>).filter(isRecord) as DocumentRecord[];
const reference = (id: unknown, ver: unknown): BroughtPlugin => ({ id: textOf(id), ver: textOf(ver) });

/** The plugins that draw the elements of a stage or group, and its questions. */
function usedIn(record: DocumentRecord, names: Names): BroughtPlugin[] {
  return Object.entries(record).flatMap(([name, member]) =>
    recordsIn(member).flatMap((element) => {
      if (names.isPlugin(name))
        return [reference(name, element['pluginVer'] ?? element['ver']), ...unitsIn(element, names)];
      return names.isOwn(name) ? usedIn(element, names) : [];
    }),
  );
}

/** What lies inside a plugin's element is its own affair, but for the units of its questions. */
function unitsIn(record: DocumentRecord, names: Names): BroughtPlugin[] {
  const unit = reference(record['pluginId'], record['pluginVer']);
  const parts = Object.entries(record).flatMap(([name, part]) => (name === '__cdata' ? [] : recordsIn(part)));
  return [...(names.isPlugin(unit.id) ? [unit] : []), ...parts.flatMap((part) => unitsIn(part, names))];
}

/**
 * The plugins that a lesson wants from its package, since the player has none of their names: `isOwn` tells. It names them
 * in its `plugin-manifest`, by the address of their manifest or script, as elements of its stages, and as the units
 * (`pluginId`) of question sets. What a picture's address says is only which version the package has.
 */
export function pluginsOf(theme: ThemeRecord, isOwn: Names['isOwn']): LessonPlugins {
  const lists = recordsIn(theme['plugin-manifest']);
  const declared = lists.flatMap(({ plugin }) => recordsIn(plugin)).map(({ id, ver }) => reference(id, ver));
  const isDeclared = (id: string) => declared.some((plugin) => plugin.id === id);
  const names = { isOwn, isPlugin: (id: string) => OUTSIDE_ID.test(id) || (isDeclared(id) && !isOwn(id)) };
  const onStages = listOf(theme.stage).flatMap((stage) => usedIn(stage, names));
  // Not every template is shown on a stage.
  const used = [...onStages, ...listOf(theme.template).flatMap((template) => usedIn(template, names))];
  const files = listOf(theme.manifest?.media).flatMap(({ src }) => {
    const [address, id, ver, script] = IN_PACKAGE.exec(textOf(src)) ?? [];
    const isNamed = script || isDeclared(id) || used.some((plugin) => plugin.id === id);
    return address && isNamed ? [reference(id, ver)] : [];
  });

  const versions = new Map<string, Set<string>>();
  // What the package has goes before what a single question was made with.
  for (const { id, ver } of [...declared, ...files, ...used].filter(({ id }) => ID.test(id) && !isOwn(id))) {
    const all = versions.get(id) ?? new Set();
    versions.set(id, ver ? all.add(ver) : all);
  }
  return {
    needed: [...new Set(onStages.map(({ id }) => id))].filter((id) => !isOwn(id)),
    named: [...versions].flatMap(([id, all]) => (all.size ? [...all] : ['1.0']).map((ver) => ({ id, ver }))),
  };
}

/**
 * Those of a lesson's plugins that its page can't do without. Many are only there for its author: what such a one has left
 * on a stage isn't drawn, so nothing is missing.
 */
export async function pluginsToPlay(
  { needed, named }: LessonPlugins,
  folder: string,
  fetchFile: (address: string) => Promise<Response>,
): Promise<string[]> {
  const repo = Object.assign(new iRepo(), { basePath: `${folder}/content-plugins` });
  const read = async ({ id, ver }: BroughtPlugin): Promise<PluginManifest> =>
    (await fetchFile(repo.resolveResource(id, folderVersion(ver), 'manifest.json'))).json();
  const manifests = await Promise.all(named.map((plugin) => read(plugin).catch(() => undefined)));
  return [...new Set(named.map(({ id }) => id))].filter((id) => {
    const found = manifests.filter((manifest, index) => manifest && named[index].id === id);
    return found.length ? found.some((manifest) => manifest?.renderer) : needed.includes(id);
  });
}
