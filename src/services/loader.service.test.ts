/*
 * Checks how a loader and the user's way back get on with each other, both for `withLoader` and
 * for a loader that the caller presents itself. Held answers and promises that stay open keep a
 * loader up for as long as a test needs it. The tests then press back or leave the page, and look
 * at what is still shown and what was requested.
 */
import { RouterLinks } from '@src/app/constants';
import { ExitPopupService } from '@src/services/exit-popup.service';
import { LoaderService, UNTIL_DONE } from '@src/services/loader.service';
import { button, control, heading, openScreen, see, seeNo, select, server } from '@src/testing';
import { Subject, firstValueFrom } from 'rxjs';
import { expect, test, vi } from 'vitest';
import { cdp } from 'vitest/browser';

const loader = control('dialog', 'Loading');

test('a loader that rises under a finger does not take the tap', async () => {
  const state = { showFrameworkCategoriesMenu: true };
  const app = await openScreen(RouterLinks.PROFILE_SETTINGS, { user: 'newcomer', state });
  await expect.element(select('Board')).toBeEnabled();
  // Measured before the loader rises and covers the button.
  const { x, y } = button('Back').element().getBoundingClientRect();
  const { send } = cdp() as unknown as { send(method: string, parameters: object): Promise<void> };
  // Press and release are sent separately, as the loader has to appear between them; a normal
  // click would do both at once. The point lies 5 pixels inside the button's corner.
  const mouse = (type: 'mousePressed' | 'mouseReleased') =>
    send('Input.dispatchMouseEvent', { type, x: x + 5, y: y + 5, button: 'left', clickCount: 1 });

  await mouse('mousePressed');
  const done = new Subject<void>();
  void app.inject(LoaderService).withLoader(firstValueFrom(done));
  await expect.poll(() => document.querySelector('ion-loading')?.checkVisibility()).toBe(true);
  await mouse('mouseReleased');
  done.next();
  // The page behind Back has opened, so the tap reached its button.
  await see(button('Tap to scan'));
});

test('back leads out of a wait; what is saved goes on, and a further tap shows so', async () => {
  const state = { content: { identifier: 'quick-checks' } };
  const app = await openScreen(RouterLinks.ENROLLED_COURSE_DETAILS, { user: 'suresh.pillai', state });
  await see(button('Join course'));
  const answer = server.hold('/api/course/v1/enrol');
  await button('Join course').click();
  await see(loader);
  app.pressBack();
  await seeNo(loader);
  // The first request is still held. This tap brings the loader back but sends nothing new, as the
  // count at the end shows.
  await button('Join course').click();
  await see(loader);
  answer();
  await see(button('Start now'));
  await seeNo(loader);
  expect(server.requests('/api/course/v1/enrol')).toHaveLength(1);
});

test('after going back, what would have led on leads to nothing', async () => {
  const API = '/api/course/v1';
  const mend = server.fail(`${API}/batch/list`);
  const state = { content: { identifier: 'quick-checks' } };
  const app = await openScreen(RouterLinks.ENROLLED_COURSE_DETAILS, { user: 'suresh.pillai', state });
  await see(heading('This could not be loaded. Please try again.'));
  mend();
  // Held only after the first failure is mended, so it is the next request for the batches that
  // waits, under the loader.
  const answer = server.hold(`${API}/batch/list`);
  await button('Modules').click();
  await button(/^Test Yourself/).click();
  await control('dialog').getByRole('button', { name: 'Join course' }).click();
  await see(loader);
  app.pressBack();
  await seeNo(loader);
  answer();
  await see(/^Last date to join/);
  // The batches did arrive, but the joining that was to follow them was given up with the press of
  // back.
  expect(server.requests(`${API}/enrol`)).toEqual([]);
  await button('Join course').click();
  await see(button('Start now'));
});

test('back closes a loader that its caller shows, and asks nothing beneath it', async () => {
  const app = await openScreen(RouterLinks.TABS);
  const ask = vi.spyOn(app.inject(ExitPopupService), 'ask');
  await (await app.inject(LoaderService).getLoader(UNTIL_DONE)).present();
  app.pressBack();
  // The second press comes while it still fades.
  app.pressBack();
  await seeNo(loader);
  expect(ask).not.toHaveBeenCalled();
  // With the loader gone, back reaches the question about leaving again.
  app.pressBack();
  await see('Do you want to leave the app?');
});

test('who goes back from a page that loads can use the one below', async () => {
  const app = await openScreen(RouterLinks.SETTINGS);
  await app.openPage(RouterLinks.STORAGE_SETTINGS);
  // This promise never settles, so only leaving the page can take the loader away.
  void app.inject(LoaderService).withLoader(new Promise(() => undefined), UNTIL_DONE);
  await see(loader);
  await app.goBack();
  await seeNo(loader);
});
