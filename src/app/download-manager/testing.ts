/*
 * Helpers that put real packages into an SDK through its own import, and that bend single
 * operations for the length of a test. reportFree and holdCalls register their clean-up with
 * onTestFinished, so call them while a test is running.
 */
import { files } from '@platform/files';
import { qvutility } from '@platform/utility';
import type { QuorvelSdk } from '@sdk';
import { lesson, packageOf } from '@sdk/content-package/testing';
import { zipSync } from 'fflate';
import { firstValueFrom } from 'rxjs';
import { expect, onTestFinished, vi } from 'vitest';

const MEGABYTE = 1024 * 1024;

/**
 * The package goes through one fixed file path, so wait for each import before starting the next,
 * as `lessons` does in its loop.
 */
export async function importPackage(sdk: QuorvelSdk, bytes: Uint8Array): Promise<void> {
  const sourceFilePath = `${files.externalCacheDirectory}test.vkar`;
  const destinationFolder = sdk.storageService.getStorageDestinationDirectoryPath()!;
  await files.write(sourceFilePath, bytes);
  await firstValueFrom(sdk.contentService.importVkar({ sourceFilePath, destinationFolder, isChildContent: false }));
}

/** Puts a lesson "Lesson <id>" of so many megabytes on the phone, for each member. */
export const lessons =
  (sizes: Record<string, number>) =>
  async (sdk: QuorvelSdk): Promise<void> => {
    for (const [contentId, size] of Object.entries(sizes)) {
      const { item, entries } = lesson(contentId);
      // Zeros compress to very little, so the package stays small while the unpacked page has its
      // full length: a size of 3 gives 3 * 1,048,576 = 3,145,728 bytes.
      const payload = zipSync({ 'index.html': new Uint8Array(size * MEGABYTE) }, { level: 1 });
      await importPackage(sdk, packageOf([item], { ...entries, [item.artifactUrl!]: payload }));
      const stored = () => firstValueFrom(sdk.contentService.getContents({}));
      const sizeOnDevice = async () => (await stored()).find((each) => each.identifier === contentId)?.sizeOnDevice;
      // Polls because the recorded size may follow the import; until the lesson is listed, it is
      // undefined and the check is repeated.
      await expect.poll(sizeOnDevice).toBeGreaterThanOrEqual(size * MEGABYTE);
    }
  };

/** The volumes report so many free bytes until the test ends. */
export function reportFree(availableSize: number): void {
  // Taken before the spy replaces it; the mock would otherwise call itself without end.
  const read = qvutility.getStorageVolumes;
  const spy = vi
    .spyOn(qvutility, 'getStorageVolumes')
    .mockImplementation(async () => (await read()).map((volume) => ({ ...volume, availableSize })));
  onTestFinished(() => spy.mockRestore());
}

/** Makes each call of an operation wait until the test lets it pass. */
export function holdCalls<Owner extends object>(owner: Owner, operation: keyof Owner) {
  const real = owner[operation] as (...values: unknown[]) => Promise<unknown>;
  const waiting: (() => void)[] = [];
  owner[operation] = async function (this: Owner, ...values: unknown[]) {
    // The call parks here, and its resolver joins the line. The oldest is let go first.
    await new Promise<void>((resolve) => waiting.push(resolve));
    return real.apply(this, values);
  } as never;
  const passAll = () => {
    // Restored before the waiting calls are released, so that calls which follow from them go
    // straight through.
    owner[operation] = real as never;
    for (const pass of waiting.splice(0)) pass();
  };
  // Frees whatever is still held when the test ends, so no caller is left hanging.
  onTestFinished(passAll);
  const reached = () => vi.waitUntil(() => waiting.length > 0, { timeout: 20_000 });
  return { reached, passOne: () => reached().then(() => waiting.shift()!()), passAll };
}
