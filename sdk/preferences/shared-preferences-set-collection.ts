import { concatMap, firstValueFrom, type Observable, startWith, Subject } from 'rxjs';
import { serialQueue } from '../util/concurrency';
import type { SharedPreferences } from './types';

/**
 * A set of records in one preference, told apart by the text that `idOf` gives. It is parsed once and then written from
 * memory, so each preference has one collection only, and a record that was handed out is replaced, never changed.
 */
export class SharedPreferencesSetCollection<T> {
  private readonly changes = new Subject<void>();
  private readonly inTurn = serialQueue();
  private members?: ReadonlyMap<string, T>;

  constructor(
    private readonly preferences: SharedPreferences,
    private readonly key: string,
    private readonly idOf: (element: T) => string,
    /** What becomes of a member that is added again. */
    private readonly join: (member: T, added: T) => T = (member) => member,
  ) {}

  add(element: T): Promise<void> {
    return this.addAll([element]);
  }

  addAll(elements: T[]): Promise<void> {
    return this.change((members) => {
      for (const element of elements) {
        const id = this.idOf(element);
        const member = members.get(id);
        members.set(id, member ? this.join(member, element) : element);
      }
    });
  }

  /** Answers whether the element was a member. */
  remove(element: T): Promise<boolean> {
    return this.change((members) => members.delete(this.idOf(element)));
  }

  removeAll(elements: T[]): Promise<void> {
    return this.change((members) => elements.forEach((element) => members.delete(this.idOf(element))));
  }

  /** Puts what `revise` makes of a member in its place. A member that it makes nothing of leaves the set. */
  replaceEach(revise: (element: T) => T | undefined): Promise<void> {
    return this.change((members) => {
      for (const [id, element] of members) {
        const revised = revise(element);
        if (revised) members.set(id, revised);
        else members.delete(id);
      }
    });
  }

  clear(): Promise<void> {
    return this.inTurn(() => this.store(new Map()));
  }

  /** For the start: a damaged text would refuse every change, for good. */
  async dropDamaged(): Promise<void> {
    await this.asList().catch((error) => (error instanceof SyntaxError ? this.clear() : undefined));
  }

  async contains(element: T): Promise<boolean> {
    return (await this.asSet()).has(this.idOf(element));
  }

  /** The members in the order in which they were added. */
  async asList(): Promise<T[]> {
    return [...(await this.asSet()).values()];
  }

  /** As it is after all changes that were begun before. */
  asSet(): Promise<ReadonlyMap<string, T>> {
    return this.inTurn(() => this.read());
  }

  private async read(): Promise<ReadonlyMap<string, T>> {
    if (this.members) return this.members;
    const text = await firstValueFrom(this.preferences.getString(this.key));
    const list: T[] = text ? JSON.parse(text) : [];
    return (this.members ??= new Map(list.map((element) => [this.idOf(element), element])));
  }

  /** Emits the list at once and again after each change. Never completes. */
  asListChanges(): Observable<T[]> {
    return this.changes.pipe(
      startWith(undefined),
      concatMap(() => this.asList()),
    );
  }

  private change<R>(change: (members: Map<string, T>) => R): Promise<R> {
    return this.inTurn(async () => {
      const members = new Map(await this.read());
      const result = change(members);
      await this.store(members);
      return result;
    });
  }

  private async store(members: ReadonlyMap<string, T>): Promise<void> {
    await firstValueFrom(this.preferences.putString(this.key, JSON.stringify([...members.values()])));
    this.members = members;
    this.changes.next();
  }
}
