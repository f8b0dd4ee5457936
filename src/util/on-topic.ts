import { DestroyRef, inject } from '@angular/core';
import { Events } from '@src/services/events.service';

/** Hears a topic of the app's bus for as long as the component lives. Call it while the component is created. */
export function onTopic<Payload>(topic: string, handler: (payload: Payload) => void): void {
  const events = inject(Events);
  events.subscribe(topic, handler);
  inject(DestroyRef).onDestroy(() => events.unsubscribe(topic, handler));
}
