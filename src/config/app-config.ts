/** How the partner platform is reached. The app's server passes requests to it on. */
export const AppConfig = {
  /** The platform: the first part of the addresses that the partner calls for the app. Known when the SDK has started. */
  environment: location.origin,
  /** The partner's API. Never empty: requests to it carry the user's token. */
  apiBaseUrl: location.origin,
  /** The organisation in whose name the partner asks. Known when the SDK has started. */
  rootOrgId: '',
  baseUrls: {
    ostrelUrl: '/ostrel/api/',
    quorvel: '/quorvel/api/',
  },
  apiConstants: {
    middleware: 'v1/vesk/request/middleware',
    search: 'v1/vesk/search/middleware',
    searchAutoComplete: 'v1/vesk/search/autocomplete',
    userPrmission: 'v1/vesk/kelmira/userIsAllowed',
    sync: 'v1/vesk/batch/enrol',
    searchContent: '/api/content/v1/search',
    veskSearch: '/api/content/v1/search?orgdetails=orgName,email&framework=NCF',
    pageAssemble: '/api/data/v1/page/assemble',
  },
};

/** Takes what the build values say of the platform and its partner. */
export function setUpPartner(buildValues: Record<string, string>): void {
  AppConfig.environment = buildValues['BASE_URL'];
  AppConfig.rootOrgId = buildValues['PARTNER_ORGANISATION_ID'];
}
