import type {
  PauseMessage,
  PlayerAction,
  PlayerActions,
  PlayerHierarchy,
  PlayerReadyMessage,
  SubmitScoreMessage,
} from '@platform/player/types';
import { appWindow, nativeBridge } from './page';

/** Asks the app. Throws on a page that has none. */
export function callApp<Action extends PlayerAction>(
  action: Action,
  ...params: Parameters<PlayerActions[Action]>
): ReturnType<PlayerActions[Action]> {
  if (!appWindow) throw new Error(`There is no app to answer "${action}".`);
  return params.length ? appWindow.handleAction(action, params) : appWindow.handleAction(action);
}

/** Hands a content to the app, which closes the player and opens it. False when no app takes it. */
export function onContentNotFound(identifier: string, hierarchyInfo?: PlayerHierarchy): boolean {
  if (!appWindow?.onContentNotFound) return false;
  appWindow.onContentNotFound(identifier, hierarchyInfo);
  return true;
}

export function onContentChange(identifier: string, hierarchyInfo?: PlayerHierarchy): void {
  appWindow?.onContentChange?.(identifier, hierarchyInfo);
}

export function onUserSwitch(uid: string): void {
  appWindow?.onUserSwitch?.({ uid });
}

export function onPlayFailed(): void {
  appWindow?.onPlayFailed?.();
}

/** Opens a web, mail or telephone address outside the player; refuses any other. */
export async function openInBrowser(url: string): Promise<void> {
  if (!/^(https?|mailto|tel):/i.test(url)) throw new Error(`The address "${url}" can't be opened.`);
  const bridge = nativeBridge();
  if (bridge) await bridge.openInBrowser(url);
  else window.open(url, '_blank', 'noopener');
}

export function announceReady(): void {
  // A page that another origin frames has nobody to tell.
  if (appWindow && appWindow !== (window.parent as unknown)) return;
  window.parent.postMessage('renderer:player:ready' satisfies PlayerReadyMessage, location.origin);
}

/** Arrives when the events that were raised before it have. */
export function announceScore(): void {
  window.postMessage('renderer:question:submitscore' satisfies SubmitScoreMessage, location.origin);
}

/** Tells when the app says that it goes to the background. */
export function onAppPause(listener: () => void): void {
  window.addEventListener('message', ({ data, source }) => {
    if (source === window.parent && data === ('pause.youtube' satisfies PauseMessage)) listener();
  });
}
