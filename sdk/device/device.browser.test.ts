/*
 * Checks the device, app and network classes against the platform modules in a browser, with spies
 * on single calls where a failure or a fixed clock is needed. The app test shares one preference
 * store between two starts, which shows what outlives a start.
 */
import { deviceUuid } from '@platform/device';
import { deviceReady } from '@platform/lifecycle';
import { qvutility } from '@platform/utility';
import { firstValueFrom } from 'rxjs';
import { beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { MemoryPreferences } from '../api/testing/memory-preferences';
import type { SdkConfig } from '../config';
import { AppInfoImpl } from './app-info-impl';
import { DeviceInfoImpl } from './device-info-impl';
import { NetworkInfoServiceImpl } from './network-info-service-impl';
import { NetworkStatus } from './types';

beforeAll(() => deviceReady(() => () => undefined));
// Otherwise a spy such as the fixed clock below would reach into the next test.
beforeEach(() => vi.restoreAllMocks());

test('the device has one id, which does not show its uuid', () => {
  const id = new DeviceInfoImpl().getDeviceID();
  // 64 hexadecimal digits of 4 bits each make a digest of 256 bits.
  expect(id).toMatch(/^[0-9a-f]{64}$/);
  expect(new DeviceInfoImpl().getDeviceID()).toBe(id);
  // Even the first group of the uuid, its first eight characters, must not turn up in the id.
  expect(id).not.toContain(deviceUuid().slice(0, 8));
});

test('the specification is read once, but again after a failure', async () => {
  // The first call fails; those after it reach the real method.
  const read = vi.spyOn(qvutility, 'getDeviceSpec').mockRejectedValueOnce(new Error('busy'));
  const device = new DeviceInfoImpl();
  await expect(firstValueFrom(device.getDeviceSpec())).rejects.toThrow('busy');
  const spec = await firstValueFrom(device.getDeviceSpec());
  // `toBe` asks for the very same object, so an equal one from a new reading would not do.
  expect(await firstValueFrom(device.getDeviceSpec())).toBe(spec);
  // One failed and one successful reading; the third subscription adds none.
  expect(read).toHaveBeenCalledTimes(2);
});

test('a removable volume is the external storage', async () => {
  const volumes = await firstValueFrom(new DeviceInfoImpl().getStorageVolumes());
  expect(volumes.map(({ storageDestination, info }) => [storageDestination, info.isRemovable])).toEqual([
    ['INTERNAL_STORAGE', false],
    ['EXTERNAL_STORAGE', true],
  ]);
});

test('the app knows its name, its version and when it was first used', async () => {
  const preferences = new MemoryPreferences();
  // Each call plays one start of the app: a new object on the same preferences.
  const start = async (platform: SdkConfig['platform']) => {
    const app = new AppInfoImpl({ platform, appConfig: {} } as SdkConfig, preferences);
    await app.init();
    return { app, firstAccess: await firstValueFrom(app.getFirstAccessTimestamp()) };
  };
  // The app configuration is empty, so the version is looked up under the default package.
  const { app, firstAccess } = await start('native');
  expect(app.getVersionName()).toBe(await qvutility.getBuildConfigValue('org.quorvel.app', 'REAL_VERSION_NAME'));
  expect(app.getAppName()).not.toBe('');
  expect(Math.abs(Date.now() - Number(firstAccess))).toBeLessThan(10_000);

  // If the second start wrote the time again, it would store "1" and the comparison below would
  // fail.
  vi.spyOn(Date, 'now').mockReturnValue(1);
  const later = await start('web');
  expect([later.app.getVersionName(), later.firstAccess]).toEqual(['quorvel-debug', firstAccess]);
});

test('the network status is told at once and at every report', () => {
  const told: NetworkStatus[] = [];
  const network = new NetworkInfoServiceImpl();
  // Comes after the service has begun to listen and before anyone subscribes, so the first status
  // told is the one it has kept.
  window.dispatchEvent(new Event('offline'));
  network.networkStatus$.subscribe((status) => told.push(status));
  for (const type of ['offline', 'online']) window.dispatchEvent(new Event(type));
  // The first entry is the present status, the second a report that repeats it and isn't filtered
  // out.
  expect(told).toEqual([NetworkStatus.OFFLINE, NetworkStatus.OFFLINE, NetworkStatus.ONLINE]);
});
