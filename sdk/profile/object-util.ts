type Members = Record<string, unknown>;

const isObject = (value: unknown): value is object => typeof value === 'object' && value !== null;

/** Looks into records of JSON values. */
export const ObjectUtil = {
  /** Deep equality, whatever the order of the keys. */
  equals(a: unknown, b: unknown): boolean {
    if (!isObject(a) || !isObject(b)) return a === b;
    if (Array.isArray(a) !== Array.isArray(b)) return false;
    const keys = Object.keys(a);
    return (
      keys.length === Object.keys(b).length &&
      keys.every((key) => Object.hasOwn(b, key) && ObjectUtil.equals((a as Members)[key], (b as Members)[key]))
    );
  },

  /** The keys of `a` whose values differ in `b`. */
  getPropDiff(a: object, b: object): string[] {
    return Object.entries(a)
      .filter(([key, value]) => !ObjectUtil.equals(value, (b as Members)[key]))
      .map(([key]) => key);
  },

  /** The keys whose values are set; an empty list or record counts as set. */
  getTruthyProps(a: object): string[] {
    return Object.keys(a).filter((key) => (a as Members)[key]);
  },

  /** JSON text with the outermost keys sorted, so that equal records give equal texts. */
  toOrderedString(a: object): string {
    return JSON.stringify(Object.fromEntries(Object.entries(a).sort(([x], [y]) => (x < y ? -1 : 1))));
  },
};
