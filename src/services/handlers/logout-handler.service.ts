import { inject, Injectable } from '@angular/core';
import { splashScreen } from '@platform/splash';
import { Environment, InteractSubtype, InteractType, PageId } from '@src/app/constants';
import { screenTelemetry } from '@src/util/screen-telemetry';
import { AppGlobalService } from '../app-global.service';
import { ContainerService, guestTabsOf, initTabs } from '../container.service';
import { UnsentProgressService } from '../courses/unsent-progress.service';
import { LoaderService, UNTIL_DONE } from '../loader.service';
import { NetworkService } from '../network.service';
import { ToastService } from '../toast.service';
import { PhoneUserService } from '../user-groups/phone-user.service';
import { ScreensService } from '../user-groups/screens.service';

/** Signs the user out and gives the device back to its guest. */
@Injectable({ providedIn: 'root' })
export class LogoutHandlerService {
  private readonly phoneUser = inject(PhoneUserService);
  private readonly appGlobal = inject(AppGlobalService);
  private readonly network = inject(NetworkService);
  private readonly toasts = inject(ToastService);
  private readonly container = inject(ContainerService);
  private readonly loaders = inject(LoaderService);
  private readonly unsentProgress = inject(UnsentProgressService);
  private readonly screens = inject(ScreensService);
  private readonly telemetry = screenTelemetry(PageId.LOGOUT, Environment.HOME);

  /**
   * Needs a connection, and says so without one. A user who isn't `forced` to go may stay when there is progress that can't be
   * sent. Answers whether the user is signed out now.
   */
  async onLogout({ forced = false } = {}): Promise<boolean> {
    if (this.network.refusesOffline('NEED_INTERNET_TO_CHANGE')) return false;
    this.generateLogoutInteractTelemetry(InteractType.TOUCH, InteractSubtype.LOGOUT_INITIATE, '');
    if (!forced && !(await this.unsentProgress.letGo())) return false;
    // From the first moment on, and whatever back is pressed: a tap would lead to the profile of nobody.
    const loader = await this.loaders.getLoader(UNTIL_DONE, undefined, () => undefined);
    await loader.present();
    try {
      await this.signOut();
      return true;
    } catch (error) {
      console.error('The user was not signed out', error);
      this.toasts.showToast('SOMETHING_WENT_WRONG');
      return false;
    } finally {
      await loader.dismiss();
    }
  }

  generateLogoutInteractTelemetry(interactType: InteractType, interactSubtype: InteractSubtype, uid: string): void {
    this.telemetry.interact(interactType, interactSubtype, { values: { UID: uid } });
  }

  private async signOut(): Promise<void> {
    await splashScreen.clearPrefs();
    await this.phoneUser.becomeGuest();
    initTabs(this.container, guestTabsOf(await this.appGlobal.getGuestUserInfo()));
    await this.screens.openForNewUser();
    this.generateLogoutInteractTelemetry(InteractType.OTHER, InteractSubtype.LOGOUT_SUCCESS, '');
  }
}
