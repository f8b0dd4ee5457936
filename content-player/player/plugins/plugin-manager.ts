import type { PluginReference } from '@platform/player/types';
import { Class, create } from '../../core/class';
import { EventBus } from '../../core/event-bus';
import { globalConfig } from '../../core/state';
import { discover, fetchResource, loadViewModules, type iRepo, type PluginManifest } from './repositories';

export type PluginClass = new () => Class;
type Reference = Pick<PluginReference, 'id' | 'ver'>;

/** A plugin of the player's own bundle. Its code may be fetched only when it is needed. */
export interface PackagedPlugin {
  manifest: PluginManifest;
  load(): Promise<{ default: PluginClass }>;
}

/** Folders are named with exactly one decimal. */
export const folderVersion = (ver: string | number) => parseFloat(String(ver)).toFixed(1);

/** Loads plugins, makes one instance of each, and knows the elements of a lesson by their ids. */
export class PluginManager {
  /** The class (`p`) and the manifest (`m`) of each registered plugin. */
  readonly plugins: Record<string, { p: PluginClass; m?: PluginManifest }> = Object.create(null);
  /** Of each plugin from a repository also where it lies, and the version of its folder. */
  readonly pluginManifests: Record<string, { m: PluginManifest; repo: iRepo; ver: string }> = Object.create(null);
  readonly pluginObjs: Record<string, Class | undefined> = Object.create(null);
  readonly pluginInstances: Record<string, object | undefined> = Object.create(null);
  readonly packaged = new Map<string, PackagedPlugin>();
  /** By id, the best first: those that were asked for go before those that another plugin depends on. */
  private readonly versions = new Map<string, Set<string>>();
  private readonly loading = new Map<string, Promise<void>>();
  private readonly errors: string[] = [];

  /**
   * Loads these plugins one after the other, each once. Of one that is named in several versions, the first that is there
   * is taken. What fails is told on the bus; the others go on.
   */
  async loadAllPlugins(plugins: Reference[], others?: Reference[] | null, callback?: () => void): Promise<void> {
    const all = [...plugins, ...(others ?? [])];
    this.prefetch(all);
    for (const { id, ver } of all) this.accept(id, ver);
    for (const id of new Set(all.map((plugin) => plugin.id))) await this.load(id, []);
    callback?.();
  }

  /** Starts to fetch code that will be needed. A failure shows when the plugin is loaded. */
  prefetch(plugins: Reference[]): void {
    for (const { id } of plugins) this.packaged.get(id)?.load().catch(console.debug);
  }

  registerPlugin(manifest: PluginManifest, type: PluginClass): void {
    this._registerPlugin(manifest.id, manifest, type);
  }

  /** With a manifest the plugin gets its one instance; without, it is a type of lesson element. */
  _registerPlugin(id: string, manifest: PluginManifest | undefined, type: PluginClass): void {
    this.plugins[id] = { p: type, m: manifest };
    if (manifest) this.pluginObjs[id] = create(type, manifest);
  }

  isPluginDefined(id: string): boolean {
    return id in this.plugins;
  }

  invokeRenderer(id: string, ...args: [data: unknown, parent?: unknown, stage?: unknown, theme?: unknown]) {
    if (this.isPluginDefined(id)) return create(this.plugins[id].p, ...args);
    this.addError(`No plugin found for - ${id}`);
    return undefined;
  }

  addPluginInstance(instance: { id: string }): void {
    this.pluginInstances[instance.id] = instance;
  }

  getPluginInstance<T extends object>(id: string): T | undefined {
    return this.pluginInstances[id] as T | undefined;
  }

  addError(error: string): void {
    this.errors.push(error);
  }

  getErrors(): string[] {
    return this.errors;
  }

  /** The version that is loaded, whichever a question was made with. */
  loadedVersion(id: string, ver: string): string {
    return this.pluginManifests[id]?.ver ?? ver;
  }

  resolvePluginResource(id: string, ver: string, path: string): string {
    const inRepo = this.pluginManifests[id]?.repo.resolveResource(id, this.loadedVersion(id, ver), path);
    return new URL(inRepo ?? `${globalConfig.value.corePluginspath}/${id}-${ver}/${path}`, location.href).href;
  }

  private accept(id: string, ver: string | number): void {
    this.versions.set(id, (this.versions.get(id) ?? new Set()).add(folderVersion(ver)));
  }

  /** `dependants` are those that wait for this plugin: two that name each other must not wait for ever. */
  private async load(id: string, dependants: string[]): Promise<void> {
    if (this.pluginObjs[id] || dependants.includes(id)) return;
    const loading =
      this.loading.get(id) ??
      this.install(id, [...dependants, id])
        .then(
          () => EventBus.dispatch('plugin:load:success', { id }),
          (error) => this.reportFailure(id, error),
        )
        .finally(() => this.loading.delete(id));
    this.loading.set(id, loading);
    await loading;
  }

  private reportFailure(id: string, err: unknown): void {
    const [version] = this.versions.get(id) ?? [];
    EventBus.dispatch('plugin:error', undefined, { err, action: 'load', plugin: id, version });
  }

  private async install(id: string, dependants: string[]): Promise<void> {
    const packaged = this.packaged.get(id);
    if (!packaged) return this.installFromRepository(id, dependants);
    await this.loadDependencies(packaged.manifest, dependants);
    this.registerPlugin(packaged.manifest, (await packaged.load()).default);
  }

  private async installFromRepository(id: string, dependants: string[]): Promise<void> {
    const { manifest, repo, ver } = await discover(id, this.versions.get(id) ?? []);
    this.pluginManifests[id] = { m: manifest, repo, ver };
    await this.loadDependencies(manifest, dependants);
    const file = (path: string) => repo.resolveResource(id, ver, path);
    /** Without a style sheet or a view the class can still do its work. */
    const add = (part: Promise<void>) => part.catch((error) => this.reportFailure(id, error));
    const { main, dependencies = [], views = [] } = manifest.renderer ?? {};
    for (const { type, src } of dependencies) await add(fetchResource(file(src), type === 'css' ? 'css' : 'script'));
    // The script registers its class itself.
    if (main) await fetchResource(file(main), 'script');
    if (main && !this.isPluginDefined(id)) throw new Error(`The plugin ${id} has not registered itself.`);
    if (this.isPluginDefined(id) && !this.pluginObjs[id]) this._registerPlugin(id, manifest, this.plugins[id].p);
    // One that brings only styles has no class, and is there all the same.
    this.pluginObjs[id] ??= new Class();
    for (const view of views) await add(loadViewModules(file(view.template), view.controller && file(view.controller)));
  }

  private async loadDependencies({ dependencies = [] }: PluginManifest, dependants: string[]): Promise<void> {
    for (const { plugin, ver, scope } of dependencies) {
      if (scope === 'editor') continue;
      this.accept(plugin, ver);
      await this.load(plugin, dependants);
    }
  }
}

export const pluginManager = new PluginManager();

export const resolvePluginResource = (id: string, ver: string, path: string): string =>
  pluginManager.resolvePluginResource(id, ver, path);
