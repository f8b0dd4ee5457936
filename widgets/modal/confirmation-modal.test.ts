/*
 * Opens the modal in a browser and checks its choices, first with the default content, then with a
 * single button of its own.
 */
import { expect, it } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { draw } from '../testing';

it('reports the action of a button, and nothing for the close control and Escape', async () => {
  const { told } = await draw('<qv-confirmation-modal (action)="tell($event)" />');
  for (const name of ['Download', 'Cancel', 'Close'])
    await page.getByRole('dialog').getByRole('button', { name }).click();
  await userEvent.keyboard('{Escape}');
  // Polled, as the report for Escape may arrive after the key press has resolved.
  await expect.poll(() => told).toEqual(['download', 'cancel', undefined, undefined]);
});

it('can do without the close control', async () => {
  const data = { hideCloseButton: true, actionButtons: [{ text: 'OK', action: 'ok' }] };
  expect((await draw('<qv-confirmation-modal [data]="given()" />', data)).texts('button')).toEqual(['OK']);
});
