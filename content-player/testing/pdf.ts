import { toBytes, toText } from '../coreplugins/org.drovan.pdfrenderer-1.0/renderer/pdf-objects';

/** A document of these objects, one letter for each byte, of which the first is its catalog. */
export function pdfFile(objects: string[], trailer = ''): Uint8Array<ArrayBuffer> {
  let file = '%PDF-1.7\n';
  const places = objects.map((object, i) => {
    const place = `${String(file.length).padStart(10, '0')} 00000 n \n`;
    file += `${i + 1} 0 obj\n${object}\nendobj\n`;
    return place;
  });
  const size = objects.length + 1;
  const table = `xref\n0 ${size}\n0000000000 65535 f \n${places.join('')}`;
  return toBytes(`${file}${table}trailer\n<</Size ${size}/Root 1 0 R${trailer}>>\nstartxref\n${file.length}\n%%EOF\n`);
}

export const stream = (data: string, entries = '') => `<<${entries}/Length ${data.length}>>stream\n${data}\nendstream`;

/** A document whose pages have these entries, such as their size, and one colour. */
export function sheets(...pages: string[]): Uint8Array<ArrayBuffer> {
  return pdfFile([
    '<</Type/Catalog/Pages 2 0 R>>',
    `<</Type/Pages/Count ${pages.length}/Kids[${pages.map((_, i) => `${i + 4} 0 R`).join(' ')}]>>`,
    stream('.2 .4 .8 rg 0 0 99999 99999 re f'),
    ...pages.map((entries) => `<</Type/Page/Parent 2 0 R/Resources<<>>/Contents 3 0 R${entries}>>`),
  ]);
}

/** Photos of 12 megapixels, joined as phones do it: with a point for each pixel. Needs a browser. */
export async function album(count: number): Promise<Uint8Array<ArrayBuffer>> {
  const [width, height] = [4000, 3000];
  const canvas = new OffscreenCanvas(width, height);
  const pen = canvas.getContext('2d')!;
  for (let i = 0; i < 3000; i++) {
    pen.fillStyle = `hsl(${i * 37} 60% 50%)`;
    pen.fillRect((i * 997) % width, (i * 613) % height, 300, 200);
  }
  const photo = await canvas.convertToBlob({ type: 'image/jpeg', quality: 0.8 });
  return pictures(count, width, height, toText(new Uint8Array(await photo.arrayBuffer())));
}

/** A page for each copy of a picture, as large as that. `jpeg` has one letter for each byte. */
export function pictures(count: number, width: number, height: number, jpeg: string): Uint8Array<ArrayBuffer> {
  const pages = Array.from({ length: count }, (_, i) => 4 + 2 * i);
  const entries = `/Subtype/Image/Width ${width}/Height ${height}/ColorSpace/DeviceRGB/BitsPerComponent 8`;
  return pdfFile([
    '<</Type/Catalog/Pages 2 0 R>>',
    `<</Type/Pages/Count ${count}/Kids[${pages.map((page) => `${page} 0 R`).join(' ')}]>>`,
    stream(`${width} 0 0 ${height} 0 0 cm /Photo Do`),
    ...pages.flatMap((page) => [
      `<</Type/Page/Parent 2 0 R/MediaBox[0 0 ${width} ${height}]/Contents 3 0 R
        /Resources<</XObject<</Photo ${page + 1} 0 R>>>>>>`,
      stream(jpeg, `${entries}/Filter/DCTDecode`),
    ]),
  ]);
}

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
