// Writes the data files that the app ships. Run it after a change of frameworks, channels, places or the help texts.
import { mkdirSync, rmSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { shippedFiles } from '../shipped-data';

const TARGET = 'src/assets/data';

rmSync(TARGET, { recursive: true, force: true });
for (const [path, document] of Object.entries(shippedFiles())) {
  const file = join(TARGET, path);
  mkdirSync(dirname(file), { recursive: true });
  writeFileSync(file, JSON.stringify(document));
}
