/*
 * Checks that a change of user closes and rebuilds the screens, so that the next one meets neither
 * the input, the dialogs nor the pending work of the former. One test goes through three ways of
 * losing the phone; the other holds back a server answer until the user has gone.
 */
import { ProfileSource, ProfileType } from '@sdk';
import { EditContactVerifyPopupComponent } from '@src/app/components/popups/edit-contact-verify-popup/edit-contact-verify-popup.component';
import { PageId, RouterLinks } from '@src/app/constants';
import { control, openScreen, see, seeNo, server, type TestApp } from '@src/testing';
import { firstValueFrom } from 'rxjs';
import { expect, test } from 'vitest';
import { AppGlobalService } from '../app-global.service';
import { LogoutHandlerService } from '../handlers/logout-handler.service';
import { QRScannerResultHandler } from '../qrscanresulthandler.service';
import { ProfileSwitchHandler } from './profile-switch-handler';

const searchField = () => control('searchbox');

const ASHA = { handle: 'Asha', profileType: ProfileType.STUDENT, source: ProfileSource.LOCAL };

async function runOut({ sdk }: TestApp): Promise<void> {
  server.answer('/auth/v1/refresh/token', { params: { err: 'INVALID_GRANT' } }, 400);
  // The refused refresh rejects, which is expected: what matters is the sign-out that follows from
  // it.
  await firstValueFrom(sdk.authService.refreshSession()).catch(() => undefined);
}

test.each<[string, (app: TestApp) => Promise<unknown>]>([
  ['signs out', (app) => app.inject(LogoutHandlerService).onLogout()],
  ['loses her session', runOut],
  [
    'gives the phone to a pupil',
    async (app) => {
      const asha = await firstValueFrom(app.sdk.profileService.createProfile(ASHA));
      await app.inject(ProfileSwitchHandler).setAsCurrentUser(asha);
      // The first step only changes the active user; this one opens the tabs anew.
      await app.inject(ProfileSwitchHandler).switchUser(asha);
    },
  ],
])('a user who %s leaves nothing on the screens', async (_, change) => {
  const app = await openScreen(RouterLinks.LIBRARY_TAB, { user: 'meera.joshi' });
  await searchField().fill('magnets');
  const inputs = { key: '9876543210', type: 'phone', title: 'Confirm mobile number' } as const;
  // A tap beside it can't close this popover, so it disappears only if the change of user closes
  // it.
  await app.popups.showPopover(EditContactVerifyPopupComponent, inputs, { backdropDismiss: false });
  await see(control('dialog', 'Confirm mobile number'));

  await change(app);
  await expect.poll(() => app.inject(AppGlobalService).isUserLoggedIn()).toBe(false);
  await seeNo(control('dialog'));
  // The field is found again at the same place, and its being empty shows that it is a new one.
  await expect.element(searchField()).toHaveValue('');
  await app.expectRoute(RouterLinks.TABS);
});

test('what a user still waits for covers nothing and opens nothing for the next one, at the same address', async () => {
  const release = server.hold('/api/content/v1/read/birds');
  const app = await openScreen(RouterLinks.LIBRARY_TAB, { user: 'meera.joshi' });
  // Not awaited yet, as it hangs on the answer that is held back.
  const scanned = app.inject(QRScannerResultHandler).handleContentId(PageId.LIBRARY, 'birds', 'birds');
  await see(control('dialog', 'Loading'));

  await app.inject(LogoutHandlerService).onLogout();
  await seeNo(control('dialog', 'Loading'));
  // Only now does the answer arrive, for a user who has left; the scan must end without opening
  // the content.
  release();
  await scanned;
  expect(app.routes.at(-1)?.path).toBe('tabs/resources');
});
