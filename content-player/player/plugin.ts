import { Class } from '../core/class';
import { resolvePluginResource } from './plugins/plugin-manager';
import type { PluginManifest } from './plugins/repositories';

/** A plugin of the page. It is made once, from its manifest, and builds in `initialize`. */
export class Plugin extends Class {
  _manifest!: PluginManifest;

  override init(manifest: PluginManifest): void {
    this._manifest = manifest;
    this.initialize(manifest);
  }

  initialize(_manifest: PluginManifest): void {}

  /** The address of one of the plugin's files. */
  resource(path: string): string {
    return resolvePluginResource(this._manifest.id, this._manifest.ver, path);
  }
}
