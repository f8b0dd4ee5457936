/*
 * Puts an operation on the app's database into a call to the worker, with `Turns` deciding when it
 * may be sent. While no transaction is open, calls go out at once; while one is open, those made
 * on the database itself queue here, and those made through the transaction go straight to the
 * worker. Calls about the external database take no turns, so a transaction doesn't hold them up.
 */
import type { Repeated, Statement } from './protocol';
import { SqlStatements } from './statements';
import type { Database, Transaction, VersionChange } from './types';
import { ask, isWorking } from './worker-client';

export * from './types';

/** Lets one transaction run at a time: what others ask for meanwhile waits, and is then done in the order of asking. */
class Turns {
  taken = false;
  private readonly waiting: (() => void)[] = [];

  run<T>(call: () => Promise<T>): Promise<T> {
    if (!this.taken) return call();
    return new Promise((resolve, reject) => this.waiting.push(() => call().then(resolve, reject)));
  }

  take() {
    this.taken = true;
  }

  release() {
    this.taken = false;
    // A waiting `beginTransaction` sets `taken` as soon as it is called, which ends the loop. With
    // an insert, a begin and another insert waiting, the first two start and the last stays until
    // the next release.
    while (!this.taken && this.waiting.length) this.waiting.shift()!();
  }
}

class OpenTransaction extends SqlStatements implements Transaction {
  private ended = false;

  constructor(private readonly turns: Turns) {
    super((statement) => {
      if (this.ended) return Promise.reject(new Error('This transaction has already ended.'));
      return ask({ op: 'run', statement });
    });
  }

  async endTransaction(success: boolean): Promise<void> {
    if (this.ended) throw new Error('This transaction has already ended.');
    this.ended = true;
    // Asked before the release, so that the statements that waited reach the worker after the end
    // of this transaction.
    const done = ask<void>({ op: 'end', success });
    this.turns.release();
    await done;
  }
}

class AppDatabase extends SqlStatements implements Database {
  readonly external = new SqlStatements((statement) => ask({ op: 'runExternal', statement }));
  private readonly turns: Turns;

  constructor() {
    // `this` can't be touched before `super` has returned, so the callback holds on to a local
    // variable.
    const turns = new Turns();
    super((statement: Statement | Repeated) => turns.run(() => ask({ op: 'run', statement })));
    this.turns = turns;
  }

  async init(name: string, newVersion: number, change: (event: VersionChange) => Promise<void>): Promise<void> {
    const oldVersion = await this.turns.run(() => ask<number>({ op: 'init', name }));
    if (oldVersion >= newVersion) return;
    // From 0 to 3 this is `onCreate`, from 2 to 3 `onUpgrade`. The new version is written only
    // once `change` has resolved.
    await change({ method: oldVersion ? 'onUpgrade' : 'onCreate', oldVersion, newVersion });
    // A pragma takes no bound value.
    await this.execute(`PRAGMA user_version = ${Number(newVersion)}`);
  }

  beginTransaction(): Promise<Transaction> {
    return this.turns.run(async () => {
      // Set before the first await: whatever is asked for from here on waits, even while `begin`
      // is still unanswered.
      this.turns.take();
      try {
        await ask({ op: 'begin' });
      } catch (error) {
        // No transaction came about whose end could release the turn, so the waiting calls would
        // hang.
        this.turns.release();
        throw error;
      }
      return new OpenTransaction(this.turns);
    });
  }

  async rest(): Promise<void> {
    while (this.turns.taken || isWorking()) {
      await this.execute('SELECT 1');
      // Whoever was answered before may ask again.
      await new Promise((resolve) => setTimeout(resolve));
    }
  }

  copyDatabase(path: string): Promise<void> {
    return this.turns.run(() => ask({ op: 'copy', path }));
  }

  open(path: string): Promise<void> {
    return ask({ op: 'openExternal', path });
  }

  closeExternal(): Promise<void> {
    return ask({ op: 'closeExternal' });
  }
}

export const database: Database = new AppDatabase();
