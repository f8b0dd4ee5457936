import { execFile } from 'node:child_process';
import { existsSync, mkdirSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { promisify } from 'node:util';
import { expect, onTestFinished, test } from 'vitest';

test('after a build that has failed, the former one is not taken for whole', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'build-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  // The other sources are missing.
  for (const name of ['package.json', 'src']) symlinkSync(resolve(name), join(folder, name));
  const note = join(folder, 'dist/built');
  mkdirSync(join(folder, 'dist'));
  writeFileSync(note, 'the former one');
  const build = promisify(execFile)(process.execPath, [resolve('tools/build.mjs')], { cwd: folder });
  await expect(build).rejects.toThrow('ENOENT');
  expect(existsSync(note)).toBe(false);
});
