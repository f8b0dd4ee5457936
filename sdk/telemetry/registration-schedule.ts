import { firstValueFrom } from 'rxjs';
import type { DeviceRegisterResponse, DeviceRegisterService } from '../device-register/types';
import { CodePushKeys } from '../preference-keys';
import type { SharedPreferences } from '../preferences/types';
import type { KeyValueStore } from '../store/types';
import { hasPassed } from '../util/dates';
import type { ClockOffset } from './clock-offset';
import { InteractSubType, InteractType, type SdkTelemetryService } from './types';

const REGISTER_API_SUCCESS_TTL = 24 * 60 * 60 * 1000;
const REGISTER_API_FAILURE_TTL = 60 * 60 * 1000;
const LAST_SYNCED_DEVICE_REGISTER_ATTEMPT_TIME_STAMP_KEY = 'last_synced_device_register_attempt_time_stamp';
const LAST_SYNCED_DEVICE_REGISTER_IS_SUCCESSFUL_KEY = 'last_synced_device_register_is_successful';

/** Registers this device with the platform once a day, and an hour after it failed. */
export class RegistrationSchedule {
  constructor(
    private readonly deviceRegisterService: DeviceRegisterService,
    private readonly keyValueStore: KeyValueStore,
    private readonly preferences: SharedPreferences,
    private readonly clockOffset: ClockOffset,
    private readonly telemetry: () => SdkTelemetryService,
  ) {}

  /** Fails when the registration was due and failed. */
  async registerWhenDue(): Promise<void> {
    if (!(await this.isDue())) return;
    try {
      const response = await firstValueFrom(this.deviceRegisterService.registerDevice());
      if (response.result?.actions) await this.use(response).catch((error) => console.error(error));
      await this.note('true');
    } catch (error) {
      await this.note('false');
      throw error;
    }
  }

  async hasFailed(): Promise<boolean> {
    return (await this.keyValueStore.getValue(LAST_SYNCED_DEVICE_REGISTER_IS_SUCCESSFUL_KEY)) === 'false';
  }

  /** Makes the next registration due. */
  async reset(): Promise<void> {
    await this.keyValueStore.setValue(LAST_SYNCED_DEVICE_REGISTER_ATTEMPT_TIME_STAMP_KEY, '');
    await this.keyValueStore.setValue(LAST_SYNCED_DEVICE_REGISTER_IS_SUCCESSFUL_KEY, '');
  }

  private async isDue(): Promise<boolean> {
    const attemptTime = await this.keyValueStore.getValue(LAST_SYNCED_DEVICE_REGISTER_ATTEMPT_TIME_STAMP_KEY);
    const isSuccessful = await this.keyValueStore.getValue(LAST_SYNCED_DEVICE_REGISTER_IS_SUCCESSFUL_KEY);
    if (!attemptTime || !isSuccessful) return true;
    const timeToLive = isSuccessful === 'false' ? REGISTER_API_FAILURE_TTL : REGISTER_API_SUCCESS_TTL;
    return hasPassed(timeToLive, Number(attemptTime));
  }

  private async note(isSuccessful: 'true' | 'false'): Promise<void> {
    await this.keyValueStore.setValue(LAST_SYNCED_DEVICE_REGISTER_ATTEMPT_TIME_STAMP_KEY, String(Date.now()));
    await this.keyValueStore.setValue(LAST_SYNCED_DEVICE_REGISTER_IS_SUCCESSFUL_KEY, isSuccessful);
  }

  private async use({ ts, result }: DeviceRegisterResponse): Promise<void> {
    for (const { type, key, data } of result?.actions ?? []) {
      if (type !== 'experiment' || !key || !data?.key) continue;
      await firstValueFrom(this.preferences.putString(CodePushKeys.DEPLOYMENT_KEY, data.key));
    }
    const offset = this.clockOffset.measure(ts);
    if (offset === undefined) return;
    if (offset) await this.report(offset);
    await this.clockOffset.set(offset);
  }

  private async report(offset: number): Promise<void> {
    await firstValueFrom(
      this.telemetry().interact({
        type: InteractType.OTHER,
        subType: InteractSubType.DEVICE_TIME_OFFSET_FOUND,
        env: 'sdk',
        pageId: 'sdk',
        id: 'sdk',
        pos: [],
        valueMap: { deviceTime: Date.now(), offsetTime: offset },
      }),
    );
  }
}
