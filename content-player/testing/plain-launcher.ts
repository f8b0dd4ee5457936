import { vi } from 'vitest';
import { contentRecord, loadPlayer, type Play, type PlayOptions } from './play';

export const PLAIN = 'application/x-plain';

/** The page's public names, as a script from outside uses them: without types. */
// eslint-disable-next-line @typescript-eslint/no-explicit-any
export type Untyped = any;

/** Registers a launcher the way a plugin from outside does. It shows the content's name, and has seen a third of it. */
export function addPlainLauncher(page: Untyped): void {
  const { pluginframework, contentrenderer } = page.org.drovan;
  const launcher = contentrenderer.baseLauncher.extend({
    _constants: { mimeType: [PLAIN], events: { launchEvent: 'renderer:launch:plain' } },
    enableHeartBeatEvent: true,
    initLauncher() {
      page.EventBus.addEventListener('renderer:launch:plain', this.start, this);
    },
    start(this: Untyped) {
      this._super();
      this.addToGameArea(Object.assign(page.document.createElement('p'), { textContent: page.content.name }));
      page.DrovanRendererAPI.dispatchEvent('renderer:content:start');
    },
    contentProgress(this: Untyped) {
      return this.progres(1, 3);
    },
  });
  // Made when the start asks for it, as if its script had been fetched.
  const manifest = { id: 'plain', ver: '1.0' };
  pluginframework.pluginManager.packaged.set('plain', { manifest, load: async () => ({ default: launcher }) });
}

export const plainSettings = { mimetypes: [PLAIN], contentLaunchers: [{ id: 'plain', ver: 1, type: 'plugin' }] };

/** Plays a content that needs no files, until it has started and the splash has gone. */
export async function playPlain(options: Partial<PlayOptions> = {}): Promise<Play & { page: Untyped }> {
  const content = contentRecord({ mimeType: PLAIN, rollup: { l1: 'book' } });
  const app = await loadPlayer({ content, ...options, config: { ...plainSettings, ...options.config } });
  addPlainLauncher(app.window);
  app.start();
  await vi.waitUntil(() => app.events('START').length && !app.text().includes('%'), { timeout: 15_000 });
  return Object.assign(app, { page: app.window });
}
