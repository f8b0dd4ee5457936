import type { Page } from '@playwright/test';
import type { ContentStage } from '../platform/content-origin/stage';
import { startServer } from '../tools/server.mjs';
import { until } from './until';

const CONTENT = 'device/internal/files/content';

/** The address of a content's folder. */
export const storedAt = (id: string): string => `/_app_file_/${CONTENT}/${id}`;

/** Opens the app, has it get ready for lessons of this type, and takes its server away. */
export async function openAppOffline(page: Page, mimeType: string): Promise<void> {
  const server = await startServer({ port: 0 });
  try {
    await openApp(page, mimeType, server.url);
    await preparedForCode(page);
  } finally {
    await server.close();
  }
}

/** Opens the app and has it keep the player of this type, as a download does. */
export async function openApp(page: Page, mimeType: string, url = '/'): Promise<void> {
  await page.goto(url);
  await until(page, () => !!navigator.serviceWorker.controller);
  const keep = async (group: string) => {
    const { port1, port2 } = new MessageChannel();
    navigator.serviceWorker.controller!.postMessage({ type: 'want', values: [group] }, [port2]);
    const { data } = await new Promise<MessageEvent<{ value: string[] }>>((done) => (port1.onmessage = done));
    await Promise.all(data.value.map(async (address) => (await fetch(address)).blob()));
  };
  for (const group of ['player', `player:${mimeType}`]) await page.evaluate(keep, group);
}

/** Puts a content's files on the device. */
export async function store(page: Page, id: string, files: Record<string, Uint8Array | string>): Promise<void> {
  const entries = Object.entries(files).map(([name, data]) => [
    `${CONTENT}/${id}/${name}`,
    Buffer.from(data).toString('base64'),
  ]);
  await page.evaluate(async (entries) => {
    for (const [path, data] of entries) {
      const names = path.split('/');
      let folder = await navigator.storage.getDirectory();
      for (const name of names.slice(0, -1)) folder = await folder.getDirectoryHandle(name, { create: true });
      const writer = await (await folder.getFileHandle(names.at(-1)!, { create: true })).createWritable();
      await writer.write(Uint8Array.from(atob(data), (letter) => letter.charCodeAt(0)));
      await writer.close();
    }
  }, entries);
}

/** Waits until lessons that bring code can be played without a connection, and nothing is left of the last one. */
export const preparedForCode = (page: Page): Promise<void> =>
  until(page, () => !!(window as { contentStage?: ContentStage }).contentStage?.isClean);

/** For hostile code: the windows of others that it can look into. The loader is one of its own origin. */
export const REACHABLE_WINDOWS = `() => {
  const all = (from) => [from, ...Array.from({ length: from.length }, (_, index) => all(from[index])).flat()];
  return all(top).filter((each) => {
    try { return each !== window && each.document; } catch { return false; }
  });
}`;
