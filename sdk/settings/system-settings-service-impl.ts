/*
 * Reads a system setting through the cache store, which gets two ways to fetch it: from the server
 * or from a file shipped with the app. Both replies pass through `settingsIn`, which takes out the
 * setting or throws.
 */
import { defer, type Observable } from 'rxjs';
import { appRequest, askPlatform } from '../api/ask-platform';
import { HttpRequestType, type ApiService } from '../api/types';
import type { SdkConfig } from '../config';
import type { FileService } from '../file/types';
import type { CachedItemStore } from '../store/types';
import { FilePathUtil } from '../util/paths';
import type { GetSystemSettingsRequest, SystemSettings, SystemSettingsService } from './types';

const ITEM_KEY = 'system-settings-';

/** What the server answers; a shipped file has the same form. */
interface SettingsReply {
  result?: { response?: SystemSettings };
}

export class SystemSettingsServiceImpl implements SystemSettingsService {
  constructor(
    private readonly sdkConfig: SdkConfig,
    private readonly apiService: ApiService,
    private readonly fileService: FileService,
    private readonly cachedItemStore: CachedItemStore,
  ) {}

  getSystemSettings({ id }: GetSystemSettingsRequest): Observable<SystemSettings> {
    return defer(() =>
      this.cachedItemStore.getCached({
        id,
        itemKey: ITEM_KEY,
        // Passed as functions, so that neither source is touched until the store calls it.
        fromServer: () => this.fromServer(id),
        fromFile: () => this.fromFile(id),
      }),
    );
  }

  private async fromServer(id: string): Promise<SystemSettings> {
    const path = `${this.sdkConfig.systemSettingsConfig.systemSettingsApiPath}/system/settings/get/${id}`;
    return settingsIn(await askPlatform(this.apiService, appRequest(HttpRequestType.GET, path).build()), id);
  }

  private async fromFile(id: string): Promise<SystemSettings> {
    // For `faqURL` and the directory `/data/system` the path ends in
    // `/data/system/system-setting-faqURL.json`.
    const directory = FilePathUtil.ASSETS_PATH + this.sdkConfig.systemSettingsConfig.systemSettingsDirPath;
    return settingsIn(
      JSON.parse(await this.fileService.readFileFromAssets(`${directory}/system-setting-${id}.json`)),
      id,
    );
  }
}

function settingsIn(reply: SettingsReply, id: string): SystemSettings {
  // A reply without a setting has to fail instead of giving undefined: a file that says nothing
  // then rejects like a file that isn't there, and the store can try the server. The `value`
  // inside isn't checked.
  if (!reply.result?.response) throw new Error(`There is no system setting "${id}"`);
  return reply.result.response;
}
