export const ArrayUtil = {
  isEmpty: (list: readonly unknown[] | null | undefined) => !list?.length,

  contains: <T>(list: readonly T[], value: T) => list.includes(value),

  /** Each value once, in the place where it stood first. */
  deDupe: <T>(list: readonly T[]): T[] => [...new Set(list)],

  /** For messages and logs. A statement gets its values bound. */
  joinPreservingQuotes: (values: readonly string[]) => values.map((value) => `'${value}'`).join(','),
};
