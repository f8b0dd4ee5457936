/*
 * Pins down the token format with one known token, compared part by part, and with a round trip
 * through writing and reading.
 */
import { expect, it } from 'vitest';
import { JWTUtil } from './jwt-util';

it('signs tokens as every HS256 library does', () => {
  // A published example, checked against another implementation.
  expect(
    JWTUtil.createJWToken({ sub: '1234567890', name: 'John Doe', iat: 1516239022 }, 'your-256-bit-secret').split('.'),
  ).toEqual([
    'eyJhbGciOiJIUzI1NiIsInR5cCI6IkpXVCJ9',
    'eyJzdWIiOiIxMjM0NTY3ODkwIiwibmFtZSI6IkpvaG4gRG9lIiwiaWF0IjoxNTE2MjM5MDIyfQ',
    'SflKxwRJSMeKKF2QT4fwpMeJf36POk6yJV_adQssw5c',
  ]);
});

it('reads the payload of a token, whatever its letters', () => {
  // The letters take two, three and four bytes in UTF-8. ">>>" and "???" start at byte 36 of the
  // JSON, a multiple of three, and become "Pj4+" and "Pz8/", so both replaced characters occur.
  const payload = { name: 'देव ü 😀', text: '>>>???' };
  expect(JWTUtil.getJWTPayload(JWTUtil.createJWToken(payload, 'secret'))).toEqual(payload);
});
