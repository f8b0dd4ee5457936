import { QuorvelSdk } from '@sdk';
import { leaveLoginSite as leave } from '@sdk/auth/login-site';

/** Ends the session that the login site keeps of the user to whom `idToken` was given. */
export function leaveLoginSite(idToken: string | undefined): void {
  const { host, user_authentication } = QuorvelSdk.instance.sdkConfig.apiConfig;
  leave(host, user_authentication, idToken);
}
