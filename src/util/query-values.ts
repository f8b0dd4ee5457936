/** The values of an address's query, or of a query alone. */
export function queryValues(address: string): Record<string, string> {
  const query = address.slice(address.indexOf('?') + 1);
  return Object.fromEntries(
    query.split('&').map((part) => {
      const [key, value = ''] = part.split('=');
      return [key, decoded(value)];
    }),
  );
}

/** Codes are printed by many hands: a text that isn't well encoded stays as it is. */
export function decoded(text: string): string {
  try {
    return decodeURIComponent(text);
  } catch {
    return text;
  }
}
