/*
 * Gives the benchmarks a device whose settings name no host, and film data to fill packages with.
 */
import type { SdkConfig } from '@sdk/config';
import { Device } from '@sdk/content-package/testing';
import { serviceSettings } from '@sdk/service-settings';

export function startOfflineDevice(): Promise<Device> {
  const offline = { apiConfig: { host: '', api_authentication: {} }, eventsBusConfig: { debugMode: false } };
  return Device.start({ ...serviceSettings(), ...offline } as SdkConfig);
}

/** Bytes that nothing makes smaller. */
export function randomFilm(size: number): Uint8Array {
  const film = new Uint8Array(size);
  // One call fills at most 65,536 bytes; the last piece may be shorter.
  for (let at = 0; at < size; at += 65_536) crypto.getRandomValues(film.subarray(at, at + 65_536));
  return film;
}
