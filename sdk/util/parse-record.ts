/** The record that a JSON text holds; nothing for a text that is broken or holds something else. */
export function parseRecord<T extends object = Record<string, unknown>>(text: unknown): T | undefined {
  const value = parse(text);
  return typeof value === 'object' && value !== null && !Array.isArray(value) ? (value as T) : undefined;
}

/** The same for a list. */
export function parseList<T>(text: unknown): T[] | undefined {
  const value = parse(text);
  return Array.isArray(value) ? value : undefined;
}

function parse(text: unknown): unknown {
  try {
    return typeof text === 'string' ? JSON.parse(text) : undefined;
  } catch {
    return undefined;
  }
}
