/*
 * Serves two tasks with one list of users to tick, and isAddUsers in the navigation state chooses
 * between them. Both end in write, which hands over the complete membership of the group and not
 * the difference. Adding therefore sends the present members plus the ticked users, and removing
 * sends those left unticked. The lists are read in enter and again when users are imported, and a
 * finished write leaves the screen.
 */
import { ChangeDetectionStrategy, Component, computed, inject, signal } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { IonFooter } from '@ionic/angular/ion-footer';
import { type Profile, TelemetryObject } from '@sdk';
import { UserRowComponent } from '@src/app/components/user-row/user-row.component';
import { Environment, InteractSubtype, ObjectType, PageId } from '@src/app/constants';
import { TranslatePipe } from '@src/pipes/translate.pipe';
import { AppHeaderService } from '@src/services/app-header.service';
import { NavigationService } from '@src/services/navigation.service';
import { QuestionService } from '@src/services/question.service';
import { TextService } from '@src/services/text.service';
import { ToastService } from '@src/services/toast.service';
import { LocalUsersService } from '@src/services/user-groups/local-users.service';
import type { TextKey } from '@src/texts';
import { onBack } from '@src/util/on-back';
import { oneAtATime } from '@src/util/one-at-a-time';
import { screenTelemetry } from '@src/util/screen-telemetry';
import { type Visit, whileShown } from '@src/util/while-shown';
import { Marks } from '../marks';
import type { AddOrRemoveGroupUserNavState } from '../nav-state';
import { UserActionsService } from '../user-actions.service';

/** Adds the ticked users to a group, or removes the ticked members from it. */
@Component({
  selector: 'app-add-or-remove-group-user',
  imports: [IonContent, IonFooter, TranslatePipe, UserRowComponent],
  templateUrl: './add-or-remove-group-user.page.html',
  styleUrl: '../lists.scss',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class AddOrRemoveGroupUserPage {
  private readonly actions = inject(UserActionsService);
  private readonly texts = inject(TextService);
  private readonly toasts = inject(ToastService);
  private readonly header = inject(AppHeaderService);
  private readonly localUsers = inject(LocalUsersService);
  private readonly questions = inject(QuestionService);
  private readonly telemetry = screenTelemetry(PageId.REMOVE_USERS_FROM_GROUP, Environment.USER);

  private readonly navParams = inject(NavigationService).state<AddOrRemoveGroupUserNavState>();
  /**
   * An empty gid stands for a missing group; enter then leaves before anything is read or written.
   */
  private readonly gid = this.navParams.groupInfo?.gid ?? '';
  private readonly isShown = whileShown((visit) => this.enter(visit));

  /**
   * A state without the flag means adding.
   */
  protected readonly addUsers = this.navParams.isAddUsers ?? true;
  protected readonly title: TextKey = this.addUsers ? 'ADD_USERS_TO_GROUP' : 'REMOVE_USERS_FROM_GROUP';
  /** Those who are in the group whatever is ticked: its members, when users are added. */
  protected readonly fixed = signal<readonly Profile[]>([]);
  /** Those who can be ticked. */
  protected readonly candidates = signal<readonly Profile[]>([]);
  /**
   * Gets the signal and not its present value, which is still an empty list at this point.
   */
  protected readonly marks = new Marks(this.candidates);
  /** How many are ticked, as the button says it. */
  protected readonly count = computed(() => (this.marks.marked().length ? `(${this.marks.marked().length})` : ''));

  constructor() {
    onBack(() => this.actions.leave());
  }

  /**
   * With members A and B and a ticked C, this writes [A, B, C]. Without the fixed ones, adding C
   * would throw A and B out.
   */
  protected readonly add = oneAtATime(() =>
    this.write([...this.fixed(), ...this.marks.marked()], 'GROUP_MEMBER_ADD_SUCCESS'),
  );

  /**
   * With A, B and C in the group and B ticked, the question speaks of 1 and [A, C] is written.
   */
  protected readonly remove = oneAtATime(async () => {
    const isWanted = await this.questions.ask({
      heading: ['REMOVE_MULTIPLE_USERS_FROM_GROUP', this.marks.marked().length],
      title: 'USER_DELETE_CONFIRM_SECOND_MESSAGE',
      yes: 'YES',
      no: 'CANCEL',
    });
    if (!isWanted) return;
    // Read after the answer, and held once so that telemetry and the write speak of the same
    // people.
    const staying = this.marks.unmarked();
    // The UIDS name those who stay, not those who go. It is sent before the write, so it also
    // counts an attempt that fails.
    this.telemetry.touched(InteractSubtype.DELETE_USER_INITIATE, {
      object: new TelemetryObject(this.gid, ObjectType.GROUP, ''),
      values: { UIDS: staying.map(({ uid }) => uid) },
    });
    await this.write(staying, 'GROUP_MEMBER_DELETE_SUCCESS');
  });

  private async enter(visit: Visit): Promise<void> {
    if (!this.gid) return this.actions.leave();
    this.header.showHeaderWithBackButton([], this.texts.translateMessage(this.title, ''));
    visit.onTopic('users:imported', () => this.actions.attempt(this.getAllProfile()));
    // Must be read before the lists are loaded. On a return to this screen the candidates are
    // already there, so the ticks the user has made aren't replaced by a new "select all". After a
    // failed first load the list is still empty, and the next visit counts as the first again.
    const isFirst = !this.candidates().length;
    await this.actions.attempt(this.getAllProfile());
    if (!this.addUsers && isFirst) this.marks.selectAll();
  }

  /** The members are read anew: the whole list is written back, and that of an earlier screen may be out of date. */
  private async getAllProfile(): Promise<void> {
    // Both lists are awaited before a signal is set, so a failure of either leaves the screen as
    // it was.
    const [members, all] = await Promise.all([this.localUsers.users(this.gid), this.localUsers.users()]);
    if (this.addUsers) {
      this.fixed.set(members);
      // Compared by uid, because the two lists come from separate reads. With members A and B
      // among the users A, B and C, just C can be ticked.
      this.candidates.set(all.filter((user) => !members.some(({ uid }) => uid === user.uid)));
    } else {
      this.candidates.set(members);
    }
  }

  private async write(members: readonly Profile[], success: TextKey): Promise<void> {
    // A falsy result counts as failure: the screen stays with its ticks, and the button can be
    // tried again.
    if (!(await this.actions.attempt(this.localUsers.setMembers(this.gid, members)))) return;
    this.toasts.showToast(success);
    // The user may have moved on during the write; leaving then would close a screen that isn't
    // this one.
    if (this.isShown()) await this.actions.leave();
  }
}
