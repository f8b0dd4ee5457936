/** How lessons convert values. These rules are the language's own, and stricter than JavaScript's. */

const DECIMAL = /^[+-]?(\d+(\.\d*)?|\.\d+)(e[+-]?\d+)?$/i;

export const isPresent = <T>(value: T): value is NonNullable<T> => value !== undefined && value !== null;

export function toNumber(value: unknown): number {
  if (typeof value === 'number') return value;
  if (typeof value === 'boolean' || value === null) return Number(value);
  if (typeof value !== 'string') return NaN;
  const text = value.trim();
  return text === '' || DECIMAL.test(text) ? Number(text) : NaN;
}

export function textForm(value: unknown): string {
  if (Array.isArray(value)) return value.map((item) => (isPresent(item) ? textForm(item) : '')).join(',');
  return typeof value === 'object' ? JSON.stringify(value) : String(value);
}

export function looselyEqual(left: unknown, right: unknown): boolean {
  if (!isPresent(left) || !isPresent(right)) return !isPresent(left) && !isPresent(right);
  if (typeof left === typeof right) return left === right;
  if (typeof right === 'object') return looselyEqual(right, left);
  if (typeof left === 'object') return typeof right !== 'boolean' && looselyEqual(textForm(left), right);
  return toNumber(left) === toNumber(right);
}

/** The position in a list or text that a key names. */
export function positionOf(key: unknown): number | undefined {
  const position = typeof key === 'number' || (typeof key === 'string' && key.trim()) ? toNumber(key) : NaN;
  return Number.isInteger(position) && position >= 0 ? position : undefined;
}

/** The only way in which a lesson reads a member: own data, never what is inherited, never a function. */
export function memberOf(owner: unknown, key: unknown): unknown {
  if (typeof owner === 'string' || Array.isArray(owner)) {
    if (key === 'length') return owner.length;
    const position = positionOf(key);
    return position === undefined ? undefined : owner[position];
  }
  if (typeof owner !== 'object' || owner === null) return undefined;
  const name = textForm(key);
  const value: unknown = Object.hasOwn(owner, name) ? Reflect.get(owner, name) : undefined;
  return typeof value === 'function' ? undefined : value;
}
