import { firstValueFrom } from 'rxjs';
import type { SdkConfig } from '../config';
import type { DeviceInfo } from '../device/types';
import { toLocalIso } from '../util/dates';
import { JWTUtil } from './jwt-util';
import { HttpRequestType, Request, type ApiService } from './types';

/** Registers this device with the platform's gateway, which gives it the token that the servers ask of the app. */
export class ApiTokenHandler {
  static readonly ID = 'drovan.pelma.device.register';
  static readonly VERSION = '1.0';

  constructor(
    private readonly config: SdkConfig['apiConfig'],
    private readonly apiService: ApiService,
    private readonly deviceInfo: DeviceInfo,
  ) {}

  /** Answers a new token and doesn't store it. */
  async refreshAuthToken(): Promise<string> {
    const secret = await this.getMobileDeviceConsumerSecret();
    return JWTUtil.createJWToken({ iss: this.getMobileDeviceConsumerKey() }, secret);
  }

  private getMobileDeviceConsumerKey(): string {
    return `${this.config.api_authentication.producerId}-${this.deviceInfo.getDeviceID()}`;
  }

  private async getMobileDeviceConsumerSecret(): Promise<string> {
    const request = this.buildGetMobileDeviceConsumerSecretAPIRequest();
    const { body } = await firstValueFrom(this.apiService.fetch<{ result?: { secret?: string } }>(request));
    // Signing with no secret would store a token that the gateway refuses.
    if (!body.result?.secret) throw new Error('The device registration was answered without a secret');
    return body.result.secret;
  }

  /** Proves that it is this app that asks. */
  private generateMobileAppConsumerBearerToken(): string {
    const { mobileAppKey, mobileAppSecret } = this.config.api_authentication;
    return JWTUtil.createJWToken({ iss: mobileAppKey }, mobileAppSecret);
  }

  private buildGetMobileDeviceConsumerSecretAPIRequest(): Request {
    const { mobileAppConsumer } = this.config.api_authentication;
    return new Request.Builder()
      .withType(HttpRequestType.POST)
      .withPath(`/api/api-manager/v1/consumer/${mobileAppConsumer}/credential/register`)
      .withHeaders({
        'Content-Encoding': 'gzip',
        Authorization: `Bearer ${this.generateMobileAppConsumerBearerToken()}`,
      })
      .withBody({
        id: ApiTokenHandler.ID,
        ver: ApiTokenHandler.VERSION,
        ts: toLocalIso(),
        request: { key: this.getMobileDeviceConsumerKey() },
      })
      .build();
  }
}
