import { parse, type Expression, type Scopes } from './parser';
import { isPresent, textForm } from './values';

export type { Scopes };

/** Stages are rebuilt at every visit, so the same texts come again and again. */
const parsed = new Map<string, Expression>();
const MAX_PARSED = 1000;

function parseOnce(source: string): Expression {
  if (parsed.size > MAX_PARSED) parsed.clear();
  const expression = parsed.get(source) ?? parse(source);
  parsed.set(source, expression);
  return expression;
}

/** The value of an expression, with or without "${…}" around it; no value when it fails. A typed value is itself. */
export function evaluate(text: unknown, scopes: Scopes): unknown {
  if (!isPresent(text) || text === '') return '';
  if (typeof text !== 'string') return text;
  const trimmed = text.trim();
  const source = trimmed.startsWith('${') && trimmed.endsWith('}') ? trimmed.slice(2, -1).trim() : trimmed;
  if (!source) return undefined;
  try {
    return parseOnce(source)(scopes);
  } catch (error) {
    console.warn(`expr: ${source} evaluation failed:`, (error as Error).message);
    return undefined;
  }
}

/** The text with every "${…}" piece replaced by its value. What is put in is not read again. */
export function substitute(text: string, scopes: Scopes): string {
  // Takes a piece without an end too, or the rest would be searched again from each sign after it.
  return text.replace(/\$\{[^}]*(\}?)/g, (piece, end) => (end ? textForm(evaluate(piece, scopes)) : piece));
}

const wrapped = (text: string) => `${text.startsWith('${') ? '' : '${'}${text}${text.endsWith('}') ? '' : '}'}`;

/**
 * The `ev-if` of an element or event: substituted, evaluated, and failing that read as a model path. The caller decides
 * what no value means.
 */
export function conditionValue(condition: unknown, scopes: Scopes, modelValue?: (path: string) => unknown): unknown {
  const text = substitute(textForm(condition).trim(), scopes);
  const value = evaluate(wrapped(text), scopes);
  return value === undefined ? modelValue?.(text) : value;
}

/** The `ev-if` of an action or controller. */
export function plainCondition(condition: unknown, scopes: Scopes): boolean {
  return !!evaluate(wrapped(textForm(condition).trim()), scopes);
}
