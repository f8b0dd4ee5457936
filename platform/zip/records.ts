/** Signatures and lengths of the records of a zip file. */
export const LOCAL = { signature: 0x04034b50, length: 30 };
export const CENTRAL = { signature: 0x02014b50, length: 46 };
export const END = { signature: 0x06054b50, length: 22 };
export const END64 = { signature: 0x06064b50, length: 56 };
export const LOCATOR64 = { signature: 0x07064b50, length: 20 };

/** Stands in a field of 32 bits whose value is found in an extra field of 64 bits. */
export const IN_64 = 0xffffffff;
const COUNT_IN_64 = 0xffff;

export const STORED = 0;
export const DEFLATED = 8;
const UTF8_NAME = 0x0800;
/** Of a writer that declares DOS, unpackers take the names for DOS text, whatever the flag above says. */
const MADE_ON_UNIX = (3 << 8) | 45;
/** Unix modes stand in the upper half; the lower one holds what DOS knows of a folder. */
const FILE = 0o100644 * 0x10000;
const FOLDER = 0o40755 * 0x10000 + 0x10;

/** An entry that is being written. */
export interface NewEntry {
  /** Ends in "/" for a folder. */
  name: string;
  modified: Date;
  method: number;
  crc: number;
  packedSize: number;
  size: number;
  /** Where its local header begins. */
  header: number;
  /** Leaves room in the local header for sizes of 64 bits: it's written when the sizes are known, and can't grow then. */
  isBig: boolean;
}

const encoder = new TextEncoder();

type Field = [bytes: 2 | 4 | 8, value: number];

function record(fields: Field[], ...rest: Uint8Array[]): Uint8Array<ArrayBuffer> {
  const length = fields.reduce((sum, [bytes]) => sum + bytes, 0);
  const result = new Uint8Array(length + rest.reduce((sum, part) => sum + part.length, 0));
  const view = new DataView(result.buffer);
  let at = 0;
  for (const [bytes, value] of fields) {
    if (bytes === 2) view.setUint16(at, value, true);
    else if (bytes === 4) view.setUint32(at, value, true);
    else view.setBigUint64(at, BigInt(value), true);
    at += bytes;
  }
  for (const part of rest) {
    result.set(part, at);
    at += part.length;
  }
  return result;
}

const extra64 = (values: number[]) =>
  values.length
    ? record([[2, 1], [2, values.length * 8], ...values.map((value): Field => [8, value])])
    : new Uint8Array();
const in32 = (value: number) => Math.min(value, IN_64);

/** The fields that the local header and the directory have in common. */
function common({ modified, method, crc }: NewEntry, sizes: number[], name: Uint8Array, extra: Uint8Array): Field[] {
  const time = (modified.getHours() << 11) | (modified.getMinutes() << 5) | (modified.getSeconds() >> 1);
  const date =
    (Math.max(0, modified.getFullYear() - 1980) << 9) | ((modified.getMonth() + 1) << 5) | modified.getDate();
  return [
    [2, extra.length ? 45 : 20],
    [2, UTF8_NAME],
    [2, method],
    [2, time],
    [2, date],
    [4, crc],
    ...sizes.map((size): Field => [4, size]),
    [2, name.length],
    [2, extra.length],
  ];
}

export function localHeader(entry: NewEntry): Uint8Array<ArrayBuffer> {
  const { packedSize, size, isBig } = entry;
  const name = encoder.encode(entry.name);
  const extra = extra64(isBig ? [size, packedSize] : []);
  const sizes = isBig ? [IN_64, IN_64] : [packedSize, size];
  return record([[4, LOCAL.signature], ...common(entry, sizes, name, extra)], name, extra);
}

export function directoryRecord(entry: NewEntry): Uint8Array<ArrayBuffer> {
  const { packedSize, size, header } = entry;
  const name = encoder.encode(entry.name);
  const extra = extra64([size, packedSize, header].filter((value) => value >= IN_64));
  return record(
    [
      [4, CENTRAL.signature],
      [2, MADE_ON_UNIX],
      ...common(entry, [in32(packedSize), in32(size)], name, extra),
      [2, 0],
      [2, 0],
      [2, 0],
      [4, entry.name.endsWith('/') ? FOLDER : FILE],
      [4, in32(header)],
    ],
    name,
    extra,
  );
}

/** What follows the directory of `count` entries, which begins at `at` and has `size` bytes. */
export function endRecords(count: number, size: number, at: number): Uint8Array<ArrayBuffer> {
  const end = record([
    [4, END.signature],
    [4, 0],
    [2, Math.min(count, COUNT_IN_64)],
    [2, Math.min(count, COUNT_IN_64)],
    [4, in32(size)],
    [4, in32(at)],
    [2, 0],
  ]);
  if (count < COUNT_IN_64 && size < IN_64 && at < IN_64) return end;
  const end64: Field[] = [
    [4, END64.signature],
    [8, END64.length - 12],
    [2, 45],
    [2, 45],
    [8, 0],
    [8, count],
    [8, count],
    [8, size],
    [8, at],
  ];
  const locator: Field[] = [
    [4, LOCATOR64.signature],
    [4, 0],
    [8, at + size],
    [4, 1],
  ];
  return record(end64, record(locator), end);
}
