/**
 * How the columns of `content` hold a list of values: sorted, in lower case, each between "~", so that a query finds
 * one value with LIKE '%~value~%'. No value gives an empty text.
 */
export function toAttributeText(values: string | string[] | null | undefined): string {
  const list = values ? [values].flat() : [];
  return list.length ? `~${list.sort().join('~')}~`.toLowerCase() : '';
}
