/*
 * Checks how a long flat list of pages is replaced by a tree through an update appended to the
 * file. The helpers write small documents as strings in which one character stands for one byte,
 * so string positions serve as file offsets. The outcome is read back as a PDF reader would do it,
 * from the last startxref through the newest table to the catalog. Documents that need no tree
 * must yield nothing.
 */
import { deflateSync } from 'node:zlib';
import { expect, test } from 'vitest';
import { pdfFile } from '../../../testing/pdf';
import { treeOfPages } from './page-tree';

/**
 * The references 3 to 22, since objects 1 and 2 are the catalog and the list of pages.
 */
const PAGES = Array.from({ length: 20 }, (_, i) => `${i + 3} 0 R`);
/**
 * The limit for a single read, and also the length of the filler in the packed file, so that
 * reading on through the filler would break the limit.
 */
const LONG_READ = 5000;
const objects = (pages: string[], count = pages.length) => [
  '<</Type/Catalog/Pages 2 0 R/Lang(en)>>',
  `<</Type/Pages/Count ${count}/Kids[${pages.join(' ')}]>>`,
  ...pages.map(() => '<</Type/Page/Parent 2 0 R>>'),
];

/**
 * In latin1 each byte becomes one character, which keeps the stated length and all later offsets
 * right.
 */
const packed = (entries: string, data: string | Uint8Array) => {
  const bytes = deflateSync(data).toString('latin1');
  return `<<${entries}/Filter/FlateDecode/Length ${bytes.length}>>\nstream\r\n${bytes}\nendstream`;
};

/** As newer writers do it: the first two objects are packed into one, and so is the table, told row by row. */
function packedFile([catalog, list, ...pages]: string[]): string {
  let file = '%PDF-1.7\n';
  const place = (number: number, object: string) => {
    const at = file.length;
    file += `${number} 0 obj\n${object}\nendobj\n`;
    // A row in the widths 1, 2 and 1: type 1 for an object that stands in the file, its offset in
    // two bytes, and generation 0.
    return [1, at >> 8, at & 255, 0];
  };
  const [container, table] = [pages.length + 3, pages.length + 4];
  // Pairs of object number and offset within the container: object 1 at 0, and object 2 behind the
  // catalog and the space after it.
  const head = `1 0 2 ${catalog.length + 1} `;
  // Type 2 marks an object inside a container, given by the container's number and the index in
  // it. With 20 pages the container is object 23 and the table 24.
  const rows = [
    [0, 0, 0, 0],
    [2, 0, container, 0],
    [2, 0, container, 1],
    ...pages.map((page, i) => place(i + 3, page)),
  ];
  rows.push(place(container, packed(`/Type/ObjStm/N 2/First ${head.length}`, `${head}${catalog} ${list}`)));
  // Each row is stored as the filter byte 2 and its differences from the row above, modulo 256.
  // After a row of zeros, 2 0 23 0 becomes 2, 2 0 23 0, and the following 2 0 23 1 becomes 2, 0 0
  // 0 1.
  const differences = rows.flatMap((row, i) => [2, ...row.map((byte, at) => (byte - (rows[i - 1]?.[at] ?? 0)) & 255)]);
  const entries = `/Type/XRef/Size ${table}/W[1 2 1]/Root 1 0 R/DecodeParms<</Columns 4/Predictor 12>>`;
  const [, high, low] = place(table, packed(entries, Uint8Array.from(differences)));
  // In a file made for the web, the pages follow on the table.
  return `${file}%${'.'.repeat(LONG_READ)}\nstartxref\n${high * 256 + low}\n%%EOF\n`;
}

const plainFile = (objects: string[]) => Buffer.from(pdfFile(objects)).toString('latin1');

/** A document whose list of pages was changed later. */
function revisedFile(former: string[], list: string): string {
  const file = plainFile(former);
  const change = `2 0 obj\n${list}\nendobj\n`;
  const table = `xref\n2 1\n${String(file.length).padStart(10, '0')} 00000 n \n`;
  // The search includes the 0 that opens the first section, so it finds the table and not the end
  // of the word startxref further down.
  const trailer = `trailer\n<</Size 23/Root 1 0 R/Prev ${file.lastIndexOf('xref\n0')}>>`;
  return `${file}${change}${table}${trailer}\nstartxref\n${file.length + change.length}\n%%EOF\n`;
}

/** The same, as office programs write it: the change stands in a packed table beside an empty plain one. */
function twoTablesFile(former: string[], list: string): string {
  const file = plainFile(former);
  const change = `2 0 obj\n${list}\nendobj\n`;
  const row = Uint8Array.of(1, file.length >> 8, file.length & 255, 0);
  const table = `23 0 obj\n${packed('/Type/XRef/W[1 2 1]/Index[2 1]', row)}\nendobj\n`;
  // The plain table lists no objects. XRefStm leads to the packed one, which starts right behind
  // the changed list and alone knows its new place.
  const places = `/Prev ${file.lastIndexOf('xref\n0')}/XRefStm ${file.length + change.length}`;
  const begin = file.length + change.length + table.length;
  return `${file}${change}${table}xref\n0 0\ntrailer\n<</Size 24/Root 1 0 R${places}>>\nstartxref\n${begin}\n%%EOF\n`;
}

/** The catalog that a reader finds by the newest table, and the pages that the tree names. */
async function changed(file: string) {
  const read = async (from: number, end = /$/) => {
    // Ends just before the first match of the pattern, or at the end of the file by default.
    const text = file.slice(from, from + file.slice(from).search(end));
    expect(text.length).toBeLessThan(LONG_READ);
    return text;
  };
  const tree = await treeOfPages(read, file.length);
  if (!tree) return undefined;
  // Offsets count from the header, so whatever precedes it is cut off first. The late file has a
  // line break there.
  const whole = (file + Buffer.from(tree.update).toString('latin1')).slice(file.indexOf('%PDF'));
  const table = whole.slice(Number(/startxref\n(\d+)\n%%EOF\n$/.exec(whole)![1]));
  const [, at, previous] = /^xref\n1 1\n(\d{10}) 00000 n \ntrailer\n<<\/Prev (\d+)/.exec(table)!;
  // The new table must link to the former one, which is either plain or the packed object 24.
  expect(whole.slice(Number(previous))).toMatch(/^(xref|24 0 obj)/);
  return { pages: tree.pages, catalog: whole.slice(Number(at), whole.indexOf('endobj', Number(at))) };
}

test.each([
  ['a plain', plainFile],
  ['a packed', packedFile],
  ['a late', (objects: string[]) => `\r\n${plainFile(objects)}`],
])('a long list of pages in %s file gets a tree', async (_, write) => {
  const { pages, catalog } = (await changed(write(objects(PAGES))))!;
  expect(pages).toEqual(PAGES);
  expect(catalog).toMatch(/^1 0 obj\n<<\/Type\/Catalog.*\/Lang\(en\)>>/);
  // Every page has a node of its own with a count of 1, all of them written within the catalog
  // object.
  expect(catalog.match(/\/Count 1\/Kids\[\d+ 0 R\]/g)).toHaveLength(PAGES.length);
});

// Five pages are too few, also when only the newest list says so. In the last row a count of 200
// over 20 entries shows that the entries are lists themselves.
test.each([
  ['few pages', plainFile(objects(PAGES.slice(0, 5)))],
  ['few pages left', revisedFile(objects(PAGES), objects(PAGES.slice(0, 5))[1])],
  ['few pages left, by a second table', twoTablesFile(objects(PAGES), objects(PAGES.slice(0, 5))[1])],
  ['a tree', plainFile(objects(PAGES, 200))],
])('a document with %s is left alone', async (_, file) => {
  expect(await changed(file)).toBeUndefined();
});
