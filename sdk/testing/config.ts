import type { SdkConfig } from '../config';
import { serviceSettings } from '../service-settings';

/** Configures the SDK as the app does, with the platform at `host`. */
export const configFor = (host: string, more: Partial<SdkConfig> = {}): SdkConfig => ({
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
  dbConfig: { dbName: 'test.db' },
  ...serviceSettings(),
  playerConfig: {} as SdkConfig['playerConfig'],
  ...more,
});
