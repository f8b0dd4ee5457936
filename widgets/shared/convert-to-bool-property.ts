/** Reads an input as a flag. An attribute without a value is on. */
export function convertToBoolProperty(value: unknown): boolean {
  return typeof value === 'string' ? ['true', ''].includes(value.trim().toLowerCase()) : !!value;
}
