/** A detailed map has some ten thousand. */
const MOST_PARTS = 100_000;

/** Up to the end of the next tag. Of one that begins an element or is one, the attributes; what else there is holds none. */
const TAGS =
  /[^<]*<(?:!--[^]*?-->|!\[CDATA\[[^]*?\]\]>|\?[^]*?\?>|!(?![-[])[^>]*>|(\/)?([^\s<>/"'!?]+)(?=[\s/>])((?:[^<>"']|"[^"]*"|'[^']*')*?)(\/)?>)/gy;
const NAME = /\s(?:id|result)\s*=\s*["']([^"']+)/;
/** Also the other steps of a filter, on which one of its steps works. */
const REFERENCES = /(?:#|\sin2?\s*=\s*["'])([^\s"')]+)/g;
/** These hold for all that an element draws. */
const PASSED_ON = /(?:\b(?:fill|stroke|marker(?:-\w+)?)|--[\w-]+)\s*[:=]\s*["']?\s*[\w\\]+\(\s*["']?#([^\s"')]+)/g;
/** What an element draws can change as it is shown, and then nobody has counted it. */
const ANIMATED = /\s(?:to|from|by|values)\s*=\s*["'][^"']*url\(/i;
const WORDS = /\s(?:class|id)\s*=\s*["']([^"']*)/g;
const SHEETS = /<(?:[\w.-]+:)?style\b[^>]*>([^]*?)<\/(?:[\w.-]+:)?style/gi;
/** The class, the id or the tag at the end of a selector. */
const MEANT = /(?:^|[\s>+~;])(?:[\w-]*[.#])*([\w-]+)\s*$/;
/** What rules for any element, or for a step of an animation, are kept by. */
const ANYTHING = ['*', 'from', 'to'];
/** A word that stands for tags or for a name would hide them, and so would a style sheet inside an address. */
const HIDING = /<!ENTITY\s[^<>"']*["'](?:#|[^"']*[<&])|data:text\/css/i;
/** What stands before a drawing inside an address. */
const EMBEDDED = /(["'(])\s*data:image\/svg\+xml([^,"']*),/gi;

interface Part {
  /** What it holds, and the names of what it draws once more. */
  links: (Part | string)[];
  /** The names of what each part of it draws, too. */
  passedOn: string[];
  size?: number;
}

/**
 * Whether a browser would never come to the end of a drawing. A part can repeat others by their names, which do the same: a
 * browser unfolds them while its pages stand still.
 */
export const isEndless = (drawing: string): boolean => countParts(drawing) > MOST_PARTS;

/** With all repetitions; without an end when that can't be told. */
function countParts(drawing: string): number {
  const rules = rulesOf([...drawing.matchAll(SHEETS)].map(([, sheet]) => sheet).join('\n'));
  if (!rules || HIDING.test(drawing)) return Infinity;
  const named = new Map<string, Part>();
  const whole: Part = { links: [], passedOn: [] };
  const open = [whole];
  for (const [, isEnd, tag, written, isEmpty] of drawing.matchAll(TAGS)) {
    if (isEnd && open.length > 1) open.pop();
    if (isEnd || written === undefined) continue;
    const attributes = plain(written);
    if (ANIMATED.test(attributes)) return Infinity;
    const words = [...attributes.matchAll(WORDS)].flatMap(([, value]) => value.split(/\s+/));
    const look = [attributes, ...[tag.split(':').at(-1)!, ...ANYTHING, ...words].map((word) => rules.get(word))].join(
      ';',
    );
    const embedded = embeddedIn(look).map((drawn) => ({ links: [], passedOn: [], size: countParts(drawn) }));
    const passedOn = namesIn(look, PASSED_ON);
    const drawn = namesIn(look, REFERENCES).filter((name) => !passedOn.includes(name));
    const part: Part = { links: [...drawn, ...embedded], passedOn };
    // It has colours only, and thousands of things can share them.
    if (/gradient$/i.test(tag)) part.size = 0;
    const name = NAME.exec(attributes)?.[1];
    if (name && !named.has(name)) named.set(name, part);
    open.at(-1)!.links.push(part);
    if (!isEmpty) open.push(part);
  }

  const sizeOf = (part?: Part): number => {
    if (!part) return 0;
    if (part.size !== undefined) return part.size;
    // What repeats itself is not drawn.
    part.size = 0;
    return (part.size = withAll(part.links) * withAll(part.passedOn));
  };
  const withAll = (links: Part['links']) =>
    links.reduce((sum, link) => sum + sizeOf(typeof link === 'string' ? named.get(link) : link), 1);
  try {
    return sizeOf(whole);
  } catch {
    // One that is nested too deeply to be counted can't be drawn either.
    return Infinity;
  }
}

const namesIn = (look: string, references: RegExp) => [...look.matchAll(references)].map(([, name]) => unescaped(name));

/** What style sheets have drawn, by whom the rules may mean. Nothing when the rules take too long to be matched. */
function rulesOf(sheets: string): Map<string, string> | undefined {
  const text = plain(sheets).replace(/\/\*[^]*?\*\//g, '');
  if (/:has\(/i.test(text)) return undefined;
  const rules = new Map<string, string>();
  for (const block of text.split('}')) {
    // The selector stands before the bracket. Without one, the rest of an outer rule goes on.
    block.split('{').reduce((selectors, body) => {
      for (const selector of /#|svg\+xml/i.test(body) ? selectors.split(',') : []) {
        const word = MEANT.exec(selector)?.[1] ?? '*';
        rules.set(word, [rules.get(word), body].join(';'));
      }
      return body;
    }, '');
  }
  return rules;
}

/** Signs can be written by their numbers, as markup and style sheets have them. */
function plain(text: string): string {
  if (!/[&\\]/.test(text)) return text;
  const sign = (code: number) => (code > 0 && code <= 0x10ffff ? String.fromCodePoint(code) : '');
  return text
    .replace(/&(?:quot|apos);/g, "'")
    .replace(/&lt;/g, '<')
    .replace(/&gt;/g, '>')
    .replace(/&#(?:x([\da-f]+)|(\d+));/gi, (_, hex?: string, decimal?: string) =>
      sign(hex ? parseInt(hex, 16) : Number(decimal)),
    )
    .replace(/\\([\da-f]{1,6})\s?/gi, (_, hex: string) => sign(parseInt(hex, 16)));
}

/** The drawings inside addresses, which end with the quotation mark or bracket that they began with. */
function embeddedIn(look: string): string[] {
  return [...look.matchAll(EMBEDDED)].map(({ 0: head, 1: mark, 2: type, index }) => {
    const [data] = look.slice(index + head.length).split(mark === '(' ? ')' : mark, 1);
    // As browsers do, which leave a "%" alone that is just that.
    const text = data.replace(/%([\da-f]{2})/gi, (_, hex: string) => String.fromCharCode(parseInt(hex, 16)));
    try {
      return /;base64/i.test(type) ? atob(text) : text;
    } catch {
      // The browser shows nothing of it.
      return '';
    }
  });
}

function unescaped(name: string): string {
  try {
    return decodeURIComponent(name);
  } catch {
    return name;
  }
}
