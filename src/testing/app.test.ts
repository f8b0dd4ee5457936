/*
 * Tries out the test harness itself: the situation asked for is in place when the screen opens, a
 * closed app leaves nothing to the next, and a popup's closing survives a new window. The order
 * counts: the second test looks for the user and the book that the first one had.
 */
import { files } from '@platform/files';
import { PreferenceKey, RouterLinks } from '@src/app/constants';
import { QuestionService } from '@src/services/question.service';
import { firstValueFrom } from 'rxjs';
import { expect, test } from 'vitest';
import { button, control, heading, openScreen, see } from '.';

const contents = ({ sdk }: Awaited<ReturnType<typeof openScreen>>) => sdk.dbService.read({ table: 'content' });

test('an app can begin signed in and offline, with a book on the phone', async () => {
  const app = await openScreen(RouterLinks.TABS, { user: 'meera.joshi', offline: true, downloaded: ['sg-ganit8'] });
  await see(heading('You are offline'));
  expect(await firstValueFrom(app.sdk.authService.getSession())).toMatchObject({ userToken: app.userId });
  // The situation names only the book, which brings this lesson along.
  const lesson = await firstValueFrom(app.sdk.contentService.getContentDetails({ contentId: 'madhya' }));
  expect(lesson.isAvailableLocally).toBe(true);
  await button('burger menu').click();
});

test('the next one finds nothing of it, and is the only one that answers', async () => {
  const app = await openScreen(RouterLinks.LANGUAGE_SETTING, { user: 'newcomer' });
  await see(button('Continue'));
  expect(await contents(app)).toEqual([]);
  expect((await files.readEntries(files.externalDataDirectory)).map(({ name }) => name)).not.toContain('content');
  expect(await firstValueFrom(app.sdk.authService.getSession())).toBeUndefined();
  expect(await app.preference(PreferenceKey.SELECTED_USER_TYPE)).toBe('');

  app.setOnline(false);
  await expect.poll(() => app.toasts).toHaveLength(1);
  app.pressBack();
  await see(control('dialog'));
  // Counted in the whole document, since `app.toasts` hears only toasts inside its own app's root.
  expect(document.querySelectorAll('ion-toast')).toHaveLength(1);
});

test('a popup closes, though a window opens in the same moment', async () => {
  const app = await openScreen(RouterLinks.SETTINGS);
  await app.inject(QuestionService).show({ heading: 'CONFIRM', yes: 'OKAY' });
  const popover = document.querySelector('ion-popover')!;
  // What begins in the frame in which it has risen ends there.
  await new Promise((resolve) => setTimeout(resolve));
  // Not awaited here: it has to be listening before `dismiss` begins, and to open the window while
  // that still runs.
  const opened = popover.onWillDismiss().then(async () => {
    // Ionic begins the animation right after that.
    for (let step = 0; step < 5; step++) await undefined;
    return window.open('about:blank', '_blank', 'popup')!;
  });
  // This settles because run.ts turns an animation time of 0 into 1, so its end isn't dropped.
  expect(await popover.dismiss()).toBe(true);
  (await opened).close();
});
