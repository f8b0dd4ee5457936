/*
 * Runs PlayerTelemetry against the real event bus and checks what it sends in version 3 and what
 * it records in the older formats. Nearly all tests begin with started(), which opens a play, so
 * the first event sent is its START and the tests often slice it off. Clocks, timers and the
 * native bridge are replaced where a test needs them and put back afterwards.
 */
import { describe, expect, it, onTestFinished, vi } from 'vitest';
import { EventBus } from '../core/event-bus';
import type { SentEvent } from '../testing/play';
import { InActiveEvent } from './telemetry-event';
import { PlayerTelemetry } from './telemetry-service';

const GAME = { id: 'do_1', ver: '1' };

/**
 * Opens a play and gives three views of it: the service, the parsed events from the bus, and the
 * names of the older records. Its eventDispatcher does nothing, so older events don't reach the
 * bus and `sent` holds those of version 3 alone.
 */
async function started(version = '3.0', cdata = [{ id: 'offline', type: 'PlayerLaunch' }]) {
  const sent: SentEvent[] = [];
  // The listener goes when the test finishes, or it would go on collecting the events of later
  // tests.
  onTestFinished(EventBus.on('telemetryEvent', ({ target }) => sent.push(JSON.parse(target as string))));
  const service = Object.assign(new PlayerTelemetry(), { _version: version, eventDispatcher: () => undefined });
  await service.init(GAME, { uid: 'asha' }, cdata, { mode: 'play', env: 'x' });
  service.start(GAME.id, 1, { duration: 1.236 });
  return { service, sent, legacy: () => service._data.map(({ name }) => name) };
}

describe('sessions', () => {
  it('opens one for a content, ends it once at the exit, and is silent afterwards', async () => {
    const { service, sent } = await started();
    // While a play is open, a second start is refused and sends nothing.
    expect(service.start(GAME.id, 1, {})).toBeInstanceOf(InActiveEvent);
    // The steady clock jumps 90 seconds ahead for the exit. The expected duration allows almost 5
    // seconds either way, for the time the test itself takes.
    const later = vi.spyOn(performance, 'now').mockReturnValue(performance.now() + 90_000);
    service.exit('last');
    later.mockRestore();
    service.end({});
    service.interact('TOUCH', 'late');
    expect(sent.map(({ eid, edata }) => [eid, edata])).toEqual([
      ['START', { type: 'content', mode: 'play', duration: 1.24 }],
      [
        'END',
        {
          type: 'content',
          mode: 'play',
          pageid: 'last',
          summary: [{ progress: 50 }],
          duration: expect.closeTo(90, -1),
        },
      ],
    ]);
  });

  it('counts the time of a play and of a question also when the phone sets its clock back meanwhile', async () => {
    const { service, sent } = await started();
    const question = service.assess('q1');
    // The question and the play both began before the wall clock went back an hour. Durations
    // taken from it would come out near -3600 instead of 0.
    const hourBack = vi.spyOn(Date, 'now').mockReturnValue(Date.now() - 3_600_000);
    service.assessEnd(question, { pass: true });
    service.end({});
    hourBack.mockRestore();
    const durations = sent.slice(1).map(({ eid, edata }) => [eid, Math.round(edata['duration'] as number)]);
    expect(durations).toEqual([
      ['ASSESS', 0],
      ['END', 0],
    ]);
  });

  it('gives each start a play session of its own, and the user of that moment', async () => {
    const { service, sent } = await started();
    service.end({ progress: 20 });
    service.setUser({ uid: 'ravi' }, 'stage');
    service.start(GAME.id, 1, {});
    // A user set between two plays shows only from the next START on, because a version 3
    // configuration holds until then.
    expect(sent.map(({ actor }) => actor.id)).toEqual(['asha', 'asha', 'asha', 'ravi']);
    // Index 3 is the START of the second play. Its correlation data keeps the launch entry, while
    // the play session gets a new id.
    const [first, second] = [sent[0], sent[3]].map(({ context }) => context.cdata);
    expect(second.map(({ type }) => type)).toEqual(['PlayerLaunch', 'PlaySession']);
    expect(second[1].id).toMatch(/^[0-9a-f]{32}$/);
    expect(second[1].id).not.toBe(first[1].id);
  });

  it("makes each play of a course's exam an attempt of its own, the first one that of the app", async () => {
    const { service, sent } = await started('3.0', [{ id: 'from-app', type: 'AttemptId' }]);
    // Each round answers one question and opens the next play, so three attempts are compared. The
    // play opened last has no question and adds nothing to them.
    for (let round = 0; round < 3; round++) {
      service.assessEnd(service.assess('q1'), { pass: true });
      service.end({});
      service.start(GAME.id, 1, {});
    }
    const attempts = sent.filter(({ eid }) => eid === 'ASSESS').map(({ context }) => context.cdata[0]);
    expect(attempts[0]).toEqual({ id: 'from-app', type: 'AttemptId' });
    // Three different ids mean that the later attempts repeat neither the app's id nor each
    // other's.
    expect(new Set(attempts.map(({ id }) => id)).size).toBe(3);
  });

  it.each([
    [undefined, 'Game data is empty.'],
    [{ id: 'do_1', ver: '' }, 'Invalid game data.'],
  ])('stays inactive with the game %o', async (game, reason) => {
    const service = new PlayerTelemetry();
    // A refused init leaves the service usable but silent: calls still answer with an object that
    // can be chained.
    await expect(service.init(game, {})).rejects.toThrow(reason);
    expect(service.interact('TOUCH', 'x')).toBeInstanceOf(InActiveEvent);
  });
});

it('closes the whole app after an error, once the last events have had time to be stored', async () => {
  const exitApp = vi.fn();
  Object.assign(window, { nativeBridge: { exitApp } });
  vi.spyOn(console, 'error').mockReturnValue();
  const { service } = await started();
  // With fake timers the five seconds pass at once, and the two steps pin the moment: not yet at
  // 4999 ms, but at 5000 ms.
  vi.useFakeTimers();
  onTestFinished(() => {
    vi.useRealTimers();
    Reflect.deleteProperty(window, 'nativeBridge');
  });
  service.exitWithError(new Error('lost'));
  vi.advanceTimersByTime(4999);
  expect(exitApp).not.toHaveBeenCalled();
  vi.advanceTimersByTime(1);
  expect(exitApp).toHaveBeenCalledOnce();
});

describe('events', () => {
  // Each row holds a label, the call, the version 3 events expected after START, and the names of
  // the older records. Events are compared in part, but their number must fit, so an empty list
  // means that nothing was sent. The drag shows that stage 0 is reported as "0" and not taken for
  // a missing stage.
  it.each<[string, (service: PlayerTelemetry) => unknown, object[], string[]]>([
    ['a drag', (s) => s.interact('DRAG', 'x', '', { stageId: 0 }), [{ eid: 'INTERACT', edata: { pageid: '0' } }], []],
    [
      'an answer typed in',
      (s) => s.interact('TOUCH', 'x', '', { optionTag: 'FTB', itemId: 'q1' }, 'PE_INTERACT'),
      [{ eid: 'RESPONSE', edata: { type: 'INPUT', target: { id: 'q1' } } }, { eid: 'INTERACT' }],
      ['OE_ITEM_RESPONSE', 'PE_INTERACT'],
    ],
    [
      'a step to the same stage',
      (s) => s.navigate('a', 'a'),
      [{ eid: 'IMPRESSION', edata: { uri: 'a', duration: 0 } }],
      [],
    ],
    ['a step to another', (s) => s.navigate('a', 'b'), [{ edata: { pageid: 'b', type: 'workflow' } }], ['OE_NAVIGATE']],
    ['a step from nowhere', (s) => s.navigate(undefined, 'b'), [], []],
    ['an answer without its question', (s) => s.assessEnd(s.assess(''), { pass: true }), [], []],
  ])('%s', async (_, raise, events, records) => {
    const { service, sent, legacy } = await started();
    raise(service);
    expect(sent.slice(1)).toMatchObject(events);
    expect(legacy()).toEqual(records);
  });

  // The rows give the result, then the expected pass and score. Without a score, the text "Yes"
  // counts 1 but the boolean true counts 0. A score given as text arrives as a number.
  it.each([
    [{ pass: 'Yes' }, 'Yes', 1],
    [{ pass: true }, 'Yes', 0],
    [{ pass: false, score: 0.5 }, 'No', 0.5],
    [{ pass: true, score: '0.5' as never }, 'Yes', 0.5],
  ])('reports the result %o', async (result, pass, score) => {
    const { service, sent } = await started();
    // The description of 300 characters must arrive cut to 140.
    service.assessEnd(service.assess('q1', 'Science', 'EASY', { maxscore: 2 }), { ...result, qdesc: 'x'.repeat(300) });
    expect(sent[1].edata).toMatchObject({ pass, score, item: { id: 'q1', maxscore: 2, desc: 'x'.repeat(140) } });
  });

  it('tells of a part that fails again and again only so often in a play', async () => {
    const { service, sent } = await started();
    // A thousand equal errors stand for a part that fails in a loop. 100 of them get through in
    // each play, and a new start opens the count again, hence 200 in total.
    const fail = () => Array.from({ length: 1000 }, () => service.error({ err: 'No such element' }));
    fail();
    expect(sent.filter(({ eid }) => eid === 'ERROR')).toHaveLength(100);
    service.end({});
    service.start(GAME.id, 1, {});
    fail();
    expect(sent.filter(({ eid }) => eid === 'ERROR')).toHaveLength(200);
  });

  it('adds correlation entries to one interaction only', async () => {
    const { service, sent } = await started();
    // Entries passed with one call come before those of the session. The second call, without any,
    // must begin with PlayerLaunch again, which shows that the first left nothing behind.
    service.interact('TOUCH', '', '', {}, '', { context: { cdata: [{ id: '720', type: 'Resolution' }] } });
    service.interact('TOUCH', '');
    expect(sent.slice(1).map(({ context }) => context.cdata[0].type)).toEqual(['Resolution', 'PlayerLaunch']);
  });

  it('keeps to the types and the clock of version 1', async () => {
    const { service } = await started('1.0');
    // Starting a second early leaves room for a stamp without milliseconds, which could otherwise
    // seem older than the call.
    const before = Date.now() - 1000;
    // PINCH is reported as OTHER, with the given type kept in ext. Without an instance the test
    // fails here instead of passing unchecked.
    const { event } = service.instance?.interact('PINCH', 'x', { stageId: 's' }) ?? expect.unreachable();
    expect(event.edata).toMatchObject({ eks: { type: 'OTHER' }, ext: { type: 'PINCH', stageid: 's' } });
    expect(event['ts']).toMatch(/\+05:30$/);
    // Parsing takes the offset into account, so a local time written with the wrong offset would
    // miss the one-minute window by hours.
    expect(Date.parse(event['ts'] as string) - before).toSatisfy((late: number) => late >= 0 && late < 60_000);
  });
});
