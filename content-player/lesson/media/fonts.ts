/** Accents, full stops, joiners, the rupee and the dotted circle, which each of the Indic fonts has. */
const SHARED = 'U+0951-0952, U+0964-0965, U+200C-200D, U+20B9, U+25CC';
const LATIN = 'U+0000-00FF, U+0131, U+0152-0153, U+02BB-02DC, U+2000-200B, U+2010-206F, U+20AC, U+2122, U+2190-2212';

/** The letters of each script, and the family that lessons may name for it beside "NotoSans". */
const SCRIPTS = [
  { file: 'devanagari', letters: 'U+0900-097F' },
  { file: 'bengali', letters: 'U+0980-09FF' },
  { file: 'gurmukhi', letters: 'U+0A00-0A7F' },
  { file: 'gujarati', letters: 'U+0A80-0AFF', family: 'NotoSansGujarati' },
  { file: 'oriya', letters: 'U+0B00-0B7F', family: 'NotoSansOriya' },
  { file: 'tamil', letters: 'U+0B80-0BFF' },
  { file: 'telugu', letters: 'U+0C00-0C7F' },
  { file: 'kannada', letters: 'U+0C80-0CFF' },
  { file: 'malayalam', letters: 'U+0D00-0D7F', family: 'NotoSansMalayalam' },
];

const URDU = 'U+0600-06FF, U+0750-077F, U+200C-200D, U+FB50-FDFF, U+FE70-FEFC';

/** Makes the lessons' families known to the page. `addressOf` says where the font of a script is. */
export function declareFonts(addressOf: (file: string) => string): void {
  const declare = (family: string, file: string, unicodeRange: string, weight = '400') =>
    document.fonts.add(new FontFace(family, `url("${addressOf(file)}")`, { unicodeRange, weight, display: 'swap' }));
  for (const { file, letters, family } of SCRIPTS) {
    for (const name of family ? ['NotoSans', family] : ['NotoSans']) {
      declare(name, file, `${letters}, ${SHARED}`);
      // Faces of one weight make one font: bold text would skip a script that has none of that weight.
      declare(name, `${file}-bold`, `${letters}, ${SHARED}`, '700');
    }
  }
  for (const weight of ['400', '700']) declare('NotoSans', 'urdu', URDU, weight);
  declare('NotoSans', 'latin', LATIN);
  declare('NotoSans', 'latin-bold', LATIN, '700');
}

/** Fetches the fonts of the scripts in a lesson's data: text on the canvas is measured only once. Never fails. */
export async function loadFontsFor(data: unknown): Promise<void> {
  // Data that a document holds as JSON text may spell its letters by number.
  const text = JSON.stringify(data).replace(/\\u([\da-f]{4})/gi, (_, code) => String.fromCharCode(parseInt(code, 16)));
  const letters = [...new Set(text)].join('');
  const families = ['NotoSans', ...SCRIPTS.flatMap(({ family }) => family ?? [])];
  const weights = /bold|700|<b>|<strong/i.test(text) ? ['400', '700'] : ['400'];
  await Promise.allSettled(weights.map((weight) => document.fonts.load(`${weight} 1em ${families.join()}`, letters)));
}
