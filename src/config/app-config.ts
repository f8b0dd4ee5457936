/** Where the partner platform is reached. It is served with the app, on the same origin. */
export const AppConfig = {
  /** The partner's portal: the first part of the addresses that the partner calls for the app. */
  environment: location.origin,
  /** The partner's API. Never empty: requests to it carry the user's token. */
  apiBaseUrl: location.origin,
  rootOrgId: '0123456789012345678',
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
} as const;
