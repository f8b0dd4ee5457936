import type { SqlValue } from './types';

/** What a statement on some of a table's rows takes. */
interface Selection {
  selection: string;
  selectionArgs: SqlValue[];
}

/** Takes the values of the clause before it. */
interface WhereDecorator {
  args(values: SqlValue[]): ConstraintDecorator;
}

interface ConstraintDecorator {
  and(): QueryBuilder;
  or(): QueryBuilder;
  end(): QueryBuilder;
}

/** What a clause needs for names, comparisons and places. Without quotes it can't hold a text that belongs into `args`. */
const PLAIN_CLAUSE = /^[\w\s.,()?=<>!*+/%|-]+$/;
const COMMENT = /--|\/\*/;

/**
 * Puts a selection together: `where('uid = ?').args([uid]).and().where('status > ?').args([0]).end().build()`.
 * Values are bound to the places, never written into the text; a clause that tries to fails.
 */
export class QueryBuilder {
  private selection = '';
  private readonly selectionArgs: SqlValue[] = [];

  where(text: string): WhereDecorator {
    const clause = text.trim();
    if (!PLAIN_CLAUSE.test(clause) || COMMENT.test(clause)) throw new Error(`Not a plain clause: ${text}`);
    this.selection += clause;
    return { args: (values) => this.bind(clause, values) };
  }

  build(): Selection {
    return { selection: this.selection, selectionArgs: this.selectionArgs };
  }

  private bind(clause: string, values: SqlValue[]): ConstraintDecorator {
    const places = clause.split('?').length - 1;
    if (values.length !== places) throw new Error(`${values.length} values for ${places} places in: ${clause}`);
    this.selectionArgs.push(...values);
    return { and: () => this.join(' AND '), or: () => this.join(' OR '), end: () => this };
  }

  private join(word: string): this {
    this.selection += word;
    return this;
  }
}
