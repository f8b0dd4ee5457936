import { inject, Injectable, Injector, signal } from '@angular/core';
import { webStorage } from '@platform/preferences';
import { splashScreen } from '@platform/splash';
import { type Profile, ProfileSource, ProfileType, QuorvelSdk } from '@sdk';
import { freeGuestName, isGuestName } from '@sdk/profile/guest-name';
import { serialQueue } from '@sdk/util/concurrency';
import { PreferenceKey, UserPreferenceKey } from '@src/app/constants';
import { AUTH_SERVICE, GROUP_SERVICE, PROFILE_SERVICE, SHARED_PREFERENCES } from '@src/config/sdk-tokens';
import { isProfileComplete, signedInUserId } from '@src/util/active-profile';
import { firstValueFrom } from 'rxjs';
import { UnsentProgressService } from '../courses/unsent-progress.service';

export interface Activation {
  /** The group that the user acts in; without it no group is active afterwards. */
  gid?: string;
  /** Whoever is signed in stays so until `settle`. */
  keepSignIn?: boolean;
}

/**
 * Who uses the phone. The active profile decides it alone, in one write; the session, the group and the stored kind of
 * user follow. So `settle` can finish at the next start what was cut short.
 */
@Injectable({ providedIn: 'root' })
export class PhoneUserService {
  private readonly auth = inject(AUTH_SERVICE);
  private readonly groups = inject(GROUP_SERVICE);
  private readonly profiles = inject(PROFILE_SERVICE);
  private readonly preferences = inject(SHARED_PREFERENCES);
  private readonly injector = inject(Injector);

  /** At this start, somebody was signed in whose session is gone. */
  readonly hasLostSession = signal(false);

  /**
   * One change of hands after the other. Of two that overlap, the phone would get a user of the one and the session of the
   * other; and `settle` would take a sign-in that has only stored its session yet for one that was cut short.
   */
  readonly inTurn = serialQueue();

  /** Call it in turn. When it fails, the user and the group of before are active. */
  async become({ uid, source, profileType }: Profile, { gid, keepSignIn }: Activation = {}): Promise<void> {
    const before = await this.activeIds();
    try {
      // The group first: the event that starts the user's session names it.
      await this.activateGroup(gid);
      await this.activate(uid);
      if (!keepSignIn) await this.signOutOthers(uid);
    } catch (error) {
      const now = await this.activeIds();
      if (now.gid !== before.gid) await this.activateGroup(before.gid);
      if (now.uid !== before.uid) await this.activate(before.uid);
      throw error;
    }
    if (source === ProfileSource.LOCAL) await this.storeUserType(profileType);
  }

  /** Takes the phone from the signed-in user, unless somebody else has been given it meanwhile. */
  becomeGuest(): Promise<void> {
    return this.inTurn(async () => {
      await this.followActiveProfile();
      const { uid } = await this.activeIds();
      if ((await signedInUserId(this.auth)) === uid) await this.returnToGuest();
    });
  }

  /** Lets everything follow the active profile. Answers whether the phone has changed hands by that. */
  settle(): Promise<boolean> {
    return this.inTurn(() => this.followActiveProfile());
  }

  /** To the user from before the sign-in. When that one was deleted, only a guest will do. */
  private async returnToGuest(): Promise<void> {
    const uid = await firstValueFrom(this.preferences.getString(PreferenceKey.GUEST_USER_ID_BEFORE_LOGIN));
    await this.become((await this.localUser(uid)) ?? (await this.findGuest()) ?? (await this.createGuest()));
  }

  private async followActiveProfile(): Promise<boolean> {
    const { uid, gid } = await this.activeIds();
    const signedInId = await signedInUserId(this.auth);
    if (signedInId === uid) {
      if (gid) await this.activateGroup();
      return false;
    }
    const user = await this.localUser(uid);
    if (!user) {
      this.hasLostSession.set(!signedInId);
      await this.returnToGuest();
      return true;
    }
    await this.signOutOthers(uid);
    // Who has no name yet is still in the first start, which asks for the kind of user before it makes the profile.
    if (user.handle) await this.storeUserType(user.profileType);
    if (gid && !(await this.localUser(uid, gid))) await this.activateGroup();
    return !!signedInId;
  }

  /** Of several, one who has a class. A guest who came in a file is a pupil with a phone of her own. */
  private async findGuest(): Promise<Profile | undefined> {
    const users = await firstValueFrom(this.profiles.getAllProfiles({ local: true, isMadeHere: true }));
    const guests = users.filter(({ handle }) => isGuestName(handle));
    return guests.find(isProfileComplete) ?? guests[0];
  }

  private async createGuest(): Promise<Profile> {
    const source = ProfileSource.LOCAL;
    const handle = freeGuestName(new Set((await this.localUsers()).map((user) => user.handle)));
    return firstValueFrom(this.profiles.createProfile({ handle, profileType: ProfileType.TEACHER, source }, source));
  }

  private async localUser(uid?: string, groupId?: string): Promise<Profile | undefined> {
    return (await this.localUsers(groupId)).find((user) => user.uid === uid);
  }

  private localUsers(groupId?: string): Promise<Profile[]> {
    return firstValueFrom(this.profiles.getAllProfiles({ local: true, groupId }));
  }

  /**
   * The one way out of a session, here and at the login site. What is theirs goes before the session, so that a cut leaves
   * nothing of it behind.
   */
  private async signOutOthers(uid: string): Promise<void> {
    const session = await firstValueFrom(this.auth.getSession());
    if (session?.userToken === uid) return;
    if (session) await this.injector.get(UnsentProgressService).sendLast(session.userToken);
    await this.forgetUser();
    if (!session) return;
    await firstValueFrom(this.auth.resignSession());
    import('@sdk/auth/login-site')
      .then(({ leaveLoginSite }) => {
        const { host, user_authentication } = QuorvelSdk.instance.sdkConfig.apiConfig;
        leaveLoginSite(host, user_authentication, session.id_token);
      })
      .catch((error) => console.warn('The login site was not told of the sign-out', error));
  }

  private async forgetUser(): Promise<void> {
    for (const key of Object.values(UserPreferenceKey)) {
      // Most starts find nothing, and a write would hold up the first screen.
      if (await firstValueFrom(this.preferences.getString(key))) {
        await firstValueFrom(this.preferences.putString(key, ''));
      }
    }
    // What the partner allowed them to see, and the name of their school.
    await webStorage.removeItem('subOrgIds');
    await splashScreen.setContent('');
  }

  private async activeIds(): Promise<{ uid: string; gid?: string }> {
    const { uid } = await firstValueFrom(this.profiles.getActiveProfileSession());
    return { uid, gid: (await firstValueFrom(this.groups.getActiveGroupSession()))?.gid };
  }

  private async activate(uid: string): Promise<void> {
    await firstValueFrom(this.profiles.setActiveSessionForProfile(uid));
  }

  private async activateGroup(gid?: string): Promise<void> {
    if (gid) await firstValueFrom(this.groups.setActiveSessionForGroup(gid));
    else await firstValueFrom(this.groups.removeActiveGroupSession());
  }

  private async storeUserType(profileType: ProfileType): Promise<void> {
    await firstValueFrom(this.preferences.putString(PreferenceKey.SELECTED_USER_TYPE, profileType));
  }
}
