import type { Observable } from 'rxjs';

/** Small named values that survive a restart. Each operation does its work when subscribed, emits once and completes. */
export interface SharedPreferences {
  /** The stored text; "" (on the web platform: nothing) for a key without a value. */
  getString(key: string): Observable<string | undefined>;
  putString(key: string, value: string): Observable<undefined>;
  getBoolean(key: string): Observable<boolean>;
  putBoolean(key: string, value: boolean): Observable<boolean>;
}
