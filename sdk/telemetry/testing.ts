/*
 * Builds the telemetry service for tests from the SDK's real parts on a given database, and plays
 * whatever lies beyond them. The played services read a `TelemetrySurroundings` when they are
 * used, so a test can change the network, the server's answers or the preferences after the
 * service has been built.
 */
import { type Observable, of } from 'rxjs';
import type { Request, Response } from '../api/types';
import type { SdkConfig } from '../config';
import { Container, Token } from '../container';
import type { DbService } from '../db/types';
import { NetworkStatus } from '../device/types';
import { serviceSettings } from '../service-settings';
import { KeyValueStoreImpl } from '../store/key-value-store-impl';
import * as tokens from '../tokens';
import { ClockOffset } from './clock-offset';
import { createTelemetryService } from './create-telemetry-service';
import { TelemetryDecoratorImpl } from './telemetry-decorator-impl';
import type { SdkTelemetryService } from './types';

export const DEVICE_ID = 'telemetry-device';
export const DAY = 24 * 60 * 60 * 1000;

/** What the telemetry service meets outside: tests set it and look at it. */
export class TelemetrySurroundings {
  /**
   * Plain text by key: a test sets a preference by assigning it and sees what the service stored.
   */
  readonly preferences: Record<string, string> = {};
  network = NetworkStatus.ONLINE;
  fetch: (request: Request) => Observable<Response> = () => of({ responseCode: 200, errorMesg: '', body: {} });
  registerDevice: () => Observable<object> = () => of({});
}

/** The telemetry service as the SDK puts it together, on a real database; the servers and the other areas are played. */
export function telemetryServiceFor(db: DbService, surroundings: TelemetrySurroundings): SdkTelemetryService {
  // The cast covers the parts of the configuration that are left out here.
  const config = {
    ...serviceSettings(),
    apiConfig: { api_authentication: { channelId: 'main', producerId: 'prod' } },
  } as SdkConfig;
  const store = new KeyValueStoreImpl(db);
  const deviceInfo = { getDeviceID: () => DEVICE_ID };
  const { preferences } = surroundings;
  // The keys are checked against the names in `tokens`, but the values are `unknown`: a played
  // service that lacks a method shows up only when a test runs.
  const services: Partial<Record<keyof typeof tokens, unknown>> = {
    SDK_CONFIG: config,
    DB_SERVICE: db,
    KEY_VALUE_STORE: store,
    CLOCK_OFFSET: new ClockOffset(store, config),
    SHARED_PREFERENCES: {
      getString: (key: string) => of(preferences[key] ?? ''),
      // Stores at the call, before anyone subscribes; `void` makes the answer emit undefined.
      putString: (key: string, value: string) => of(void (preferences[key] = value)),
    },
    API_SERVICE: { fetch: (request: Request) => surroundings.fetch(request) },
    DEVICE_INFO: deviceInfo,
    DEVICE_REGISTER_SERVICE: { registerDevice: () => surroundings.registerDevice() },
    NETWORKINFO_SERVICE: {
      // A getter, so each access sees the current `network`; a plain property would keep the value
      // from building time.
      get networkStatus$() {
        return of(surroundings.network);
      },
    },
    PROFILE_SERVICE: { getActiveProfileSession: () => of({ uid: 'uid', sid: 'sid', createdTime: 0 }) },
    FRAMEWORK_SERVICE: { getActiveChannelId: () => of('main') },
    EVENTS_BUS_SERVICE: { emit: () => undefined },
    ERROR_LOGGER_SERVICE: { logError: () => of(undefined) },
    TELEMETRY_DECORATOR: new TelemetryDecoratorImpl(
      config,
      deviceInfo as never,
      { getVersionName: () => '1.2' } as never,
      { getExperimentKey: () => '' } as never,
    ),
  };
  const container = new Container();
  // Bound under new tokens with the same names, so this relies on the container finding values by
  // name.
  for (const [name, service] of Object.entries(services)) container.bindValue(new Token(name), service);
  container.bind(tokens.TELEMETRY_SERVICE, createTelemetryService);
  return container.get(tokens.TELEMETRY_SERVICE);
}
