/** Names a service of the container and its type. Two tokens of one name are the same token. */
export class Token<T> {
  declare private readonly type: T;
  constructor(readonly name: string) {}
}

/** Holds one instance of each service, made when it is first asked for. */
export class Container {
  private readonly factories = new Map<string, (container: Container) => unknown>();
  private readonly instances = new Map<string, unknown>();
  /** The services being made now: each is needed by the one before it. */
  private readonly unfinished: string[] = [];

  bind<T>(token: Token<T>, factory: (container: Container) => T): void {
    this.factories.set(token.name, factory);
  }

  bindValue<T>(token: Token<T>, value: T): void {
    this.bind(token, () => value);
  }

  get<T>(token: Token<T>): T {
    if (!this.instances.has(token.name)) this.instances.set(token.name, this.make(token.name));
    return this.instances.get(token.name) as T;
  }

  private make(name: string): unknown {
    const factory = this.factories.get(name);
    if (!factory) throw new Error(`Nothing is bound to ${name}`);
    const start = this.unfinished.indexOf(name);
    if (start >= 0) throw new Error(`Services in a circle: ${[...this.unfinished.slice(start), name].join(' → ')}`);
    this.unfinished.push(name);
    try {
      return factory(this);
    } finally {
      this.unfinished.pop();
    }
  }
}
