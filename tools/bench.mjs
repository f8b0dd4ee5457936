// `npm run bench [name …]`: runs the benchmarks of bench/ in a browser that keeps its data as a phone does. They answer
// figures by name: ratios to physical work of the same run. Each function `bench…` of a `.browser.ts` file runs on an empty
// page; `bench` of a `.mjs` file opens its own pages.
import { execFileSync } from 'node:child_process';
import { mkdtempSync, readdirSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { ensureChromium, ensurePackages, launchOptions } from './setup.mjs';

ensurePackages();
await ensureChromium();
await (await import('./app-parts.mjs')).staticFiles();
const { createServer } = await import('vite');
const { chromium } = await import('@playwright/test');
const { alias, allow, packages, unbundled } = await import('./vite-options.mjs');

const wanted = process.argv.slice(2);
const files = readdirSync('bench')
  .filter((file) => /\.browser\.ts$|\.mjs$/.test(file))
  .filter((file) => !wanted.length || wanted.some((name) => file.startsWith(name)));

const server = await createServer({
  configFile: false,
  logLevel: 'error',
  cacheDir: 'node_modules/.vite/bench',
  publicDir: '.gen/public',
  resolve: { alias },
  optimizeDeps: { include: packages, exclude: unbundled, entries: ['bench/*.browser.ts'] },
  server: { host: '127.0.0.1', port: 0, hmr: false, watch: null, fs: { allow } },
  plugins: [emptyPage()],
});
await server.listen();
const profile = mkdtempSync(join(tmpdir(), 'bench-'));
// The benchmarks wait for the page with functions of their own, which its policy would refuse.
const browser = await chromium.launchPersistentContext(profile, {
  ...launchOptions(),
  headless: true,
  bypassCSP: true,
});
let failed = false;
try {
  for (const file of files) await run(file);
} finally {
  await browser.close();
  await server.close();
  rmSync(profile, { recursive: true, force: true });
}
process.exit(failed ? 1 : 0);

async function run(file) {
  console.log(`\n${file.replace(/\..*/, '')}`);
  try {
    const figures = file.endsWith('.mjs')
      ? await (await import(`../bench/${file}`)).bench(browser)
      : await runOnEmptyPage(`/bench/${file}`);
    for (const [name, figure] of Object.entries(figures)) console.log(`  ${figure.toFixed(2).padStart(8)}  ${name}`);
  } catch (error) {
    failed = true;
    console.error(`  failed: ${error.message}`);
  }
}

async function runOnEmptyPage(module) {
  const page = await browser.newPage();
  await page.exposeFunction('memoryInUse', memoryInUse);
  await page.goto(`http://127.0.0.1:${server.config.server.port || server.httpServer.address().port}/empty`);
  try {
    return await page.evaluate(async (address) => {
      const benches = Object.entries(await import(address)).filter(([name]) => name.startsWith('bench'));
      const figures = {};
      for (const [, bench] of benches) Object.assign(figures, await bench());
      return figures;
    }, module);
  } finally {
    await page.close();
  }
}

/** The memory of the browser with all its processes, in bytes. */
function memoryInUse() {
  const lines = execFileSync('ps', ['-eo', 'pid=,ppid=,rss='], { encoding: 'utf8' }).trim().split('\n');
  const processes = lines.map((line) => line.trim().split(/ +/).map(Number));
  const ours = new Set([process.pid]);
  let sum = 0;
  // Children come after their parents.
  for (const [pid, parent, kilobytes] of processes) {
    if (!ours.has(parent)) continue;
    ours.add(pid);
    sum += kilobytes * 1024;
  }
  return sum;
}

/** A page on which nothing of ours runs but what is measured. */
function emptyPage() {
  return {
    name: 'empty-page',
    configureServer: ({ middlewares }) => {
      middlewares.use('/empty', (_, response) =>
        response.setHeader('Content-Type', 'text/html').end('<!doctype html>'),
      );
    },
  };
}
