import { openBrowser } from '@platform/browser';
import { QuorvelSdk } from '@sdk';

/** A page of another origin doesn't tell when it has loaded. */
const PATIENCE = 10_000;

/** Ends the session that the login site keeps in its cookies, out of sight. */
export function leaveLoginSite(): void {
  const { host, user_authentication } = QuorvelSdk.instance.sdkConfig.apiConfig;
  const query = new URLSearchParams({ redirect_uri: user_authentication.redirectUrl });
  const page = openBrowser(`${host}${user_authentication.authUrl}/logout?${query}`, '_blank', 'hidden=yes');
  page.onLoadStart(() => page.close());
  setTimeout(() => page.close(), PATIENCE);
}
