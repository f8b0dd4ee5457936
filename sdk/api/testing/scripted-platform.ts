/*
 * Wires the real API and auth services together for a test, over preferences in memory and a fixed
 * device id. In scripted mode the browser's `fetch` is replaced by a function of the test, and
 * every call is recorded, so a test can check both what was sent and how the services react to a
 * reply.
 */
import { onTestFinished, vi } from 'vitest';
import { AuthServiceImpl } from '../../auth/auth-service-impl';
import type { SdkConfig } from '../../config';
import type { DeviceInfo } from '../../device/types';
import { EventsBusServiceImpl } from '../../events/events-bus-service-impl';
import type { EventsBusEvent } from '../../events/types';
import { configFor } from '../../testing/config';
import { ApiServiceImpl } from '../api-service-impl';
import { ApiAuthenticator, SessionAuthenticator } from '../authenticators';
import { JWTUtil } from '../jwt-util';
import { MemoryPreferences } from './memory-preferences';

export const HOST = 'https://platform.example';

export interface Call {
  method: string;
  /** Address without the host. */
  path: string;
  headers: Headers;
  body: string;
}

/** Status and body; a body that is no text is sent as JSON. */
export type Reply = [status: number, body: unknown];

/** The services between the SDK and the servers, for one test; `answer` takes the place of the servers. */
export function startScripted(
  answer: (call: Call) => Reply | Promise<Reply>,
  platform: SdkConfig['platform'] = 'native',
) {
  const calls: Call[] = [];
  const network = vi.spyOn(window, 'fetch').mockImplementation(async (input, init) => {
    // The browser's `Request`, not the SDK's class of that name. It brings every form of `fetch`
    // arguments into one shape.
    const request = new Request(input, init);
    const call = {
      method: request.method,
      path: request.url.replace(HOST, ''),
      headers: request.headers,
      body: await request.text(),
    };
    // Recorded before the answer is awaited, so a test can see a call that is still pending or
    // whose answer fails.
    calls.push(call);
    const [status, body] = await answer(call);
    // The constructor throws when a 204 is given a body, even an empty one. Text goes out
    // unchanged, which lets a test reply with something that isn't JSON.
    return new Response(status === 204 ? null : typeof body === 'string' ? body : JSON.stringify(body), { status });
  });
  onTestFinished(() => network.mockRestore());
  return { calls, ...createServices(HOST, platform) };
}

/**
 * Leaves `fetch` alone: without the scripted one, requests really go to the given host.
 */
export function createServices(host: string, platform: SdkConfig['platform'] = 'native') {
  const sdkConfig = configFor(host, { platform });
  const deviceInfo = { getDeviceID: () => 'device-1' } as DeviceInfo;
  const preferences = new MemoryPreferences();
  const eventsBus = new EventsBusServiceImpl(sdkConfig);
  const events: EventsBusEvent[] = [];
  // Subscribed before the services get the bus, so that nothing they emit while being built is
  // missed.
  eventsBus.events().subscribe((event) => events.push(event));
  const api = new ApiServiceImpl(sdkConfig, deviceInfo, eventsBus);
  const auth = new AuthServiceImpl(api, preferences, eventsBus);
  // The authenticators need the finished services to renew their tokens, so they can only be set
  // afterwards.
  api.setDefaultApiAuthenticators([new ApiAuthenticator(preferences, sdkConfig.apiConfig, deviceInfo, api)]);
  api.setDefaultSessionAuthenticators([new SessionAuthenticator(api, auth)]);
  return { sdkConfig, preferences, eventsBus, events, api, auth };
}

/**
 * The token has no time in it, so the same user and mark give the same text. Another `mark` gives
 * a different token for the same user, as a refresh would.
 */
export const accessTokenOf = (userId: string, mark = '') =>
  JWTUtil.createJWToken({ sub: `f:realm:${userId}`, mark }, 'any');
