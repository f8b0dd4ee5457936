/*
 * Hands the packaged plugins to the plugin manager, then sets up the page and reports that it is
 * ready. Playing starts later with a call from outside, except for a preview opened by its
 * address, which starts itself here.
 */
import { packagedPlugins } from './coreplugins';
import { defineGlobals } from './globals';
import { announceReady } from './host/app-window';
import { getUrlParameter, isbrowserpreview, isMobile } from './host/page';
import { initializePreview } from './player/bootstrap';
import { initMobileView } from './player/mobile-view';
import { addPageEvents } from './player/page-events';
import { pluginManager } from './player/plugins/plugin-manager';
import { splashScreen } from './player/splash';
import { Toast } from './player/toast';
import { mountView } from './player/view';

// Comes before any launch, since `loadExternalPlugins` tells own plugins from outside ones by this
// map.
for (const plugin of packagedPlugins) pluginManager.packaged.set(plugin.manifest.id, plugin);
defineGlobals();
splashScreen.addEvents();
addPageEvents();
mountView(<Toast />);
if (isMobile) initMobileView();
announceReady();

// A preview that was opened by its address has no page around it that would start it.
if (isbrowserpreview && getUrlParameter('id') && window.parent === window) {
  initializePreview({ config: { plugins: [{ id: 'org.quorvel.player.endpage', ver: '1.1', type: 'plugin' }] } });
}
