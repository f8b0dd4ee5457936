import { openPreferences } from '../preferences';

let uuid = '';

/** Reads this installation's id, or makes one at the first start. */
export async function loadDevice(): Promise<void> {
  const preferences = openPreferences('device');
  const stored = await preferences.getString('uuid', '');
  const known = stored || crypto.randomUUID();
  if (!stored) await preferences.putString('uuid', known);
  uuid = known;
}

/** An id of this installation, stable until the app's data is cleared. Known once `deviceReady` has resolved. */
export function deviceUuid(): string {
  if (!uuid) throw new Error('The id of this device is known once the device is ready.');
  return uuid;
}
