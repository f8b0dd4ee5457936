/*
 * Checks that the window's title and the focus follow the page in front. One test walks through
 * the settings of the app; the other builds a bare header and outlet and sends Ionic's events
 * itself, which lets it set the order of popup, page and heading. Results are polled, since
 * followPages works behind timers.
 */
import { button, openScreen } from '@src/testing';
import { expect, it, onTestFinished } from 'vitest';
import { RouterLinks } from './constants';
import { followPages } from './follow-pages';

const now = () => [document.title, document.activeElement?.textContent.trim()];

it('names the window after the page, whose heading has the focus, and gives it back to what had opened the page', async () => {
  const app = await openScreen(RouterLinks.SETTINGS);
  await expect.poll(now).toEqual(['Settings – Quorvel', 'Settings']);
  await button('Permissions').click();
  const heading = 'What Quorvel may use on your phone';
  await expect.poll(now).toEqual([`${heading} – Quorvel`, heading]);
  await app.goBack();
  await expect.poll(now).toEqual(['Settings – Quorvel', 'Permissions']);
});

it.each([
  ['loader', 'loading'],
  ['popup', 'popover'],
  ['dialog', 'modal'],
])('a heading waits for the end of a %s, and then has the focus, not what was touched before', async (_, kind) => {
  const app = document.body.appendChild(document.createElement('div'));
  onTestFinished(() => app.remove());
  app.innerHTML = `<header class="qv-header"><button>Menu</button></header>
    <ion-router-outlet><main class="ion-page"></main></ion-router-outlet>`;
  followPages(app);
  app.querySelector('button')!.focus();
  app.querySelector('button')!.blur();

  const page = app.querySelector('main')!;
  // Of no namespace: Ionic would hide one that it hasn't presented.
  const overlay = app.appendChild(document.createElementNS('', `ion-${kind}`));
  page.dispatchEvent(new Event('ionViewDidEnter'));
  // Lets the timeout of followPages run first: it watches the page by the time the heading is put
  // in, and finds it as a change.
  await new Promise((done) => setTimeout(done));
  page.innerHTML = '<h1>Meera Joshi</h1>';
  await expect.poll(() => document.title).toBe('Meera Joshi – Quorvel');
  expect(document.activeElement).not.toBe(page.firstElementChild);

  overlay.remove();
  // The overlay has to be gone before this, as the event only makes followPages try again. For
  // 'loading' its name is ionLoadingDidDismiss.
  app.dispatchEvent(new Event(`ion${kind[0].toUpperCase()}${kind.slice(1)}DidDismiss`));
  await expect.poll(now).toEqual(['Meera Joshi – Quorvel', 'Meera Joshi']);
});
