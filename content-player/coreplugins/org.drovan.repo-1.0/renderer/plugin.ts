/*
 * Listens for one event on the bus and registers the folders it names with the shared resource
 * manager, an array by index and a single object by its own position.
 */
import { EventBus } from '../../../core/event-bus';
import { Plugin } from '../../../player/plugin';
import { iRepo, resourceManager } from '../../../player/plugins/repositories';

/** Keeps one repository of plugins for each folder that is asked for. */
export default class Repositories extends Plugin {
  override initialize(): void {
    EventBus.on('renderer:repo:create', (_, data) => {
      if (Array.isArray(data)) data.forEach((path, position) => this.createRepo(path, position));
      else if (data) this.createRepo(data.path, data.position);
    });
  }

  private createRepo(basePath: string, position: number): void {
    // An earlier entry for the same folder goes first, so asking again moves it instead of listing
    // it twice.
    resourceManager.registeredRepos = resourceManager.registeredRepos.filter((repo) => repo.basePath !== basePath);
    const id = `${Math.random()}drovanPluginRepo_${Date.now()}`;
    resourceManager.addRepo(Object.assign(new iRepo(), { id, basePath }), position);
  }
}
