import { loadDevice } from '@platform/device';
import { afterAll } from 'vitest';
import type { SdkConfig } from '../config';
import { QuorvelSdk } from '../quorvel-sdk';
import { servicePaths } from '../service-paths';
import { shutDown } from './phone';

let running: QuorvelSdk | undefined;
afterAll(stopSdk);

/**
 * Starts the SDK as the app does, with the sample platform at `host`. A database that isn't named is a new one.
 * A phone runs one SDK at a time: the one before is stopped, and the last one when the test file ends.
 */
export async function startSdk(host: string, dbName = `sdk-${crypto.randomUUID()}.db`): Promise<QuorvelSdk> {
  await stopSdk();
  await loadDevice();
  const sdk = new QuorvelSdk();
  await sdk.init(configFor(host, dbName));
  return (running = sdk);
}

/** Stops the SDK that `startSdk` has started. What it has stored stays. */
export async function stopSdk(): Promise<void> {
  const sdk = running;
  running = undefined;
  if (sdk) await shutDown(sdk);
}

const configFor = (host: string, dbName: string): SdkConfig => ({
  platform: 'native',
  apiConfig: {
    host,
    user_authentication: {
      redirectUrl: `${host}/oauth2callback`,
      authUrl: '/auth/realms/quorvel/protocol/openid-connect',
      mergeUserHost: host,
      autoMergeApiPath: '/migrate/user/account',
    },
    api_authentication: {
      mobileAppKey: 'dev-key',
      mobileAppSecret: 'dev-only-not-a-secret',
      mobileAppConsumer: 'dev-consumer',
      channelId: 'sample-channel',
      producerId: 'dev.app',
    },
    cached_requests: { timeToLive: 7_200_000 },
  },
  eventsBusConfig: { debugMode: false },
  dbConfig: { dbName },
  ...servicePaths(),
  appConfig: { minCompatibilityLevel: 1, maxCompatibilityLevel: 4 },
  telemetryConfig: {
    apiPath: '/api/data/v1',
    telemetrySyncBandwidth: 200,
    telemetrySyncThreshold: 200,
    telemetryLogMinAllowedOffset: 86_400_000,
  },
  playerConfig: {} as SdkConfig['playerConfig'],
});
