import { inject, Injectable } from '@angular/core';
import type { DeviceLocation, Location } from '@sdk';
import { logFailure } from '@sdk/util/log-failure';
import { parseRecord } from '@sdk/util/parse-record';
import { PreferenceKey } from '@src/app/constants';
import { DEVICE_REGISTER_SERVICE, SHARED_PREFERENCES } from '@src/config/sdk-tokens';
import { filter, firstValueFrom } from 'rxjs';
import { NetworkService } from './network.service';
import { PushTopicsService } from './push-topics.service';

/** Where the user says that this device is. The platform learns of it as soon as it can be reached. */
@Injectable({ providedIn: 'root' })
export class DeclaredLocationService {
  private readonly preferences = inject(SHARED_PREFERENCES);
  private readonly deviceRegister = inject(DEVICE_REGISTER_SERVICE);
  private readonly pushTopics = inject(PushTopicsService);

  constructor() {
    const isOnline$ = inject(NetworkService).networkAvailability$.pipe(filter(Boolean));
    isOnline$.subscribe(() => void this.send());
  }

  async isDeviceLocationAvailable(): Promise<boolean> {
    return !!(await firstValueFrom(this.preferences.getString(PreferenceKey.DEVICE_LOCATION)));
  }

  /** Settles when the device has it. */
  async declare(state: Location, district: Location): Promise<void> {
    const location: DeviceLocation = {
      state: state.name,
      stateId: state.id,
      district: district.name,
      districtId: district.id,
      // Until the platform has taken it: the registration clears the mark.
      declaredOffline: true,
    };
    await firstValueFrom(this.preferences.putString(PreferenceKey.DEVICE_LOCATION, JSON.stringify(location)));
    this.pushTopics.follow();
    void this.send();
  }

  /** Also at each start: the user may have closed the app before there was a connection. */
  async send(): Promise<void> {
    try {
      const stored = await firstValueFrom(this.preferences.getString(PreferenceKey.DEVICE_LOCATION));
      if (parseRecord<DeviceLocation>(stored)?.declaredOffline)
        await firstValueFrom(this.deviceRegister.registerDevice());
    } catch (error) {
      logFailure('The location will be sent again', error, 'warn');
    }
  }
}
