/*
 * Checks which fields of an event the decorator fills in, which it overwrites and which it leaves
 * alone. The cases are an event built by the app, a plain record as the player sends it, and the
 * ways in which the producer id is put together.
 */
import { of } from 'rxjs';
import { expect, test } from 'vitest';
import type { SdkConfig } from '../config';
import { TelemetryDecoratorImpl } from './telemetry-decorator-impl';
import { QuorvelTelemetry } from './types';

function decoratorWith(experimentKey?: string, producerUniqueId?: string): TelemetryDecoratorImpl {
  const api_authentication = { producerId: 'prod', producerUniqueId, channelId: 'main' };
  // Without a given key, the experiment service answers with an Observable instead of a string.
  // The decorator must ignore it, as the producer ids without a suffix show.
  return new TelemetryDecoratorImpl(
    { apiConfig: { api_authentication } } as SdkConfig,
    { getDeviceID: () => 'device' } as never,
    { getVersionName: () => '1.2' } as never,
    { getExperimentKey: () => experimentKey ?? of('stored but not held') } as never,
  );
}

test('an event of the app gets all that it lacks', () => {
  const event = new QuorvelTelemetry.Error('E1');
  const ets = event.ets;
  const decorated = decoratorWith().decorate(event, 'user', 'session', 86_400_500, 'main');
  // The event is changed in place and returned, not copied.
  expect(decorated).toBe(event);
  // The round trip through JSON drops undefined fields and class prototypes, leaving what would be
  // stored.
  expect(JSON.parse(JSON.stringify(event))).toEqual({
    ver: '3.0',
    eid: 'ERROR',
    ets: ets + 86_400_500,
    mid: expect.stringMatching(/^[0-9a-f-]{36}$/),
    actor: { id: 'user', type: 'User' },
    context: {
      channel: 'main',
      pdata: { id: 'prod', pid: 'quorvel.android', ver: '1.2' },
      env: 'app',
      sid: 'session',
      did: 'device',
    },
    edata: { err: 'E1' },
  });
});

test('an event of the player keeps what is its own, but not its channel, session and device', () => {
  const cdata = [{ id: 'x', type: 'Source' }];
  const pdata = { id: 'p', pid: 'quorvel.contentplayer', ver: '9' };
  const context = { channel: 'other', env: 'contentplayer', sid: 'old', did: 'old', cdata, pdata };
  const event = { eid: 'ASSESS', ets: 5, mid: 'mid', actor: { id: 'learner', type: 'User' }, context, edata: {} };
  // The channel differs from the configured 'main', hence the expected rollup. The experiment key
  // is appended even to a producer id that the player set itself.
  decoratorWith('exp').decorate(event as never, 'user', 'session', 0, 'tenant');
  expect(event).toEqual({
    eid: 'ASSESS',
    ets: 5,
    mid: 'mid',
    edata: {},
    actor: { id: 'learner', type: 'User' },
    context: {
      channel: 'tenant',
      env: 'contentplayer',
      sid: 'session',
      did: 'device',
      cdata,
      pdata: { id: 'p', pid: 'quorvel.contentplayer-exp', ver: '9' },
      rollup: { l1: 'tenant' },
    },
  });
});

// An empty key adds no suffix, and the configured unique id takes precedence over the default.
test.each([
  [undefined, undefined, 'quorvel.android'],
  ['', 'unique', 'unique'],
  ['k', undefined, 'quorvel.android-k'],
])('experiment key %s and producer id %s make %s', (experimentKey, producerUniqueId, pid) => {
  const context = decoratorWith(experimentKey, producerUniqueId).buildContext('s', 'main', {});
  expect(context.pdata?.pid).toBe(pid);
  expect(context.rollup).toBeUndefined();
});
