/*
 * Puts made-up connections on the navigator and checks which ones count as Wi-Fi.
 */
import { afterEach, expect, test } from 'vitest';
import { connectionType, countsAsWifi } from '.';

// The made-up property hides the browser's own, which sits on the prototype; deleting it uncovers
// that again.
afterEach(() => Reflect.deleteProperty(navigator, 'connection'));

test.each([
  [undefined, true],
  [{ effectiveType: '4g' }, true],
  [{ effectiveType: '4g', saveData: true }, false],
  [{ type: 'wifi', saveData: true }, true],
  [{ type: 'cellular' }, false],
])('the connection %j counts as Wi-Fi: %s', (connection, expected) => {
  Object.defineProperty(navigator, 'connection', { value: connection, configurable: true });
  expect(countsAsWifi(connectionType())).toBe(expected);
});
