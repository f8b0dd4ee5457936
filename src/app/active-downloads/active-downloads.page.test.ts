/*
 * Runs the page in the app with the SDK's own queue, while the platform's download manager is
 * replaced by spies. `openWith` fills the queue and opens the page; the `reach` that it answers
 * then sets what the platform reports next. The tests follow that report to the rows, the notices,
 * the questions and the telemetry.
 */
import { downloadManager } from '@platform/downloads';
import { DownloadStatus, type QuorvelSdk } from '@sdk';
import { RouterLinks } from '@src/app/constants';
import { button, control, heading, openScreen, see, seeNo } from '@src/testing';
import { firstValueFrom, throwError } from 'rxjs';
import { afterEach, expect, it, vi } from 'vitest';
import { reportFree } from '../download-manager/testing';

// The download manager is shared by all tests here, so a spy left on it would carry one test's
// progress into the next.
afterEach(() => vi.restoreAllMocks());

const row = (name: string) => control('group', name);
const SIZE = 8 * 1024 * 1024;

/** Queues downloads that get only as far as the test says. */
async function openWith(...names: string[]) {
  // The order is accepted but nothing is loaded. Until `reach` is called, a query answers that
  // nothing is known.
  vi.spyOn(downloadManager, 'enqueue').mockResolvedValue('1');
  const query = vi.spyOn(downloadManager, 'query').mockResolvedValue(undefined);
  const requests = names.map((name) => ({
    ...{ identifier: name, downloadUrl: '', mimeType: '', filename: name, destinationFolder: '' },
    ...{ isChildContent: false, contentMeta: { name, size: SIZE, subject: 'Maths', gradeLevel: ['Class 1'] } },
  }));
  const arrange = (sdk: QuorvelSdk) => firstValueFrom(sdk.downloadService.download(requests));
  const app = await openScreen(RouterLinks.ACTIVE_DOWNLOADS, { arrange });
  // `part` is a share of SIZE, not of the reported total: 0.25 is 2 MB, be it of 8 MB or, with
  // SIZE / 2 as the total, of 4 MB.
  const reach = (part: number, totalSizeBytes = SIZE, status = DownloadStatus.STATUS_RUNNING) =>
    query.mockResolvedValue({ bytesDownloadedSoFar: part * SIZE, totalSizeBytes, status } as never);
  return { app, reach };
}

it('shows how far the running download is', async () => {
  const { app, reach } = await openWith('Sums', 'Shapes');
  await see('Downloading : 1/2');
  reach(0.25);
  await see(row('Sums').getByText('2.00 MB / 8.00 MB'));
  // Of a book only the outline may come.
  reach(0.25, SIZE / 2);
  await see(row('Sums').getByText('2.00 MB / 4.00 MB'));
  await app.expectAccessible();
  // With a total of -1 the row goes back to waiting, although half of SIZE is reported as loaded.
  reach(0.5, -1);
  await see(row('Sums').getByText('Waiting to download'));
  reach(1);
  await see(row('Sums').getByText('Importing'));
  await seeNo(row('Sums').getByRole('button'));

  // A page that is opened now hears of no further progress.
  await app.openPage(RouterLinks.SETTINGS, undefined, { replace: true });
  // The old page has to be gone first, or its row could satisfy the check that follows.
  await expect.poll(() => document.querySelector('app-active-downloads')).toBeNull();
  await app.openPage(RouterLinks.ACTIVE_DOWNLOADS);
  await see(row('Sums').getByText('Importing'));
});

it('tells of a download that has failed on a full storage, and lets it be cancelled', async () => {
  const { reach } = await openWith('Sums');
  await see(row('Sums'));
  // The space is gone before the failure is reported, because the page looks at the space again
  // when a download stops.
  reportFree(0);
  reach(1, SIZE, DownloadStatus.STATUS_FAILED);
  await see('Not enough space');
  await button('Close').click();
  await see(row('Sums').getByText('Cancel it, then start it again.'));
  await see(row('Sums').getByRole('button'));
});

it('takes a failed download out of the queue only when others wait behind it', async () => {
  const { reach } = await openWith('Sums', 'Shapes');
  await see(row('Sums'));
  reach(0.5, SIZE, DownloadStatus.STATUS_FAILED);
  // The spy gives the same failure for whichever download is asked about, so "Shapes" fails in its
  // turn. Nothing waits behind it, so it stays.
  await see(row('Shapes').getByText('Cancel it, then start it again.'));
  await seeNo(row('Sums'));
});

it('cancels one or all, only after a question, and says when that fails', async () => {
  const { app } = await openWith('Sums', 'Shapes', 'Time');
  await button('Cancel all').click();
  // Closing the question cancels nothing: three downloads are still queued, and the single cancel
  // below leaves two.
  await button('Close').click();
  await row('Shapes').getByRole('button').click();
  await button('Cancel download').click();
  await see('Downloading : 1/2');
  await seeNo(row('Shapes'));

  // Only the first call fails; the next one reaches the real service.
  vi.spyOn(app.sdk.downloadService, 'cancelAll').mockReturnValueOnce(throwError(() => new Error('broken')));
  await button('Cancel all').click();
  await button('Cancel download').click();
  await app.expectToast('Something went wrong. Please try again.');
  await button('Cancel all').click();
  await button('Cancel download').click();
  await see(heading('No downloads'));
  await seeNo(button('Cancel all'));
  // 1 for "Shapes" alone, then 2 for what was left when all were cancelled.
  await app.expectTelemetry(
    { subtype: 'download-cancel-clicked', values: { count: 1 } },
    { subtype: 'download-cancel-clicked', values: { count: 2 } },
  );
});

it('shows one notice at a time, and takes it along when it is left', async () => {
  reportFree(209_715_199);
  const { app } = await openWith('Sums');
  await see('Not enough space');
  app.setOnline(false);
  await see('You need to be online');
  // The notice about the connection has replaced the one about space instead of lying on top of
  // it.
  expect(control('dialog').elements()).toHaveLength(1);
  app.setOnline(true);
  await seeNo(control('dialog'));
  app.setOnline(false);
  await see('You need to be online');
  await app.goBack();
  await seeNo('You need to be online');
});
