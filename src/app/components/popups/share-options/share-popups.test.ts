/*
 * Runs both share popups inside the test app, from the choice of an option to what comes out: a
 * shared link, a file name, a toast, a dialog or telemetry. `open` starts a screen with an
 * imported book that holds one lesson, and `share` shows the popup for either of them.
 * `watchDownloads` has to be called before a file is saved, since it replaces the click that would
 * start the browser's download. Failures are arranged through the fake server, a removed manifest
 * or a mocked storage size.
 */
import { files } from '@platform/files';
import { qvutility } from '@platform/utility';
import type { Content } from '@sdk';
import { book } from '@sdk/content-package/testing';
import { PageId, RouterLinks, ShareItemType } from '@src/app/constants';
import { importPackage } from '@src/app/download-manager/testing';
import { getContentUtm } from '@src/services/content/content-share-handler.service';
import { button, control, openScreen, radio, see, server, type TestApp } from '@src/testing';
import { fileSizeText } from '@src/util/file-size';
import { firstValueFrom } from 'rxjs';
import { afterEach, expect, it, vi } from 'vitest';
import { QvAppSharePopupComponent } from '../qv-app-share-popup/qv-app-share-popup.component';
import { QvSharePopupComponent } from '../qv-share-popup/qv-share-popup.component';

const FAILED = 'This could not be shared. Please try again.';
/**
 * Laid over a lesson, this says which book it was opened from; the link then names that book, and
 * the file is the book's.
 */
const IN_BOOK = { hierarchyInfo: [{ identifier: 'maths', contentType: 'textbook' }] };

// The spies sit on a shared prototype and a shared object, so they would otherwise reach into the
// next test.
afterEach(() => vi.restoreAllMocks());

const open = () =>
  openScreen(RouterLinks.ACTIVE_DOWNLOADS, {
    buildValues: { BASE_URL: location.origin },
    arrange: (sdk) => importPackage(sdk, book('maths', ['sums'])),
  });

/**
 * The changes are laid over a copy of the stored details, so a case can pretend another state
 * without altering what was imported.
 */
async function share(app: TestApp, contentId: string, changes: Partial<Content> = {}): Promise<Content> {
  const content = { ...(await firstValueFrom(app.sdk.contentService.getContentDetails({ contentId }))), ...changes };
  const inputs = { content, pageId: PageId.CONTENT_DETAIL, shareItemType: ShareItemType.LEAF_CONTENT };
  await app.popups.showPopover(QvSharePopupComponent, inputs);
  return content;
}

/** Answers the names of the files that are handed to the browser's downloads. */
function watchDownloads(): string[] {
  const names: string[] = [];
  // A `function` rather than an arrow, because `this` has to be the clicked link, whose `download`
  // attribute holds the file name.
  vi.spyOn(HTMLAnchorElement.prototype, 'click').mockImplementation(function (this: HTMLAnchorElement) {
    names.push(this.download);
  });
  return names;
}

async function save(): Promise<void> {
  await radio(/^Save file/).click();
  await button('Save').click();
}

it('links a lesson and names its book, in a link that no blank cuts', async () => {
  const app = await open();
  const content = await share(app, 'sums', IN_BOOK);
  await app.expectAccessible();
  await button('Share').click();
  // The equals signs and ampersands are encoded (%3D and %26), which keeps all three utm values
  // inside the single `referrer` parameter.
  const referrer = 'utm_source%3Dquorvel_mobile%26utm_content%3Dmaths%26utm_campaign%3Dshare_content';
  await see(`I found "Book maths" on Quorvel: ${location.origin}/play/content/sums?referrer=${referrer}`);
  // An app name with a blank shows the encoding: 'My App' becomes my%20app, so the link does not
  // end at the blank.
  expect(getContentUtm('/play', 'My App', content)).toContain('utm_source%3Dmy%20app_mobile');
  app.pressBack();
  await app.expectTelemetry(
    { type: 'leaf-content', id: 'share-clicked', pageId: 'content-detail' },
    { type: 'share', id: 'share-confirm-clicked' },
    { subtype: 'share-content-initiated', pageId: 'content-detail' },
    { subtype: 'share-content-success', pageId: 'collection-detail', values: { ContentType: 'TextBook' } },
  );
});

it('offers only the link of what is not on the phone', async () => {
  const app = await open();
  // `hasFile` is already false through the content's own flag, and the content type 'course'
  // switches the path.
  await share(app, 'maths', { isAvailableLocally: false, contentType: 'course' });
  await see('/explore-course/course/maths');
  await see('Download it first');
  await expect.element(radio(/^Send file/)).toBeDisabled();
  await expect.element(radio(/^Save file/)).toBeDisabled();
});

it("sends and saves the package of a lesson's book", async () => {
  const app = await open();
  const downloads = watchDownloads();
  // The expected size is that of the book although the lesson is shared, because the package holds
  // the whole book.
  const { sizeOnDevice } = await firstValueFrom(app.sdk.contentService.getContentDetails({ contentId: 'maths' }));
  await share(app, 'sums', IN_BOOK);
  await radio(`Send file Book maths File size: ${fileSizeText(sizeOnDevice)}`).click();
  await button('Send').click();
  await see('quorvel_Book maths-v1.vkar');
  app.pressBack();
  await share(app, 'maths');
  await save();
  await app.expectToast('The file has been saved');
  // A single name proves that sending did not go through the browser's downloads; only saving did.
  expect(downloads).toEqual(['quorvel_Book maths-v1.vkar']);
});

it.each(['its files are damaged', 'its book is unknown'])('says that nothing was saved when %s', async (fault) => {
  const app = await open();
  const downloads = watchDownloads();
  // With the platform failing as well, a book that is not on the phone can't be looked up there
  // either.
  server.fail('/api/content');
  const hierarchyInfo = fault.includes('unknown') ? [{ identifier: 'gone', contentType: 'textbook' }] : [];
  const { basePath } = await share(app, 'maths', { hierarchyInfo });
  // Removed only after the details were read and the popup was opened, so the fault shows up when
  // the file is to be made.
  await files.remove(`${basePath}manifest.json`);
  await save();
  await app.expectToast(FAILED);
  expect(downloads).toEqual([]);
});

it('says that a full phone has no room for the file', async () => {
  const app = await open();
  const downloads = watchDownloads();
  // An available size of 1000 is too little for the package, so a dialog takes the place of the
  // toast and no download starts.
  vi.spyOn(qvutility, 'getAvailableInternalMemorySize').mockResolvedValue(1000);
  await share(app, 'maths');
  await save();
  await see(control('dialog', 'Not enough space'));
  expect(downloads).toEqual([]);
});

it('shares the app by its page in the store, and says when its file cannot be had', async () => {
  const app = await open();
  // The missing file must not hinder the link: the first share succeeds, and only saving ends in
  // the failure toast.
  server.fail('/quorvel-app.zip');
  await app.popups.showPopover(QvAppSharePopupComponent, { pageId: PageId.SETTINGS });
  await see(radio('Send file'));
  await button('Share').click();
  const referrer = `utm_source%3D${app.sdk.deviceInfo.getDeviceID()}%26utm_campaign%3Dshare_app`;
  await see(new RegExp(`^Get Quorvel.*/store/details\\?id=org.quorvel.app&referrer=${referrer}$`));
  app.pressBack();
  await app.popups.showPopover(QvAppSharePopupComponent, { pageId: PageId.SETTINGS });
  await save();
  await app.expectToast(FAILED);
});
