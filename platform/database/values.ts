/*
 * Moves values between JavaScript and the memory of SQLite's WebAssembly module. Before a
 * statement runs, `bind` writes its texts and bytes one after another into a single block that is
 * kept and reused, and gives SQLite their addresses. For each row of the result, `row` reads the
 * columns by their type and copies them out. The block belongs to one statement at a time: the
 * next `bind` overwrites it.
 */
import type { Sqlite3Static } from '@sqlite.org/sqlite-wasm';
import type { SqlValue } from './types';

/** SQLite's own functions: the library's wrappers take longer than the work itself, and end a text at its first U+0000. */
export interface Native {
  /**
   * Statements, databases and memory are plain numbers here: addresses in the module's memory.
   * Parameters count from 1, columns from 0.
   */
  sqlite3_bind_blob(statement: number, index: number, at: number, length: number, destructor: number): number;
  sqlite3_bind_double(statement: number, index: number, value: number): number;
  sqlite3_bind_int64(statement: number, index: number, value: bigint): number;
  sqlite3_bind_null(statement: number, index: number): number;
  sqlite3_bind_parameter_count(statement: number): number;
  sqlite3_bind_text(statement: number, index: number, at: number, length: number, destructor: number): number;
  sqlite3_changes(db: number): number;
  sqlite3_column_blob(statement: number, column: number): number;
  sqlite3_column_bytes(statement: number, column: number): number;
  sqlite3_column_count(statement: number): number;
  sqlite3_column_double(statement: number, column: number): number;
  sqlite3_column_name(statement: number, column: number): number;
  sqlite3_column_text(statement: number, column: number): number;
  sqlite3_column_type(statement: number, column: number): number;
  sqlite3_get_autocommit(db: number): number;
  sqlite3_last_insert_rowid(db: number): bigint;
  sqlite3_reset(statement: number): number;
  sqlite3_step(statement: number): number;
  sqlite3_stmt_readonly(statement: number): number;
}

/** How SQLite names the types of values, and memory that it needn't free. */
const [INTEGER, FLOAT, TEXT, BLOB] = [1, 2, 3, 4];
/**
 * SQLite makes no copy of what is bound with this, so the memory must stay unchanged until the
 * statement has run.
 */
const STATIC = 0;

const encoder = new TextEncoder();
/**
 * Without `ignoreBOM`, a text that begins with U+FEFF would lose that character.
 */
const decoder = new TextDecoder('utf-8', { ignoreBOM: true });

/** Puts values into SQLite's statements and takes them out. */
export class Values {
  /** Memory of SQLite for the texts and bytes of the running statement. */
  private room = { at: 0, size: 0 };

  constructor(
    private readonly wasm: Sqlite3Static['wasm'],
    private readonly native: Native,
  ) {}

  bind(statement: number, values: SqlValue[]) {
    const { native } = this;
    const places = native.sqlite3_bind_parameter_count(statement);
    // SQLite itself would take a place without a value as NULL and say nothing.
    if (values.length !== places) throw new Error(`${values.length} values for ${places} places in a statement`);
    let at = this.makeRoom(values);
    // Fetched after `makeRoom`, since an allocation can grow the memory, and views of it from
    // before are then useless.
    const memory = this.wasm.heap8u();
    for (let i = 0; i < values.length; i++) {
      const value = values[i];
      if (typeof value === 'string') {
        // One UTF-16 unit takes at most 3 bytes in UTF-8: "é" is 1 unit and 2 bytes, an emoji of 2
        // units has 4. Only the bytes written count, so the next value follows directly.
        const length = encoder.encodeInto(value, memory.subarray(at, at + 3 * value.length)).written;
        native.sqlite3_bind_text(statement, i + 1, at, length, STATIC);
        at += length;
      } else if (typeof value === 'number') {
        // 5 is stored as an integer; 0.5 and 2 ** 53 go as floating point.
        if (Number.isSafeInteger(value)) native.sqlite3_bind_int64(statement, i + 1, BigInt(value));
        else native.sqlite3_bind_double(statement, i + 1, value);
      } else if (value instanceof Uint8Array) {
        memory.set(value, at);
        native.sqlite3_bind_blob(statement, i + 1, at, value.length, STATIC);
        at += value.length;
      } else if (value == null) {
        // The loose comparison lets `undefined` through as NULL too.
        native.sqlite3_bind_null(statement, i + 1);
      } else {
        // Reached by a boolean or a bigint, for example.
        throw new Error(`A value of type ${typeof value} can't be stored`);
      }
    }
  }

  columns(statement: number): string[] {
    const name = (column: number) => this.wasm.cstrToJs(this.native.sqlite3_column_name(statement, column));
    return Array.from({ length: this.native.sqlite3_column_count(statement) }, (_, column) => String(name(column)));
  }

  row(statement: number): SqlValue[] {
    const values: SqlValue[] = [];
    const count = this.native.sqlite3_column_count(statement);
    for (let column = 0; column < count; column++) values.push(this.value(statement, column));
    return values;
  }

  free() {
    this.wasm.dealloc(this.room.at);
    this.room = { at: 0, size: 0 };
  }

  private makeRoom(values: SqlValue[]): number {
    // Starting at 1 gives even an empty text or blob a real address; SQLite would take address 0
    // for NULL.
    let size = 1;
    for (const value of values) {
      if (typeof value === 'string') size += 3 * value.length;
      else if (value instanceof Uint8Array) size += value.length;
    }
    if (size > this.room.size) {
      this.free();
      // Twice the need, so that slightly larger statements fit without a new allocation: "abc" and
      // 10 bytes need 1 + 9 + 10 = 20, and 40 are taken. The old contents are lost, so this must
      // come before anything is written.
      this.room = { at: this.wasm.alloc(2 * size), size: 2 * size };
    }
    return this.room.at;
  }

  private value(statement: number, column: number): SqlValue {
    const { native } = this;
    switch (native.sqlite3_column_type(statement, column)) {
      case INTEGER:
      case FLOAT:
        // Integers beyond 2 ** 53 may be rounded, as a double can't hold them all.
        return native.sqlite3_column_double(statement, column);
      case TEXT:
        // The text is asked for before its length, because fetching it may convert it and change
        // the number of bytes.
        return decoder.decode(this.bytes(statement, column, native.sqlite3_column_text(statement, column)));
      case BLOB:
        // The copy outlives the next step, which may overwrite SQLite's memory. Decoding a text
        // makes its own.
        return this.bytes(statement, column, native.sqlite3_column_blob(statement, column)).slice();
      default:
        return null;
    }
  }

  /** Valid until the next call of SQLite. */
  private bytes(statement: number, column: number, at: number): Uint8Array {
    return this.wasm.heap8u().subarray(at, at + this.native.sqlite3_column_bytes(statement, column));
  }
}
