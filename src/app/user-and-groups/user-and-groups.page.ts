/*
 * Lists the device's users and groups in two segments and leads from there to editing, deleting,
 * group details, sharing, switching user and playing. Each visit runs `enter`, which fills the
 * `users`, `groups` and `currentGroupId` signals through `load`. The sorted lists and the selected
 * user are computed from those signals, so a deletion or an import only has to call `load` again.
 * Work that can fail goes through `UserActionsService.attempt`, while switching and playing are
 * left to `UserSwitch`.
 */
import { ChangeDetectionStrategy, Component, computed, inject, signal } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { IonFooter } from '@ionic/angular/ion-footer';
import { type Group, type Profile, ProfileSource, TelemetryObject } from '@sdk';
import { NobodyNoticeComponent } from '@src/app/components/nobody-notice/nobody-notice.component';
import { PageBarComponent } from '@src/app/components/page-bar/page-bar.component';
import { type Segment, SegmentsComponent } from '@src/app/components/segments/segments.component';
import { UserRowComponent } from '@src/app/components/user-row/user-row.component';
import { Environment, InteractSubtype, ObjectType, PageId } from '@src/app/constants';
import { PROFILE_SERVICE } from '@src/config/sdk-tokens';
import { TranslatePipe } from '@src/pipes/translate.pipe';
import { AppGlobalService } from '@src/services/app-global.service';
import { AppHeaderService } from '@src/services/app-header.service';
import { NavigationService } from '@src/services/navigation.service';
import { QuestionService } from '@src/services/question.service';
import { LocalUsersService } from '@src/services/user-groups/local-users.service';
import { onBack } from '@src/util/on-back';
import { oneAtATime } from '@src/util/one-at-a-time';
import { screenTelemetry } from '@src/util/screen-telemetry';
import { type Visit, whileShown } from '@src/util/while-shown';
import { addIcons } from 'ionicons';
import { shareSocialOutline } from 'ionicons/icons';
import { firstValueFrom } from 'rxjs';
import type { UserAndGroupsNavState } from './nav-state';
import { PlayFooterComponent } from './play-footer/play-footer.component';
import { UserActionsService } from './user-actions.service';
import { UserSwitch } from './user-switch';

addIcons({ shareSocialOutline });

type SegmentType = 'users' | 'groups';

/** The users and groups of this device: to make, edit, delete and share them, and to say who uses the app or plays. */
@Component({
  selector: 'app-user-and-groups',
  imports: [
    IonContent,
    IonFooter,
    NobodyNoticeComponent,
    PageBarComponent,
    PlayFooterComponent,
    SegmentsComponent,
    TranslatePipe,
    UserRowComponent,
  ],
  templateUrl: './user-and-groups.page.html',
  styleUrl: './lists.scss',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UserAndGroupsPage {
  private readonly profiles = inject(PROFILE_SERVICE);
  private readonly actions = inject(UserActionsService);
  private readonly appGlobal = inject(AppGlobalService);
  private readonly header = inject(AppHeaderService);
  private readonly localUsers = inject(LocalUsersService);
  private readonly navigation = inject(NavigationService);
  private readonly questions = inject(QuestionService);
  private readonly telemetry = screenTelemetry(PageId.USERS_GROUPS, Environment.USER);

  /**
   * Field initialisers run from top to bottom, so this has to stay below `navigation` and above
   * `playConfig`, which reads it.
   */
  private readonly navParams = this.navigation.state<UserAndGroupsNavState>();
  private readonly users = signal<readonly Profile[]>([]);
  private readonly groups = signal<readonly Group[]>([]);
  /**
   * Only the id is kept. `selectedUser` looks the profile up again after each reload, so the
   * selection never holds an outdated copy.
   */
  private readonly selectedUserId = signal<string | undefined>(undefined);
  /**
   * Serves twice: it registers `enter` for the visits and tells later whether the page is still
   * the one on screen.
   */
  private readonly isShown = whileShown((visit) => this.enter(visit));

  /**
   * Made without a `gid`, so it acts for the list: playing keeps the sign-in for the time being,
   * and the lesson is one step back.
   */
  protected readonly userSwitch = new UserSwitch();
  protected readonly playConfig = this.navParams.playConfig;
  protected readonly segments: Segment<SegmentType>[] = [
    { value: 'users', label: 'USERS' },
    { value: 'groups', label: 'GROUPS' },
  ];
  protected readonly segmentType = signal<SegmentType>('users');
  protected readonly loadingUserList = signal(true);
  /**
   * A `userId` handed over by the screen before wins over the app's current user.
   */
  protected readonly currentUserId = computed(() => this.navParams.userId ?? this.appGlobal.getCurrentUser()?.uid);
  protected readonly currentGroupId = signal<string | undefined>(undefined);
  /** The user who is signed in. */
  protected readonly profileDetails = computed(() => {
    // A guest is current too, but has another source and gives undefined here; guests are found
    // through `users`.
    const user = this.appGlobal.getCurrentUser();
    return user?.source === ProfileSource.SERVER ? user : undefined;
  });
  /**
   * The current user gets the empty key and so comes first. With Zoya as the current user, the
   * handles Asha, Zoya and meera get the keys 'Asha', '' and 'meera', which gives Zoya, Asha,
   * meera.
   */
  protected readonly userList = computed(() =>
    sortedBy(this.users(), ({ uid, handle }) => (uid === this.currentUserId() ? '' : handle)),
  );
  /**
   * The active group leads the list in the same way; the others follow by name.
   */
  protected readonly groupList = computed(() =>
    sortedBy(this.groups(), ({ gid, name }) => (gid === this.currentGroupId() ? '' : name)),
  );
  /**
   * The signed-in user is put in front, as an entry that may be undefined, hence the check of
   * `user` before its `uid`. If the selected user is deleted, the id stays set but nothing is
   * found, and the selection is gone.
   */
  protected readonly selectedUser = computed(() =>
    [this.profileDetails(), ...this.users()].find((user) => user && user.uid === this.selectedUserId()),
  );
  /** The selected user, unless the app is that user's already. */
  protected readonly nextUser = computed(() =>
    this.selectedUserId() === this.currentUserId() ? undefined : this.selectedUser(),
  );

  constructor() {
    this.telemetry.viewed();
    onBack(() => this.navigation.back());
  }

  protected goBack(): Promise<void> {
    this.telemetry.back(true);
    return this.navigation.back();
  }

  protected onSegmentChange(segment: SegmentType): void {
    this.telemetry.touched(segment === 'groups' ? InteractSubtype.GROUP_CLICKED : InteractSubtype.USER_CLICKED);
    this.telemetry.viewed({ pageId: segment === 'groups' ? PageId.GROUPS : PageId.USERS });
    this.segmentType.set(segment);
    // A user left selected would still be offered for switching or playing while the groups are on
    // display.
    this.selectedUserId.set(undefined);
  }

  protected selectUser({ uid, handle }: Profile): void {
    // A second tap on the same row takes the selection back.
    this.selectedUserId.update((selected) => (selected === uid ? undefined : uid));
    this.telemetry.touched(InteractSubtype.USER_CLICKED, { values: { uid: this.currentUserId(), userName: handle } });
  }

  protected readonly presentUserMenu = oneAtATime((event: Event, profile: Profile) => {
    // The current user gets `false` in place of a DELETE action, because the app would otherwise
    // lose the profile it is running with.
    const isCurrentUser = profile.uid === this.currentUserId();
    return this.actions.showMenu(event, {
      EDIT: () => this.navigation.open('profile/guest-edit', { profile, isCurrentUser }),
      DELETE: !isCurrentUser && (() => this.deleteUser(profile)),
    });
  });

  /**
   * The active group cannot be deleted from here either. While no group is active,
   * `currentGroupId` is undefined and the action is there for the groups in general.
   */
  protected readonly presentGroupMenu = oneAtATime((event: Event, groupInfo: Group) =>
    this.actions.showMenu(event, {
      EDIT: () => this.navigation.open('user-and-groups/create-group', { groupInfo }),
      DELETE: groupInfo.gid !== this.currentGroupId() && (() => this.deleteGroup(groupInfo)),
    }),
  );

  /**
   * `playConfig` travels along, so that a user who came from a lesson can also pick the player
   * inside a group.
   */
  protected readonly goToGroupDetail = oneAtATime((groupInfo: Group) => {
    const state = { groupInfo, currentUserId: this.currentUserId(), playConfig: this.playConfig };
    return this.navigation.open('user-and-groups/group-details', state);
  });

  protected readonly createUser = oneAtATime(async () => {
    this.telemetry.touched(InteractSubtype.CREATE_USER_CLICKED);
    // The form does without them.
    const others = await firstValueFrom(this.profiles.getAllProfiles()).catch(() => []);
    // Fetching the profiles takes time, and the user may have left meanwhile; the form must not
    // open over another screen.
    if (this.isShown()) await this.actions.createUser(others);
  });

  /**
   * The same page serves EDIT in the group menu, which hands it a `groupInfo`; without one there
   * is no group to start from.
   */
  protected readonly createGroup = oneAtATime(() => {
    this.telemetry.touched(InteractSubtype.CREATE_GROUP_CLICKED);
    return this.navigation.open('user-and-groups/create-group');
  });

  protected readonly goToSharePage = oneAtATime(() => {
    this.telemetry.touched(InteractSubtype.SHARE_CLICKED);
    return this.navigation.open('user-and-groups/share-user-and-groups');
  });

  private async enter(visit: Visit): Promise<void> {
    this.header.hideHeader();
    // Listens before the first load starts, so an import that ends during that load is not missed.
    visit.onTopic('users:imported', () => this.actions.attempt(this.load()));
    await this.actions.attempt(this.load());
    // Also reached when loading has failed, since `attempt` answers with a falsy value then. It is
    // never set back to true: later visits keep the old lists on display while the new ones load.
    this.loadingUserList.set(false);
  }

  private async load(): Promise<void> {
    const { localUsers } = this;
    // The signals are set only after all three answers are there. If one request fails, the
    // previous lists and the active group stay as they were, still matching each other.
    const [users, groups, gid] = await Promise.all([
      localUsers.users(),
      localUsers.groups(),
      localUsers.activeGroupId(),
    ]);
    this.users.set(users);
    this.groups.set(groups);
    this.currentGroupId.set(gid);
  }

  private async deleteUser({ uid, handle }: Profile): Promise<void> {
    const heading = ['USER_DELETE_CONFIRM', handle] as const;
    const question = { heading, title: 'USER_DELETE_CONFIRM_MESSAGE', yes: 'YES', no: 'CANCEL' } as const;
    // Nothing is reported or deleted before the user has agreed.
    if (!(await this.questions.ask(question))) return;
    this.telemetry.touched(InteractSubtype.DELETE_USER_INITIATE, {
      object: new TelemetryObject(uid, ObjectType.USER, ''),
    });
    // Deletion and reload form one attempt: a failure of either is handled in one place, and a
    // failed deletion does not trigger a reload.
    await this.actions.attempt(firstValueFrom(this.profiles.deleteProfile(uid)).then(() => this.load()));
  }

  private async deleteGroup(group: Group): Promise<void> {
    // The list is read again only if the group was really deleted, not after a refusal.
    if (await this.actions.deleteGroup(group, PageId.GROUPS)) await this.actions.attempt(this.load());
  }
}

/** By code units, so capitals come before small letters, and the empty text before all. */
function sortedBy<T>(list: readonly T[], keyOf: (entry: T) => string): T[] {
  // Sorts a copy, because `sort` changes its array and the signals' arrays must stay untouched.
  // For 'Asha' and 'meera' the result is 0 - 1 = -1, so Asha comes first; equal keys give 0 and
  // keep their order.
  return [...list].sort((a, b) => Number(keyOf(a) > keyOf(b)) - Number(keyOf(a) < keyOf(b)));
}
