import type { NativeBridge, PlayerHost, PlayerWindow } from '@platform/player/types';
import { HTML_MIMETYPE, type ContentMetadata, type GlobalConfig } from '../core/config';
import { globalConfig } from '../core/state';

/** A parameter of the page's address; one without a value reads as true. */
export function getUrlParameter(name: string): string | true | undefined {
  const value = new URLSearchParams(location.search).get(name);
  return value === '' || (value ?? undefined);
}

/** The parameters of the page's address, but for those that say what it plays and where. */
export const urlparameter = (): Record<string, string> =>
  Object.fromEntries([...new URLSearchParams(location.search)].filter((pair) => !/webview|id/.test(pair.join('='))));

/** Set on the page of a lesson with plugins of its own, which has the app nowhere in reach. */
const { guestHost } = window as { guestHost?: PlayerHost };
export const isGuest = !!guestHost;

function findHost(): PlayerHost | undefined {
  if (guestHost) return guestHost;
  try {
    const host = window.parent as Partial<PlayerHost>;
    return host.handleAction ? (host as PlayerHost) : undefined;
  } catch {
    // The page is embedded by another site.
    return undefined;
  }
}

export const isMobile = !!getUrlParameter('isMobile');
export const isbrowserpreview = !!getUrlParameter('webview');

/** The app whose frame this page is in: its window. */
export const appWindow = isMobile ? findHost() : undefined;
export const isInApp = !!appWindow;

/** The app sets it just before the start. */
export const nativeBridge = (): NativeBridge | undefined => (window as Partial<PlayerWindow>).nativeBridge;

export const isOnline = (): boolean => navigator.onLine;

export function getPreviewMode(config: GlobalConfig = globalConfig.value): string {
  return isInApp ? config.mode || 'play' : config.context.mode || 'preview';
}

/** Where the platform keeps the unpacked files of a content. `otherKind`: the folder of all but HTML packages. */
export function getAsseturl({ identifier, mimeType, status }: ContentMetadata, otherKind = 'vkml'): string {
  const { host, s3ContentHost } = globalConfig.value;
  const kind = mimeType === HTML_MIMETYPE ? 'html' : otherKind;
  return `${host}${s3ContentHost}${kind}/${identifier}-${status === 'Live' ? 'latest' : 'snapshot'}`;
}

/** The path of the page that frames the player; empty when that is another site's. */
export function parentPath(): string {
  try {
    return window.parent.location.pathname;
  } catch {
    return '';
  }
}
