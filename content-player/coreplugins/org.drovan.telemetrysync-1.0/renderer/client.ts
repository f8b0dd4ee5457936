type Browser = Pick<Navigator, 'appName' | 'appVersion' | 'userAgent' | 'platform'>;

/** In the order in which they are looked for: many name others too. */
const BROWSERS = [
  { mark: 'Opera', name: 'opera', hasOwnVersion: true },
  { mark: 'MSIE', name: 'IE' },
  { mark: 'Chrome', name: 'chrome' },
  { mark: 'Safari', name: 'safari', hasOwnVersion: true },
  { mark: 'Firefox', name: 'firefox' },
];

/** What a browser's device id is made of. */
export function detectClient({ appName, appVersion, userAgent, platform: os }: Browser) {
  const known = BROWSERS.find(({ mark }) => userAgent.includes(mark));
  if (!known) return { browser: appName, browserver: String(parseFloat(appVersion)), os };
  const mark = known.hasOwnVersion && userAgent.includes('Version') ? 'Version' : known.mark;
  const [browserver] = userAgent.slice(userAgent.indexOf(mark) + mark.length + 1).split(/[; ]/);
  return { browser: known.name, browserver, os };
}
