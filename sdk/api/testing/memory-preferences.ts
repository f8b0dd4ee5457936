/*
 * Keeps preferences in a map for tests, all as text; `defer` puts off each access until someone
 * subscribes and repeats it for every subscription.
 */
import { defer } from 'rxjs';
import type { SharedPreferences } from '../../preferences/types';

export class MemoryPreferences implements SharedPreferences {
  readonly values = new Map<string, string>();
  getString = (key: string) => defer(async () => this.values.get(key) ?? '');
  putString = (key: string, value: string) => defer(async () => void this.values.set(key, value));
  getBoolean = (key: string) => defer(async () => this.values.get(key) === 'true');
  /**
   * Emits true even when false is stored, since `set` returns the map.
   */
  putBoolean = (key: string, value: boolean) => defer(async () => !!this.values.set(key, String(value)));
}
