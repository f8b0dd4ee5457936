/** The file's text from a byte on until `end` begins, or all of it: one letter for each byte. */
export type ReadText = (from: number, end?: RegExp) => Promise<string>;

/** At this byte of the file, or packed in this object. */
type Place = { byte: number } | { packedIn: number };
/** An object that was deleted has no place, whatever an older table says. */
type Entry = [number: number, place?: Place];

const TABLE_BEGIN = /^\s*(xref|\d+\s+\d+\s+obj)\b/;
const STREAM = /(<<.*?>>)\s*stream\r?\n(.*)/s;

export const toText = (bytes: Uint8Array): string => Array.from(bytes, (byte) => String.fromCharCode(byte)).join('');
export const toBytes = (text: string): Uint8Array<ArrayBuffer> => Uint8Array.from(text, (char) => char.charCodeAt(0));

/** The number, or the object's number, under this name. NaN when there is none. */
export const numberOf = (dictionary: string, name: string): number =>
  Number(new RegExp(`/${name}\\s+(\\d+)`).exec(dictionary)?.[1]);

/**
 * The objects of a document as text. Fails for one whose packed objects are encrypted, and for a damaged one, however
 * little: the library mends its tables by reading the whole file, but only if it finds no sound one.
 */
export class PdfObjects {
  /** The newest one. */
  trailer = '';
  private readonly places = new Map<number, Place | undefined>();

  private constructor(private readonly read: ReadText) {}

  /** `tables`: where the newest table of objects begins. */
  static async read(read: ReadText, tables: number): Promise<PdfObjects> {
    const objects = new PdfObjects(read);
    const begins = new Set([tables]);
    for (const at of begins) {
      // In a file made for the web, the pages follow on its first table.
      const section = await read(at, /startxref|endobj/);
      if (!TABLE_BEGIN.test(section)) throw new Error(`There is no table of objects at byte ${at}.`);
      const [, dictionary] = STREAM.exec(section) ?? [];
      const [table, trailer] = dictionary ? [section, dictionary] : section.split('trailer');
      for (const [number, place] of dictionary ? await packedTable(section) : textTable(table)) {
        if (!objects.places.has(number)) objects.places.set(number, place);
      }
      objects.trailer ||= trailer.trim();
      for (const name of ['XRefStm', 'Prev']) {
        const next = numberOf(trailer, name);
        if (next) begins.add(next);
      }
    }
    return objects;
  }

  async get(number: number): Promise<string> {
    const place = this.places.get(number);
    if (!place) throw new Error(`There is no object ${number}.`);
    if ('byte' in place) {
      const [, found, object] = /^\s*(\d+)\s+\d+\s+obj(.*)/s.exec(await this.read(place.byte, /endobj/)) ?? [];
      if (Number(found) !== number) throw new Error(`Object ${number} isn't at its place.`);
      return object.trim();
    }
    const container = await this.get(place.packedIn);
    const text = await unpacked(container);
    const first = numberOf(container, 'First');
    const head = text.slice(0, first).trim().split(/\s+/).map(Number);
    const at = head.findIndex((value, i) => i % 2 === 0 && value === number);
    if (at < 0) throw new Error(`Object ${number} isn't packed in ${place.packedIn}.`);
    const [begin, end = Infinity] = [head[at + 1], head[at + 3]];
    return text.slice(first + begin, first + end).trim();
  }
}

function textTable(table: string): Entry[] {
  const entries: Entry[] = [];
  const words = table.replace('xref', '').trim().split(/\s+/);
  for (let i = 0; i < words.length;) {
    const [first, count] = [Number(words[i++]), Number(words[i++])];
    if (isNaN(first + count)) throw new Error('A table of objects has more rows than it says.');
    for (let number = first; number < first + count; number++, i += 3) {
      const [byte, , kind] = words.slice(i, i + 3);
      if (kind !== 'f' && (kind !== 'n' || number === 0)) throw new Error(`Object ${number} has no sound row.`);
      entries.push([number, kind === 'n' ? { byte: Number(byte) } : undefined]);
    }
  }
  return entries;
}

async function packedTable(object: string): Promise<Entry[]> {
  const numbers = (name: string) =>
    new RegExp(`/${name}\\s*\\[\\s*([\\d\\s]*?)\\s*\\]`).exec(object)?.[1].split(/\s+/).map(Number);
  const widths = numbers('W')!;
  const sections = numbers('Index') ?? [0, numberOf(object, 'Size')];
  const data = await unpacked(object);
  const entries: Entry[] = [];
  let at = 0;
  const next = (width: number) => toBytes(data.slice(at, (at += width))).reduce((value, byte) => value * 256 + byte, 0);
  for (let i = 0; i < sections.length; i += 2) {
    for (let number = sections[i]; number < sections[i] + sections[i + 1]; number++) {
      const [kind, place] = widths.map(next);
      if (kind > 2 || at > data.length) throw new Error(`Object ${number} has no sound row.`);
      entries.push([number, [undefined, { byte: place }, { packedIn: place }][kind]]);
    }
  }
  return entries;
}

async function unpacked(object: string): Promise<string> {
  const [, dictionary, data] = STREAM.exec(object)!;
  const packed = new Blob([toBytes(data.slice(0, numberOf(dictionary, 'Length')))]);
  const stream = packed.stream().pipeThrough(new DecompressionStream('deflate'));
  const bytes = new Uint8Array(await new Response(stream).arrayBuffer());
  const width = numberOf(dictionary, 'Columns');
  if (!width) return toText(bytes);
  // Rows of a table, each told by its difference from the one above. Their first byte says so.
  const rows: number[][] = [];
  for (let at = 0; at < bytes.length; at += width + 1) {
    const above = bytes[at] === 2 ? rows.at(-1) : undefined;
    rows.push([...bytes.subarray(at + 1, at + 1 + width)].map((byte, i) => (byte + (above?.[i] ?? 0)) & 255));
  }
  return toText(Uint8Array.from(rows.flat()));
}
