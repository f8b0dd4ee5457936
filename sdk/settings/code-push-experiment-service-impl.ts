/*
 * Passes the keys and the version of code updates on to the shared preferences. The experiment key
 * is also held in memory, where the first one that isn't empty stays, whether it was written or
 * read.
 */
import { tap, type Observable } from 'rxjs';
import { CodePushKeys } from '../preference-keys';
import type { SharedPreferences } from '../preferences/types';
import type { CodePushExperimentService } from './types';

export class CodePUshExperimentServiceImpl implements CodePushExperimentService {
  private experimentKey?: string;

  constructor(private readonly sharedPreferences: SharedPreferences) {}

  setDefaultDeploymentKey(key: string): Observable<undefined> {
    return this.sharedPreferences.putString(CodePushKeys.DEFAULT_DEPLOYMENT_KEY, key);
  }

  getDefaultDeploymentKey(): Observable<string | undefined> {
    return this.sharedPreferences.getString(CodePushKeys.DEFAULT_DEPLOYMENT_KEY);
  }

  setExperimentKey(key: string): Observable<undefined> {
    // Memory follows only after the write has succeeded. Setting '', 'first' and 'second' leaves
    // 'first' in the field and 'second' in the preferences.
    return this.sharedPreferences
      .putString(CodePushKeys.EXPERIMENT_KEY, key)
      .pipe(tap(() => (this.experimentKey ||= key)));
  }

  getExperimentKey(): string | Observable<string | undefined> {
    // An empty key counts as unknown, so the preferences are asked again. Callers must handle both
    // a string and a stream.
    if (this.experimentKey) return this.experimentKey;
    return this.sharedPreferences
      .getString(CodePushKeys.EXPERIMENT_KEY)
      .pipe(tap((key) => (this.experimentKey ||= key)));
  }

  setExperimentAppVersion(version: string): Observable<undefined> {
    return this.sharedPreferences.putString(CodePushKeys.EXPERIMENT_APP_VERSION, version);
  }

  getExperimentAppVersion(): Observable<string | undefined> {
    return this.sharedPreferences.getString(CodePushKeys.EXPERIMENT_APP_VERSION);
  }
}
