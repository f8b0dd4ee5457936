import { rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fakeCamera, writeFilm } from '../tools/camera-film.mjs';
import { launchOptions } from '../tools/setup.mjs';
import type { App } from './app';
import { test } from './fixtures';

/** Each worker has a browser of its own. */
const FILM = join(tmpdir(), `quorvel-camera-${process.pid}.y4m`);

/** Gives the phones of a test file a camera. */
export function useCamera(): void {
  const { args, ...browser } = launchOptions();
  test.use({ permissions: ['camera'], launchOptions: { ...browser, args: [...args, ...fakeCamera(FILM)] } });
  test.beforeEach(() => writeFilm(FILM));
  test.afterEach(() => rmSync(FILM));
}

/** Holds a code with this text before the camera, where the first start offers a scan. */
export async function scan({ classScreen }: App, text: string): Promise<void> {
  writeFilm(FILM, text);
  await classScreen.shown();
  await classScreen.button('SCAN_TAP').click();
}
