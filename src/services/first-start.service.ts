import { inject, Injectable, signal } from '@angular/core';
import { soon } from '@sdk/util/soon';
import { GenericAppConfig, PreferenceKey, RouterLinks } from '@src/app/constants';
import { AUTH_SERVICE, PROFILE_SERVICE, SHARED_PREFERENCES } from '@src/config/sdk-tokens';
import { activeProfile, isProfileComplete } from '@src/util/active-profile';
import { firstValueFrom } from 'rxjs';
import { DeclaredLocationService } from './declared-location.service';
import { NavigationService } from './navigation.service';
import { UtilityService } from './utility.service';

const { DISTRICT_MAPPING, LIBRARY_TAB, PROFILE_SETTINGS, TABS } = RouterLinks;

/** How long a user waits for what a scanned book answers. */
const PATIENCE = 5000;

/** "ended": nothing more is asked, but the library wasn't entered yet. */
type Progress = 'under way' | 'ended' | 'in use';

/** Knows how far the first start has come: who needs to know asks here. */
@Injectable({ providedIn: 'root' })
export class FirstStartService {
  private readonly auth = inject(AUTH_SERVICE);
  private readonly preferences = inject(SHARED_PREFERENCES);
  private readonly profiles = inject(PROFILE_SERVICE);
  private readonly declaredLocation = inject(DeclaredLocationService);
  private readonly navigation = inject(NavigationService);
  private readonly utility = inject(UtilityService);

  /** The library tab was entered in this run of the app. */
  readonly isLibraryEntered = signal(false);
  private answering: Promise<unknown> = Promise.resolve();

  /** A guest of this phone has been through it, whoever uses the app now. */
  async isCompleted(): Promise<boolean> {
    return (await firstValueFrom(this.preferences.getString(PreferenceKey.IS_ONBOARDING_COMPLETED))) === 'true';
  }

  /** A signed-in user needs none. */
  async isOver(): Promise<boolean> {
    return (await this.isCompleted()) || this.isSignedIn();
  }

  /** Has all asked again. Call it before the first screen: others keep the answers for as long as the app runs. */
  async beginAnew(): Promise<void> {
    for (const key of [PreferenceKey.SELECTED_USER_TYPE, PreferenceKey.IS_ONBOARDING_COMPLETED]) {
      await firstValueFrom(this.preferences.putString(key, ''));
    }
  }

  /** The screen that a guest has still to answer; none when there is nothing left to ask. */
  async nextStep(): Promise<typeof PROFILE_SETTINGS | typeof DISTRICT_MAPPING | undefined> {
    await soon(this.answering, PATIENCE);
    if (await this.isSignedIn()) return undefined;
    if (await this.asksForClass()) return PROFILE_SETTINGS;
    return (await this.asksForPlace()) ? DISTRICT_MAPPING : undefined;
  }

  /** State and district. */
  async asksForPlace(): Promise<boolean> {
    return !(await this.isSignedIn()) && !(await this.declaredLocation.isDeviceLocationAvailable());
  }

  /** Board, medium and class. Where it can't be found out, they are asked for. */
  async asksForClass(): Promise<boolean> {
    try {
      const flag = await this.utility.getBuildConfigValue(GenericAppConfig.DISPLAY_ONBOARDING_CATEGORY_PAGE);
      return flag === 'true' && !isProfileComplete(await activeProfile(this.profiles));
    } catch (error) {
      console.error('Whether the profile is complete was not read', error);
      return true;
    }
  }

  /** This takes the answers from a scanned book: what is due is known when it has ended. */
  answerBy(work: Promise<void>): void {
    this.answering = work.catch(() => undefined);
  }

  /** Who has come to the library uses the app, also with a question left open. */
  async progress(): Promise<Progress> {
    if (this.isLibraryEntered()) return 'in use';
    if (this.navigation.isInFront(LIBRARY_TAB)) return 'ended';
    // After a reload, or a channel's link, the library was never entered in this run.
    if (!(await this.isOver())) return this.navigation.isOpen(TABS) ? 'in use' : 'under way';
    return this.navigation.isInFront(DISTRICT_MAPPING) ? 'ended' : 'in use';
  }

  private async isSignedIn(): Promise<boolean> {
    try {
      return !!(await firstValueFrom(this.auth.getSession()));
    } catch (error) {
      console.error('The signed-in session was not read', error);
      return false;
    }
  }
}
