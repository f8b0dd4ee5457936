/*
 * Offers registration and profile reading as observables that begin their work at subscription and
 * repeat it for each subscriber. Registrations pass through one queue, while profile readings go
 * out at once. Both paths share a single profile handler, which the registration also uses to
 * confirm a stored location.
 */
import { defer, type Observable } from 'rxjs';
import type { ApiService } from '../api/types';
import type { SdkConfig } from '../config';
import type { AppInfo, DeviceInfo } from '../device/types';
import type { FrameworkService } from '../framework/types';
import type { SharedPreferences } from '../preferences/types';
import { serialQueue } from '../util/concurrency';
import { DeviceRegisterHandler } from './device-register-handler';
import { GetDeviceProfileHandler } from './get-device-profile-handler';
import type { DeviceProfile, DeviceRegisterRequest, DeviceRegisterResponse, DeviceRegisterService } from './types';

export class DeviceRegisterServiceImpl implements DeviceRegisterService {
  private readonly deviceProfileHandler: GetDeviceProfileHandler;
  private readonly deviceRegisterHandler: DeviceRegisterHandler;
  /** Side by side, the registration with the older place could reach the platform last. */
  private readonly inTurn = serialQueue();

  constructor(
    config: SdkConfig,
    deviceInfo: DeviceInfo,
    preferences: SharedPreferences,
    frameworkService: () => FrameworkService,
    appInfo: AppInfo,
    api: ApiService,
  ) {
    this.deviceProfileHandler = new GetDeviceProfileHandler(config, deviceInfo, api);
    this.deviceRegisterHandler = new DeviceRegisterHandler(
      config,
      deviceInfo,
      preferences,
      frameworkService,
      appInfo,
      api,
      this.deviceProfileHandler,
    );
  }

  registerDevice(request: DeviceRegisterRequest = {}): Observable<DeviceRegisterResponse> {
    // The place in the queue is taken at subscription, not when this method is called. A turn
    // covers reading the stored location, sending it and writing it back, so two registrations of
    // this service don't mix these steps.
    return defer(() => this.inTurn(() => this.deviceRegisterHandler.handle(request)));
  }

  getDeviceProfile(): Observable<DeviceProfile> {
    return defer(() => this.deviceProfileHandler.handle());
  }
}
