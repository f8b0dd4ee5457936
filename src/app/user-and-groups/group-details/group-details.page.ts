/*
 * Shows a group with its members and offers menus to change either. The group from the navigation
 * state is just the start: enter loads the stored group, its members and the active group's id,
 * and the signals filled by load decide what the menus contain. Changes made on other screens are
 * picked up on the next entry, and those made here are followed by a reload or by leaving. If the
 * group is no longer found on entry, the page goes back.
 */
import { ChangeDetectionStrategy, Component, computed, inject, signal } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { IonFooter } from '@ionic/angular/ion-footer';
import type { Group, Profile } from '@sdk';
import { NobodyNoticeComponent } from '@src/app/components/nobody-notice/nobody-notice.component';
import { PageBarComponent } from '@src/app/components/page-bar/page-bar.component';
import { UserRowComponent } from '@src/app/components/user-row/user-row.component';
import { PageId, RouterLinks } from '@src/app/constants';
import { TranslatePipe } from '@src/pipes/translate.pipe';
import { AppHeaderService } from '@src/services/app-header.service';
import { NavigationService } from '@src/services/navigation.service';
import { QuestionService } from '@src/services/question.service';
import { LocalUsersService } from '@src/services/user-groups/local-users.service';
import { onBack } from '@src/util/on-back';
import { oneAtATime } from '@src/util/one-at-a-time';
import { type Visit, whileShown } from '@src/util/while-shown';
import { addIcons } from 'ionicons';
import { ellipsisVertical } from 'ionicons/icons';
import type { GroupDetailsNavState } from '../nav-state';
import { PlayFooterComponent } from '../play-footer/play-footer.component';
import { UserActionsService } from '../user-actions.service';
import { UserSwitch } from '../user-switch';

addIcons({ ellipsisVertical });

/** One group with its members: to change it, and to say which of them uses the app or plays. */
@Component({
  selector: 'app-group-details',
  imports: [
    IonContent,
    IonFooter,
    NobodyNoticeComponent,
    PageBarComponent,
    PlayFooterComponent,
    TranslatePipe,
    UserRowComponent,
  ],
  templateUrl: './group-details.page.html',
  styles: 'app-user-row { --name-case: capitalize; }',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class GroupDetailsPage {
  private readonly actions = inject(UserActionsService);
  private readonly header = inject(AppHeaderService);
  private readonly localUsers = inject(LocalUsersService);
  private readonly navigation = inject(NavigationService);
  private readonly questions = inject(QuestionService);

  private readonly navParams = this.navigation.state<GroupDetailsNavState>();
  private readonly isCurrentGroupActive = signal(false);
  private readonly selectedUserId = signal<string | undefined>(undefined);
  private readonly isShown = whileShown((visit) => this.enter(visit));

  protected readonly userSwitch = new UserSwitch(this.navParams.groupInfo?.gid);
  protected readonly playConfig = this.navParams.playConfig;
  protected readonly currentUserId = this.navParams.currentUserId;
  protected readonly group = signal(this.navParams.groupInfo);
  protected readonly userList = signal<readonly Profile[]>([]);
  /**
   * Kept apart from the length of the list, which is also zero before the first load; the group
   * shouldn't pass for empty until its members were read.
   */
  protected readonly isNoUsers = signal(false);
  /**
   * Looked up in the present list, so a member who was removed stops being selected although the
   * id is still remembered.
   */
  protected readonly selectedUser = computed(() => this.userList().find(({ uid }) => uid === this.selectedUserId()));

  constructor() {
    onBack(() => this.goBack());
  }

  protected goBack(): Promise<void> {
    return this.actions.leave();
  }

  /**
   * A second tap on the same member takes the selection back.
   */
  protected selectUser({ uid }: Profile): void {
    this.selectedUserId.update((selected) => (selected === uid ? undefined : uid));
  }

  /**
   * An entry whose value is false is left out of the menu. So the active group can't be deleted
   * from here, and a group without members doesn't offer their removal.
   */
  protected readonly presentPopoverNav = oneAtATime((event: Event, groupInfo: Group) => {
    // Returns a function, so that the navigation happens when the entry is chosen and not while
    // the menu is put together.
    const changeMembers = (isAddUsers: boolean) => () =>
      this.navigation.open(RouterLinks.ADD_OR_REMOVE_GROUP_USER, { isAddUsers, groupInfo });
    return this.actions.showMenu(event, {
      EDIT_GROUP: () => this.navigation.open(RouterLinks.CREATE_GROUP, { groupInfo }),
      DELETE_GROUP: !this.isCurrentGroupActive() && (() => this.deleteGroup(groupInfo)),
      ADD_USERS: changeMembers(true),
      REMOVE_USERS: !this.isNoUsers() && changeMembers(false),
    });
  });

  /**
   * Deletion is withheld when both hold: the profile is the current user's and the group is the
   * active one. The current user can be taken out of another group, and other members out of the
   * active one.
   */
  protected readonly presentPopover = oneAtATime((event: Event, group: Group, profile: Profile) => {
    const isCurrentUser = profile.uid === this.currentUserId;
    return this.actions.showMenu(event, {
      EDIT: () => this.navigation.open('profile/guest-edit', { profile, isCurrentUser }),
      DELETE: !(isCurrentUser && this.isCurrentGroupActive()) && (() => this.removeGroupMember(group, profile)),
    });
  });

  private async enter(visit: Visit): Promise<void> {
    this.header.hideHeader();
    // Read from the signal and not from the navigation state, so a group that an earlier load
    // didn't find isn't looked for again.
    const gid = this.group()?.gid;
    if (gid) {
      // Listens before the first load, so that an import during it isn't missed.
      visit.onTopic('users:imported', () => this.actions.attempt(this.load(gid)));
      await this.actions.attempt(this.load(gid));
    }
    // Reached with no group if the state had none or the load didn't find it. A load that fails
    // leaves the group in place, and the page stays.
    if (!this.group() && this.isShown()) await this.goBack();
  }

  /** The group too: it may have been edited, or be gone after a reload. */
  private async load(gid: string): Promise<void> {
    const { localUsers } = this;
    // The signals are set after all three answers are in, so a failure of one leaves the former
    // picture whole.
    const [groups, members, activeId] = await Promise.all([
      localUsers.groups(),
      localUsers.users(gid),
      localUsers.activeGroupId(),
    ]);
    // Becomes undefined if the group is gone, which enter takes as the sign to leave.
    this.group.set(groups.find((group) => group.gid === gid));
    this.userList.set(members);
    this.isNoUsers.set(!members.length);
    this.isCurrentGroupActive.set(activeId === gid);
  }

  /**
   * Goes back just after a deletion that took place, and not if the user has left the page in the
   * meantime.
   */
  private async deleteGroup(group: Group): Promise<void> {
    if ((await this.actions.deleteGroup(group, PageId.GROUP_DETAIL)) && this.isShown()) await this.goBack();
  }

  private async removeGroupMember({ gid }: Group, member: Profile): Promise<void> {
    const isWanted = await this.questions.ask({
      heading: ['USER_DELETE_CONFIRM_MESSAGE_FROM_GROUP', member.handle],
      title: 'USER_DELETE_CONFIRM_SECOND_MESSAGE',
      yes: 'YES',
      no: 'CANCEL',
    });
    if (!isWanted) return;
    // setMembers takes the whole list, so the rest is written: from A, B and C without B, that is
    // [A, C]. It is worked out after the answer, from the members known by then.
    const others = this.userList().filter(({ uid }) => uid !== member.uid);
    // The reload is chained inside the attempt, so it runs after a successful write and its own
    // failure is handled in the same place.
    await this.actions.attempt(this.localUsers.setMembers(gid, others).then(() => this.load(gid)));
  }
}
