import { cpSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { copyByHash, hashOf } from '../tools/app-files.mjs';
import { writePolicy } from '../tools/policy.mjs';

const SCRIPT_NAMES = /([a-z]+)-([\w-]{8})\.js\b/g;
const LISTED = /"(\/[^"]+)":"([^"]{10})"/g;

/** Makes another version of the built app: all of its scripts have new names, and its page says that it is the next one. */
export async function writeNextVersion(folder: string): Promise<void> {
  cpSync('dist/app', folder, { recursive: true });
  rmSync(join(folder, 'by-hash'), { recursive: true });
  const renamed = (text: string) =>
    text.replace(SCRIPT_NAMES, (_, name, hash) => `${name}-${[...hash].reverse().join('')}.js`);
  for (const name of readdirSync(folder, { recursive: true }).map(String)) {
    const path = join(folder, name);
    if (name.endsWith('.br')) rmSync(path);
    if (!/\.(js|html)$/.test(name)) continue;
    const text = readFileSync(path, 'utf8');
    rmSync(path);
    writeFileSync(join(folder, renamed(name)), renamed(text).replace('<html ', '<html data-version="next" '));
  }
  const page = join(folder, 'index.html');
  writeFileSync(page, readFileSync(page, 'utf8').replace(/<meta http-equiv="Content-Security-Policy"[^>]*>/, ''));
  await writePolicy(folder);

  const hashes: Record<string, string> = {};
  const worker = join(folder, 'sw.js');
  const relisted = readFileSync(worker, 'utf8').replace(LISTED, (_, address) => {
    hashes[address] = hashOf(readFileSync(folder + decodeURI(address)));
    return `"${address}":"${hashes[address]}"`;
  });
  writeFileSync(worker, relisted);
  copyByHash(folder, { hashes });
}
