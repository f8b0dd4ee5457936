/*
 * Checks that a card follows what is on the phone now and not the state its page was opened with.
 * One book is downloaded, opened offline, deleted and tapped again.
 */
import { download } from '@sdk/testing/situations';
import { RouterLinks } from '@src/app/constants';
import { button, openScreen, see } from '@src/testing';
import { firstValueFrom } from 'rxjs';
import { test } from 'vitest';

const english6 = { identifier: 'english6', name: 'Under the Neem Tree', mimeType: '', cardImg: '' };
/**
 * Stays false throughout the test, so the card can open offline only if the download itself is
 * noticed.
 */
const state = { subjectName: 'English', content: [{ ...english6, isAvailableLocally: false }] };
const NOT_HERE = "This isn't on your phone. Connect to the internet to open it.";

test('offline, a book opens once it is on the phone, and no longer when it has gone', async () => {
  const app = await openScreen(RouterLinks.TEXTBOOK_VIEW_MORE, { state });
  const card = button(/Under the Neem Tree/);
  await download(app.sdk, 'english6');
  app.setOnline(false);
  await card.click();
  await app.expectRoute(RouterLinks.COLLECTION_DETAIL_QRX, { content: { identifier: 'english6' } });

  const contentDeleteList = [{ contentId: 'english6', isChildContent: false }];
  await firstValueFrom(app.sdk.contentService.deleteContent({ contentDeleteList }));
  await app.goBack();
  // The card's name now contains the word offline, and the looser pattern of card still finds it.
  await see(button(/offline.*Under the Neem Tree/));
  await card.click();
  await app.expectToast(NOT_HERE);
});
