import type { PlayerEvents } from './events';

export type EventType = Extract<keyof PlayerEvents, string>;

export type Listener<Type extends EventType> = (
  event: { type: Type; target: PlayerEvents[Type]['target'] },
  data: PlayerEvents[Type]['data'],
) => unknown;

interface Registration {
  callback: (event: never, data: never) => unknown;
  scope?: unknown;
}

export class Bus {
  readonly listeners: Record<string, Registration[] | undefined> = Object.create(null);
  /** Told when a listener fails. */
  onFailure = (error: unknown, type: string): void => console.error(`A listener of "${type}" failed`, error);

  /** Listens until the function that it returns is called. */
  on<Type extends EventType>(type: Type, callback: Listener<Type>): () => void {
    const scope = {};
    this.addEventListener(type, callback, scope);
    return () => this.removeEventListener(type, callback, scope);
  }

  /** A callback that is added twice is called twice. */
  addEventListener<Type extends EventType>(type: Type, callback: Listener<Type>, scope?: unknown): void {
    this.listeners[type] = [...(this.listeners[type] ?? []), { callback, scope }];
  }

  removeEventListener<Type extends EventType>(type: Type, callback?: Listener<Type>, scope?: unknown): void {
    this.listeners[type] = this.listeners[type]?.filter(
      (entry) => entry.callback !== callback || entry.scope !== scope,
    );
  }

  /** Whether anybody listens; with a callback, whether that one does. */
  hasEventListener<Type extends EventType>(type: Type, callback?: Listener<Type>, scope?: unknown): boolean {
    return !!this.listeners[type]?.some((entry) => !callback || (entry.callback === callback && entry.scope === scope));
  }

  /** Returns when all who listened at its beginning have run. One that fails doesn't stop the others. */
  dispatch<Type extends EventType>(
    type: Type,
    target?: PlayerEvents[Type]['target'],
    data?: PlayerEvents[Type]['data'],
    onFailure = this.onFailure,
  ): void {
    for (const { callback, scope } of this.listeners[type] ?? []) {
      try {
        Reflect.apply(callback, scope, [{ type, target }, data]);
      } catch (error) {
        onFailure(error, type);
      }
    }
  }

  /** One line for each type that has listeners. */
  getEvents(): string {
    return Object.entries(this.listeners)
      .flatMap(([type, entries]) => (entries?.length ? `${type}: ${entries.length}` : []))
      .join('\n');
  }
}

export const EventBus = new Bus();
