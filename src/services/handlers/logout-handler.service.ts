import { inject, Injectable } from '@angular/core';
import { splashScreen } from '@platform/splash';
import { Environment, InteractSubtype, InteractType, PageId, RouterLinks } from '@src/app/constants';
import { screenTelemetry } from '@src/util/screen-telemetry';
import { AppGlobalService } from '../app-global.service';
import { ContainerService, guestTabsOf, initTabs } from '../container.service';
import { Events } from '../events.service';
import { NavigationService } from '../navigation.service';
import { NetworkService } from '../network.service';
import { ToastService } from '../toast.service';
import { PhoneUserService } from '../user-groups/phone-user.service';

/** Signs the user out and gives the device back to its guest. */
@Injectable({ providedIn: 'root' })
export class LogoutHandlerService {
  private readonly phoneUser = inject(PhoneUserService);
  private readonly appGlobal = inject(AppGlobalService);
  private readonly network = inject(NetworkService);
  private readonly toasts = inject(ToastService);
  private readonly container = inject(ContainerService);
  private readonly events = inject(Events);
  private readonly navigation = inject(NavigationService);
  private readonly telemetry = screenTelemetry(PageId.LOGOUT, Environment.HOME);

  /** Needs a connection, and says so without one. Answers whether the user is signed out now. */
  async onLogout(): Promise<boolean> {
    if (this.network.refusesOffline('NEED_INTERNET_TO_CHANGE')) return false;
    this.generateLogoutInteractTelemetry(InteractType.TOUCH, InteractSubtype.LOGOUT_INITIATE, '');
    try {
      await this.signOut();
      return true;
    } catch (error) {
      console.error('The user was not signed out', error);
      this.toasts.showToast('SOMETHING_WENT_WRONG');
      return false;
    }
  }

  generateLogoutInteractTelemetry(interactType: InteractType, interactSubtype: InteractSubtype, uid: string): void {
    this.telemetry.interact(interactType, interactSubtype, { values: { UID: uid } });
  }

  private async signOut(): Promise<void> {
    await splashScreen.clearPrefs();
    await this.phoneUser.becomeGuest();
    initTabs(this.container, guestTabsOf(await this.appGlobal.getGuestUserInfo()));
    this.events.publish('UPDATE_TABS');
    await this.navigation.open(RouterLinks.TABS, { loginMode: 'guest' });
    this.generateLogoutInteractTelemetry(InteractType.OTHER, InteractSubtype.LOGOUT_SUCCESS, '');
    this.events.publish(AppGlobalService.USER_INFO_UPDATED);
    this.appGlobal.setEnrolledCourseList([]);
  }
}
