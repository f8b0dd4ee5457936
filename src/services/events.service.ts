import { Injectable } from '@angular/core';
import type { Topic, TopicHandler, Topics } from './topics';

type Payload<T extends Topic> = void extends Topics[T] ? [payload?: Topics[T]] : [payload: Topics[T]];

/** The app-wide topic bus: synchronous, in the order of subscription, without replay. */
@Injectable({ providedIn: 'root' })
export class Events {
  private readonly handlers = new Map<Topic, ((payload: never) => unknown)[]>();

  publish<T extends Topic>(topic: T, ...[payload]: Payload<T>): void {
    for (const handler of this.handlers.get(topic) ?? []) {
      try {
        handler(payload as never);
      } catch (error) {
        console.error(`A handler of "${topic}" failed`, error);
      }
    }
  }

  /** Answers what ends the subscription. Screens use `onTopic` or `whileShown`, which do that for them. */
  subscribe<T extends Topic>(topic: T, handler: TopicHandler<T>): () => void {
    // The lists are replaced, never changed: a handler may end its subscription while it is called.
    this.handlers.set(topic, [...(this.handlers.get(topic) ?? []), handler]);
    return () => this.unsubscribe(topic, handler);
  }

  /** Ends the subscription of this handler alone. */
  unsubscribe<T extends Topic>(topic: T, handler: TopicHandler<T>): void {
    this.handlers.set(
      topic,
      (this.handlers.get(topic) ?? []).filter((other) => other !== handler),
    );
  }
}
