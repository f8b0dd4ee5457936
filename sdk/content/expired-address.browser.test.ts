/*
 * Follows one ordered lesson through a refused address, a lost connection and a restart until it
 * is on the device. The server's faults are arranged before the order is placed, and the second
 * device takes the name of the first to go on with its queue.
 */
import { firstValueFrom } from 'rxjs';
import { expect, inject, onTestFinished, test } from 'vitest';
import { createServices } from '../api/testing/scripted-platform';
import { Device } from '../content-package/testing';

const server = inject('platformUrl');
const { sdkConfig } = createServices(server);

const arrange = (fault: object) => fetch(`${server}/_test/faults`, { method: 'POST', body: JSON.stringify(fault) });

async function startDevice(name?: string): Promise<Device> {
  const device = await Device.start(sdkConfig, name);
  // The test also stops the first device itself, so stopping must bear a second call.
  onTestFinished(() => device.stop());
  return device;
}

test('a lesson whose signed address has run out since it was ordered still comes, also after a restart', async () => {
  const device = await startDevice();
  const pathOf = (version: number) => `/packages/counting/${version}/counting.vkar`;
  const search = { path: '/api/content/v1/search', device: device.name };
  const found = (version: number) => {
    const content = [{ identifier: 'counting', downloadUrl: `${server}${pathOf(version)}?signature=x.y` }];
    return { ...search, status: 200, body: { result: { content } } };
  };
  // The time as version gives each run a path of its own, apart from faults arranged by earlier
  // runs.
  const expired = Date.now();
  await arrange({ path: pathOf(expired), status: 403, times: 99 });
  // The search replies are arranged in turn: the refused address, a dropped connection, then an
  // address one version higher.
  await arrange(found(expired));
  await arrange({ ...search, drop: true });
  await arrange(found(expired + 1));
  const entry = { contentId: 'counting', isChildContent: false, destinationFolder: device.home };
  await firstValueFrom(device.contents.importContent({ contentImportArray: [entry], contentStatusArray: ['Live'] }));
  device.stop();

  const restarted = await startDevice(device.name);
  const queue = async () => (await firstValueFrom(restarted.downloads.getActiveDownloadRequests())).length;
  await expect.poll(queue, { timeout: 20_000 }).toBe(0);
  // An empty queue could also mean that the download was given up, so the content itself is
  // checked.
  expect(await restarted.summary('counting')).toEqual(['counting: 1 Default ARTIFACT_AVAILABLE']);
});
