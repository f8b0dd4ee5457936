import { createHmac } from 'node:crypto';
import { Reply, type Access, type Call, type Json } from './http';
import { isSignedWith, signToken, tokenPayload } from './tokens';

/** The app's credentials at this platform: the values of the sample build configuration. */
export const APP = { consumer: 'dev-consumer', key: 'dev-key', secret: 'dev-only-not-a-secret' };

export const REALM = '/auth/realms/quorvel/protocol/openid-connect';
/** Where a sign-in ends. Nobody is sent to any other address with his tokens. */
export const RETURN_PATH = '/oauth2callback';

const ACCESS_TOKEN_LIFE = 60 * 60 * 1000;
const REFRESH_TOKEN_LIFE = 30 * 24 * 60 * 60 * 1000;

/** What a secret signs. Each kind has secrets of its own, so that nobody can register for another one's. */
export type Signed = 'consumer' | 'access' | 'refresh' | 'certificate';

/**
 * The gateway's credentials. Nothing is kept for a token that was issued: secrets are derived, so tokens outlive a
 * restart of the server; only what was revoked is remembered.
 */
export class Credentials {
  /** How often the tokens of a consumer or user were revoked; part of the secret that signs them. */
  private readonly revoked = new Map<string, number>();

  revoke(kind: Signed, owner: string): void {
    const key = `${kind} ${owner}`;
    this.revoked.set(key, (this.revoked.get(key) ?? 0) + 1);
  }

  secretOf(kind: Signed, owner: string): string {
    const key = `${kind} ${owner}`;
    return createHmac('sha256', APP.secret)
      .update(`${this.revoked.get(key) ?? 0} ${key}`)
      .digest('hex');
  }

  session(userId: string, now: number): Json {
    const token = (kind: Signed, life: number) =>
      signToken(
        { sub: `f:sample-realm:${userId}`, iat: seconds(now), exp: seconds(now + life) },
        this.secretOf(kind, userId),
      );
    return {
      access_token: token('access', ACCESS_TOKEN_LIFE),
      refresh_token: token('refresh', REFRESH_TOKEN_LIFE),
      expires_in: seconds(ACCESS_TOKEN_LIFE),
      refresh_expires_in: seconds(REFRESH_TOKEN_LIFE),
      token_type: 'bearer',
    };
  }

  /** The user of a valid session token of the given kind, else "". */
  userOf(token: string, kind: 'access' | 'refresh', now: number): string {
    const payload = tokenPayload(token);
    const userId = String(payload?.['sub'] ?? '').split(':')[2] ?? '';
    if (!userId || !(Number(payload?.['exp']) * 1000 > now)) return '';
    return isSignedWith(token, this.secretOf(kind, userId)) ? userId : '';
  }

  /** The reply to a caller who may not pass; undefined when he may. Sets the call's user. */
  check(access: Access, call: Call): Reply | undefined {
    if (access === 'open') return undefined;
    const bearer = call.header('authorization').replace(/^Bearer /, '');
    if (!bearer) return new Reply(403, { message: 'You cannot consume this service' });
    const consumer = String(tokenPayload(bearer)?.['iss'] ?? '');
    if (!consumer || !isSignedWith(bearer, this.secretOf('consumer', consumer))) {
      return new Reply(401, { message: 'Unauthorized' });
    }
    if (access === 'api') return undefined;
    call.userId = this.userOf(call.header('x-authenticated-user-token'), 'access', call.now);
    // Without a `message`: that is how a client tells a stale session from a stale API token.
    return call.userId
      ? undefined
      : new Reply(401, { params: { status: 'failed', err: 'UNAUTHORIZED_USER' }, responseCode: 'UNAUTHORIZED' });
  }
}

const seconds = (ms: number) => Math.floor(ms / 1000);
