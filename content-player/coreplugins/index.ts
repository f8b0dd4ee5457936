/*
 * Pairs the manifest of each packaged plugin with a `load` function that resolves to a module
 * whose default export is the plugin's class. The manifests are imported statically, so a plugin's
 * description is at hand before its code has been fetched. The classes handed to `atOnce` come
 * along with this module, and their `load` merely wraps them in a promise. Those under `lazy`
 * arrive through a dynamic import on the first call. Callers await both kinds alike, but a lazy
 * one can reject when its script can't be fetched.
 */
import type { PackagedPlugin, PluginClass } from '../player/plugins/plugin-manager';
import type { PluginManifest } from '../player/plugins/repositories';
import alert from './org.drovan.alert-1.0/manifest.json';
import Alert from './org.drovan.alert-1.0/renderer/plugin';
import olderEndPage from './org.drovan.endpage-1.0/manifest.json';
import epub from './org.drovan.epubrenderer-1.0/manifest.json';
import link from './org.drovan.extcontentpreview-1.0/manifest.json';
import html from './org.drovan.htmlrenderer-1.0/manifest.json';
import launcher from './org.drovan.launcher-1.0/manifest.json';
import LauncherRegistry from './org.drovan.launcher-1.0/renderer/plugin';
import next from './org.drovan.nextnavigation-1.0/manifest.json';
import NextNavigation from './org.drovan.nextnavigation-1.0/renderer/plugin';
import overlay from './org.drovan.overlay-1.0/manifest.json';
import OverlayPlugin from './org.drovan.overlay-1.0/renderer/plugin';
import pdf from './org.drovan.pdfrenderer-1.0/manifest.json';
import pelma from './org.drovan.pelma-1.0/manifest.json';
import ExitButton from './org.drovan.pelma-1.0/renderer/plugin';
import previous from './org.drovan.previousnavigation-1.0/manifest.json';
import PreviousNavigation from './org.drovan.previousnavigation-1.0/renderer/plugin';
import repo from './org.drovan.repo-1.0/manifest.json';
import Repositories from './org.drovan.repo-1.0/renderer/plugin';
import telemetrySync from './org.drovan.telemetrysync-1.0/manifest.json';
import TelemetrySync from './org.drovan.telemetrysync-1.0/renderer/plugin';
import olderUserSwitcher from './org.drovan.userswitcher-1.0/manifest.json';
import video from './org.drovan.videorenderer-1.1/manifest.json';
import lesson from './org.drovan.vkmlrenderer-1.0/manifest.json';
import youtube from './org.drovan.youtuberenderer-1.0/manifest.json';
import assessEndPage from './org.quorvel.assess.endpage-1.0/manifest.json';
import endPage from './org.quorvel.player.endpage-1.1/manifest.json';
import userSwitcher from './org.quorvel.player.userswitcher-1.0/manifest.json';

/** Its code is fetched when it is needed. */
const lazy = (manifest: PluginManifest, load: PackagedPlugin['load']): PackagedPlugin => ({ manifest, load });

/** Every play needs it, so it is part of the first script. */
const atOnce = (manifest: PluginManifest, type: PluginClass) => lazy(manifest, async () => ({ default: type }));

/**
 * A plugin stays out of the first script only while nothing imports its renderer statically, so
 * moving an entry from `atOnce` to `lazy` also means dropping the import of its class above. The
 * import paths are written out in full because a bundler has to read them to split the code.
 * `lazy` resolves with the whole module, named exports included, while `atOnce` passes on nothing
 * but the default. The document reader depends on that: linked-file.tsx takes `showDocument` from
 * its module, which an `atOnce` entry wouldn't hold.
 */
export const packagedPlugins = [
  atOnce(alert, Alert),
  atOnce(launcher, LauncherRegistry),
  atOnce(next, NextNavigation),
  atOnce(overlay, OverlayPlugin),
  atOnce(pelma, ExitButton),
  atOnce(previous, PreviousNavigation),
  atOnce(repo, Repositories),
  atOnce(telemetrySync, TelemetrySync),
  lazy(olderEndPage, () => import('./org.drovan.endpage-1.0/renderer/plugin')),
  lazy(epub, () => import('./org.drovan.epubrenderer-1.0/renderer/plugin')),
  lazy(link, () => import('./org.drovan.extcontentpreview-1.0/renderer/plugin')),
  lazy(html, () => import('./org.drovan.htmlrenderer-1.0/renderer/plugin')),
  lazy(pdf, () => import('./org.drovan.pdfrenderer-1.0/renderer/plugin')),
  lazy(olderUserSwitcher, () => import('./org.drovan.userswitcher-1.0/renderer/plugin')),
  lazy(video, () => import('./org.drovan.videorenderer-1.1/renderer/plugin')),
  lazy(lesson, () => import('./org.drovan.vkmlrenderer-1.0/renderer/plugin')),
  lazy(youtube, () => import('./org.drovan.youtuberenderer-1.0/renderer/plugin')),
  lazy(assessEndPage, () => import('./org.quorvel.assess.endpage-1.0/renderer/plugin')),
  lazy(endPage, () => import('./org.quorvel.player.endpage-1.1/renderer/plugin')),
  lazy(userSwitcher, () => import('./org.quorvel.player.userswitcher-1.0/renderer/plugin')),
];
