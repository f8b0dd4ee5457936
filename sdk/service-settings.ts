/**
 * What the services are told on every platform: where the servers have them, which of the app's files stand in for them
 * without a connection, and their limits. A new record each time, as the SDK's configuration can be changed while it runs.
 */
export const serviceSettings = () => ({
  appConfig: { minCompatibilityLevel: 1, maxCompatibilityLevel: 4 },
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
  systemSettingsConfig: { systemSettingsApiPath: '/api/data/v1', systemSettingsDirPath: '/data/system' },
  telemetryConfig: {
    apiPath: '/api/data/v1',
    telemetrySyncBandwidth: 200,
    telemetrySyncThreshold: 200,
    telemetryLogMinAllowedOffset: 24 * 60 * 60 * 1000,
  },
  errorLoggerConfig: { errorLoggerApiPath: '/api/data/v1/client/logs' },
  faqServiceConfig: { faqConfigDirPath: '/data/faq' },
});
