/*
 * Tells the app's name, its version and the time of its first use. `init` has to complete before
 * name and version are asked for: until then they are empty texts, apart from the web version,
 * which the constructor sets. The first access time is kept in the preferences and read from there
 * at each subscription.
 */
import { appName } from '@platform/app-version';
import { qvutility } from '@platform/utility';
import { defer, firstValueFrom } from 'rxjs';
import type { SdkConfig } from '../config';
import { AppInfoKeys } from '../preference-keys';
import type { SharedPreferences } from '../preferences/types';
import type { AppInfo } from './types';

const DEFAULT_PACKAGE = 'org.quorvel.app';

export class AppInfoImpl implements AppInfo {
  private versionName = '';
  private appName = '';

  constructor(
    private readonly config: SdkConfig,
    private readonly preferences: SharedPreferences,
  ) {
    if (config.platform === 'web') this.versionName = 'quorvel-debug';
  }

  async init(): Promise<void> {
    // Comes first, so that a failure of the readings below doesn't cost the first access time.
    await this.storeFirstAccess();
    this.appName = await appName();
    if (this.config.platform === 'web') return;
    const packageName = this.config.appConfig.buildConfigPackage ?? DEFAULT_PACKAGE;
    // A failed reading is logged, thrown on and so rejects `init`; the app name is set by then.
    this.versionName = await this.getBuildConfigValue(packageName, 'REAL_VERSION_NAME');
    console.debug('version name', this.versionName);
  }

  getVersionName(): string {
    return this.versionName;
  }

  getAppName(): string {
    return this.appName;
  }

  async getBuildConfigValue(packageName: string, key: string): Promise<string> {
    try {
      return await qvutility.getBuildConfigValue(packageName, key);
    } catch (error) {
      console.error(`The build value ${key} could not be read`, error);
      throw error;
    }
  }

  getFirstAccessTimestamp() {
    // An empty stored text is told as undefined, like a missing one.
    return defer(async () => (await this.firstAccess()) || undefined);
  }

  private async storeFirstAccess(): Promise<void> {
    // A later start finds the value and leaves it, so the time stays that of the first start.
    if (await this.firstAccess()) return;
    await firstValueFrom(this.preferences.putString(AppInfoKeys.KEY_FIRST_ACCESS_TIMESTAMP, String(Date.now())));
  }

  private firstAccess(): Promise<string | undefined> {
    return firstValueFrom(this.preferences.getString(AppInfoKeys.KEY_FIRST_ACCESS_TIMESTAMP));
  }
}
