import type { PlayerConfig } from './player/types';

/** What the SDK is told at start-up. The services read these very sections, so a changed value applies from the next request on. */
export interface SdkConfig {
  /** "native": a phone with plugins, ours in the browser too; "web": a plain page. */
  platform: 'native' | 'web';
  fileConfig?: object;
  sharedPreferencesConfig?: object;
  apiConfig: {
    /** Scheme and host, without a closing "/". */
    host: string;
    user_authentication: {
      redirectUrl: string;
      authUrl: string;
      mergeUserHost: string;
      autoMergeApiPath: string;
    };
    api_authentication: {
      mobileAppKey: string;
      mobileAppSecret: string;
      mobileAppConsumer: string;
      channelId: string;
      producerId: string;
      producerUniqueId?: string;
    };
    cached_requests: { timeToLive: number };
  };
  eventsBusConfig: { debugMode: boolean };
  dbConfig: { dbName: string };
  deviceRegisterConfig: { apiPath: string; fcmToken?: string };
  contentServiceConfig: { host?: string; apiPath: string; searchApiPath: string; contentHeirarchyAPIPath: string };
  courseServiceConfig: { apiPath: string };
  formServiceConfig: { apiPath: string; formConfigDirPath: string };
  frameworkServiceConfig: {
    channelApiPath: string;
    frameworkApiPath: string;
    channelConfigDirPath: string;
    frameworkConfigDirPath: string;
    searchOrganizationApiPath: string;
    systemSettingsDefaultChannelIdKey: string;
  };
  profileServiceConfig: {
    profileApiPath: string;
    profileApiPath_V2: string;
    tenantApiPath: string;
    otpApiPath: string;
    searchLocationApiPath: string;
    locationDirPath: string;
  };
  pageServiceConfig: { host?: string; apiPath: string };
  appConfig: {
    minCompatibilityLevel: number;
    maxCompatibilityLevel: number;
    buildConfigPackage?: string;
    deepLinkBasePath?: string;
  };
  systemSettingsConfig: { systemSettingsApiPath: string; systemSettingsDirPath: string };
  telemetryConfig: {
    host?: string;
    apiPath: string;
    telemetrySyncBandwidth: number;
    telemetrySyncThreshold: number;
    telemetryLogMinAllowedOffset: number;
  };
  errorLoggerConfig: { errorLoggerApiPath: string };
  faqServiceConfig: { faqConfigDirPath: string };
  playerConfig: PlayerConfig;
}
