import { openPreferences } from '../preferences';

export type PermissionStatus = 'not requested' | 'denied always' | 'denied once' | 'granted';

/** What the browser asks its user for: its own name of the permission, and what makes it ask. */
const ASKED_FOR: Record<string, { name: string; ask(): Promise<unknown> }> = {
  CAMERA: { name: 'camera', ask: () => openMedia({ video: true }) },
  RECORD_AUDIO: { name: 'microphone', ask: () => openMedia({ audio: true }) },
  ACCESS_FINE_LOCATION: {
    name: 'geolocation',
    ask: () => new Promise((resolve, reject) => navigator.geolocation.getCurrentPosition(resolve, reject)),
  },
};
/** The app's own storage is open to it. */
const STORAGE = ['READ_EXTERNAL_STORAGE', 'WRITE_EXTERNAL_STORAGE'];

/**
 * A browser never refuses it. Tests and developers play a phone that does: `localStorage.storagePermission` is the status,
 * and `localStorage.storagePermissionAnswer` what becomes of it when the user is asked.
 */
const storageStatus = (key = 'storagePermission') => (localStorage.getItem(key) ?? 'granted') as PermissionStatus;

/** What was asked before: the browser has one word for "never asked" and "waved away". */
const askedBefore = () => openPreferences('permissions');

/** Takes full names such as "android.permission.CAMERA". */
export async function checkPermission(name: string): Promise<{ hasPermission: boolean }> {
  return { hasPermission: (await permissionStatus(shortName(name))) === 'granted' };
}

/** Asks the user for what isn't granted yet; `hasPermission` says whether all of it is now. */
export async function requestPermissions(names: string[]): Promise<{ hasPermission: boolean }> {
  let hasPermission = true;
  for (const name of names) hasPermission = (await request(shortName(name))) && hasPermission;
  return { hasPermission };
}

/** Takes short names such as "CAMERA". What a phone doesn't know, it denies. */
export async function permissionStatus(shortName: string): Promise<PermissionStatus> {
  if (STORAGE.includes(shortName)) return storageStatus();
  const permission = ASKED_FOR[shortName];
  if (!permission) return 'denied always';
  const state = await stateOf(permission.name);
  if (state === 'granted') return 'granted';
  if (state === 'denied') return 'denied always';
  return (await askedBefore().getBoolean(shortName, false)) ? 'denied once' : 'not requested';
}

async function request(shortName: string): Promise<boolean> {
  const status = await permissionStatus(shortName);
  if (status === 'granted' || status === 'denied always') return status === 'granted';
  if (STORAGE.includes(shortName)) {
    localStorage.setItem('storagePermission', storageStatus('storagePermissionAnswer'));
    return storageStatus() === 'granted';
  }
  await askedBefore().putBoolean(shortName, true);
  const { name, ask } = ASKED_FOR[shortName]!;
  try {
    await ask();
    return true;
  } catch {
    // The user may have allowed it all the same: a camera that another app holds can't be opened.
    return (await stateOf(name)) === 'granted';
  }
}

/** A web page can't open the settings of its browser: the user finds them behind the address bar. */
export function openAppSettings(): Promise<void> {
  return Promise.reject(new Error("The browser's settings can't be opened from a page"));
}

const shortName = (name: string): string => name.split('.').pop()!;

async function stateOf(name: string): Promise<PermissionState> {
  try {
    return (await navigator.permissions.query({ name: name as PermissionName })).state;
  } catch {
    // A browser that doesn't know the name asks each time.
    return 'prompt';
  }
}

async function openMedia(wanted: MediaStreamConstraints): Promise<void> {
  const stream = await navigator.mediaDevices.getUserMedia(wanted);
  for (const track of stream.getTracks()) track.stop();
}
