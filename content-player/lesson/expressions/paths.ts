import { isRecord } from '../../core/config';
import { TokenReader } from './tokens';
import { memberOf, positionOf } from './values';

const NEVER_WRITTEN = ['__proto__', 'constructor', 'prototype'];

/** The keys of a path like `options[1].value['text']`; nothing for a text of another form. */
function keysOf(path: string): string[] | undefined {
  try {
    const tokens = new TokenReader(path);
    const keys = [tokens.take('name').value];
    while (!tokens.isAtEnd) keys.push(tokens.accept('.') ? tokens.take('name').value : index(tokens));
    return keys;
  } catch {
    return undefined;
  }
}

function index(tokens: TokenReader): string {
  tokens.expect('[');
  const { kind, value } = tokens.take('number', 'text');
  if (kind === 'number' && !/^\d+$/.test(value)) throw new Error('not a whole number');
  tokens.expect(']');
  return value;
}

/** The value at a path; no value when the path leads nowhere. */
export function readPath(root: unknown, path: string): unknown {
  return keysOf(path)?.reduce(memberOf, root);
}

/** Puts a JSON copy of the value at a path whose container exists; else does nothing, and answers false. */
export function writePath(root: unknown, path: string, value: unknown): boolean {
  const keys = keysOf(path);
  if (!keys || keys.some((key) => NEVER_WRITTEN.includes(key))) return false;
  const container = keys.slice(0, -1).reduce(memberOf, root);
  const last = keys[keys.length - 1];
  const key = Array.isArray(container) ? positionOf(last) : isRecord(container) ? last : undefined;
  if (key === undefined) return false;
  try {
    const json = JSON.stringify(value);
    return Reflect.set(container as object, key, json === undefined ? undefined : JSON.parse(json));
  } catch {
    // A value that contains itself has no copy.
    return false;
  }
}
