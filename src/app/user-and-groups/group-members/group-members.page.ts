/*
 * Lets the user tick the members of a group that so far exists only in the navigation state, then
 * stores the group and its members in two writes. The ticks live in `marks`, which reads the same
 * `userList` signal that `getAllProfile` refills, so a new reading keeps them. Reading and storing
 * both pass through `UserActionsService.attempt`, which shows a loader, reports a failure and
 * answers with a boolean.
 */
import { ChangeDetectionStrategy, Component, inject, signal } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { IonFooter } from '@ionic/angular/ion-footer';
import type { NewGroup, Profile } from '@sdk';
import { NobodyNoticeComponent } from '@src/app/components/nobody-notice/nobody-notice.component';
import { PageBarComponent } from '@src/app/components/page-bar/page-bar.component';
import { UserRowComponent } from '@src/app/components/user-row/user-row.component';
import { Environment, InteractSubtype, InteractType, PageId } from '@src/app/constants';
import { GROUP_SERVICE } from '@src/config/sdk-tokens';
import { TranslatePipe } from '@src/pipes/translate.pipe';
import { AppHeaderService } from '@src/services/app-header.service';
import { NavigationService } from '@src/services/navigation.service';
import { ToastService } from '@src/services/toast.service';
import { LocalUsersService } from '@src/services/user-groups/local-users.service';
import { onBack } from '@src/util/on-back';
import { oneAtATime } from '@src/util/one-at-a-time';
import { screenTelemetry } from '@src/util/screen-telemetry';
import { type Visit, whileShown } from '@src/util/while-shown';
import { addIcons } from 'ionicons';
import { add } from 'ionicons/icons';
import { firstValueFrom } from 'rxjs';
import { Marks } from '../marks';
import type { GroupMembersNavState } from '../nav-state';
import { UserActionsService } from '../user-actions.service';

addIcons({ add });

/** The second step of making a group: its members are chosen, and it is stored with them. */
@Component({
  selector: 'app-group-members',
  imports: [IonContent, IonFooter, NobodyNoticeComponent, PageBarComponent, TranslatePipe, UserRowComponent],
  templateUrl: './group-members.page.html',
  styleUrl: '../lists.scss',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class GroupMembersPage {
  private readonly groups = inject(GROUP_SERVICE);
  private readonly actions = inject(UserActionsService);
  private readonly toasts = inject(ToastService);
  private readonly header = inject(AppHeaderService);
  private readonly localUsers = inject(LocalUsersService);
  private readonly telemetry = screenTelemetry(PageId.CREATE_GROUP, Environment.USER);

  /**
   * Absent when the route is opened without its state, whatever the type says: `enter` then goes
   * back, and `createGroup` does nothing.
   */
  private readonly group = inject(NavigationService).state<GroupMembersNavState>().group;
  private readonly isShown = whileShown((visit) => this.enter(visit));
  /** Set once the group is stored: a second try after a failure writes only its members. */
  private gid?: string;

  protected readonly userList = signal<readonly Profile[]>([]);
  protected readonly loading = signal(true);
  /**
   * Has to stand below `userList`, since field initialisers run in order and `Marks` is handed the
   * signal itself.
   */
  protected readonly marks = new Marks(this.userList);

  constructor() {
    onBack(() => this.goBack());
    this.telemetry.viewed({ pageId: PageId.CREATE_GROUP_USER_SELECTION });
  }

  protected goBack(): Promise<void> {
    return this.actions.leave();
  }

  protected selectAll(): void {
    this.marks.selectAll();
    this.telemetry.touched(InteractSubtype.SELECT_ALL_CLICKED);
  }

  protected readonly goTOGuestEdit = oneAtATime(() => this.actions.createUser(this.userList()));

  protected readonly createGroup = oneAtATime(async () => {
    // A failure arrives here as false, so the page stays open with its ticks for another try.
    if (!this.group || !(await this.actions.attempt(this.store(this.group)))) return;
    this.toasts.showToast('GROUP_CREATE_SUCCESS');
    // Past the first step.
    if (this.isShown()) await this.actions.leave(2);
  });

  private async enter(visit: Visit): Promise<void> {
    this.header.hideHeader();
    if (!this.group) return this.goBack();
    // Registered before the first reading, so that an import during it leads to another.
    visit.onTopic('users:imported', () => this.getAllProfile());
    await this.getAllProfile();
    // Reached after a failed reading too, since `attempt` has already caught the error.
    this.loading.set(false);
  }

  private async getAllProfile(): Promise<void> {
    // The list is replaced only when the reading succeeds; after a failure the former one stays.
    await this.actions.attempt(this.localUsers.users().then((users) => this.userList.set(users)));
  }

  private async store(group: NewGroup): Promise<void> {
    if (!this.gid) {
      this.gid = (await firstValueFrom(this.groups.createGroup({ ...group }))).gid;
      this.telemetry.interact(InteractType.OTHER, InteractSubtype.CREATE_GROUP_SUCCESS);
    }
    // The marks are read at this moment, so ticks changed between a failed try and the next one
    // count. Users who have since left the list are not written.
    await this.localUsers.setMembers(this.gid, this.marks.marked());
  }
}
