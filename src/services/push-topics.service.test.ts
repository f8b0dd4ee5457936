/*
 * Checks how the device moves from its old push topics to those of the current profile and
 * location. Push messaging is replaced by spies that write each call to `calls`, in order, and the
 * preferences are kept in memory. As follow() returns nothing to wait for, the tests poll for the
 * last effect of a change before they check the rest.
 */
import { TestBed } from '@angular/core/testing';
import { pushMessaging } from '@platform/push';
import type { Profile } from '@sdk';
import { MemoryPreferences } from '@sdk/api/testing/memory-preferences';
import { PreferenceKey } from '@src/app/constants';
import { PROFILE_SERVICE, SHARED_PREFERENCES } from '@src/config/sdk-tokens';
import { of } from 'rxjs';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { PushTopicsService } from './push-topics.service';

const profile = {
  uid: 'user-1',
  board: ['b1', 'b2'],
  medium: ['english', 'telugu'],
  serverProfile: { id: 'user-1', phone: '999' },
} as Profile;
/**
 * Only the first board counts, so `b2` is missing; then come all media, the state and the
 * district, in the order in which they are joined.
 */
const topics = ['b1', 'english', 'telugu', 'State', 'District'];

let preferences: MemoryPreferences;
let calls: string[];
const record = (name: 'subscribe' | 'unsubscribe', fails = 0) =>
  vi.spyOn(pushMessaging, name).mockImplementation(async (names) => {
    calls.push(`${name} ${names}`);
    // The first `fails` calls are refused and later ones succeed. Each is noted before that, so
    // refused calls are in `calls` too.
    if (fails-- > 0) throw new Error('no connection');
  });

beforeEach(() => {
  calls = [];
  preferences = new MemoryPreferences();
  preferences.values.set(PreferenceKey.DEVICE_LOCATION, '{"state": "State", "district": "District"}');
  TestBed.configureTestingModule({
    providers: [
      { provide: SHARED_PREFERENCES, useValue: preferences },
      { provide: PROFILE_SERVICE, useValue: { getActiveSessionProfile: () => of(profile) } },
    ],
  });
});
afterEach(() => vi.restoreAllMocks());

// With nothing stored, reading the old topics fails before unsubscribe is reached. In the last
// case unsubscribe itself fails. Both ways lead to a single subscribe.
it.each([
  ['for the first time', undefined, 0, [`subscribe ${topics}`]],
  ['in place of the old ones', '["b2","hindi"]', 0, ['unsubscribe b2,hindi', `subscribe ${topics}`]],
  ['though the old ones stay', '["b2"]', 1, ['unsubscribe b2', `subscribe ${topics}`]],
])('follows the topics %s', async (_, stored, failures, expected) => {
  record('unsubscribe', failures);
  record('subscribe');
  if (stored) preferences.values.set(PreferenceKey.SUBSCRIBE_TOPICS, stored);
  TestBed.inject(PushTopicsService).follow();
  // The topics are written last, so the profile checked below is stored by then.
  await vi.waitFor(() => expect(preferences.values.get(PreferenceKey.SUBSCRIBE_TOPICS)).toBe(JSON.stringify(topics)));
  expect(calls).toEqual(expected);
  expect(preferences.values.get(PreferenceKey.CURRENT_USER_PROFILE)).not.toContain('999');
});

it('keeps the stored topics when the new ones are refused', async () => {
  const log = vi.spyOn(console, 'error').mockReturnValue();
  record('unsubscribe');
  record('subscribe', 2);
  preferences.values.set(PreferenceKey.SUBSCRIBE_TOPICS, '["b2"]');
  TestBed.inject(PushTopicsService).follow();
  await vi.waitFor(() => expect(log).toHaveBeenCalled());
  // One unsubscribe and two subscribes: the second is the retry in catch(). As that fails too,
  // neither write is reached, and the next change can still leave `b2`.
  expect(calls).toHaveLength(3);
  expect(preferences.values.get(PreferenceKey.SUBSCRIBE_TOPICS)).toBe('["b2"]');
});

it('leaves what a change that is still under way has subscribed to', async () => {
  record('unsubscribe');
  let arrive!: () => void;
  const slow = new Promise<void>((resolve) => (arrive = resolve));
  record('subscribe').mockImplementationOnce((names) => {
    calls.push(`subscribe ${names}`);
    return slow;
  });
  const service = TestBed.inject(PushTopicsService);
  service.follow();
  // The first change has read its location by now, so the new one below affects only the second.
  // That one must wait its turn: only when the first has stored its topics can it find and leave
  // them, `District` included.
  await vi.waitFor(() => expect(calls).toHaveLength(1));
  preferences.values.set(PreferenceKey.DEVICE_LOCATION, '{"state": "Other"}');
  service.follow();
  arrive();
  const others = ['b1', 'english', 'telugu', 'Other'];
  await vi.waitFor(() =>
    expect(calls).toEqual([`subscribe ${topics}`, `unsubscribe ${topics}`, `subscribe ${others}`]),
  );
});
