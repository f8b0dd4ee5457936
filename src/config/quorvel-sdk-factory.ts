import { deviceReady } from '@platform/lifecycle';
import { qvutility } from '@platform/utility';
import { QuorvelSdk, type SdkConfig } from '@sdk';
import { ContentType } from '@src/app/constants';

const APP_PACKAGE = 'org.quorvel.app';
const TWO_HOURS = 2 * 60 * 60 * 1000;
const ONE_DAY = 24 * 60 * 60 * 1000;

/** Starts the SDK; the app draws nothing before it has resolved. */
export async function quorvelSdkFactory(): Promise<void> {
  await deviceReady();
  const buildValues = JSON.parse(await qvutility.getBuildConfigValues(APP_PACKAGE));
  await QuorvelSdk.instance.init(sdkConfig(buildValues));
  Object.assign(window, { quorvel: QuorvelSdk.instance });
}

function sdkConfig(buildValues: Record<string, string>): SdkConfig {
  return {
    platform: 'native',
    fileConfig: {},
    sharedPreferencesConfig: {},
    apiConfig: {
      host: buildValues['BASE_URL'],
      user_authentication: {
        redirectUrl: buildValues['OAUTH_REDIRECT_URL'],
        authUrl: '/auth/realms/quorvel/protocol/openid-connect',
        mergeUserHost: buildValues['MERGE_ACCOUNT_BASE_URL'],
        autoMergeApiPath: '/migrate/user/account',
      },
      api_authentication: {
        mobileAppKey: buildValues['MOBILE_APP_KEY'],
        mobileAppSecret: buildValues['MOBILE_APP_SECRET'],
        mobileAppConsumer: buildValues['MOBILE_APP_CONSUMER'],
        channelId: buildValues['CHANNEL_ID'],
        producerId: buildValues['PRODUCER_ID'],
        producerUniqueId: 'quorvel.app',
      },
      cached_requests: { timeToLive: TWO_HOURS },
    },
    eventsBusConfig: { debugMode: !!ngDevMode },
    dbConfig: { dbName: 'PelmaServices.db' },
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
      telemetryLogMinAllowedOffset: ONE_DAY,
    },
    playerConfig: {
      showEndPage: false,
      endPage: [{ template: 'assessment', contentType: [ContentType.SELF_ASSESS] }],
      splash: { webLink: '', text: '', icon: '', bgImage: 'assets/icons/splacebackground_1.png' },
      overlay: { enableUserSwitcher: false, showUser: false },
      plugins: [{ id: 'org.quorvel.player.endpage', ver: '1.1', type: 'plugin' }],
    },
    errorLoggerConfig: { errorLoggerApiPath: '/api/data/v1/client/logs' },
    faqServiceConfig: { faqConfigDirPath: '/data/faq' },
  };
}
