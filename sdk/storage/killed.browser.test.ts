/*
 * Kills the page at a chosen point of a transfer, opens it again under the same device name and
 * scans. Afterwards the library must lie whole on one volume, with the other one empty, and the
 * stored destination and the row of a lesson must point to that volume.
 */
import { firstValueFrom } from 'rxjs';
import { expect, inject, test } from 'vitest';
import { createServices } from '../api/testing/scripted-platform';
import { book } from '../content-package/testing';
import { type Page, startPage } from '../content-package/testing-page';

const { sdkConfig } = createServices(inject('platformUrl'));
const isLast = (path: string) => path.includes('shapes');

// The write of the rows is the dividing line. Killed before it, the library is expected at home;
// killed after it, on the card, even if the preference or the removal of old folders was still
// due.
test.each<[string, (page: Page) => Promise<void>, 'home' | 'card']>([
  ['while it copies', ({ killAt, qvutility }) => killAt(qvutility, 'copyDirectory', isLast), 'home'],
  ['before the rows are written', ({ killAt, device }) => killAt(device.db, 'transaction'), 'home'],
  ['before the destination is stored', ({ killAt, device }) => killAt(device.preferences, 'putString'), 'card'],
  ['while the old folders go', ({ killAt, qvutility }) => killAt(qvutility, 'rm', isLast), 'card'],
])('a transfer that is killed %s leaves the whole library in one place', async (_, killed, place) => {
  const page = await startPage(sdkConfig, `killed-${crypto.randomUUID()}`);
  await page.device.insertCard();
  await page.device.import(book('maths', ['sums', 'shapes']));
  const library = await page.device.tree();
  // The trap is set before the transfer starts and awaited after it.
  const kill = killed(page);
  page.device.storage.transferContents({ contentIds: [], destinationFolder: page.device.card }).subscribe();
  await kill;

  const { device } = await startPage(sdkConfig, page.device.name);
  await firstValueFrom(device.storage.scanStorage());
  const [here, there] = place === 'home' ? [device.home, device.card] : [device.card, device.home];
  expect(device.storage.getStorageDestinationDirectoryPath()).toBe(here);
  expect([await device.tree('', here), await device.tree('', there)]).toEqual([library, []]);
  expect(await device.summary('shapes')).toEqual(['shapes: 1 Parent ARTIFACT_AVAILABLE']);
  expect(`file://${(await device.rows())['shapes'].path}`).toBe(`${here}content/shapes/`);
});
