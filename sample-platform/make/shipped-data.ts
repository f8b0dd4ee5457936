// Writes the data files that the app ships. Run it after a change of frameworks, channels, places or the help texts.
import { mkdirSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { shippedFiles } from '../shipped-data';

const TARGET = 'src/assets/data';

// The files beside these folders are written by hand.
for (const entry of readdirSync(TARGET, { withFileTypes: true }))
  if (entry.isDirectory()) rmSync(join(TARGET, entry.name), { recursive: true });
for (const [path, document] of Object.entries(shippedFiles())) {
  const file = join(TARGET, path);
  mkdirSync(dirname(file), { recursive: true });
  writeFileSync(file, JSON.stringify(document));
}
