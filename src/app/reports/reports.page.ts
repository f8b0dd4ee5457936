/*
 * Offers the users and groups of this device, and opens the list of reports for the one chosen. A
 * load reads the users, the active profile and the groups side by side and stores them in one
 * signal, so they appear together. An import runs the same load again. A user's list opens at once
 * with her id, whereas a group's members must be read before its list can open.
 */
import { ChangeDetectionStrategy, Component, inject, signal } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { type Group, type Profile, TelemetryObject } from '@sdk';
import { NobodyNoticeComponent } from '@src/app/components/nobody-notice/nobody-notice.component';
import { PageBarComponent } from '@src/app/components/page-bar/page-bar.component';
import { SegmentsComponent } from '@src/app/components/segments/segments.component';
import { UserRowComponent } from '@src/app/components/user-row/user-row.component';
import { Environment, InteractSubtype, ObjectType, PageId } from '@src/app/constants';
import { PROFILE_SERVICE } from '@src/config/sdk-tokens';
import { TranslatePipe } from '@src/pipes/translate.pipe';
import { AppHeaderService } from '@src/services/app-header.service';
import { NavigationService } from '@src/services/navigation.service';
import { LocalUsersService } from '@src/services/user-groups/local-users.service';
import { activeProfile } from '@src/util/active-profile';
import { onBack } from '@src/util/on-back';
import { onTopic } from '@src/util/on-topic';
import { oneAtATime } from '@src/util/one-at-a-time';
import { screenTelemetry } from '@src/util/screen-telemetry';
import { whileShown } from '@src/util/while-shown';
import type { ReportsNavState } from './nav-state';
import { ReportsService } from './reports.service';

type View = 'users' | 'groups';

/**
 * The active user appears only as currentUser; readPeople filters her out of otherUsers by uid.
 */
interface People {
  currentUser: Profile;
  otherUsers: Profile[];
  groups: Group[];
}

/** The way into the reports: the users and the groups of this device. */
@Component({
  selector: 'app-reports',
  imports: [IonContent, NobodyNoticeComponent, PageBarComponent, SegmentsComponent, TranslatePipe, UserRowComponent],
  templateUrl: './reports.page.html',
  styleUrl: './report-page.scss',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class ReportsPage {
  private readonly header = inject(AppHeaderService);
  private readonly localUsers = inject(LocalUsersService);
  private readonly navigation = inject(NavigationService);
  private readonly profileService = inject(PROFILE_SERVICE);
  private readonly reports = inject(ReportsService);
  private readonly telemetry = screenTelemetry(PageId.REPORTS_USER_GROUP, Environment.USER);
  private readonly profileDetails = this.navigation.state<ReportsNavState>().profile;
  /**
   * Besides hiding the header, this keeps a function that tells whether the page is still shown,
   * which goToGroupUserReportList asks after its wait.
   */
  private readonly isShown = whileShown(() => this.header.hideHeader());

  protected readonly views = [
    { value: 'users', label: 'USERS' },
    { value: 'groups', label: 'GROUPS' },
  ] as const;
  protected readonly report = signal<View>('users');
  /** Absent until they are read. */
  protected readonly people = signal<People | undefined>(undefined);

  constructor() {
    onBack(() => this.goBack());
    this.telemetry.viewed();
    void this.load();
    onTopic('users:imported', () => this.load());
  }

  /**
   * Changing the view needs no read, since people holds users and groups alike; only telemetry is
   * sent, for the tap and for the new view.
   */
  protected onSegmentChange(view: View): void {
    this.telemetry.touched(view === 'users' ? InteractSubtype.USERS_TAB_CLICKED : InteractSubtype.GROUPS_TAB_CLICKED);
    this.telemetry.viewed();
  }

  protected readonly goToUserReportList = oneAtATime(({ uid, handle }: Profile) => {
    this.telemetry.touched(InteractSubtype.USER_CLICKED, { object: new TelemetryObject(uid, ObjectType.USER, '') });
    // One user travels as a list with a single id, the same shape as a group's members, so the
    // next page can ask for a summary in one way for both.
    return this.navigation.open('reports/reports-list', { isFromUsers: true, uids: [uid], handle });
  });

  protected readonly goToGroupUserReportList = oneAtATime(async (group: Group) => {
    const object = new TelemetryObject(group.gid, ObjectType.GROUP, '');
    this.telemetry.touched(InteractSubtype.GROUP_CLICKED, { object });
    const members = await this.reports.load(this.reports.membersOf(group));
    // Reading the members takes a while. If the user has left the page by then, opening the list
    // would pull her away from where she went.
    if (!members || !this.isShown()) return;
    // The spread puts group, uids and users beside the marker by which the next page knows a
    // group.
    await this.navigation.open('reports/reports-list', { isFromGroups: true, ...members });
  });

  protected goBack(): void {
    void this.navigation.back();
  }

  private async load(): Promise<void> {
    const people = await this.reports.load(this.readPeople());
    // When nothing comes back, the people shown before stay; after a first load that yields
    // nothing, the signal remains undefined.
    if (people) this.people.set(people);
  }

  private async readPeople(): Promise<People> {
    // The three reads don't depend on each other. If one rejects, the whole result does, so no
    // half-filled lists are stored.
    const [localUsers, active, groups] = await Promise.all([
      this.localUsers.users(),
      activeProfile(this.profileService),
      this.localUsers.groups(),
    ]);
    // The passed name counts only if it isn't empty and its id is the active user's. With id "u1"
    // and name "Asha", an active "u1" is shown as Asha, while an active "u2" keeps the handle of
    // the profile.
    const { id, firstName } = this.profileDetails ?? {};
    return {
      currentUser: id === active.uid && firstName ? { ...active, handle: firstName } : active,
      otherUsers: localUsers.filter(({ uid }) => uid !== active.uid),
      groups,
    };
  }
}
