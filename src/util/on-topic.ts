import { DestroyRef, inject } from '@angular/core';
import { Events } from '@src/services/events.service';
import type { Topic, TopicHandler } from '@src/services/topics';

/** Hears a topic of the app's bus for as long as the component lives. Call it while the component is created. */
export function onTopic<T extends Topic>(topic: T, handler: TopicHandler<T>): void {
  inject(DestroyRef).onDestroy(inject(Events).subscribe(topic, handler));
}
