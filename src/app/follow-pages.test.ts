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

it('a heading that comes later than a loader goes has the focus, and not what the user had touched on the page before', async () => {
  const app = document.body.appendChild(document.createElement('div'));
  onTestFinished(() => app.remove());
  app.innerHTML = `<header class="qv-header"><button>Menu</button></header>
    <ion-router-outlet><main class="ion-page"></main></ion-router-outlet>`;
  followPages(app);
  app.querySelector('button')!.focus();
  app.querySelector('button')!.blur();

  const page = app.querySelector('main')!;
  page.dispatchEvent(new Event('ionViewDidEnter'));
  app.dispatchEvent(new Event('ionLoadingDidDismiss'));
  // Both are followed up a moment later.
  await new Promise((done) => setTimeout(done));
  page.innerHTML = '<h1>Meera Joshi</h1>';
  await expect.poll(now).toEqual(['Meera Joshi – Quorvel', 'Meera Joshi']);
});
