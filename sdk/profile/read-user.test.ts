/*
 * Checks how a framework record is evened out: a bare string becomes a list, a list stays flat,
 * and a `null` category vanishes.
 */
import { expect, test } from 'vitest';
import { readUser } from './read-user';

test('a board that the platform has written without a list around it is a list of one', () => {
  const framework = { board: 'State', medium: ['Hindi', 'Urdu'], subject: null };
  const user = readUser({ id: 'asha', framework: framework as never });
  expect(user.framework).toEqual({ board: ['State'], medium: ['Hindi', 'Urdu'] });
});
