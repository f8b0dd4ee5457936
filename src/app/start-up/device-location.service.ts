import { inject, Injectable } from '@angular/core';
import { PreferenceKey, RouterLinks } from '@src/app/constants';
import { DEVICE_REGISTER_SERVICE, PROFILE_SERVICE, SHARED_PREFERENCES } from '@src/config/sdk-tokens';
import { AppGlobalService } from '@src/services/app-global.service';
import { DeclaredLocationService } from '@src/services/declared-location.service';
import { NavigationService } from '@src/services/navigation.service';
import { SplashScreenService } from '@src/services/splash-screen.service';
import { activeProfile } from '@src/util/active-profile';
import { firstValueFrom } from 'rxjs';

/** Finds out where the device is: from the platform, or else from its user. */
@Injectable({ providedIn: 'root' })
export class DeviceLocationService {
  private readonly devices = inject(DEVICE_REGISTER_SERVICE);
  private readonly profiles = inject(PROFILE_SERVICE);
  private readonly preferences = inject(SHARED_PREFERENCES);
  private readonly appGlobal = inject(AppGlobalService);
  private readonly declaredLocation = inject(DeclaredLocationService);
  private readonly navigation = inject(NavigationService);
  private readonly splashScreen = inject(SplashScreenService);

  /** Asks the platform, unless a place is known. */
  async getDeviceProfile(): Promise<void> {
    if (await this.declaredLocation.isDeviceLocationAvailable()) return;
    if (await firstValueFrom(this.preferences.getString(PreferenceKey.IP_LOCATION))) return;
    const { userDeclaredLocation, ipLocation } = await firstValueFrom(this.devices.getDeviceProfile());
    // On a slow line the user may have been quicker, and knows better.
    if (await this.declaredLocation.isDeviceLocationAvailable()) return;
    if (userDeclaredLocation) {
      await this.store(PreferenceKey.DEVICE_LOCATION, userDeclaredLocation);
    } else if (ipLocation) {
      const { state, district } = ipLocation;
      await this.store(PreferenceKey.IP_LOCATION, { ...(state && { state, ...(district && { district }) }) });
    }
  }

  /** Asks a guest who has been through the first start without saying it. */
  async checkDeviceLocation(): Promise<void> {
    if (await this.declaredLocation.isDeviceLocationAvailable()) return;
    const profile = await activeProfile(this.profiles);
    if (!(await this.appGlobal.getProfileSettingsStatus(profile))) return;
    // After a reload it may be in front already.
    const route = RouterLinks.DISTRICT_MAPPING;
    if (!this.navigation.isInFront(route)) {
      // Its answer leads to the library: what a link has opened comes first.
      await this.navigation.settled();
      await this.navigation.atHome();
      // On a slow phone she may still have been in the first start, which has asked her since.
      if (this.appGlobal.isUserLoggedIn() || (await this.declaredLocation.isDeviceLocationAvailable())) return;
      await this.navigation.open(route, { isShowBackButton: false });
    }
    await this.splashScreen.handleQuorvelSplashScreenActions();
  }

  private async store(key: string, location: object): Promise<void> {
    await firstValueFrom(this.preferences.putString(key, JSON.stringify(location)));
  }
}
