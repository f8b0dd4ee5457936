import type { FileErrorCode } from '../files/types';
import type { SqlValue } from './types';

/** A statement, and what it is run for: its rows, the id of the row that it adds, or how many rows it changes. */
export interface Statement {
  sql: string;
  args: SqlValue[];
  wanted: 'rows' | 'id' | 'changes';
}

/** One statement for many lists of arguments. */
export interface Repeated {
  sql: string;
  argLists: SqlValue[][];
}

export interface Rows {
  columns: string[];
  rows: SqlValue[][];
}

export type Call =
  /** Answers the version that the file is at, 0 for a new one. */
  | { op: 'init'; name: string }
  | { op: 'run' | 'runExternal'; statement: Statement | Repeated }
  | { op: 'begin' }
  | { op: 'end'; success: boolean }
  | { op: 'copy' | 'openExternal'; path: string }
  | { op: 'closeExternal' };

export interface Request {
  id: number;
  call: Call;
}

export interface Answer {
  id: number;
  result?: unknown;
  error?: string;
  /** Of an error that is a `FileError`. */
  code?: FileErrorCode;
}

/** Instead of answers: the database was damaged and is set aside. */
export const DAMAGED = 'damaged';
