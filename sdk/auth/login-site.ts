import { mayOpenWindow, openBrowser } from '@platform/browser';
import { RETURN_PATH } from '@platform/browser/return';
import type { SdkConfig } from '../config';
import { CLIENT_ID } from './code-request';

/** A page of another origin doesn't tell when it has loaded. */
const PATIENCE = 10_000;

/**
 * Ends the session that the login site at `host` keeps in its cookies. After a tap that works on every site, in a window that
 * closes itself. Otherwise it happens out of sight, where a site may forbid frames, or ask a question that nobody sees: with
 * the `idToken` of the sign-in it needn't ask.
 */
export function leaveLoginSite(
  host: string,
  { authUrl, redirectUrl }: SdkConfig['apiConfig']['user_authentication'],
  idToken: string | undefined,
): void {
  const address = `${host}${authUrl}/logout?${logoutQuery(redirectUrl, idToken)}`;
  if (mayOpenWindow()) return void openBrowser(address, '_system');
  const page = openBrowser(address, '_blank', 'hidden=yes');
  page.onLoadStart((url) => {
    if (new URL(url).pathname === RETURN_PATH) page.close();
  });
  setTimeout(() => page.close(), PATIENCE);
}

/** A server that gives id tokens knows the standard's parameters. The others know `redirect_uri`, which some of the former refuse. */
function logoutQuery(redirectUrl: string, idToken: string | undefined): string {
  const params: Record<string, string> = idToken
    ? { client_id: CLIENT_ID, id_token_hint: idToken, post_logout_redirect_uri: redirectUrl }
    : { redirect_uri: redirectUrl };
  return new URLSearchParams(params).toString();
}
