/*
 * Checks that a circle is reported by its members alone, without the service that merely leads
 * into it.
 */
import { expect, test } from 'vitest';
import { Container, Token } from './container';

const [A, B, C] = ['A', 'B', 'C'].map((name) => new Token<unknown>(name));

test('services that need each other are named, and only they', () => {
  const container = new Container();
  container.bind(A, (services) => services.get(B));
  container.bind(B, (services) => services.get(C));
  container.bind(C, (services) => services.get(B));
  expect(() => container.get(A)).toThrow('Services in a circle: B → C → B');

  // The failed request has stored no instance and left nothing unfinished, so the same container
  // can be asked again.
  container.bindValue(C, 'mended');
  expect(container.get(A)).toBe('mended');
});
