/*
 * Checks whom the bus reaches and when, with the console's `debug` and `error` replaced by spies.
 * Subscribers of `events` get what is emitted after they subscribed, while registered observers
 * get nothing until `onInit` is subscribed. The bus emits synchronously, so the tests compare
 * right after `emit` without waiting.
 */
import { concat, EMPTY, NEVER, of, throwError, type Observable } from 'rxjs';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import type { SdkConfig } from '../config';
import { EventsBusServiceImpl } from './events-bus-service-impl';
import { EventNamespace } from './types';

const { DOWNLOADS, TELEMETRY } = EventNamespace;
const event = (type: string) => ({ type, payload: type });

describe('the event bus', () => {
  const debug = vi.spyOn(console, 'debug');
  const failures = vi.spyOn(console, 'error');
  beforeEach(() => {
    debug.mockReturnValue();
    failures.mockReturnValue();
  });
  // Clears the recorded calls too: the spies are shared by all the tests, and one of them counts
  // failures.
  afterEach(() => vi.resetAllMocks());

  const createBus = (debugMode = false) => new EventsBusServiceImpl({ eventsBusConfig: { debugMode } } as SdkConfig);

  it('hands later events to the subscribers of their namespace and of all, before emit returns', () => {
    const bus = createBus();
    const seen: string[] = [];
    bus.emit({ namespace: DOWNLOADS, event: event('missed') });
    bus.events(DOWNLOADS).subscribe(({ type }) => seen.push(`downloads ${type}`));
    bus.events().subscribe(({ type }) => seen.push(`all ${type}`));
    bus.emit({ namespace: TELEMETRY, event: event('save') });
    bus.emit({ namespace: DOWNLOADS, event: event('start') });
    // The event emitted before the subscriptions is lost. For `start`, the subscribers are called
    // in the order in which they subscribed.
    expect(seen).toEqual(['all save', 'downloads start', 'all start']);
  });

  it('calls observers once per event, from the start-up on, whatever became of the earlier events', () => {
    // The ways in which an observer's stream can go; none may keep an observer from its second
    // event.
    const answers: Record<string, () => Observable<unknown>> = {
      'that answers thrice': () => of(1, 2, 3),
      'that answers never': () => NEVER,
      'that only ends': () => EMPTY,
      'that fails': () => throwError(() => new Error('no')),
      'that fails after its answer': () =>
        concat(
          of(1),
          throwError(() => new Error('no')),
        ),
      'that throws': () => {
        throw new Error('no');
      },
    };
    const bus = createBus();
    const observers = Object.values(answers).map((answer) => ({ onEvent: vi.fn(answer) }));
    for (const observer of observers) bus.registerObserver({ namespace: TELEMETRY, observer });
    // Comes before `onInit`, so no observer may see it.
    bus.emit({ namespace: TELEMETRY, event: event('before') });
    bus.onInit().subscribe();
    for (const type of ['one', 'two']) bus.emit({ namespace: TELEMETRY, event: event(type) });
    bus.emit({ namespace: DOWNLOADS, event: event('other') });

    for (const { onEvent } of observers) expect(onEvent.mock.calls).toEqual([[event('one')], [event('two')]]);
    // Two observers, the one that fails and the one that throws, report both events: 2 × 2 = 4.
    // The one that fails after its answer reports nothing, since its stream is dropped at the
    // first value.
    expect(failures).toHaveBeenCalledTimes(4);
    expect(debug).not.toHaveBeenCalled();
  });

  it('writes the events to the debug log when it is told to', () => {
    const bus = createBus(true);
    bus.onInit().subscribe();
    bus.emit({ namespace: DOWNLOADS, event: event('start') });
    expect(debug).toHaveBeenCalledWith('SDK Telemetry Events', { namespace: DOWNLOADS, event: event('start') });
  });
});
