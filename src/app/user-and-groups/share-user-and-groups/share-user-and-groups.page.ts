/*
 * Exports the ticked users and groups to a file and hands that to the sharing service. `load`
 * fills the two lists and `members`; the latter gives `ShareSelection` the member ids it needs to
 * tick a group. `share` then works on the selection as it was at the tap.
 */
import { ChangeDetectionStrategy, Component, inject, signal } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { IonFooter } from '@ionic/angular/ion-footer';
import { emptyOutbox } from '@platform/sharing';
import type { Group, Profile } from '@sdk';
import { NobodyNoticeComponent } from '@src/app/components/nobody-notice/nobody-notice.component';
import { UserRowComponent } from '@src/app/components/user-row/user-row.component';
import { Environment, InteractSubtype, InteractType, PageId } from '@src/app/constants';
import { FullStorageService } from '@src/app/start-up/full-storage.service';
import { PROFILE_SERVICE } from '@src/config/sdk-tokens';
import { TranslatePipe } from '@src/pipes/translate.pipe';
import { AppHeaderService } from '@src/services/app-header.service';
import { LoaderService } from '@src/services/loader.service';
import { SharingService } from '@src/services/sharing.service';
import { TextService } from '@src/services/text.service';
import { LocalUsersService } from '@src/services/user-groups/local-users.service';
import { onBack } from '@src/util/on-back';
import { oneAtATime } from '@src/util/one-at-a-time';
import { screenTelemetry } from '@src/util/screen-telemetry';
import { type Visit, whileShown } from '@src/util/while-shown';
import { firstValueFrom } from 'rxjs';
import { UserActionsService } from '../user-actions.service';
import { ShareSelection } from './share-selection';

/** Packs the ticked users and groups, with their answers, into a file for another phone. */
@Component({
  selector: 'app-share-user-and-groups',
  imports: [IonContent, IonFooter, NobodyNoticeComponent, TranslatePipe, UserRowComponent],
  templateUrl: './share-user-and-groups.page.html',
  styleUrl: '../lists.scss',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class ShareUserAndGroupsPage {
  private readonly profiles = inject(PROFILE_SERVICE);
  private readonly actions = inject(UserActionsService);
  private readonly loaders = inject(LoaderService);
  private readonly texts = inject(TextService);
  private readonly fullStorage = inject(FullStorageService);
  private readonly header = inject(AppHeaderService);
  private readonly localUsers = inject(LocalUsersService);
  private readonly sharing = inject(SharingService);
  private readonly telemetry = screenTelemetry(PageId.SHARE_USER_GROUP, Environment.USER);

  private readonly isShown = whileShown((visit) => this.enter(visit));
  /** The ids of each group's members. */
  private members = new Map<string, string[]>();

  protected readonly userList = signal<readonly Profile[]>([]);
  protected readonly groupList = signal<readonly Group[]>([]);
  protected readonly loading = signal(true);
  protected readonly selection = new ShareSelection();

  constructor() {
    onBack((isNavBack) => {
      this.telemetry.back(isNavBack);
      return this.actions.leave();
    });
  }

  protected toggleGroupSelected({ gid }: Group): void {
    // `ShareSelection` can't look up members, so they are passed along. A group that isn't in the
    // map counts as empty.
    this.selection.toggleGroupSelected(gid, this.members.get(gid) ?? []);
  }

  protected selectAll(): void {
    this.telemetry.touched(InteractSubtype.SELECT_ALL_CLICKED);
    // From an empty selection, a user in one group ends up with weight 2: one from the list of
    // users, one from the group. Unticking that group leaves 1, so the user stays ticked.
    this.selection.selectAll(idsOf(this.userList()), this.members);
  }

  protected readonly share = oneAtATime(async () => {
    // Read once, so that the request and both telemetry events name the same ids even if a tick
    // changes while the file is packed.
    const [userIds, groupIds] = [this.selection.selectedUserList(), this.selection.selectedGroupList()];
    const values = { UIDS: [...userIds, ...groupIds] };
    this.telemetry.touched(InteractSubtype.SHARE_USER_GROUP_INITIATE, { values });
    const pack = async () => {
      // The outbox is awaited before the export is called: its path is the destination, and the
      // emptying can't take the new file with it.
      const request = { userIds, groupIds, destinationFolder: await emptyOutbox() };
      return (await firstValueFrom(this.profiles.exportProfile(request))).exportedFilePath;
    };
    try {
      // The loader covers the packing alone and has ended before sharing starts. `pack` is called
      // inside the `try`, so a failure to empty the outbox is explained like one of the export.
      const file = await this.loaders.withLoader(pack());
      // Stands for a packed file, not for one that was passed on: it is sent before sharing, and
      // also when the page is no longer shown.
      this.telemetry.interact(InteractType.OTHER, InteractSubtype.SHARE_USER_GROUP_SUCCESS, { values });
      // Packing can outlast the visit; the file is then not offered on top of another page.
      if (this.isShown()) await this.sharing.share({ file });
    } catch (error) {
      console.error('Users and groups were not shared', error);
      // Also reached when the sharing itself fails. The selection isn't touched, so the next tap
      // tries the same ids.
      this.fullStorage.explain(error, 'SOMETHING_WENT_WRONG');
    }
  });

  private async enter(visit: Visit): Promise<void> {
    this.header.showHeaderWithBackButton([], this.texts.translateMessage('SHARE_THIS'));
    visit.onTopic('users:imported', () => this.actions.attempt(this.load()));
    await this.actions.attempt(this.load());
    // `attempt` answers false instead of throwing, so loading ends after a failed reading too.
    this.loading.set(false);
  }

  /** Nothing is shown before all is read: a group would be ticked without its members. */
  private async load(): Promise<void> {
    const [users, groups] = await Promise.all([this.localUsers.users(), this.localUsers.groups()]);
    // One reading for each group, all started together. If one of them fails, `Promise.all` below
    // rejects as a whole.
    const members = groups.map(async ({ gid }) => [gid, idsOf(await this.localUsers.users(gid))] as const);
    // From here on nothing is awaited, so the map and both lists change together; a failed reading
    // leaves the former three, which still match. The map keeps the order of `groups`, and so
    // "Select all" ticks them in that order.
    this.members = new Map(await Promise.all(members));
    this.userList.set(users);
    this.groupList.set(groups);
  }
}

/**
 * Can stand below the class because the methods call it only after the module has been evaluated.
 */
const idsOf = (users: readonly Profile[]): string[] => users.map(({ uid }) => uid);
