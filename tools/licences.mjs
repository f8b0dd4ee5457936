// The licences of all packages that the app ships, in one list beside it.
import { readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { basename } from 'node:path';

/** Replaces Angular's list of this name, which has only what Angular itself has bundled. */
export const LICENCES = '/3rdpartylicenses.txt';

const LICENCE_FILE = /^(licen[cs]e|copying|copyright|notice)[\w-]*(\.(txt|md|markdown))?$/i;

/** Writes the list into the built app. Its packages are the dependencies: the linter lets the app import no others. */
export function writeLicences(folder) {
  const { packages } = JSON.parse(readFileSync('package-lock.json', 'utf8'));
  const shipped = Object.entries(packages).filter(([path, { dev, optional }]) => path && !dev && !optional);
  const entries = shipped.map(([path, { version, license }]) => {
    const texts = licenceTexts(path);
    if (!texts.length) throw new Error(`${path} comes without its licence.`);
    const name = path.split('node_modules/').at(-1);
    return [`Package: ${name} ${version}\nLicense: ${license}`, ...texts].join('\n\n');
  });
  writeFileSync(folder + LICENCES, entries.join(`\n\n${'-'.repeat(80)}\n`));
}

/** Also of the fonts and compiled libraries inside the package, which may have other owners. */
function licenceTexts(path) {
  const names = readdirSync(path, { recursive: true }).filter((name) => !name.includes('node_modules'));
  const read = (name) => readFileSync(`${path}/${name}`, 'utf8').trim();
  const readme = names.find((name) => /^readme\.md$/i.test(name));
  // Some packages say it only there.
  const sections = readme ? read(readme).split(/^(?=#+ )/m) : [];
  return [
    ...names.filter((name) => LICENCE_FILE.test(basename(name))).map(read),
    ...sections.filter((section) => /^#+ licen[cs]e/i.test(section)),
  ];
}
