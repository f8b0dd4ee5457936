import { EventBus } from '../core/event-bus';

type Listener = (event: never) => unknown;

/** Listeners by event type. `Events` maps each type to what its listeners are given. */
export class Emitter<Events> {
  private readonly listeners = new Map<keyof Events, readonly Listener[]>();

  /** Listens until the function that it returns is called. */
  on<Type extends keyof Events>(type: Type, listener: (event: Events[Type]) => unknown): () => void {
    this.listeners.set(type, [...(this.listeners.get(type) ?? []), listener]);
    return () => this.off(type, listener);
  }

  once<Type extends keyof Events>(type: Type, listener: (event: Events[Type]) => unknown): () => void {
    const off = this.on(type, (event) => {
      off();
      listener(event);
    });
    return off;
  }

  /** Removes one listener, or all of the type. */
  off<Type extends keyof Events>(type: Type, listener?: (event: Events[Type]) => unknown): void {
    this.listeners.set(type, (listener && this.listeners.get(type)?.filter((other) => other !== listener)) ?? []);
  }

  hasListener(type: keyof Events): boolean {
    return !!this.listeners.get(type)?.length;
  }

  /** Tells those who listened when it began, in their order. One that fails doesn't stop the others. */
  dispatch<Type extends keyof Events>(type: Type, ...[event]: Events[Type] extends void ? [] : [Events[Type]]): void {
    for (const listener of this.listeners.get(type) ?? []) {
      try {
        listener(event as never);
      } catch (error) {
        EventBus.onFailure(error, String(type));
      }
    }
  }

  protected removeAllListeners(): void {
    this.listeners.clear();
  }
}
