import { inject, Injectable } from '@angular/core';
import type { Group, Profile } from '@sdk';
import { GROUP_SERVICE, PROFILE_SERVICE } from '@src/config/sdk-tokens';
import { firstValueFrom } from 'rxjs';

/** The users of this device who have no account, and their groups. */
@Injectable({ providedIn: 'root' })
export class LocalUsersService {
  private readonly profiles = inject(PROFILE_SERVICE);
  private readonly groupService = inject(GROUP_SERVICE);

  /** Those who have a name: all of them, or the members of a group. */
  async users(groupId?: string): Promise<Profile[]> {
    const profiles = await firstValueFrom(this.profiles.getAllProfiles({ local: true, groupId }));
    return profiles.filter(({ handle }) => handle);
  }

  groups(): Promise<Group[]> {
    return firstValueFrom(this.groupService.getAllGroups());
  }

  async activeGroupId(): Promise<string | undefined> {
    return (await firstValueFrom(this.groupService.getActiveGroupSession()))?.gid;
  }

  /** Replaces the members of a group. */
  async setMembers(groupId: string, members: readonly Profile[]): Promise<void> {
    await firstValueFrom(this.groupService.addProfilesToGroup({ groupId, uidList: members.map(({ uid }) => uid) }));
  }
}
