/*
 * Checks which plays `EndedPlays` keeps noted as storing them succeeds, fails or is tried again.
 * `leave` writes the note as an earlier session would and returns the object under test with
 * `noted`, which takes the ids from the stored text and not from memory.
 */
import { firstValueFrom } from 'rxjs';
import { expect, test } from 'vitest';
import { MemoryPreferences } from '../api/testing/memory-preferences';
import { HttpClientError, NetworkError, Response } from '../api/types';
import { ContentKeys } from '../preference-keys';
import type { QuorvelTelemetry } from '../telemetry/types';
import { EndedPlays } from './ended-plays';

const play = (id: string) => ({ events: [{ object: { id } } as QuorvelTelemetry.Telemetry] });

async function leave(...ids: string[]) {
  const preferences = new MemoryPreferences();
  await firstValueFrom(preferences.putString(ContentKeys.KEY_ENDED_PLAYS, JSON.stringify(ids.map(play))));
  const noted = () => {
    const plays = JSON.parse(preferences.values.get(ContentKeys.KEY_ENDED_PLAYS)!) as ReturnType<typeof play>[];
    return plays.map(({ events }) => events[0].object?.id);
  };
  return { noted, endedPlays: new EndedPlays(preferences) };
}

test('what the last session has left stays noted until it is stored, whatever ends meanwhile', async () => {
  const { endedPlays, noted } = await leave('a', 'b');
  // Nobody has called `left` yet. `noteUntil` has to read the old note before it writes its own,
  // or `a` and `b` would be overwritten here.
  await endedPlays.noteUntil(async () => undefined, play('at once'));
  expect(noted()).toEqual(['a', 'b']);
  // These very objects must be passed on: plays are kept by identity, and an equal copy would
  // leave the first one noted.
  const [a, b] = await endedPlays.left();
  await endedPlays.noteUntil(async () => undefined, a);
  expect(noted()).toEqual(['b']);
  await endedPlays.noteUntil(async () => undefined, b);
  expect(noted()).toEqual([]);
});

test.each([
  ['stays noted for want of a connection', new NetworkError('offline'), ['a']],
  ['is given up when the platform refuses it', new HttpClientError('unknown', new Response()), []],
  ['is given up when it makes no sense', new TypeError('no text'), []],
])('what can not be stored %s', async (_, error, left) => {
  const { endedPlays, noted } = await leave('a');
  const [a] = await endedPlays.left();
  // The rejection arrives after the note was rewritten, so `noted` can be read right away.
  await expect(endedPlays.noteUntil(() => Promise.reject(error), a)).rejects.toThrow(error);
  expect(noted()).toEqual(left);
});

test('what a course has not got for want of a connection is tried again when somebody waits for it', async () => {
  const { endedPlays, noted } = await leave();
  const course = { userId: 'asha', courseId: 'c', batchId: 'b' };
  // One outcome for each call of the store: the first is used up by `noteUntil`, the second by
  // `settle`.
  const tries = [Promise.reject(new NetworkError('offline')), Promise.resolve()];
  const ended = endedPlays.noteUntil(() => tries.shift()!, { ...play('a'), course });
  await expect(ended).rejects.toThrow('offline');
  expect(endedPlays.lessonsOf('asha')).toMatchObject([{ contentId: 'a', courseId: 'c' }]);
  await endedPlays.settle('asha');
  expect([endedPlays.lessonsOf('asha'), noted()]).toEqual([[], []]);
});
