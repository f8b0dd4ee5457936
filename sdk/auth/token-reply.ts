import { incomplete, refusal } from './sign-in-faults';
import { SignInError, type OAuthSession } from './types';
import { parseUserTokenFromAccessToken } from './user-token';

/** What the end of a sign-in brings: tokens, or the reason why there are none. */
export interface Tokens {
  access_token?: string;
  refresh_token?: string;
  id_token?: string;
  /** In the words of the platform. */
  error_message?: string;
  /** In those of the standard. */
  error?: string;
}

/** Fails with `SignInError` when the tokens are no session: then nobody could use the app with them for long. */
export function toSession({ access_token, refresh_token, id_token, error_message, error }: Tokens): OAuthSession {
  if (!access_token) throw error && !error_message ? refusal(error) : new SignInError(error_message || 'Server Error');
  const userToken = userTokenOf(access_token);
  if (refresh_token && userToken) return { access_token, refresh_token, userToken, ...(id_token && { id_token }) };
  throw incomplete([...(refresh_token ? [] : ['refresh_token']), ...(userToken ? [] : ['access_token (JWT, sub)'])]);
}

/** Nothing for a token that only its server can read. */
function userTokenOf(accessToken: string): string | undefined {
  try {
    return parseUserTokenFromAccessToken(accessToken);
  } catch {
    return undefined;
  }
}
