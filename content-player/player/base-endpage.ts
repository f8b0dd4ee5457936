import { EventBus } from '../core/event-bus';
import { Plugin } from './plugin';
import type { PluginManifest } from './plugins/repositories';

/** An end page: it takes the place of the content and its overlay when the content ends. */
export class BaseEndepage extends Plugin {
  _isAvailable = false;

  override init(manifest: PluginManifest): void {
    this._isAvailable = true;
    EventBus.addEventListener('renderer:content:end', this.contentEnd, this);
    super.init(manifest);
  }

  contentEnd(): void {
    if (!this._isAvailable) return;
    EventBus.dispatch('renderer:overlay:hide');
    EventBus.dispatch('renderer:player:hide');
  }

  clear(): void {}
}
