/** A detailed map has some ten thousand. */
const MOST_PARTS = 100_000;
/** Media queries and layers are rules around rules. */
const MOST_LEVELS = 5;

/** Up to the end of the next tag. Of one that begins an element or is one, the attributes; what else there is holds none. */
const TAGS =
  /[^<]*<(?:!--[^]*?-->|!\[CDATA\[[^]*?\]\]>|[!?][^>]*>|(\/)?([\w:.-]+)(?=[\s/>])((?:[^<>"']|"[^"]*"|'[^']*')*?)(\/)?>)/gy;
const NAME = /\s(?:id|result)\s*=\s*["']([^"']+)/;
/** Also the other steps of a filter, on which one of its steps works. */
const REFERENCES = /(?:#|\sin2?\s*=\s*["'])([^\s"')]+)/g;
/** These hold for all that an element contains. */
const PASSED_ON = /(?:\b(?:fill|stroke|marker(?:-\w+)?)|--[\w-]+)\s*[:=]\s*["']?\s*url\(\s*["']?#([^\s"')]+)/g;
/** What an element draws can change as it is shown, and then nobody has counted it. */
const ANIMATED = /\s(?:to|from|by|values)\s*=\s*["'][^"']*url\(/i;
const WORDS = /\s(?:class|id)\s*=\s*["']([^"']*)/g;
const SHEETS = /<(?:[\w.-]+:)?style\b[^>]*>([^]*?)<\/(?:[\w.-]+:)?style/gi;
const RULES = /([^{}]*)\{([^{}]*)\}/g;
/** A word that stands for tags or for a name would hide them, and so would a style sheet inside an address. */
const HIDING = /<!ENTITY\s[^<>"']*["'](?:#|[^"']*[<&])|data:text\/css/i;
/** What stands before a drawing inside an address. */
const EMBEDDED = /(["'(])\s*data:image\/svg\+xml([^,"']*),/gi;

interface Part {
  /** What it holds, and the names of what it draws once more. */
  links: (Part | string)[];
  size?: number;
}

/** What a style sheet adds to the elements that fit. */
interface Rule {
  /** Takes the tag, the classes and the id of an element. */
  fits(words: string[]): boolean;
  body: string;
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
  const whole: Part = { links: [] };
  /** Each with what it passes on. */
  const open: { part: Part; passedOn?: Part }[] = [{ part: whole }];
  for (const [, isEnd, tag, written, isEmpty] of drawing.matchAll(TAGS)) {
    if (isEnd && open.length > 1) open.pop();
    if (isEnd || written === undefined) continue;
    const outer = open.at(-1)!;
    const attributes = plain(written);
    if (ANIMATED.test(attributes)) return Infinity;
    const words = rules.length
      ? [tag, ...[...attributes.matchAll(WORDS)].flatMap(([, value]) => value.split(/\s+/))]
      : [];
    const look = [attributes, ...rules.filter(({ fits }) => fits(words)).map(({ body }) => body)].join(';');
    const embedded = embeddedIn(look).map((drawn) => ({ links: [], size: countParts(drawn) }));
    const part: Part = {
      links: [...namesIn(look, REFERENCES), ...embedded, ...(outer.passedOn ? [outer.passedOn] : [])],
    };
    // It has colours only, and thousands of things can share them.
    if (/gradient$/i.test(tag)) part.size = 0;
    const inner = namesIn(look, PASSED_ON);
    const passedOn = inner.length ? { links: [...inner, ...(outer.passedOn ? [outer.passedOn] : [])] } : outer.passedOn;
    const name = NAME.exec(attributes)?.[1];
    if (name && !named.has(name)) named.set(name, part);
    outer.part.links.push(part);
    if (!isEmpty) open.push({ part, passedOn });
  }

  const sizeOf = (part?: Part): number => {
    if (!part) return 0;
    if (part.size !== undefined) return part.size;
    // What repeats itself is not drawn.
    part.size = 0;
    const sizes = part.links.map((link) => sizeOf(typeof link === 'string' ? named.get(link) : link));
    return (part.size = sizes.reduce((sum, size) => sum + size, 1));
  };
  try {
    return sizeOf(whole);
  } catch {
    // One that is nested too deeply to be counted can't be drawn either.
    return Infinity;
  }
}

const namesIn = (look: string, references: RegExp) => [...look.matchAll(references)].map(([, name]) => unescaped(name));

/** The rules that draw something by its name. Nothing when they can't be told, or take too long to be matched. */
function rulesOf(sheets: string): Rule[] | undefined {
  const rules: Rule[] = [];
  let rest = plain(sheets).replace(/\/\*[^]*?\*\//g, '');
  if (/:has\(/i.test(rest)) return undefined;
  for (let level = 0; rest.includes('{'); level++) {
    if (level === MOST_LEVELS) return undefined;
    rest = rest.replace(RULES, (_, selector: string, body: string) => {
      if (/url\(/i.test(body)) rules.push({ fits: fitting(selector), body });
      return '';
    });
  }
  return rules;
}

/** Whether an element may be meant: by the classes, the id or the tag at the end of the selector, else every one is. */
function fitting(selector: string): Rule['fits'] {
  const ends = selector.split(',').map((each) =>
    each
      .trim()
      .split(/[\s>+~;]+/)
      .at(-1)!,
  );
  if (ends.some((end) => !/^[\w-]*(?:[.#][\w-]+)*$/.test(end) || !end)) return () => true;
  const named = new Set(ends.map((end) => end.split(/[.#]/).at(-1)!));
  return (words) => words.some((word) => named.has(word));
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
