/*
 * Tries two build tools on temporary folders, so the project's own `dist` and sources stay as they
 * are. The build script runs as a process of its own and has to fail; `nameApp` is called directly
 * on copies, because it overwrites the files it is given.
 */
import { execFile } from 'node:child_process';
import {
  copyFileSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { promisify } from 'node:util';
import { expect, onTestFinished, test, vi } from 'vitest';

test('after a build that has failed, the former one is not taken for whole', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'build-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  // The other sources are missing.
  for (const name of ['package.json', 'src']) symlinkSync(resolve(name), join(folder, name));
  const note = join(folder, 'dist/built');
  mkdirSync(join(folder, 'dist'));
  writeFileSync(note, 'the former one');
  // The script works on the folder it is started in, so its own path has to be absolute.
  const build = promisify(execFile)(process.execPath, [resolve('tools/build.mjs')], { cwd: folder });
  await expect(build).rejects.toThrow('ENOENT');
  expect(existsSync(note)).toBe(false);
});

test("the app's own name stands in its page and on the home screen, whatever marks it has", async () => {
  const folder = mkdtempSync(join(tmpdir(), 'build-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const manifest = join(folder, 'assets/manifest.webmanifest');
  mkdirSync(join(folder, 'assets'));
  copyFileSync('src/index.html', join(folder, 'index.html'));
  copyFileSync('src/assets/manifest.webmanifest', manifest);
  // `app-name.mjs` reads the variable while it is being loaded, so this has to come before the
  // import below.
  vi.stubEnv('APP_NAME', 'Read "&" Learn');
  onTestFinished(() => void vi.unstubAllEnvs());
  const { nameApp } = await import('./app-name.mjs');
  nameApp(folder);
  const page = readFileSync(join(folder, 'index.html'), 'utf8');
  expect(page).toContain('<title>Read &quot;&amp;&quot; Learn</title>');
  expect(page).not.toContain('Quorvel');
  // In JSON the name stands unescaped, unlike in the page. `start_url` shows that the other values
  // were kept.
  expect(JSON.parse(readFileSync(manifest, 'utf8'))).toMatchObject({ short_name: 'Read "&" Learn', start_url: '/' });
});
