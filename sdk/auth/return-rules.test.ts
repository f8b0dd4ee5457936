/*
 * Checks how captureFrom picks a return rule for a page's address and what it takes out of the
 * query. A table tries one rule at a time against near misses; a last case puts three rules in a
 * row, where order decides.
 */
import { describe, expect, it } from 'vitest';
import { captureFrom } from './return-rules';
import type { WebviewParamRule } from './types';

const rule = (type: string, params: WebviewParamRule[]) => ({
  type,
  when: { host: 'https://a.example', path: '/done', params },
});
const code = { key: 'code', resolveTo: 'code' };

describe('a page that ends a sign-in', () => {
  // Origin and path are compared whole, so another scheme, port, host ending or a trailing slash
  // is no match. A bare `code=` counts as present. about:blank parses, with the origin "null", so
  // it answers nothing instead of throwing.
  it.each<[string, WebviewParamRule, boolean]>([
    ['https://a.example/done?code=1', code, true],
    ['https://a.example/done?code=', code, true],
    ['https://a.example/done?id=1', code, false],
    ['http://a.example/done?code=1', code, false],
    ['https://a.example:8443/done?code=1', code, false],
    ['https://a.example.org/done?code=1', code, false],
    ['https://a.example/done/?code=1', code, false],
    ['https://a.example/done?code=12', { ...code, match: '12' }, true],
    ['https://a.example/done?code=123', { ...code, match: '12' }, false],
    ['https://a.example/done?id=1', { ...code, exists: 'false' }, true],
    ['https://a.example/done?code=1', { ...code, exists: 'false' }, false],
    ['about:blank', code, false],
  ])('%s for %o: %s', (address, param, matches) => {
    expect(!!captureFrom(address, [rule('password', [param])])).toBe(matches);
  });

  it('is told by the first rule that it fulfils, with its values under their names', () => {
    const rules = [
      rule('state', [{ key: 'id', resolveTo: 'id' }]),
      rule('google', [
        { key: 'googleRedirectUrl', resolveTo: 'target' },
        { key: 'automerge', resolveTo: 'merge', exists: 'false' },
      ]),
      rule('password', []),
    ];
    // The first rule misses its id; the last, without parameters, would match too but comes too
    // late. Of the repeated `a`, the later value wins.
    const address = 'https://a.example/done?googleRedirectUrl=https%3A%2F%2Fb.example%2F%3Fx%3D1&a=1&a=2&b=%20';
    expect(captureFrom(address, rules)).toEqual({
      rule: rules[1],
      captured: { target: 'https://b.example/?x=1', merge: '' },
      extras: { a: '2', b: ' ' },
    });
  });
});
