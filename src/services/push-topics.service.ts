import { inject, Injectable } from '@angular/core';
import { pushMessaging } from '@platform/push';
import type { DeviceLocation, Profile } from '@sdk';
import { serialQueue } from '@sdk/util/concurrency';
import { parseRecord } from '@sdk/util/parse-record';
import { PreferenceKey } from '@src/app/constants';
import { PROFILE_SERVICE, SHARED_PREFERENCES } from '@src/config/sdk-tokens';
import { activeProfile } from '@src/util/active-profile';
import { firstValueFrom } from 'rxjs';

/** Has the device told of news for the user's board, media and place. */
@Injectable({ providedIn: 'root' })
export class PushTopicsService {
  private readonly preferences = inject(SHARED_PREFERENCES);
  private readonly profileService = inject(PROFILE_SERVICE);

  /** Each change leaves the topics of the one before. */
  private readonly inTurn = serialQueue();

  /** Called when any of these has changed. Settles at once: nobody waits for it, and the next change tries again. */
  follow(): void {
    this.inTurn(() => this.change()).catch((error) =>
      console.error('The topics of push messages were not changed', error),
    );
  }

  private async change(): Promise<void> {
    const profile = await activeProfile(this.profileService);
    const topics = await this.topicsOf(profile);
    const subscribe = () => pushMessaging.subscribe(topics.join());
    // The first time there is nothing to leave; and old topics that can't be left are no reason to miss the new ones.
    await this.leaveStoredTopics().then(subscribe).catch(subscribe);
    await this.write(PreferenceKey.CURRENT_USER_PROFILE, { ...profile, serverProfile: undefined });
    await this.write(PreferenceKey.SUBSCRIBE_TOPICS, topics);
  }

  private async topicsOf({ board = [], medium = [] }: Profile): Promise<string[]> {
    const place = parseRecord<DeviceLocation>(await this.read(PreferenceKey.DEVICE_LOCATION));
    return [board[0], ...medium, place?.state, place?.district].flatMap((topic) => topic || []);
  }

  private async leaveStoredTopics(): Promise<void> {
    const topics: string[] = JSON.parse((await this.read(PreferenceKey.SUBSCRIBE_TOPICS)) ?? '');
    await pushMessaging.unsubscribe(topics.join());
  }

  private read(key: string): Promise<string | undefined> {
    return firstValueFrom(this.preferences.getString(key));
  }

  private async write(key: string, value: object): Promise<void> {
    await firstValueFrom(this.preferences.putString(key, JSON.stringify(value)));
  }
}
