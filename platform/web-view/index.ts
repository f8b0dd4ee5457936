import { browserslist } from '../../package.json';

/** The major version below which the app lacks what it relies on. The scripts are built for it, too. */
export const OLDEST_WEB_VIEW = Number(browserslist.split(' ')[1]);

/** The web view that draws the app; `versionName` begins with its major version. */
export async function getCurrentWebViewPackageInfo(): Promise<{ versionName: string }> {
  const chromium = /Chrom(?:e|ium)\/([\d.]+)/.exec(navigator.userAgent);
  // Another make has a count of its own, which says nothing about its age: it must not pass for an old one.
  return { versionName: chromium?.[1] ?? '999.0' };
}

export async function openWebViewStorePage(): Promise<void> {
  throw new Error('This browser is updated in its own settings, not by a store.');
}
