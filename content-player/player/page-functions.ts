/*
 * Offers small helpers around a running lesson: its progress, leaving it or starting another app,
 * tidying up recordings, and comparing values or probing an image. They read the shared renderer
 * and configuration when called, and those that need the phone do nothing without a bridge.
 */
import { COLLECTION_MIMETYPE } from '../core/config';
import { globalConfig, Renderer } from '../core/state';
import { nativeBridge } from '../host/page';
import { exitApp, exitWithMessage } from './exit';
import { showToaster } from './toast';

export const packageName = 'org.drovan.contentplayer';
export const packageNameKastrel = 'org.drovan.kastrel.curriculum';
export const pelmaPackageName = 'org.drovan.pelmaservices';

/** The given progress, else how much of the lesson lies behind the learner. */
export function logContentProgress(progress?: number): number {
  // A progress of 0 is kept, since `??` passes over null and undefined alone; with no renderer the
  // result is 100.
  return progress ?? Renderer.value?.theme?.progress ?? 100;
}

/** Ends a lesson that has no stage to show. */
export function checkStage(flag?: string): void {
  const isInCollection = globalConfig.value.appInfo?.['mimeType'] === COLLECTION_MIMETYPE;
  if (flag !== 'showAlert') exitApp();
  else if (isInCollection) exitWithMessage('No stage found, redirecting to collection list page');
  else exitWithMessage('No Stage found, existing canvas');
  if (Renderer.value) Renderer.value.running = false;
}

/** Leaves for another app, where the phone can start one. */
export async function startApp(packageId = pelmaPackageName): Promise<void> {
  const bridge = nativeBridge();
  if (!bridge?.startApp) return;
  try {
    await bridge.startApp(packageId);
    // Reached once the other app has started; a rejected start skips it, so the player stays open
    // behind the message.
    exitApp();
  } catch {
    if (packageId === pelmaPackageName) showToaster('error', 'Unable to start Pelma App.');
    else if (confirm('App not found. Do you want to search on PlayStore?')) await bridge.openStorePage?.(packageId);
  }
}

export function removeRecordingFiles(): void {
  for (const path of Renderer.value?.managers.recorder.mediaFiles ?? []) {
    // Removals are not awaited, and one that fails is logged without stopping the others.
    nativeBridge()
      ?.removeFile?.(path)
      .catch((error) => console.error('err : ', error));
  }
}

/** Whether two records hold the same: functions by their text, all else by value. */
export function compareObject(a: unknown, b: unknown): boolean {
  if (!isRecordOrList(a) || !isRecordOrList(b)) return typeof a === 'function' ? String(a) === String(b) : a === b;
  const names = new Set([...Object.keys(a), ...Object.keys(b)]);
  // Taking the names of both sides makes `{ a: undefined }` differ from `{}`, because `a` is
  // missing from the second.
  return [...names].every((name) => name in a && name in b && compareObject(a[name], b[name]));
}

const isRecordOrList = (value: unknown): value is Record<string, unknown> => !!value && typeof value === 'object';

export function imageExists<T>(url: string, callback: (exists: boolean, data?: T) => void, data?: T): void {
  const image = new Image();
  image.onload = () => callback(true, data);
  image.onerror = () => callback(false, data);
  // Set last, so that both handlers are in place before loading begins.
  image.src = url;
}
