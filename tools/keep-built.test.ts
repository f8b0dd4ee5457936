/*
 * Runs keepBuilt on a real temporary folder with a mocked build, and after each change to the file
 * system polls until that mock has been called again.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { keepBuilt } from './keep-built.mjs';

test('builds again after a change in a folder that was deleted and made anew, as by a switch of branches', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'sources-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const build = vi.fn(async () => undefined);
  const after = async (change: () => void) => {
    build.mockClear();
    change();
    await expect.poll(() => build.mock.calls.length).toBeGreaterThan(0);
  };
  const make = () => mkdirSync(`${folder}/parts`);
  const remove = () => rmSync(`${folder}/parts`, { recursive: true });
  const write = () => writeFileSync(`${folder}/parts/one`, '');

  await keepBuilt(folder, build);
  await after(make);
  await after(write);
  await after(remove);
  await after(make);
  // The second `parts` is a new folder under an old path, and this write checks that it is watched
  // too.
  await after(write);
});
