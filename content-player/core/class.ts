type Constructor<T = Class> = new (...args: never[]) => T;
type Method = (...args: unknown[]) => unknown;

/** The classes that `extend` has made: constructing them runs `init`. */
const selfStarting = new WeakSet<object>();

/**
 * The root of all that plugins from outside derive from, with `extend`. Our own subclasses are ordinary classes, made
 * by `create`: they build in `init`, when the fields of every subclass have been set.
 */
export class Class {
  init(..._args: unknown[]): void {}

  /** A subclass with these members, shared by its instances. A method reaches the one that it replaces as `_super`. */
  static extend(members: Record<string, unknown>): typeof Class {
    class Derived extends this {
      constructor(...args: unknown[]) {
        super();
        // Fields of our classes would hide the shared members.
        for (const name of Object.keys(members)) Reflect.deleteProperty(this, name);
        if (new.target === Derived) this.init(...args);
      }
    }
    for (const [name, member] of Object.entries(members)) {
      const value = typeof member === 'function' ? withSuper(member as Method, this.prototype, name) : member;
      Reflect.set(Derived.prototype, name, value);
    }
    selfStarting.add(Derived);
    return Derived;
  }
}

function withSuper(method: Method, base: object, name: string): Method {
  if (typeof Reflect.get(base, name) !== 'function') return method;
  return function (this: { _super?: unknown }, ...args) {
    const outer = this._super;
    this._super = Reflect.get(base, name);
    try {
      return method.apply(this, args);
    } finally {
      this._super = outer;
    }
  };
}

/** Whether a plugin from outside has made this class: our own don't use `extend`. */
export const isFromOutside = (type: object): boolean => selfStarting.has(type);

/** Constructs an object and has its `init` run once, whichever way its class was made. */
export function create<T extends Class>(type: Constructor<T>, ...args: unknown[]): T {
  if (selfStarting.has(type)) return Reflect.construct(type, args);
  const instance = new type();
  instance.init(...args);
  return instance;
}
