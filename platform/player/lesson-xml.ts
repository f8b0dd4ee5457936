/**
 * A lesson's markup as records, `{ theme: … }`. Attributes and child elements become fields, a child that repeats a
 * list; character content stands under `__text`, CDATA under `__cdata`. Throws when the markup is not well formed.
 */
export function readLessonXml(markup: string): Record<string, unknown> {
  const document = new DOMParser().parseFromString(markup.trimStart(), 'application/xml');
  const error = document.querySelector('parsererror');
  if (error) throw new Error(`The lesson's markup is not well formed: ${error.textContent}`);
  return { [document.documentElement.localName]: toRecord(document.documentElement) };
}

function toRecord(element: Element): Record<string, unknown> {
  const fields = new Map<string, unknown>([...element.attributes].map(({ name, value }) => [name, value]));

  const childrenByTag = new Map<string, unknown[]>();
  for (const child of element.children) {
    const siblings = childrenByTag.get(child.localName) ?? [];
    siblings.push(toRecord(child));
    childrenByTag.set(child.localName, siblings);
  }
  for (const [tag, children] of childrenByTag) fields.set(tag, children.length === 1 ? children[0] : children);

  const text = characters(element, Node.TEXT_NODE).trim();
  const cdata = characters(element, Node.CDATA_SECTION_NODE);
  if (text) fields.set('__text', text);
  if (cdata) fields.set('__cdata', cdata);
  // Unlike an assignment, this makes an ordinary field even of "__proto__".
  return Object.fromEntries(fields);
}

function characters(element: Element, nodeType: number): string {
  return [...element.childNodes].map((node) => (node.nodeType === nodeType ? node.nodeValue : '')).join('');
}
