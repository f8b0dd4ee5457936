/**
 * Where the platform has its services, and the app the files that stand in for them without a connection. A new record
 * each time, as the SDK's configuration can be changed while it runs.
 */
export const servicePaths = () => ({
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
  errorLoggerConfig: { errorLoggerApiPath: '/api/data/v1/client/logs' },
  faqServiceConfig: { faqConfigDirPath: '/data/faq' },
});
