import { CENTRAL, DEFLATED, END, END64, IN_64, LOCAL, LOCATOR64, STORED } from './records';

export interface ZipEntry {
  /** Path below the folder into which the archive is unpacked. */
  path: string;
  isDirectory: boolean;
  isDeflated: boolean;
  crc: number;
  packedSize: number;
  size: number;
  /** Where its data begins. */
  start: number;
}

/** The archive's bytes. */
export interface Archive {
  size: number;
  /** Puts the bytes into `room`, if that is given, and else into a place of their own. */
  read(at: number, length: number, room?: Uint8Array<ArrayBuffer>): Uint8Array<ArrayBuffer>;
}

/** An entry as the directory tells of it. Where its data begins, and whether it does harm, isn't known yet. */
export interface RawEntry extends ZipEntry {
  /** As it stands in the archive. */
  name: string;
  nameLength: number;
  /** Where its local header begins. */
  header: number;
}

const refuse = (name: string, why: string) => new Error(`The package can't be opened: “${name}” ${why}.`);
const damaged = () => new Error('The package is damaged or no zip file.');

const viewOf = (bytes: Uint8Array) => new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);

/** The entries of an archive. Throws, naming the entry, when one could do harm or doesn't agree with the others. */
export function readEntries(archive: Archive): ZipEntry[] {
  const directory = findDirectory(archive);
  const entries = parseDirectory(archive.read(directory.at, directory.size), directory.count);
  checkPaths(entries);
  locateData(archive, entries, directory.at);
  // Some archives have an entry for the folder itself.
  return entries.filter(({ path }) => path);
}

/** Reads the end of the archive only. */
export function findDirectory(archive: Archive): { count: number; size: number; at: number } {
  const tailLength = Math.min(archive.size, END.length + 0xffff);
  const tail = viewOf(archive.read(archive.size - tailLength, tailLength));
  let end = tailLength - END.length;
  while (end >= 0 && tail.getUint32(end, true) !== END.signature) end--;
  if (end < 0) throw damaged();
  const found = {
    count: tail.getUint16(end + 10, true),
    size: tail.getUint32(end + 12, true),
    at: tail.getUint32(end + 16, true),
  };
  const locator = end - LOCATOR64.length;
  if (locator < 0 || tail.getUint32(locator, true) !== LOCATOR64.signature) return found;
  const end64 = viewOf(archive.read(get64(tail, locator + 8), END64.length));
  if (end64.getUint32(0, true) !== END64.signature) throw damaged();
  return { count: get64(end64, 32), size: get64(end64, 40), at: get64(end64, 48) };
}

const get64 = (view: DataView, at: number) => Number(view.getBigUint64(at, true));

export function parseDirectory(bytes: Uint8Array, count: number): RawEntry[] {
  const view = viewOf(bytes);
  const entries: RawEntry[] = [];
  let at = 0;
  while (entries.length < count) {
    if (at + CENTRAL.length > bytes.length || view.getUint32(at, true) !== CENTRAL.signature) throw damaged();
    const nameEnd = at + CENTRAL.length + view.getUint16(at + 28, true);
    const extraEnd = nameEnd + view.getUint16(at + 30, true);
    if (extraEnd > bytes.length) throw damaged();
    const name = decodeName(bytes.subarray(at + CENTRAL.length, nameEnd));
    const [size, packedSize, header] = widen(
      [view.getUint32(at + 24, true), view.getUint32(at + 20, true), view.getUint32(at + 42, true)],
      viewOf(bytes.subarray(nameEnd, extraEnd)),
    );
    const flags = view.getUint16(at + 8, true);
    const method = view.getUint16(at + 10, true);
    const kind = view.getUint16(at + 40, true) & 0xf000;
    if (kind && kind !== 0x8000 && kind !== 0x4000) throw refuse(name, 'is a link');
    if (flags & 1) throw refuse(name, 'is locked with a password');
    if (method !== STORED && method !== DEFLATED) throw refuse(name, 'is packed in a way that the app can’t read');
    entries.push({
      name,
      nameLength: view.getUint16(at + 28, true),
      path: safePath(name),
      isDirectory: /[\\/]$/.test(name),
      isDeflated: method === DEFLATED,
      crc: view.getUint32(at + 16, true),
      packedSize,
      size,
      header,
      start: 0,
    });
    at = extraEnd + view.getUint16(at + 32, true);
  }
  // More entries than the count says would go missing unnoticed.
  if (at + 4 <= bytes.length && view.getUint32(at, true) === CENTRAL.signature) throw damaged();
  return entries;
}

/** Takes the values that don't fit into 32 bits from the extra fields, where they stand in this order. */
function widen(values: number[], extra: DataView): number[] {
  let at = 0;
  while (at + 4 <= extra.byteLength && extra.getUint16(at, true) !== 1) at += 4 + extra.getUint16(at + 2, true);
  at += 4;
  return values.map((value) => {
    if (value !== IN_64 || at + 8 > extra.byteLength) return value;
    at += 8;
    return get64(extra, at - 8);
  });
}

const utf8 = new TextDecoder('utf-8', { fatal: true });
const windows = new TextDecoder('windows-1252');

function decodeName(bytes: Uint8Array): string {
  try {
    return utf8.decode(bytes);
  } catch {
    return windows.decode(bytes);
  }
}

const withSlashes = (name: string) => name.replaceAll('\\', '/');

/** Old Windows programs part names with backslashes: they are read as what they mean, so that none of them can hide a "..". */
function safePath(name: string): string {
  const path = withSlashes(name);
  const names = path.split('/').filter((part) => part && part !== '.');
  if (path.startsWith('/') || /^[a-z]:/i.test(path) || names.includes('..') || path.includes('\0')) {
    throw refuse(name, 'leaves its folder');
  }
  return names.join('/');
}

function checkPaths(entries: RawEntry[]): void {
  const parentOf = (path: string) => path.slice(0, Math.max(0, path.lastIndexOf('/')));
  const files = new Set<string>();
  const folders = new Set<string>(['']);
  for (const { path, isDirectory } of entries) {
    for (let folder = isDirectory ? path : parentOf(path); !folders.has(folder); folder = parentOf(folder)) {
      folders.add(folder);
    }
  }
  for (const { name, path, isDirectory } of entries) {
    if (isDirectory) continue;
    if (files.has(path) || folders.has(path)) throw refuse(name, 'is there twice');
    files.add(path);
  }
}

/** Finds each entry's data, which may neither overlap with another's nor reach into the directory. */
function locateData(archive: Archive, entries: RawEntry[], directory: number): void {
  let free = 0;
  for (const entry of [...entries].sort((a, b) => a.header - b.header)) {
    if (entry.header < free) throw refuse(entry.name, 'overlaps with another entry');
    const nameEnd = LOCAL.length + entry.nameLength;
    const bytes = archive.read(entry.header, nameEnd);
    const header = viewOf(bytes);
    // No checksum covers a name, but it is written twice.
    const isSameName = withSlashes(decodeName(bytes.subarray(LOCAL.length, nameEnd))) === withSlashes(entry.name);
    if (header.getUint32(0, true) !== LOCAL.signature || !isSameName) throw refuse(entry.name, 'is damaged');
    entry.start = entry.header + LOCAL.length + header.getUint16(26, true) + header.getUint16(28, true);
    free = entry.start + entry.packedSize;
    if (free > directory) throw refuse(entry.name, 'overlaps with another entry');
  }
}
