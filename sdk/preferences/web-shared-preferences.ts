/*
 * Keeps each value as a text in the storage of the web page, flags as "true" or "false". The
 * storage is touched only on subscription, and again for each one.
 */
import { webStorage } from '@platform/preferences';
import { defer } from 'rxjs';
import type { SharedPreferences } from './types';

/** Preferences of a plain web page: texts in its key-value storage. */
export class WebSharedPreferences implements SharedPreferences {
  getString(key: string) {
    // `||` turns an empty text into undefined as well, so a stored "" looks like a missing key.
    return defer(async () => (await webStorage.getItem(key)) || undefined);
  }

  putString(key: string, value: string) {
    return defer(async () => {
      await webStorage.setItem(key, value);
      return undefined;
    });
  }

  getBoolean(key: string) {
    return defer(async () => (await webStorage.getItem(key)) === 'true');
  }

  putBoolean(key: string, value: boolean) {
    return defer(async () => {
      await webStorage.setItem(key, String(value));
      return true;
    });
  }
}
