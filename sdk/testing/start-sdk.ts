import { loadDevice } from '@platform/device';
import type { SdkConfig } from '../config';
import { QuorvelSdk } from '../quorvel-sdk';

/** Starts the SDK as the app does, with the sample platform at `host`. A database that isn't named is a new one. */
export async function startSdk(host: string, dbName = `sdk-${crypto.randomUUID()}.db`): Promise<QuorvelSdk> {
  await loadDevice();
  const sdk = new QuorvelSdk();
  await sdk.init(configFor(host, dbName));
  return sdk;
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
  deviceRegisterConfig: { apiPath: '/api/v3/device' },
  contentServiceConfig: {
    apiPath: '/api/content/v1',
    searchApiPath: '/api/content/v1',
    contentHeirarchyAPIPath: '/api/course/v1',
  },
  courseServiceConfig: { apiPath: '/api/course/v1' },
  formServiceConfig: { apiPath: '/api/data/v1/form', formConfigDirPath: '/data/form' },
  frameworkServiceConfig: {
    channelApiPath: '/api/channel/v1',
    frameworkApiPath: '/api/framework/v1',
    channelConfigDirPath: '/data/channel',
    frameworkConfigDirPath: '/data/framework',
    searchOrganizationApiPath: '/api/org/v1',
    systemSettingsDefaultChannelIdKey: 'custodianOrgId',
  },
  profileServiceConfig: {
    profileApiPath: '/api/user/v1',
    profileApiPath_V2: '/api/user/v2',
    tenantApiPath: '/v1/tenant',
    otpApiPath: '/api/otp/v1',
    searchLocationApiPath: '/api/data/v1',
    locationDirPath: '/data/location',
  },
  pageServiceConfig: { apiPath: '/api/data/v1' },
  appConfig: { minCompatibilityLevel: 1, maxCompatibilityLevel: 4 },
  systemSettingsConfig: { systemSettingsApiPath: '/api/data/v1', systemSettingsDirPath: '/data/system' },
  telemetryConfig: {
    apiPath: '/api/data/v1',
    telemetrySyncBandwidth: 200,
    telemetrySyncThreshold: 200,
    telemetryLogMinAllowedOffset: 86_400_000,
  },
  errorLoggerConfig: { errorLoggerApiPath: '/api/data/v1/client/logs' },
  faqServiceConfig: { faqConfigDirPath: '/data/faq' },
  playerConfig: {} as SdkConfig['playerConfig'],
});
