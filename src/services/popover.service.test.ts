/*
 * Checks what becomes of a popup when the user turns to something else before it is shown. The
 * tests run in the app opened on its settings page, and hand the popup service a promise of a
 * component instead of the component, so that they decide when it arrives. Between the opening and
 * that moment they leave the page, go back or open another popup, then look at what is on the
 * screen and what the opener was told.
 */
import { Component } from '@angular/core';
import { closeOverlays } from '@src/app/close-overlays';
import { QvPopoverComponent } from '@src/app/components/popups/qv-popover/qv-popover.component';
import { RouterLinks } from '@src/app/constants';
import { button, control, heading, openScreen, see, seeNo, type TestApp } from '@src/testing';
import { expect, test } from 'vitest';
import { QuestionService } from './question.service';

const loader = control('dialog', 'Loading');

/** A popup whose program is on its way, over a slow line. */
async function openSlowly(kind: 'showPopover' | 'showModal' = 'showPopover') {
  const app = await openScreen(RouterLinks.SETTINGS);
  let arrive!: () => void;
  const program = new Promise<typeof QvPopoverComponent>((resolve) => (arrive = () => resolve(QvPopoverComponent)));
  // Not awaited, and returned inside an object so that the async function doesn't wait for it
  // either: it settles only once the program arrives or the user turns away.
  const popup = app.popups[kind](program, { qvPopoverHeading: 'Late', actionsButtons: [] });
  return { app, popup, arrive };
}

test('a loader tells that a popup is on its way, and gives way to it', async () => {
  const { arrive, popup } = await openSlowly();
  await see(loader);
  arrive();
  await popup;
  await see(control('dialog', 'Late'));
  await seeNo(loader);
});

test.each<[string, 'showPopover' | 'showModal', (app: TestApp) => unknown]>([
  ['goes on to another page', 'showPopover', (app) => app.openPage(RouterLinks.STORAGE_SETTINGS)],
  ['goes on to another page', 'showModal', (app) => app.openPage(RouterLinks.STORAGE_SETTINGS)],
  [
    'taps on something else',
    'showPopover',
    (app) => app.inject(QuestionService).show({ heading: 'ALERT', yes: 'YES' }),
  ],
  [
    'goes back',
    'showPopover',
    async (app) => {
      await see(loader);
      app.pressBack();
    },
  ],
])('whoever %s meanwhile is spared the popup (%s), which counts as closed', async (_, kind, turnAway) => {
  const { app, arrive, popup } = await openSlowly(kind);
  await turnAway(app);
  // Settles although the program hasn't arrived: turning away wins the race in present(). The
  // creation itself isn't cancelled, so arrive() below still lets it finish, and its late element
  // must be removed unseen.
  const { closed, dismiss } = await popup;
  expect(await closed).toBeUndefined();
  arrive();
  await dismiss();
  // What comes later is shown, and nothing else.
  await app.inject(QuestionService).show({ heading: 'CONFIRM', yes: 'OKAY' });
  await see(heading('Confirm'));
  await seeNo(control('dialog', 'Late'));
  await seeNo(loader);
});

/**
 * Leaves the page as soon as the popup's element is in the document. It has to watch before the
 * program arrives, or it could miss that change; and it disconnects first, so that the changes
 * made by the new page don't open it again.
 */
const goOnAsItRises = (app: TestApp) =>
  new Promise((resolve, reject) =>
    new MutationObserver((_, observer) => {
      if (!document.querySelector('ion-popover, ion-modal')) return;
      observer.disconnect();
      app.openPage(RouterLinks.STORAGE_SETTINGS).then(resolve, reject);
    }).observe(document, { childList: true, subtree: true }),
  );

test.each(['showPopover', 'showModal'] as const)(
  'whoever goes on when it is ready is spared it too (%s)',
  async (kind) => {
    const { app, arrive, popup } = await openSlowly(kind);
    const left = goOnAsItRises(app);
    arrive();
    await left;
    const { closed } = await popup;
    expect(document.querySelector('ion-popover, ion-modal')).toBeNull();
    expect(await closed).toBeUndefined();
  },
);

test('what nobody has tapped for is no less due on the next page', async () => {
  const app = await openScreen(RouterLinks.SETTINGS);
  const left = goOnAsItRises(app);
  // A function, since openUnasked() calls it once more after a miss: the first popup is lost with
  // the page, the second appears on the next one.
  const ask = () => app.inject(QuestionService).show({ heading: 'CONFIRM', yes: 'OKAY' });
  const opening = app.popups.openUnasked(ask);
  await left;
  await see(heading('Confirm'));
  await button('OK').click();
  expect(await (await opening).closed).toBe(true);
});

@Component({ selector: 'app-broken', template: '' })
class BrokenComponent {
  constructor() {
    throw new Error('broken');
  }
}

test('a popup that can not be drawn keeps nobody from closing all popups', async () => {
  const { popups } = await openScreen(RouterLinks.SETTINGS);
  await expect(popups.showModal(BrokenComponent, {})).rejects.toThrow('broken');
  // Needs no expect(): if the failed popup were still in the document, this would wait for an end
  // that never comes, and the test would time out.
  await closeOverlays(document, 'gone');
});
