/*
 * Asks the platform for its record of this device and gives back the result part of the answer; a
 * failed request rejects, which the registration takes as "not known now".
 */
import { appRequest, askForResult } from '../api/ask-platform';
import { type ApiService, HttpRequestType } from '../api/types';
import type { SdkConfig } from '../config';
import type { DeviceInfo } from '../device/types';
import type { DeviceProfile } from './types';

export class GetDeviceProfileHandler {
  private static readonly GET_DEVICE_PROFILE_ENDPOINT = '/profile';

  constructor(
    private readonly config: SdkConfig,
    private readonly deviceInfo: DeviceInfo,
    private readonly api: ApiService,
  ) {}

  handle(): Promise<DeviceProfile> {
    // With the API path "/api/v3/device" and the device id "did" this asks for
    // "/api/v3/device/profile/did".
    const path = this.config.deviceRegisterConfig.apiPath + GetDeviceProfileHandler.GET_DEVICE_PROFILE_ENDPOINT;
    const request = appRequest(HttpRequestType.GET, `${path}/${this.deviceInfo.getDeviceID()}`).build();
    return askForResult(this.api, request);
  }
}
