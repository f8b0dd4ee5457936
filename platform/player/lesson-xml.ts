/**
 * The text of a lesson's document. Markup names its encoding itself; one with two bytes a sign shows by its first bytes.
 * All else is UTF-8.
 */
export function decodeDocument(file: ArrayBuffer): string {
  const start = String.fromCharCode(...new Uint8Array(file.slice(0, 200)));
  if (/^(\xff\xfe|[^\0]\0)/.test(start)) return new TextDecoder('utf-16le').decode(file);
  if (/^(\xfe\xff|\0[^\0])/.test(start)) return new TextDecoder('utf-16be').decode(file);
  const [, declared] = /^\s*<\?xml[^>]*\sencoding\s*=\s*["']([^"']+)/.exec(start) ?? [];
  return decoderOf(declared).decode(file);
}

function decoderOf(declared = 'utf-8'): TextDecoder {
  try {
    const decoder = new TextDecoder(declared);
    // Some tools name the encoding in which they hold a text, not the one in which they write it.
    if (!decoder.encoding.startsWith('utf-16')) return decoder;
  } catch (error) {
    console.warn('The encoding of a lesson is unknown', error);
  }
  return new TextDecoder();
}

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

/** Lines are broken where the author has broken them, and begin where the markup does. */
const INDENTATION = /(?<![ \t])[ \t]*\n[ \t]*/g;

function toRecord(element: Element): Record<string, unknown> {
  const fields = new Map<string, unknown>([...element.attributes].map(({ name, value }) => [name, value]));

  const childrenByTag = new Map<string, unknown[]>();
  for (const child of element.children) {
    const siblings = childrenByTag.get(child.localName) ?? [];
    siblings.push(toRecord(child));
    childrenByTag.set(child.localName, siblings);
  }
  for (const [tag, children] of childrenByTag) fields.set(tag, children.length === 1 ? children[0] : children);

  const cdata = characters(element, Node.CDATA_SECTION_NODE);
  const text = characters(element, Node.TEXT_NODE, Node.CDATA_SECTION_NODE).trim().replace(INDENTATION, '\n');
  // A text may hold a sign or two as CDATA.
  if (characters(element, Node.TEXT_NODE).trim()) fields.set('__text', text);
  else if (cdata) fields.set('__cdata', cdata);
  // Unlike an assignment, this makes an ordinary field even of "__proto__".
  return Object.fromEntries(fields);
}

function characters(element: Element, ...types: number[]): string {
  return [...element.childNodes].map((node) => (types.includes(node.nodeType) ? node.nodeValue : '')).join('');
}
