import { numberOf, PdfObjects, toBytes, type ReadText } from './pdf-objects';

export interface PageTree {
  /** The reference of each page, such as "12 0 R". */
  pages: string[];
  /** What makes a tree of them when it is added to the file's end. */
  update: Uint8Array<ArrayBuffer>;
}

/** Fewer pages are soon read. */
const LONG_LIST = 16;

/**
 * The library reads the pages of a list one by one to find its last, which it wants before it shows the first. In a scan
 * they lie far apart, each behind a request of its own. So a long list gets a tree: a node for each page, which counts
 * without being read further. Undefined for a document that needs none.
 */
export async function treeOfPages(readFile: ReadText, fileLength: number): Promise<PageTree | undefined> {
  // Places are counted from the document's head. Some servers write a blank line or more before it.
  const start = (await readFile(0, /%PDF-/)).length;
  const length = fileLength - start;
  const read: ReadText = (from, end) => readFile(start + from, end);
  const end = await read(Math.max(0, length - 1024));
  // Who changes a document adds a table to its end.
  const tables = Number(/.*startxref\s+(\d+)/s.exec(end)?.[1]);
  const objects = await PdfObjects.read(read, tables);
  const [, root, generation] = /\/Root\s+(\d+)\s+(\d+)\s+R/.exec(objects.trailer)!;
  const catalog = await objects.get(Number(root));
  const list = await objects.get(numberOf(catalog, 'Pages'));
  const count = numberOf(list, 'Count');
  let pages = kidsOf(list) ?? [];
  // Documents that were put together have a list for each of them. The library would read these, too.
  if (pages.length < count) {
    const kids = pages.map(async (kid) => kidsOf(await objects.get(parseInt(kid))) ?? kid);
    pages = (await Promise.all(kids)).flat();
  }
  if (count < LONG_LIST || pages.length !== count) return undefined;

  const nodes = pages.map((page) => `<</Type/Pages/Count 1/Kids[${page}]>>`).join('');
  const tree = `/Pages<</Type/Pages/Count ${count}/Kids[${nodes}]>>`;
  const changed = `\n${root} ${generation} obj\n${catalog.replace(/\/Pages\s+\d+\s+\d+\s+R/, tree)}\nendobj\n`;
  const place = `${String(length + 1).padStart(10, '0')} ${generation.padStart(5, '0')} n `;
  const trailer = objects.trailer.replace(/\/(Prev|XRefStm)\s+\d+/g, '').replace('<<', `<</Prev ${tables}`);
  const table = `xref\n${root} 1\n${place}\ntrailer\n${trailer}\nstartxref\n${length + changed.length}\n%%EOF\n`;
  return { pages, update: toBytes(changed + table) };
}

function kidsOf(node: string): string[] | undefined {
  const [, kids] = /\/Kids\s*\[([^\]]*)\]/.exec(node) ?? [];
  if (kids === undefined) return undefined;
  return Array.from(kids.matchAll(/(\d+)\s+(\d+)\s+R/g), ([, number, version]) => `${number} ${version} R`);
}
