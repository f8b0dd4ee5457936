/*
 * Answers what the app asks about the device: its id, specification, storage and keyboard. The id
 * is computed at creation; the other answers are observables that turn to the platform at
 * subscription. Of these, the specification is kept after its first successful reading.
 */
import { deviceUuid } from '@platform/device';
import { onKeyboard } from '@platform/keyboard';
import { type DeviceSpec, qvutility } from '@platform/utility';
import { defer, distinctUntilChanged, Observable, tap } from 'rxjs';
import { StorageDestination } from '../storage/types';
import { digest } from '../util/hash';
import type { DeviceInfo, StorageVolume } from './types';

export class DeviceInfoImpl implements DeviceInfo {
  /**
   * The same uuid gives the same digest, so the id stays stable without being stored.
   */
  private readonly deviceId = digest(deviceUuid());
  private deviceSpec?: DeviceSpec;

  getDeviceID(): string {
    return this.deviceId;
  }

  getDeviceSpec() {
    // The field is set after a successful reading, so a failed one is repeated for the next
    // subscriber. Subscribers who come while the first reading is under way each start their own.
    return defer(async () => (this.deviceSpec ??= await qvutility.getDeviceSpec()));
  }

  getAvailableInternalMemorySize() {
    return defer(() => qvutility.getAvailableInternalMemorySize());
  }

  getStorageVolumes() {
    return defer(async (): Promise<StorageVolume[]> => {
      const volumes = await qvutility.getStorageVolumes();
      return volumes.map((info) => ({
        storageDestination: info.isRemovable
          ? StorageDestination.EXTERNAL_STORAGE
          : StorageDestination.INTERNAL_STORAGE,
        info,
      }));
    });
  }

  isKeyboardShown() {
    // What `onKeyboard` returns becomes the teardown that runs when the subscriber leaves.
    return new Observable<boolean>((subscriber) => onKeyboard((shown) => subscriber.next(shown))).pipe(
      distinctUntilChanged(),
      tap({
        next: (shown) => console.debug('Subscribed isKeyboardShown event', shown),
        unsubscribe: () => console.debug('Unsubscribed isKeyboardShown event'),
      }),
    );
  }
}
