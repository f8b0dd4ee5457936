// The app's name where no program writes it: in its pages, and on the phone's home screen.
import { readFileSync, writeFileSync } from 'node:fs';

const NAME = 'Quorvel';
/** An operator may have given it another one. */
export const APP_NAME = process.env.APP_NAME || NAME;

const MARKS = { '&': '&amp;', '<': '&lt;', '"': '&quot;' };
export const nameInMarkup = APP_NAME.replace(/[&<"]/g, (mark) => MARKS[mark]);

export function nameApp(folder) {
  const page = `${folder}/index.html`;
  writeFileSync(
    page,
    readFileSync(page, 'utf8').replaceAll(NAME, () => nameInMarkup),
  );
  const manifest = `${folder}/assets/manifest.webmanifest`;
  const values = JSON.parse(readFileSync(manifest, 'utf8'));
  writeFileSync(manifest, JSON.stringify({ ...values, name: APP_NAME, short_name: APP_NAME }, null, 2));
}
