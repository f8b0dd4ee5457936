import { fetchUntilSilent } from '@platform/http/silence';
import { Class } from '../../core/class';

/** How long a server may say nothing, as with all other files of a content, in milliseconds. */
const PATIENCE = 30_000;

export interface PluginManifest {
  id: string;
  ver: string;
  shortId?: string;
  /** What a launcher plays. */
  mimeTypes?: string[];
  /** Plugins that are loaded first. */
  dependencies?: { plugin: string; ver: string; scope?: string }[];
  /** The files of a plugin that isn't part of the player's bundle. */
  renderer?: {
    main?: string;
    dependencies?: { type: string; src: string }[];
    views?: { template: string; controller?: string }[];
  };
}

export type Callback<T> = (error?: unknown, answer?: T) => void;
export type ResourceType = 'script' | 'json' | 'TEXT' | 'css';

/** A folder of plugins. */
export class iRepo extends Class {
  id = '';
  basePath = '';

  resolveResource(pluginId: string, version: string, file: string): string {
    return `${this.basePath}/${pluginId}-${version}/${file}`;
  }

  discoverManifest(
    pluginId: string,
    version: string,
    callback: Callback<{ manifest?: PluginManifest; repo: iRepo }>,
  ): void {
    resourceManager.loadResource<PluginManifest>(
      this.resolveResource(pluginId, version, 'manifest.json'),
      'json',
      (error, manifest) => callback(error, { manifest, repo: this }),
    );
  }
}

/** Code comes only from beside the page: not from another origin, and not from where packages lie. */
function besidePage(address: string): string {
  const url = new URL(address, location.href);
  const isInside = url.href.startsWith(new URL('.', location.href).href) && !/%2f|%5c/i.test(url.pathname);
  if (!isInside) throw new Error(`"${address}" is not a file of the player.`);
  return url.href;
}

export async function fetchResource<T>(address: string, type: ResourceType): Promise<T> {
  if (type === 'script' || type === 'css') {
    const url = besidePage(address);
    const element =
      type === 'script'
        ? Object.assign(document.createElement('script'), { src: url })
        : Object.assign(document.createElement('link'), { rel: 'stylesheet', href: url });
    return new Promise((resolve, reject) => {
      element.onload = () => resolve(undefined as T);
      element.onerror = () => reject(new Error(`"${address}" could not be loaded.`));
      document.head.append(element);
    });
  }
  const response = await fetchUntilSilent(address, { patience: PATIENCE });
  if (!response.ok) throw new Error(`"${address}" answered ${response.status}.`);
  return type === 'json' ? response.json() : (response.text() as T);
}

/** Adds an outside plugin's views to the page: their markup, then their script. */
export async function loadViewModules(templates: string | string[], controller?: string, inline = false) {
  for (const template of [templates].flat()) {
    const innerHTML = inline ? template : await fetchResource<string>(besidePage(template), 'TEXT');
    document.body.append(Object.assign(document.createElement('div'), { className: 'content-holder', innerHTML }));
  }
  if (controller && !inline) await fetchResource(controller, 'script');
}

export const resourceManager = {
  /** In the order in which they are searched. */
  registeredRepos: [] as iRepo[],

  addRepo(repo: iRepo, position?: number): void {
    this.registeredRepos.splice(position ?? this.registeredRepos.length, 0, repo);
  },

  loadResource<T>(url: string, type: ResourceType, callback?: Callback<T>): void {
    fetchResource<T>(url, type).then(
      (answer) => callback?.(undefined, answer),
      (error) => callback?.(error),
    );
  },
};

/** What a repository says of a plugin; nothing when it doesn't have it. */
const manifestIn = (repo: iRepo, id: string, ver: string) =>
  new Promise<PluginManifest | undefined>((resolve) =>
    repo.discoverManifest(id, ver, (_, found) => resolve(found?.manifest)),
  );

/** The first of these versions that a repository has. */
export async function discover(
  id: string,
  versions: Iterable<string>,
): Promise<{ manifest: PluginManifest; repo: iRepo; ver: string }> {
  for (const ver of versions) {
    for (const repo of [...resourceManager.registeredRepos]) {
      try {
        besidePage(repo.resolveResource(id, ver, 'manifest.json'));
        const manifest = await manifestIn(repo, id, ver);
        if (manifest) return { manifest, repo, ver };
      } catch (error) {
        console.warn(error);
      }
    }
  }
  throw new Error(`No repository has the plugin ${id} ${[...versions].join(' or ')}.`);
}
