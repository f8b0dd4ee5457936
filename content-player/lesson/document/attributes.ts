import { isPresent, textForm, toNumber } from '../expressions/values';
import type { DocumentRecord, Many } from './types';

/** A child that may repeat, as a list. */
export function listOf<T>(children: Many<T> | null | undefined): T[] {
  return (Array.isArray(children) ? children : [children]).filter(isPresent);
}

/** A switch. "false" and "0" are off; one that is absent or blank has the fallback. */
export function flagOf(value: unknown, fallback = false): boolean {
  const word = isPresent(value) ? textForm(value).trim().toLowerCase() : '';
  return word ? word !== 'false' && word !== '0' : fallback;
}

/** A finite number, or a text that reads as one; else the fallback. 0 is a value. */
export function numberOf(value: unknown): number | undefined;
export function numberOf(value: unknown, fallback: number): number;
export function numberOf(value: unknown, fallback?: number): number | undefined {
  const isNumeric = typeof value === 'number' || (typeof value === 'string' && value.trim() !== '');
  const number = isNumeric ? toNumber(value) : NaN;
  return Number.isFinite(number) ? number : fallback;
}

/** A value as the learner reads it: 0 shows as "0", no value as nothing. */
export const textOf = (value: unknown): string => (isPresent(value) ? textForm(value) : '');

/** An element's character content; empty when it has none. */
export const contentOf = (record: DocumentRecord): string => textOf(record.$t) || textOf(record.__text);

/** Data that may come as JSON text, always as a copy of its own. Throws when the text is not JSON. */
export const dataOf = (value: unknown): unknown =>
  typeof value === 'string' ? JSON.parse(value) : structuredClone(value);
