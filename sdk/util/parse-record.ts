/** The record that a JSON text holds; nothing for a text that is broken or holds something else. */
export function parseRecord<T extends object = Record<string, unknown>>(text: unknown): T | undefined {
  try {
    const value: unknown = typeof text === 'string' ? JSON.parse(text) : undefined;
    return typeof value === 'object' && value !== null && !Array.isArray(value) ? (value as T) : undefined;
  } catch {
    return undefined;
  }
}
