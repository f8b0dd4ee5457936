/** A new random UUID, version 4. */
export function generateUniqueId(): string {
  return crypto.randomUUID();
}
