import { JWTUtil } from '../api/jwt-util';

/** The user's id on the platform: the last part of a subject such as "f:realm:id", else the whole subject. */
export function parseUserTokenFromAccessToken(accessToken: string): string {
  const { sub } = JWTUtil.getJWTPayload<{ sub: string }>(accessToken);
  const parts = sub.split(':');
  return parts.length === 3 ? parts[2] : sub;
}
