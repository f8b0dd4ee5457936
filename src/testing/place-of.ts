/** Where a part of a text stands on the screen: words of two directions change places. */
export function placeOf(part: string, text: Node): DOMRect {
  const start = text.textContent!.indexOf(part);
  const range = new Range();
  range.setStart(text, start);
  range.setEnd(text, start + part.length);
  return range.getBoundingClientRect();
}
