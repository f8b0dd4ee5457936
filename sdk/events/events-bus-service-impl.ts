/*
 * Passes events through one subject to two kinds of listeners. Those of `events` subscribe for
 * themselves, while registered observers are served by the subscription to `onInit`. Nothing is
 * replayed, so an event that is emitted too early is missed.
 */
import { defer, filter, map, Subject, take, tap, type Observable } from 'rxjs';
import type { SdkConfig } from '../config';
import type { EventNamespace, EventsBusEvent, EventsBusService, ObserverRegistration, SdkEvent } from './types';

export class EventsBusServiceImpl implements EventsBusService {
  private readonly envelopes = new Subject<SdkEvent>();
  private readonly registrations: ObserverRegistration[] = [];

  constructor(private readonly sdkConfig: SdkConfig) {}

  events<E extends EventsBusEvent>(namespace?: EventNamespace): Observable<E> {
    return this.envelopes.pipe(
      filter((envelope) => !namespace || envelope.namespace === namespace),
      map((envelope) => envelope.event as E),
    );
  }

  emit({ namespace, event }: SdkEvent): void {
    this.envelopes.next({ namespace, event });
  }

  registerObserver({ namespace, observer }: ObserverRegistration): void {
    this.registrations.push({ namespace, observer });
  }

  onInit(): Observable<undefined> {
    // Must be subscribed once: a second subscription would call each observer twice per event.
    return this.envelopes.pipe(
      tap((envelope) => this.deliver(envelope)),
      map(() => undefined),
    );
  }

  /** Doesn't wait for the observers, whose handling of successive events may overlap. */
  private deliver(envelope: SdkEvent): void {
    if (this.sdkConfig.eventsBusConfig.debugMode) console.debug('SDK Telemetry Events', envelope);
    for (const registration of this.registrations) {
      if (registration.namespace !== envelope.namespace) continue;
      // `defer` turns an exception thrown by `onEvent` into a failure of the stream. The error
      // handler then logs it, and the loop goes on to the next observer.
      defer(() => registration.observer.onEvent(envelope.event))
        .pipe(take(1))
        .subscribe({ error: (error) => console.error('Error: ', error, 'EventObserver: ', registration) });
    }
  }
}
