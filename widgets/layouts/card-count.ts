import type { Maybe } from '../types';

/** The first records of a list; all of them for a limit of 0 or none. */
export const firstOf = <T>(list: Maybe<readonly T[]>, limit: Maybe<number>) =>
  (list ?? []).slice(0, limit || undefined);

/** Something to repeat a placeholder over. */
export const range = (count: Maybe<number>) => Array.from({ length: count ?? 0 });
