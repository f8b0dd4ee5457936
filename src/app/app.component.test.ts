/*
 * Drives the running app the way a user or a service would and checks what comes of it. A test
 * opens a route with openScreen, acts by buttons, the back button or published events, and then
 * looks at the screen, the telemetry or the router. Several tests depend on timing: promises are
 * held instead of awaited so that the next step arrives while the first is still under way.
 */
import { Environment, EventTopics, PageId, PreferenceKey, RouterLinks } from '@src/app/constants';
import { Events } from '@src/services/events.service';
import { ExitPopupService } from '@src/services/exit-popup.service';
import { QuestionService } from '@src/services/question.service';
import { button, control, openScreen, see, seeNo } from '@src/testing';
import { expect, test, vi } from 'vitest';

test('a screen with the menu but without the tabs closes the menu on back, and offers an upgrade', async () => {
  const app = await openScreen(RouterLinks.RESOURCES);
  await button('burger menu').click();
  await app.expectTelemetry({ subtype: 'menu-clicked' });
  app.pressBack();
  await seeNo(button('Settings'));
  await expect.element(button('burger menu')).toHaveFocus();
  // The menu has used up the back press: a step back in the router would have changed this list of
  // paths.
  expect(app.routes.map(({ path }) => path)).toEqual([RouterLinks.RESOURCES]);

  app.inject(Events).publish('force_optional_upgrade', {
    type: 'forced',
    title: 'UPDATE_REQUIRED',
    actionButtons: [{ action: 'yes', label: 'UPDATE' }],
  });
  await see(button('Update'));
});

test('an offer that nobody has asked for waits until the user has answered what is open', async () => {
  const app = await openScreen(RouterLinks.TABS);
  const questions = app.inject(QuestionService);
  // With the module loaded beforehand, the check for null further down can't pass merely because
  // the popover's code was still on its way.
  await import('./components/popups/upgrade-popover/upgrade-popover.component');
  const first = await questions.show({ heading: 'CONFIRM', yes: 'OKAY' });
  app.inject(Events).publish('force_optional_upgrade', {
    type: 'optional',
    title: 'UPDATE_REQUIRED',
    actionButtons: [{ action: 'yes', label: 'UPDATE' }],
  });
  // It takes as long to open as the offer would.
  const second = await questions.show({ heading: 'ALERT', yes: 'YES' });
  expect(document.querySelector('app-upgrade-popover')).toBeNull();
  // Both questions have to go before the offer is looked for, the later one first.
  await second.dismiss();
  await first.dismiss();
  await see(button('Update'));
});

test('the walkthrough of the scanner opens when it is asked for, and closes by its button and by another order', async () => {
  const app = await openScreen(RouterLinks.TABS);
  const order = (showWalkthroughBackDrop: boolean) =>
    app.inject(Events).publish(EventTopics.COACH_MARK_SEEN, { showWalkthroughBackDrop, appName: 'Quorvel' });
  order(true);
  await button('Got it').click();
  await seeNo(button('Got it'));
  await app.expectTelemetry({ subtype: 'walkthrough-confirmation-clicked' });
  // Asked for again after the button closed it, so that the order with false has something to
  // close.
  order(true);
  await see(button('Got it'));
  order(false);
  await seeNo(button('Got it'));
});

test('a screen reader hears the name of the open menu in the language of the app', async () => {
  // The language is read from the preferences before the first screen, so it has to be stored
  // before the app starts.
  await openScreen(RouterLinks.RESOURCES, { preferences: { [PreferenceKey.SELECTED_LANGUAGE_CODE]: 'ta' } });
  await button('மெனு').click();
  await see(control('navigation', 'மெனு'));
});

test('back takes back the tap on what is still loading, and no question to leave the app follows to another page', async () => {
  const app = await openScreen(RouterLinks.TABS);
  // Not awaited, because back must come while the page is loading. The promise then gives false,
  // and the address is still that of the tabs.
  const opening = app.navigation.open(RouterLinks.SETTINGS);
  app.pressBack();
  expect(await opening).toBe(false);
  expect(app.navigation.url).toContain(RouterLinks.TABS);

  // Awaiting this here would hang, since nobody taps an answer. Opening the settings settles it,
  // and it counts as a no.
  const answered = app.inject(ExitPopupService).ask(PageId.HOME, Environment.HOME, false);
  await app.openPage(RouterLinks.SETTINGS);
  await answered;
  await app.expectTelemetry({ subtype: 'no-clicked' });
  await seeNo(button('No'));
  await see(button(/^Data sync/));
});

test('the splash stays until the first page hears taps', async () => {
  const splash = Object.assign(document.createElement('div'), { id: 'splash' });
  document.body.append(splash);
  const unheard: number[] = [];
  // Counts the pages that are still invisible at the moment of removal. It removes by the parent,
  // as splash.remove() would call this mock again.
  vi.spyOn(splash, 'remove').mockImplementation(() => {
    unheard.push(document.querySelectorAll('.ion-page-invisible').length);
    splash.parentNode!.removeChild(splash);
  });
  await openScreen(RouterLinks.TABS);
  // One entry of 0 proves two things: the splash was removed once, and no page was invisible then.
  // [1] would mean it went too early.
  await expect.poll(() => unheard).toEqual([0]);
});
