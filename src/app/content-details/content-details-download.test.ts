/*
 * Drives the lesson page through downloads, updates, cancels and deletes, and checks its tiles,
 * toasts, telemetry and the SDK's download queue. Some tests run a whole download against the test
 * server; others put events on the SDK's bus or replace single calls, to reach states that are
 * hard to time. `openLesson` prepares the device and opens the page, `order` taps and confirms,
 * and the checks then wait for the page to follow.
 */
import { downloadManager, DownloadState } from '@platform/downloads';
import { FileError, files } from '@platform/files';
import {
  ContentDeleteStatus,
  ContentEventType,
  DownloadEventType,
  DownloadStatus,
  EventNamespace,
  type QuorvelSdk,
} from '@sdk';
import { lesson } from '@sdk/content-package/testing';
import { PreferenceKey, RouterLinks } from '@src/app/constants';
import { button, control, see, seeNo, server, type TestApp } from '@src/testing';
import { platformUrl } from '@src/testing/server';
import { firstValueFrom, of } from 'rxjs';
import { expect, onTestFinished, test, vi } from 'vitest';
import { importPackage } from '../download-manager/testing';
import { answer, beginLesson, openLesson, publishVersion } from './testing';

/**
 * Holding this request leaves an order unanswered until the test releases it.
 */
const SEARCH = '/api/content/v1/search';
const FAILED = 'Something went wrong. Please try again.';

/**
 * The queue at this moment, not a live view; tests that wait for it to empty have to poll.
 */
const queueOf = (app: TestApp) => firstValueFrom(app.sdk.downloadService.getActiveDownloadRequests());
/**
 * Puts an event on the bus as if the SDK had sent it, with no download behind it.
 */
const emit = (app: TestApp, namespace: EventNamespace, type: string, payload: object) =>
  app.sdk.eventsBusService.emit({ namespace, event: { type, payload } });

/** From now on the server offers this device a version whose package can't be had. */
async function publishBroken(sdk: QuorvelSdk, id: string, version: number, fault: object): Promise<void> {
  // The fault's path holds both id and version, so a package of another version still arrives.
  await publishVersion(sdk, id, version);
  const body = JSON.stringify({ path: `/packages/${id}/${version}/`, times: 9, ...fault });
  await fetch(`${platformUrl}/_test/faults`, { method: 'POST', body });
}

/**
 * The tile and the button that confirms carry the same word, so one argument serves both.
 */
async function order(tile = 'Download'): Promise<void> {
  await button(tile).click();
  await answer(tile);
}

test('a lesson is fetched although what the phone had noted of earlier orders was cut short', async () => {
  const keys = [PreferenceKey.COLLECTION_ORDERS, PreferenceKey.APP_PERMISSION_ASKED, PreferenceKey.DEVICE_LOCATION];
  // JSON that breaks off inside a string, so parsing it throws. All three keys get it.
  const preferences = Object.fromEntries(keys.map((key) => [key, '{"water7":["bir']));
  await openLesson('well-depth', { preferences });
  await order();
  await see(button('Delete'));
});

test('a download turns the tile into "Delete", and a delete turns it back', async () => {
  const app = await openLesson('well-depth');
  const updates = app.listen('savedResources:update');
  await order();
  await button('Delete').click();
  expect(updates).toHaveLength(1);
  // The first digit can't be 0, so a size of nothing doesn't pass; '12.5 KB' does.
  await see(/This frees [1-9][\d.]+ KB/);
  await answer('Remove');
  await app.expectToast('Removed from your phone');
  await expect.element(button('Download')).toBeEnabled();
  await see(button('Play'));
  // One event for the download and one for the delete.
  expect(updates).toHaveLength(2);
  await app.expectTelemetry(
    { subtype: 'download-initiate' },
    { subtype: 'download-initiate', values: { size: expect.any(Number) } },
    { subtype: 'detail', values: { isDownloaded: true } },
    { pageId: 'single-delete-confirmation-popup', subtype: 'content-detail' },
    { subtype: 'delete-clicked', pageId: 'content-detail' },
  );
});

test('a delete that fails says so, and changes nothing', async () => {
  const app = await openLesson('well-depth', { downloaded: ['well-depth'] });
  // The failure arrives as a status in a normal answer, not as an error, so the page has to look
  // at the status.
  const notFound = of([{ identifier: 'well-depth', status: ContentDeleteStatus.NOT_FOUND }]);
  vi.spyOn(app.sdk.contentService, 'deleteContent').mockReturnValueOnce(notFound);
  const updates = app.listen('savedResources:update');
  await button('Delete').click();
  await answer('Remove');
  await app.expectToast('This could not be deleted. Please try again.');
  await see(button('Delete'));
  expect(updates).toEqual([]);
});

test('a cancel that comes before the server has answered the order still holds', async () => {
  const app = await openLesson('well-depth');
  // Has to be in place before the order, and released after the cancel; otherwise the answer could
  // win and the test would prove nothing.
  const release = server.hold(SEARCH);
  await order();
  await button('Cancel').click();
  release();
  await app.expectTelemetry({ subtype: 'download-cancel-clicked' }, { subtype: 'cancel-clicked' });
  await expect.element(button('Download')).toBeEnabled();
  // The late answer must not queue the lesson after all.
  expect(await queueOf(app)).toEqual([]);
  expect(app.toasts).toEqual([]);
});

test.each([
  ['tank-unknown', FAILED],
  ['tank-no-package', 'This content is not available'],
])('%s is not downloaded, says so, and can be tried again', async (identifier, toast) => {
  const app = await openLesson(identifier);
  await order();
  await app.expectToast(toast);
  await expect.element(button('Download')).toBeEnabled();
  await seeNo(control('progressbar'));
});

test.each([
  ['is refused by the server', { status: 404 }],
  ['is no zip', { status: 200, body: 'not a package' }],
])('an update whose package %s says so, and leaves the older version', async (_, fault) => {
  // A version for each case, 1404 and 1200, so that the fault set for one can't hit the package of
  // the other.
  const version = 1000 + fault.status;
  const app = await openLesson('well-diary', {
    downloaded: ['well-diary'],
    arrange: (sdk) => publishBroken(sdk, 'well-diary', version, fault),
  });
  await order('Update');
  await app.expectToast(FAILED);
  // Polled, since the toast may show before the queue is cleared.
  await expect.poll(() => queueOf(app)).toEqual([]);
  await see(button('Delete'));
  await see(button('Update'));
});

// Room can run out at two points: while the package is downloaded, and when space is set aside for
// it. Both have to end in the same dialog.
test.each([
  [
    'its download',
    () => {
      const entry = { id: '', localUri: '', bytesDownloadedSoFar: 1, totalSizeBytes: 9, status: DownloadState.Failed };
      return vi.spyOn(downloadManager, 'query').mockResolvedValue({ ...entry, isOutOfSpace: true });
    },
  ],
  ['its package', () => vi.spyOn(files, 'keepReserve').mockRejectedValue(new FileError('QUOTA', 'full'))],
])('an update without room for %s says only that', async (_, fill) => {
  const app = await openLesson('well-depth', {
    downloaded: ['well-depth'],
    arrange: (sdk) => publishVersion(sdk, 'well-depth', 8),
  });
  // Only after `openLesson`, so that the older version is on the device before room runs out.
  const spy = fill();
  // Restores the call even when a check below fails; the next tests need the real one.
  onTestFinished(() => spy.mockRestore());
  await order('Update');
  await control('dialog', 'Not enough space').getByRole('button', { name: 'Close' }).click();
  await expect.poll(() => queueOf(app)).toEqual([]);
  await expect.element(button('Update')).toBeEnabled();
  // The dialog has told it already; a general failure toast on top would be a second message for
  // one fault.
  expect(app.toasts).toEqual([]);
});

test('a download that has failed before the page is opened is told, and can be ordered again', async () => {
  const app = await openLesson('well-depth', {
    arrange: async (sdk) => {
      await publishBroken(sdk, 'well-depth', 1410, { status: 410 });
      const destinationFolder = sdk.storageService.getStorageDestinationDirectoryPath()!;
      const contentImportArray = [{ contentId: 'well-depth', isChildContent: false, destinationFolder }];
      await firstValueFrom(sdk.contentService.importContent({ contentImportArray, contentStatusArray: [] }));
      const lastStatus = async () => (await firstValueFrom(sdk.downloadService.getLastProgress()))?.status;
      // Waits for the failure before the page opens. Without it the page could see the download
      // fail live, which is another case.
      await expect.poll(lastStatus).toBe(DownloadStatus.STATUS_FAILED);
    },
  });
  await app.expectToast(FAILED);
  await expect.element(button('Download')).toBeEnabled();
  expect(await queueOf(app)).toEqual([]);
});

test('an update is offered for this lesson only, and is gone once it is taken in', async () => {
  const app = await openLesson('well-depth', { downloaded: ['well-depth'] });
  emit(app, EventNamespace.CONTENT, ContentEventType.UPDATE, { contentId: 'drip', size: 1 });
  // Unfolding the details and waiting for it gives the page time to react to the event above;
  // checking at once would pass even if the button came a moment later.
  await button('Read more').click();
  await see(button('Read less'));
  await seeNo(button('Update'));

  await publishVersion(app.sdk, 'well-depth', 7);
  await app.reload();
  await order('Update');
  await app.expectTelemetry(
    { subtype: 'update-initiate' },
    {
      subtype: 'detail',
      values: { isDownloaded: true, isUpdateAvailable: false },
      event: { object: { version: '7' } } as never,
    },
  );
  await seeNo(button('Update'));
});

test('follows a download that another screen has ordered, and is on the device only after its own import', async () => {
  const app = await openLesson('well-depth');
  const updates = app.listen('savedResources:update');
  const progress = (identifier: string, percent: number) => {
    const payload = { identifier, progress: percent, status: DownloadStatus.STATUS_RUNNING };
    emit(app, EventNamespace.DOWNLOADS, DownloadEventType.PROGRESS, payload);
  };
  // Below zero counts as 0%, and 57.6 is rounded to 58%. The 80 of the other lesson must not show.
  progress('well-depth', -1);
  await see(/^\s*0%/);
  progress('well-depth', 57.6);
  progress('drip', 80);
  await see('58%');
  // At 100 the package has arrived but isn't imported. The import that completes is the other
  // lesson's, so 'Download' stays, disabled, and no update is announced.
  progress('well-depth', 100);
  emit(app, EventNamespace.CONTENT, ContentEventType.IMPORT_COMPLETED, { contentId: 'drip' });
  await seeNo(control('progressbar'));
  await expect.element(button('Download')).toBeDisabled();
  expect(updates).toEqual([]);
});

test('a lesson whose page is opened while its package is being taken in is on the device then', async () => {
  const app = await openLesson('well-depth');
  // The page is already open and ordered nothing, so it has to learn of this from the import
  // itself.
  await importPackage(app.sdk, lesson('well-depth').package);
  await see(button('Delete'));
});

test('a lesson is neither played nor deleted while its update is being imported', async () => {
  const app = await openLesson('well-depth', { downloaded: ['well-depth'] });
  // Stops between the finished download and its import, the span in which the lesson's files are
  // being replaced.
  const payload = { identifier: 'well-depth', progress: 100, status: DownloadStatus.STATUS_SUCCESSFUL };
  emit(app, EventNamespace.DOWNLOADS, DownloadEventType.PROGRESS, payload);
  await see('Updating');
  await seeNo(button('Play'));
  await expect.element(button('Delete')).toBeDisabled();
  emit(app, EventNamespace.CONTENT, ContentEventType.IMPORT_COMPLETED, { contentId: 'well-depth' });
  await see(button('Play'));
});

test('download and play: the lesson plays from the device after its download, once', async () => {
  const app = await beginLesson('well-depth', { state: { downloadAndPlay: true } });
  await app.expectRoute(RouterLinks.PLAYER);
  await app.expectTelemetry({ subtype: 'content-play', values: { autoAfterDownload: true, isStreaming: false } });
  // Coming back shows the page again with the same request to play; the player's route must still
  // have been visited once.
  await app.goBack();
  await app.expectTelemetry({ subtype: 'content-play' }, { subtype: 'rating-clicked' });
  expect(app.routes.filter(({ path }) => path === RouterLinks.PLAYER)).toHaveLength(1);
});
