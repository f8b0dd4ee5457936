import { Injectable } from '@angular/core';

export type EventHandler = (payload: never) => void;

/** The app-wide topic bus: synchronous, in the order of subscription, without replay. */
@Injectable({ providedIn: 'root' })
export class Events {
  private readonly handlers = new Map<string, EventHandler[]>();

  publish(topic: string, payload?: unknown): void {
    // A copy: a handler may end its own subscription.
    for (const handler of [...(this.handlers.get(topic) ?? [])]) {
      try {
        handler(payload as never);
      } catch (error) {
        console.error(`A handler of "${topic}" failed`, error);
      }
    }
  }

  subscribe(topic: string, handler: EventHandler): void {
    this.handlers.set(topic, [...(this.handlers.get(topic) ?? []), handler]);
  }

  /** Ends the subscription of this handler alone. */
  unsubscribe(topic: string, handler: EventHandler): void {
    this.handlers.set(
      topic,
      (this.handlers.get(topic) ?? []).filter((other) => other !== handler),
    );
  }
}
