import { RouterLinks } from '@src/app/constants';
import { Events } from '@src/services/events.service';
import { button, openScreen, see, seeNo } from '@src/testing';
import { expect, test } from 'vitest';

test('a screen with the menu but without the tabs closes the menu on back, and offers an upgrade', async () => {
  const app = await openScreen(RouterLinks.RESOURCES);
  await button('burger menu').click();
  await app.expectTelemetry({ subtype: 'menu-clicked' });
  app.pressBack();
  await seeNo(button('Settings'));
  expect(app.routes.map(({ path }) => path)).toEqual([RouterLinks.RESOURCES]);

  app.inject(Events).publish('force_optional_upgrade', {
    type: 'forced',
    title: 'UPDATE_REQUIRED',
    actionButtons: [{ action: 'yes', label: 'UPDATE' }],
  });
  await see(button('Update'));
});
