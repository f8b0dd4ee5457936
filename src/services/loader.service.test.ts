import { RouterLinks } from '@src/app/constants';
import { LoaderService } from '@src/services/loader.service';
import { button, openScreen, see, select } from '@src/testing';
import { Subject, firstValueFrom } from 'rxjs';
import { expect, test } from 'vitest';

test('a loader that rises under a finger does not take the tap', async () => {
  const state = { showFrameworkCategoriesMenu: true };
  const app = await openScreen(RouterLinks.PROFILE_SETTINGS, { user: 'newcomer', state });
  await expect.element(select('Board')).toBeEnabled();
  const done = new Subject<void>();
  const cover = () => void app.inject(LoaderService).withLoader(firstValueFrom(done));
  button('Back').element().addEventListener('pointerdown', cover, { once: true });
  await button('Back').click({ delay: 800 });
  expect(document.querySelector('ion-loading')).not.toBeNull();
  done.next();
  await see(button('Tap to scan'));
});
