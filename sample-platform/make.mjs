// Runs a script of the folder make/: `node sample-platform/make.mjs files` or `… archives`.
import { pathToFileURL } from 'node:url';
import { resolve } from 'node:path';
import esbuild from 'esbuild';

const [name, ...rest] = process.argv.slice(2);
const outfile = resolve(`.gen/make-${name}.mjs`);
await esbuild.build({
  entryPoints: [`sample-platform/make/${name}.ts`],
  outfile,
  bundle: true,
  platform: 'node',
  format: 'esm',
  packages: 'external',
  logLevel: 'warning',
});
process.argv = [process.argv[0], outfile, ...rest];
await import(pathToFileURL(outfile).href);
