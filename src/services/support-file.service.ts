/*
 * Collects the number of profiles, the number of matching contents and the device's id, and hands
 * them to the platform's support-file functions. Describing and writing share one private method
 * for these facts, which asks anew at every call. Writing also keeps the file's path in the
 * preferences, while removing returns at once and only logs a failure.
 */
import { inject, Injectable } from '@angular/core';
import { describeInstallation, removeFile, shareQuorvelConfigurations } from '@platform/support-file/configuration';
import { AudienceFilter, ContentType } from '@src/app/constants';
import { CONTENT_SERVICE, DEVICE_INFO, PROFILE_SERVICE, SHARED_PREFERENCES } from '@src/config/sdk-tokens';
import { firstValueFrom } from 'rxjs';

const KEY_QUORVEL_CONFIG_FILE_PATH = 'quorvel_config_file_path';

/** The file that describes this installation to the support. */
@Injectable({ providedIn: 'root' })
export class SupportFileService {
  private readonly contents = inject(CONTENT_SERVICE);
  private readonly device = inject(DEVICE_INFO);
  private readonly preferences = inject(SHARED_PREFERENCES);
  private readonly profiles = inject(PROFILE_SERVICE);

  /** What it says. */
  async describe(): Promise<string> {
    return describeInstallation(...(await this.facts()));
  }

  /** Writes it anew, and answers its "file://" address. */
  async write(): Promise<string> {
    const path = await shareQuorvelConfigurations(...(await this.facts()));
    await firstValueFrom(this.preferences.putString(KEY_QUORVEL_CONFIG_FILE_PATH, path));
    return `file://${path}`;
  }

  remove(): void {
    removeFile().catch((error) => console.error('The support file was not removed', error));
  }

  /**
   * The order of the tuple matters: both platform functions get it spread as their arguments.
   */
  private async facts(): Promise<[users: number, contents: number, deviceId: string]> {
    const users = await firstValueFrom(this.profiles.getAllProfiles({ local: true, server: true }));
    const contents = await firstValueFrom(
      this.contents.getContents({
        contentTypes: [...ContentType.FOR_DOWNLOADED_TAB],
        audience: [...AudienceFilter.GUEST_TEACHER],
      }),
    );
    return [users.length, contents.length, this.device.getDeviceID()];
  }
}
