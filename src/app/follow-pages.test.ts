import { button, openScreen } from '@src/testing';
import { expect, it } from 'vitest';
import { RouterLinks } from './constants';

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
