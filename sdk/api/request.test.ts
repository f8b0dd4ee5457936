/*
 * Checks that the builder rejects incomplete requests and that built requests share no headers.
 */
import { expect, it } from 'vitest';
import { HttpRequestType, Request, RequestBuildError } from './types';

// The first builder lacks both values, and the path is reported because it is checked first. An
// empty path counts as missing.
it.each([
  ['withPath() is required', new Request.Builder()],
  ['withPath() is required', new Request.Builder().withPath('').withType(HttpRequestType.GET)],
  ['withType() is required', new Request.Builder().withPath('/a')],
])('refuses an incomplete request: %s', (message, builder) => {
  expect(() => builder.build()).toThrow(new RequestBuildError(message));
});

it('keeps the headers of one request from those of others', () => {
  const shared = { Accept: 'text/plain' };
  const build = () => new Request.Builder().withPath('/a').withType(HttpRequestType.GET).withHeaders(shared).build();
  // Writes a header as an authenticator does. It would show up in the next request if
  // `withHeaders` kept the given object instead of copying it.
  build().headers['Authorization'] = 'Bearer secret';
  expect(build().headers).toEqual({ Accept: 'text/plain' });
});
