/*
 * Shows with a small counter that `onDemand` makes its object late, shares it between calls and
 * recovers from a failed start.
 */
import { expect, it, vi } from 'vitest';
import { onDemand } from './on-demand';

class Counter {
  private count = 0;
  async add(step: number) {
    return (this.count += step);
  }
}

it('makes one object, at the first call, and hands it the calls in their order', async () => {
  const create = vi.fn(async () => new Counter());
  const counter = onDemand('add', create);
  expect(create).not.toHaveBeenCalled();
  // Both calls come before the object exists. They wait for the same one, so the count goes to 1,
  // then to 1 + 10 = 11.
  expect(await Promise.all([counter.add(1), counter.add(10)])).toEqual([1, 11]);
  expect(await counter.add(100)).toBe(111);
});

it('fails the call when the object cannot be made, and asks again at the next', async () => {
  const create = vi.fn(async () => new Counter()).mockRejectedValueOnce(new Error('No connection'));
  const counter = onDemand('add', create);
  await expect(counter.add(1)).rejects.toThrow('No connection');
  // 2, not 3: the failed call never reached a counter.
  expect(await counter.add(2)).toBe(2);
});
