/** A document of these objects in plain ASCII, of which the first is its catalog. */
export function pdfFile(objects: string[], trailer = ''): Uint8Array<ArrayBuffer> {
  let file = '%PDF-1.7\n';
  const places = objects.map((object, i) => {
    const place = `${String(file.length).padStart(10, '0')} 00000 n \n`;
    file += `${i + 1} 0 obj\n${object}\nendobj\n`;
    return place;
  });
  const size = objects.length + 1;
  const table = `xref\n0 ${size}\n0000000000 65535 f \n${places.join('')}`;
  return new TextEncoder().encode(
    `${file}${table}trailer\n<</Size ${size}/Root 1 0 R${trailer}>>\nstartxref\n${file.length}\n%%EOF\n`,
  );
}

export const stream = (data: string) => `<</Length ${data.length}>>stream\n${data}\nendstream`;

/**
 * A book whose pages lie far apart in the file, as those of scans do. They stand in one list, or in nodes of `perNode`. The
 * first page has a link to the last.
 */
export function scan(count: number, perNode = count): Uint8Array<ArrayBuffer> {
  const refs = (first: number, length: number, step: number) =>
    Array.from({ length }, (_, i) => `${first + i * step} 0 R`).join(' ');
  const pageAt = (i: number) => 3 + 2 * i;
  const isList = perNode === count;
  const firstNode = pageAt(count);
  const link = `/Annots[<</Subtype/Link/Rect[0 0 300 400]/Dest[${pageAt(count - 1)} 0 R/Fit]>>]`;

  const pages = Array.from({ length: count }, (_, i) => {
    const parent = isList ? 2 : firstNode + Math.floor(i / perNode);
    const contents = `/Resources<<>>/Contents ${pageAt(i) + 1} 0 R`;
    return [
      `<</Type/Page/Parent ${parent} 0 R/MediaBox[0 0 300 400]${contents}${i ? '' : link}>>`,
      stream(`0 0 1 rg 30 100 200 200 re f\n%${'.'.repeat(100_000)}`),
    ];
  });
  const nodes = Array.from(
    { length: isList ? 0 : count / perNode },
    (_, i) => `<</Type/Pages/Parent 2 0 R/Count ${perNode}/Kids[${refs(pageAt(i * perNode), perNode, 2)}]>>`,
  );
  const kids = isList ? refs(pageAt(0), count, 2) : refs(firstNode, nodes.length, 1);
  return pdfFile([
    '<</Type/Catalog/Pages 2 0 R>>',
    `<</Type/Pages/Count ${count}/Kids[${kids}]>>`,
    ...pages.flat(),
    ...nodes,
  ]);
}
