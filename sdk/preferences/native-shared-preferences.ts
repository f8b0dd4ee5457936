import { openPreferences, webStorage } from '@platform/preferences';
import { defer } from 'rxjs';
import type { SharedPreferences } from './types';

const sharedPreferncesName = 'org.drovan.pelmaservices.preference_file';

/** Preferences of the phone. A value that an older version of the app left in the web view's storage moves here when its key is first used. */
export class NativeSharedPreferences implements SharedPreferences {
  private readonly file = openPreferences(sharedPreferncesName);
  private readonly moves = new Map<string, Promise<void>>();

  getString(key: string) {
    return defer(async () => {
      await this.move(key, (text) => this.file.putString(key, text));
      return this.file.getString(key, '');
    });
  }

  putString(key: string, value: string) {
    return defer(async () => {
      await this.move(key, (text) => this.file.putString(key, text));
      await this.file.putString(key, value);
      return undefined;
    });
  }

  getBoolean(key: string) {
    return defer(async () => {
      await this.move(key, (text) => this.file.putBoolean(key, text === 'true'));
      return this.file.getBoolean(key, false);
    });
  }

  putBoolean(key: string, value: boolean) {
    return defer(async () => {
      await this.move(key, (text) => this.file.putBoolean(key, text === 'true'));
      await this.file.putBoolean(key, value);
      return true;
    });
  }

  /** Looks into the web view's storage once for each key, and empties it only when the value is safe in the file. */
  private move(key: string, put: (text: string) => Promise<void>): Promise<void> {
    const known = this.moves.get(key);
    if (known) return known;
    const move = (async () => {
      const text = await webStorage.getItem(key);
      if (!text) return;
      await put(text);
      await webStorage.removeItem(key);
    })();
    this.moves.set(key, move);
    move.catch(() => this.moves.delete(key));
    return move;
  }
}
