import { expect, it, vi } from 'vitest';
import { Events } from './events.service';

it('calls the subscribers of a topic in their order, whatever they do', () => {
  const events = new Events();
  const log = vi.spyOn(console, 'error').mockReturnValue();
  const calls: string[] = [];
  const once = () => {
    calls.push('once');
    events.unsubscribe('topic', once);
  };
  events.subscribe('topic', once);
  events.subscribe('topic', () => {
    throw new Error('broken');
  });
  events.subscribe('topic', (payload) => calls.push(`last ${payload}`));

  events.publish('topic', 1);
  events.publish('topic', 2);
  events.publish('other');

  expect(calls).toEqual(['once', 'last 1', 'last 2']);
  log.mockRestore();
});
