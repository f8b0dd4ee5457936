/*
 * Tests the tools that keep the first screen light: one writes preloads into the page from the
 * graph of its scripts, the other weighs packed files against a budget. Each test works on real
 * files in its own temporary folder, which is removed afterwards.
 */
import { randomBytes } from 'node:crypto';
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { BUDGET, preloadFirstScreen, weighFirstScreen } from '../tools/first-screen.mjs';
import { pack } from '../tools/pack.mjs';

let folder: string;
beforeEach(() => void (folder = mkdtempSync(join(tmpdir(), 'built-'))));
afterEach(() => {
  rmSync(folder, { recursive: true });
  vi.restoreAllMocks();
});

/**
 * Mimics an output in esbuild's metafile: `now` are static imports, `later` dynamic ones.
 */
const script = (source: string, now: string[] = [], later: string[] = []) => ({
  inputs: { [source]: {} },
  imports: [
    ...now.map((path) => ({ path, kind: 'import-statement' })),
    ...later.map((path) => ({ path, kind: 'dynamic-import' })),
  ],
});

test('the page asks for all scripts that the first screen waits for, however deep, and for no others', async () => {
  // From `language.js` the static imports lead to `radio.js` and on to `item.js`, which imports
  // `radio.js` again, so the walk must cope with circles. `haptics.js` and `library.js` are only
  // loaded dynamically and stay out, as does the zip worker, unlike the other two workers.
  const outputs = {
    'main.js': script('src/main.ts', [], ['language.js', 'library.js']),
    'language.js': script('src/app/language-settings.page.ts', ['main.js', 'radio.js']),
    'radio.js': script('radio', ['item.js'], ['haptics.js']),
    'item.js': script('item', ['radio.js']),
    'haptics.js': script('haptics'),
    'library.js': script('library'),
    'database.js': script('database.worker.ts'),
    'files.js': script('files.worker.ts'),
    'zip.js': script('zip.worker.ts'),
  };
  writeFileSync(join(folder, 'stats.json'), JSON.stringify({ outputs }));
  writeFileSync(join(folder, 'index.html'), '<head></head>');
  await preloadFirstScreen(folder);
  const named = readFileSync(join(folder, 'index.html'), 'utf8').match(/\w+(?=\.js")/g);
  expect(named?.sort()).toEqual(['database', 'files', 'item', 'language', 'main', 'radio']);
});

// Zeros shrink to almost nothing, so twice the budget fits. Random bytes don't shrink, and the
// budget's worth of them is too much.
test.each([
  ['a script that packs well', 'main.js', Buffer.alloc(2 * BUDGET), true],
  ['a font that does not', 'font.woff2', randomBytes(BUDGET), false],
])('the budget counts the bytes on the line: %s', async (_, name, content, isWithin) => {
  for (const level of ['log', 'error'] as const) vi.spyOn(console, level).mockReturnValue();
  writeFileSync(join(folder, name), content);
  await pack(folder);
  expect(weighFirstScreen(folder, [`/${name}`])).toBe(isWithin);
});
