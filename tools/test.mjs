// `npm test`: installs what is missing, then checks the code, runs the unit tests, builds, and walks the app in a browser.
import { spawn } from 'node:child_process';
import { mkdirSync, readFileSync, rmSync } from 'node:fs';
import { ensureChromium, ensureNginx, ensurePackages } from './setup.mjs';

const UNIT = '.out/unit.json';
const ROADS = '.out/roads.json';
/** The steps that failed. */
const failures = [];

/**
 * Resolves to whether the script ended with code 0 and doesn't reject for a failing one, so the
 * steps beside and after it still run and one run reports every failure. A child killed by a
 * signal has the code null and counts as failed.
 */
function step(name, script, args = [], env = {}) {
  const started = Date.now();
  return new Promise((done) => {
    const child = spawn(process.execPath, [script, ...args], { stdio: 'inherit', env: { ...process.env, ...env } });
    child.on('exit', (code) => {
      console.log(`${code === 0 ? 'ok' : 'FAILED'}: ${name} (${Math.round((Date.now() - started) / 1000)} s)`);
      if (code !== 0) failures.push(name);
      done(code === 0);
    });
  });
}
const TSC = 'node_modules/typescript/bin/tsc';
/** Angular's compiler reads the templates too. */
const NGC = 'node_modules/@angular/compiler-cli/bundles/src/bin/ngc.js';
const types = (compiler, project) => step(`types of ${project}`, compiler, ['--noEmit', '-p', project]);
/**
 * A missing or unreadable report becomes an empty object, whose counts are then taken as 0.
 */
const report = (file) => {
  try {
    return JSON.parse(readFileSync(file, 'utf8'));
  } catch {
    return {};
  }
};

ensurePackages();
await ensureChromium();
ensureNginx();
// Without this, a report left by an earlier run would be counted when its step now fails early or
// is skipped.
rmSync('.out', { recursive: true, force: true });
mkdirSync('.out');
await (await import('./app-parts.mjs')).staticFiles();

await Promise.all([
  step('lint', 'node_modules/eslint/bin/eslint.js', ['.', '--max-warnings', '0']),
  step('styles', 'tools/styles.mjs'),
  step('format', 'node_modules/prettier/bin/prettier.cjs', ['--check', '--log-level', 'warn', '.']),
  types(NGC, 'tsconfig.json'),
  types(TSC, 'tsconfig.worker.json'),
  types(TSC, 'content-player/tsconfig.json'),
  types(TSC, 'tsconfig.node.json'),
]);
await step('unit tests', 'node_modules/vitest/vitest.mjs', [
  'run',
  '--reporter=default',
  '--reporter=json',
  '--reporter=tests/standstill.ts',
  `--outputFile.json=${UNIT}`,
]);
// A failed build is already in `failures`; the browser would have nothing new to walk through.
if (await step('production build', 'tools/build.mjs', ['--budget'])) {
  await step('roads in the browser', 'node_modules/@playwright/test/cli.js', ['test', '--reporter=list,json'], {
    PLAYWRIGHT_JSON_OUTPUT_NAME: ROADS,
    // They walk through the app that was just built, whatever else runs on this machine.
    PORT: '',
  });
}

const unit = report(UNIT);
const roads = report(ROADS).stats ?? {};
/**
 * A flaky test passed on a retry, so 200 unit tests, 30 expected and 1 flaky make 231 passed.
 */
const passed = (unit.numPassedTests ?? 0) + (roads.expected ?? 0) + (roads.flaky ?? 0);
const failed = (unit.numFailedTests ?? 0) + (roads.unexpected ?? 0);
console.log(`\n${passed} passed, ${failed} failed`);
if (failures.length) console.log(`These steps failed: ${failures.join(', ')}.`);
// A run in which nothing passed fails too, even if each step ended well.
process.exit(failures.length || !passed ? 1 : 0);
