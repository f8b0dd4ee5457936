/*
 * Publishes to a handler that unsubscribes itself, one that throws and one that records, and
 * checks who is reached.
 */
import { expect, it, vi } from 'vitest';
import { Events } from './events.service';

it('calls the subscribers of a topic in their order, whatever they do', () => {
  const events = new Events();
  const log = vi.spyOn(console, 'error').mockReturnValue();
  const calls: string[] = [];
  const once = () => {
    calls.push('once');
    events.unsubscribe('tab.change', once);
  };
  events.subscribe('tab.change', once);
  events.subscribe('tab.change', () => {
    throw new Error('broken');
  });
  events.subscribe('tab.change', (payload) => calls.push(`last ${payload}`));

  // `once` leaves during this round, yet nobody after it is skipped, as the round goes on over the
  // old list.
  events.publish('tab.change', '1');
  events.publish('tab.change', '2');
  events.publish('update_header');

  expect(calls).toEqual(['once', 'last 1', 'last 2']);
  log.mockRestore();
});
