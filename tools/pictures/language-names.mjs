// Cuts the letters of the languages' own names out of their fonts, so that the first screen needs some kilobytes of them
// instead of all: `node tools/pictures/language-names.mjs`. Run it again when a name changes.
import { mkdir, readFile, writeFile } from 'node:fs/promises';
import subsetFont from 'subset-font';

const FOLDER = 'src/styles/fonts';
const NAMES = {
  bengali: 'অসমীয়া বাংলা',
  devanagari: 'हिंदी मराठी',
  gujarati: 'ગુજરાતી',
  gurmukhi: 'ਪੰਜਾਬੀ',
  kannada: 'ಕನ್ನಡ',
  oriya: 'ଓଡ଼ିଆ',
  tamil: 'தமிழ்',
  telugu: 'తెలుగు',
  arabic: 'اردو',
};

await mkdir(FOLDER, { recursive: true });
for (const [script, names] of Object.entries(NAMES)) {
  const family = script === 'arabic' ? 'noto-nastaliq-urdu' : `noto-sans-${script}`;
  const font = await readFile(`node_modules/@fontsource/${family}/files/${family}-${script}-400-normal.woff2`);
  // Shaping takes some letters apart.
  const letters = names + names.normalize('NFD');
  await writeFile(
    `${FOLDER}/names-${script}.woff2`,
    await subsetFont(font, letters, { targetFormat: 'woff2', noHinting: true }),
  );
}
