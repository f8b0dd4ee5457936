/*
 * Gives the end-to-end tests an update to install, made from the finished build. One function
 * copies the build, renames its scripts and the orders between the page and the second origin, and
 * then renews the policy and the worker's list of hashes; each later step reads what the earlier
 * ones wrote. The other answers the platform's form request, so that a running app is told of a
 * forced upgrade.
 */
import { cpSync, mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { BrowserContext } from '@playwright/test';
import { copyByHash, hashOf } from '../tools/app-files.mjs';
import { writePolicy } from '../tools/policy.mjs';

/**
 * The hash is turned round later: `main-abcd1234.js` becomes `main-4321dcba.js`, in file names and
 * texts alike, so links still lead to their files.
 */
const SCRIPT_NAMES = /([a-z]+)-([\w-]{8})\.js\b/g;
/** In the app's scripts, and in the loader of its second origin. */
const ORDERS = [/(?<=\.order\(")\w+/g, /\b(readStorage|reset|serve)(?=:)/g];
const LISTED = /"(\/[^"]+)":"([^"]{10})"/g;

/**
 * Makes another version of what was built: all of its scripts have new names, its page says that it is the next one, and its
 * second origin takes other orders.
 */
export async function writeNextVersion(built: string): Promise<void> {
  const folder = join(built, 'app');
  cpSync('dist/app', folder, { recursive: true });
  rmSync(join(folder, 'by-hash'), { recursive: true });
  const loaders = readdirSync('dist/content-origin');
  const version = loaders[0]!.split('-')[0]!;
  const next = [...version].reverse().join('');
  const [given, taken] = ORDERS;
  mkdirSync(join(built, 'content-origin'));
  for (const name of loaders) {
    // A loader then knows `next_reset` where it knew `reset`, which fits the scripts changed below
    // and not those of the build.
    const text = readFileSync(join('dist/content-origin', name), 'utf8').replace(taken!, 'next_$&');
    writeFileSync(join(built, 'content-origin', name.replace(version, next)), text);
  }
  const renamed = (text: string) =>
    text
      .replace(SCRIPT_NAMES, (_, name, hash) => `${name}-${[...hash].reverse().join('')}.js`)
      .replaceAll(`"${version}"`, `"${next}"`)
      .replace(given!, 'next_$&');
  // The names are read before the loop writes anything, so no renamed file is treated twice.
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
  // Hashes are taken from the files as they now stand, so the page and its policy have to be
  // finished before. Addresses in the list are encoded, file names aren't.
  const relisted = readFileSync(worker, 'utf8').replace(LISTED, (_, address) => {
    hashes[address] = hashOf(readFileSync(folder + decodeURI(address)));
    return `"${address}":"${hashes[address]}"`;
  });
  writeFileSync(worker, relisted);
  copyByHash(folder, { hashes });
}

/** Has the platform ask each version of the app for an upgrade. */
export async function askForUpgrade(context: BrowserContext): Promise<void> {
  const field = {
    language: 'en',
    range: [{ minVersionCode: 1, maxVersionCode: 999, type: 'forced' }],
    upgradeTypes: [
      {
        type: 'forced',
        title: 'UPDATE_APP_TITLE',
        actionButtons: [{ action: 'yes', label: 'UPDATE_APP_BTN_ACTION_YES' }],
      },
    ],
  };
  await context.route('**/data/v1/form/read', (route) => {
    // Requests for other forms go on to handlers registered earlier, or to the network.
    if (route.request().postDataJSON().request.type !== 'app') return route.fallback();
    const headers = { 'Access-Control-Allow-Origin': '*' };
    return route.fulfill({ headers, json: { result: { form: { data: { fields: [field] } } } } });
  });
}
