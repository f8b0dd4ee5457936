/*
 * Writes the records of a huge package and reads them back through readEntries, without holding
 * any content in memory.
 */
import { expect, test } from 'vitest';
import { readEntries } from './central';
import { directoryRecord, endRecords, localHeader, type NewEntry } from './records';

test('packages beyond 4 GB and 65,535 entries are written and read', () => {
  const entries: NewEntry[] = [];
  // Only the records exist; the content after each header is imagined.
  const headers = new Map<number, Uint8Array>();
  let end = 0;
  const add = (name: string, size: number) => {
    const entry = {
      name,
      size,
      packedSize: size,
      header: end,
      isBig: size > 4e9,
      modified: new Date(),
      method: 0,
      crc: 7,
    };
    entries.push(entry);
    const header = localHeader(entry);
    headers.set(end, header);
    // Skips over the imagined content, so offsets grow as in a real package.
    end += header.length + size;
  };
  // Stands first, so that the later headers and the directory lie beyond 4 GB too.
  add('film.mp4', 5_000_000_000);
  for (let i = 0; i < 66_000; i++) add(`${i}.txt`, i);
  const directory = entries.map(directoryRecord);
  const size = directory.reduce((sum, { length }) => sum + length, 0);
  const last = endRecords(entries.length, size, end);
  const tail = new Uint8Array(size + last.length);
  let at = 0;
  for (const record of [...directory, last]) {
    tail.set(record, at);
    at += record.length;
  }

  // Below end, a read must begin exactly at a header, and length is ignored; from end on, offsets
  // count into tail.
  const read = (at: number, length: number) =>
    new Uint8Array(at < end ? headers.get(at)! : tail.slice(at - end, at - end + length));
  const found = readEntries({ size: end + tail.length, read });
  expect(found).toHaveLength(66_001);
  expect(found[0]).toMatchObject({ path: 'film.mp4', size: 5_000_000_000 });
  // The directory begins at end, right behind the last content, which therefore starts 65,999
  // bytes earlier.
  expect(found.at(-1)).toMatchObject({ path: '65999.txt', size: 65_999, start: end - 65_999 });
});
