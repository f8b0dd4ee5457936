/*
 * Loads the module twice, each time under a new query so that it is evaluated afresh, as after a
 * reload. Its variable starts empty again, so the second id can only match if it was stored.
 */
import { expect, test } from 'vitest';

test('the id of the installation stays the same after a reload', async () => {
  const load = async (): Promise<string> => {
    const device: typeof import('.') = await import(
      /* @vite-ignore */ `${new URL('./index.ts', import.meta.url)}?${crypto.randomUUID()}`
    );
    expect(device.deviceUuid).toThrow('once the device is ready');
    await device.loadDevice();
    return device.deviceUuid();
  };
  const id = await load();
  // A UUID as text has 32 digits and 4 hyphens.
  expect(id).toHaveLength(36);
  expect(await load()).toBe(id);
});
