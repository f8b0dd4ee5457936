/*
 * Hands out credentials: a new installation trades a token signed with the app's secret for a
 * secret that belongs to its own key, and a refresh token is traded for a new session. Nothing is
 * stored here; both routes rely on `credentials`.
 */
import { APP, type Credentials } from '../access';
import { Refusal, Reply, type Route } from '../http';
import { isSignedWith, tokenPayload } from '../tokens';

/** Registration of installations, and renewal of user sessions. */
export const gatewayRoutes = (credentials: Credentials): Route[] => [
  [
    'POST /api/api-manager/v1/consumer/:consumer/credential/register',
    'open',
    (call) => {
      const token = call.header('authorization').replace(/^Bearer /, '');
      // The consumer in the address, the issuer in the token and the signature must all fit, or
      // the answer is 401.
      const isApp =
        call.params['consumer'] === APP.consumer &&
        tokenPayload(token)?.['iss'] === APP.key &&
        isSignedWith(token, APP.secret);
      if (!isApp) return new Reply(401, { message: 'Unauthorized' });
      const key = String(call.request['key'] ?? '');
      if (!key) throw new Refusal(400, 'INVALID_REQUEST', 'The consumer key is missing.');
      return { key, secret: credentials.secretOf('consumer', key) };
    },
  ],
  [
    'POST /auth/v1/refresh/token',
    'api',
    (call) => {
      const userId = credentials.userOf(String(call.json['refresh_token'] ?? ''), 'refresh', call.now);
      if (!userId) throw new Refusal(400, 'INVALID_GRANT', 'The refresh token is not valid any more.');
      return credentials.session(userId, call.now);
    },
  ],
];
