/** A certificate as a PDF of one page. The fonts that every reader has know Latin letters only, as these names do. */
export function certificate(name: string, course: string): Uint8Array {
  const lines: [font: string, size: number, text: string][] = [
    ['F2', 40, 'Certificate'],
    ['F1', 18, 'This is to certify that'],
    ['F2', 28, name],
    ['F1', 18, 'has completed the course'],
    ['F2', 24, course],
  ];
  // Td moves from the start of the previous line, so from 510 the baselines fall to 446, 382, 318,
  // 254 and 190. Backslashes and parentheses have a meaning in a PDF string and would break it
  // unescaped.
  const text = lines.map(
    ([font, size, line]) => `/${font} ${size} Tf 0 -64 Td (${line.replace(/[\\()]/g, '\\$&')}) Tj`,
  );
  const drawing = `0.04 0.39 0.77 RG 6 w 30 30 782 535 re S 0.11 0.15 0.2 rg BT 90 510 Td ${text.join(' ')} ET`;
  const objects = [
    '<< /Type /Catalog /Pages 2 0 R >>',
    '<< /Type /Pages /Kids [3 0 R] /Count 1 >>',
    '<< /Type /Page /Parent 2 0 R /MediaBox [0 0 842 595] /Contents 4 0 R /Resources << /Font << /F1 5 0 R /F2 6 0 R >> >> >>',
    `<< /Length ${drawing.length} >>\nstream\n${drawing}\nendstream`,
    '<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica /Encoding /WinAnsiEncoding >>',
    '<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica-Bold /Encoding /WinAnsiEncoding >>',
  ];
  let file = '%PDF-1.4\n';
  const places = objects.map((object, i) => {
    // The string's length serves as a byte offset, which holds because the file is written as
    // latin1, one byte a character. It has to be read before the object is appended.
    const place = file.length;
    file += `${i + 1} 0 obj\n${object}\nendobj\n`;
    return `${String(place).padStart(10, '0')} 00000 n \n`;
  });
  // One more than the objects, for the free entry 0: six objects give 7.
  const size = objects.length + 1;
  const end = `xref\n0 ${size}\n0000000000 65535 f \n${places.join('')}trailer\n<< /Size ${size} /Root 1 0 R >>\nstartxref\n${file.length}\n%%EOF\n`;
  return Buffer.from(file + end, 'latin1');
}
