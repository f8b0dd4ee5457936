/*
 * Checks that the major version is read from Chromium's user agent, while another make, here
 * Firefox, gets 999 and so can't pass for an old one.
 */
import { expect, test, vi } from 'vitest';
import { getCurrentWebViewPackageInfo } from './index';

test.each([
  [
    'Mozilla/5.0 (Linux; Android 9) AppleWebKit/537.36 (KHTML, like Gecko) Chrome/66.0.3359.158 Mobile Safari/537.36',
    66,
  ],
  ['Mozilla/5.0 (Android 14; Mobile; rv:109.0) Gecko/118.0 Firefox/118.0', 999],
])('only Chromium can be too old: %s', async (userAgent, major) => {
  vi.spyOn(navigator, 'userAgent', 'get').mockReturnValue(userAgent);
  expect(parseInt((await getCurrentWebViewPackageInfo()).versionName)).toBe(major);
});
