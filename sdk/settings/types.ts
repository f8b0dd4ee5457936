import type { Observable } from 'rxjs';

/** A value that the platform keeps for all apps of a tenant. Both texts may be JSON. */
export interface SystemSettings {
  id?: string;
  field?: string;
  value: string;
  /** JSON text of an object from language code to text. */
  translations?: string;
}

export interface GetSystemSettingsRequest {
  id: string;
}

export interface SystemSettingsService {
  /** Answers from the cache, whatever its age; fails when a setting was never read and the server can't be reached. */
  getSystemSettings(request: GetSystemSettingsRequest): Observable<SystemSettings>;
}

/** Keeps the keys of the app's code updates. */
export interface CodePushExperimentService {
  setDefaultDeploymentKey(key: string): Observable<undefined>;
  getDefaultDeploymentKey(): Observable<string | undefined>;
  /** The first key that isn't empty holds until the app ends; later ones apply from the next start. */
  setExperimentKey(key: string): Observable<undefined>;
  /** The key itself once it is known, else a stream that reads it. */
  getExperimentKey(): string | Observable<string | undefined>;
  setExperimentAppVersion(version: string): Observable<undefined>;
  getExperimentAppVersion(): Observable<string | undefined>;
}
