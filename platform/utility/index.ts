/*
 * Gathers the app's device services into one object: build values, storage, folders, the store
 * page, campaigns and the app's own archive. Most operations hand straight over to the modules
 * beside it or, for work on folders, to `askFiles`. What is done here is mainly reshaping: lists
 * go out in the caller's order, and the answers are joined to their names by position.
 */
import { openBrowser } from '../browser';
import { files, ifThere } from '../files';
import { askFiles } from '../files/client';
import { knownSpace } from '../files/fullness';
import { update } from '../sw/register';
import { clearCampaign, readCampaign } from './campaign';
import { readDeviceSpec } from './device-spec';
import { readBuildValue, readBuildValues, readFromAssets } from './shipped';
import type { Utility } from './types';
import { demandVolume, readVolumes } from './volumes';

export * from './types';

/** Few users ever share the app. */
const appArchive = () => import('./app-archive');

export const qvutility: Utility = {
  getBuildConfigValues: readBuildValues,
  getBuildConfigValue: (_packageName, key) => readBuildValue(key),
  getDeviceSpec: readDeviceSpec,
  // Callers play content from level 21 on. A browser that runs this app can do more than those phones could.
  getDeviceAPILevel: async () => 29,
  getAvailableInternalMemorySize: async () => (await knownSpace()).free,
  getStorageVolumes: readVolumes,
  readFromAssets,

  async rm(directory, spare = '') {
    // Splitting "" yields one empty name, which the filter drops: "a::b" spares a and b, and ""
    // spares none.
    const removal = askFiles('removeRecursively', directory, spare.split(':').filter(Boolean));
    return (await ifThere(removal.then(() => true))) ?? false;
  },
  async getMetaData(items) {
    const sizes = await files.sizes(items.map(({ path }) => path));
    // Of two items with the same identifier, the later one's size stays.
    return Object.fromEntries(items.map(({ identifier }, i) => [identifier, { size: sizes[i] }]));
  },
  copyFile: (source, target, path) => askFiles('copyFile', source, target, path),
  async createDirectories(parent, names) {
    const paths = await askFiles('makeDirectories', parent, names);
    return Object.fromEntries(names.map((name, i) => [name, { path: paths[i] }]));
  },
  writeFile: (list) =>
    askFiles(
      'writeAll',
      list.map(({ path, fileName, data }) => ({ directory: path, name: fileName, data })),
    ),
  async canWrite(directory) {
    demandVolume(directory);
    const { isDirectory } = await files.resolve(directory);
    if (!isDirectory) throw new Error(`${directory} isn't a folder.`);
  },
  getFreeUsableSpace: files.freeSpace,
  async copyDirectory(source, target) {
    // Both ends are checked before the copy starts, so a refusal of either leaves the target
    // untouched.
    [source, target].forEach(demandVolume);
    await askFiles('copyTo', source, target);
  },
  async renameDirectory(parent, name) {
    const { nativeURL } = await files.getDirectory(parent, name);
    await files.move(nativeURL, parent, `${name}_temp`);
  },

  async openPlayStore(appId) {
    // "${origin}" has been replaced by now, and `URL` adds the slash to a bare origin, so the
    // comparison below holds with or without it.
    const page = new URL(await readBuildValue('APP_STORE_URL'));
    // Where the app is had from its own site, there is nothing to see but the newest version.
    if (page.href === `${location.origin}/`) return update();
    // Replaces an id that the address already has and keeps its other parameters.
    page.searchParams.set('id', appId);
    openBrowser(page.href, '_system');
  },
  // A text, as the interface demands: even "false" is truthy, so callers must compare it.
  checkAppAvailability: async () => 'false',
  getDownloadDirectoryPath: async () => 'file:///device/internal/Download/',
  exportApk: async (directory) => (await appArchive()).exportArchive(directory),
  getApkSize: async () => (await appArchive()).readArchiveSize(),
  getUtmInfo: readCampaign,
  clearUtmInfo: clearCampaign,
};
