import { computed, signal } from '@angular/core';

/**
 * Which users and groups are ticked. A group ticks its members, and is ticked only as long as all of them are. A user
 * stays ticked until the last reason for it is gone: the own tick, or that of a group.
 */
export class ShareSelection {
  /** The number of reasons of each ticked user, in the order in which they were ticked. */
  private readonly userWeightMap = signal<ReadonlyMap<string, number>>(new Map());
  /** The members of each ticked group. */
  private readonly userGroupMap = signal<ReadonlyMap<string, readonly string[]>>(new Map());

  readonly selectedUserList = computed(() => [...this.userWeightMap().keys()]);
  readonly selectedGroupList = computed(() => [...this.userGroupMap().keys()]);

  isUserSelected(uid: string): boolean {
    return this.userWeightMap().has(uid);
  }

  isGroupSelected(gid: string): boolean {
    return this.userGroupMap().has(gid);
  }

  toggleUserSelected(uid: string): void {
    if (!this.isUserSelected(uid)) return this.weigh([uid], 1);
    this.weigh([uid], -Infinity);
    this.userGroupMap.update((groups) => new Map([...groups].filter(([, members]) => !members.includes(uid))));
  }

  toggleGroupSelected(gid: string, members: readonly string[]): void {
    const groups = new Map(this.userGroupMap());
    if (!groups.delete(gid)) groups.set(gid, members);
    this.userGroupMap.set(groups);
    this.weigh(members, groups.has(gid) ? 1 : -1);
  }

  /** Ticks what isn't ticked yet. `groups` has the members by the group's id. */
  selectAll(uids: readonly string[], groups: ReadonlyMap<string, readonly string[]>): void {
    for (const uid of uids) if (!this.isUserSelected(uid)) this.toggleUserSelected(uid);
    for (const [gid, members] of groups) if (!this.isGroupSelected(gid)) this.toggleGroupSelected(gid, members);
  }

  private weigh(uids: readonly string[], change: number): void {
    const weights = new Map(this.userWeightMap());
    for (const uid of uids) weights.set(uid, (weights.get(uid) ?? 0) + change);
    this.userWeightMap.set(new Map([...weights].filter(([, weight]) => weight > 0)));
  }
}
