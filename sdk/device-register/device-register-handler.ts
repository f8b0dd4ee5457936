/*
 * Registers the device with the platform: it gathers specification, channel and first access time,
 * settles which location to send, posts the record and stores the sent location once the platform
 * has answered. A location in the request wins over the stored one, which goes along only if it
 * was declared offline or the device profile still shows one. The stored text is read before
 * anything is sent, and later writes are checked against that reading.
 */
import { firstValueFrom } from 'rxjs';
import { appRequest, tellPlatform } from '../api/ask-platform';
import { type ApiService, HttpRequestType, type Request } from '../api/types';
import type { SdkConfig } from '../config';
import type { AppInfo, DeviceInfo } from '../device/types';
import type { FrameworkService } from '../framework/types';
import { DeviceRegisterKeys } from '../preference-keys';
import type { SharedPreferences } from '../preferences/types';
import { logFailure } from '../util/log-failure';
import type { GetDeviceProfileHandler } from './get-device-profile-handler';
import type { DeviceLocation, DeviceRegisterRequest, DeviceRegisterResponse } from './types';

export class DeviceRegisterHandler {
  private static readonly DEVICE_REGISTER_ENDPOINT = '/register';

  constructor(
    private readonly config: SdkConfig,
    private readonly deviceInfo: DeviceInfo,
    private readonly preferences: SharedPreferences,
    private readonly frameworkService: () => FrameworkService,
    private readonly appInfo: AppInfo,
    private readonly api: ApiService,
    private readonly deviceProfileHandler: GetDeviceProfileHandler,
  ) {}

  async handle(request: DeviceRegisterRequest): Promise<DeviceRegisterResponse> {
    // The three readings don't depend on each other, so they run side by side. If one fails, the
    // registration is rejected before anything is sent.
    const [dspec, channel, firstAccess] = await Promise.all([
      firstValueFrom(this.deviceInfo.getDeviceSpec()),
      firstValueFrom(this.frameworkService().getActiveChannelId()),
      firstValueFrom(this.appInfo.getFirstAccessTimestamp()),
    ]);
    const stored = await this.storedLocation();
    const location = request.userDeclaredLocation ?? (await this.confirmed(stored));
    // Whether it was chosen offline is a note of this device to itself.
    const userDeclaredLocation = location && { ...location, declaredOffline: undefined };
    // Fields after the spread win over request fields of the same name. The first access time
    // comes as text, so "1500" is sent as the number 1500.
    const response = await tellPlatform<DeviceRegisterResponse>(
      this.api,
      this.buildRequest({
        ...request,
        dspec,
        channel,
        fcmToken: this.config.deviceRegisterConfig.fcmToken,
        producer: this.config.apiConfig.api_authentication.producerId,
        first_access: Number(firstAccess),
        userDeclaredLocation,
      }),
    );
    // A rejected request doesn't get this far, so the stored text keeps its offline mark for the
    // next attempt. After a success it is stored without the mark, and the next registration asks
    // the profile about it.
    if (userDeclaredLocation) await this.replaceLocation(stored, JSON.stringify(userDeclaredLocation));
    return response ?? {};
  }

  /** The stored location, unless the platform has forgotten that this device declared one. */
  private async confirmed(stored: string | undefined): Promise<DeviceLocation | undefined> {
    // An empty text counts as no location; that is what forgetting one leaves behind.
    if (!stored) return undefined;
    const location: DeviceLocation = JSON.parse(stored);
    // The profile would not show this place, and asking would end in forgetting it.
    if (location.declaredOffline) return location;
    try {
      const { userDeclaredLocation } = await this.deviceProfileHandler.handle();
      if (userDeclaredLocation?.state && userDeclaredLocation.district) return location;
    } catch (error) {
      // A failed reading says nothing about the location: it stays stored, is left out this time,
      // and the registration goes on.
      logFailure('The device profile could not be read', error);
      return undefined;
    }
    await this.replaceLocation(stored, '');
    return undefined;
  }

  private storedLocation(): Promise<string | undefined> {
    return firstValueFrom(this.preferences.getString(DeviceRegisterKeys.DEVICE_LOCATION));
  }

  /** A place that the user has chosen since `read` was read stays, and goes with the next registration. */
  private async replaceLocation(read: string | undefined, text: string): Promise<void> {
    // The raw texts are compared, so a write by the app between the two readings is noticed even
    // if it names the same place in another form.
    if ((await this.storedLocation()) !== read) return;
    await firstValueFrom(this.preferences.putString(DeviceRegisterKeys.DEVICE_LOCATION, text));
  }

  private buildRequest(record: DeviceRegisterRequest): Request {
    const path = this.config.deviceRegisterConfig.apiPath + DeviceRegisterHandler.DEVICE_REGISTER_ENDPOINT;
    return appRequest(HttpRequestType.POST, `${path}/${this.deviceInfo.getDeviceID()}`)
      .withBody({ request: record })
      .build();
  }
}
