/*
 * Edits the name, board and class of a group in a form, whose choices GroupStudies holds. The
 * constructor reports the visit and starts loading the boards and then the classes. From there a
 * new group is passed on unsaved in the navigation state, while an existing one is written through
 * the group service. Loads go through loadClasses, which remembers whether the last one worked.
 */
import { ChangeDetectionStrategy, Component, inject, signal } from '@angular/core';
import { FormsModule } from '@angular/forms';
import { IonContent } from '@ionic/angular/ion-content';
import { IonFooter } from '@ionic/angular/ion-footer';
import { IonInput } from '@ionic/angular/ion-input';
import { type Group, TelemetryObject } from '@sdk';
import { SelectFieldComponent } from '@src/app/components/select-field/select-field.component';
import { Environment, InteractSubtype, InteractType, ObjectType, PageId } from '@src/app/constants';
import { GROUP_SERVICE } from '@src/config/sdk-tokens';
import { TranslatePipe } from '@src/pipes/translate.pipe';
import { AppHeaderService } from '@src/services/app-header.service';
import { NavigationService } from '@src/services/navigation.service';
import { TextService } from '@src/services/text.service';
import { ToastService } from '@src/services/toast.service';
import { choiceLoader } from '@src/util/choice-loader';
import { onBack } from '@src/util/on-back';
import { oneAtATime } from '@src/util/one-at-a-time';
import { screenTelemetry } from '@src/util/screen-telemetry';
import { whileShown } from '@src/util/while-shown';
import { firstValueFrom } from 'rxjs';
import type { CreateGroupNavState } from '../nav-state';
import { UserActionsService } from '../user-actions.service';
import { GroupStudies } from './group-studies';

/** The name, board and class of a group. An edit is saved here; a new group goes on to the choice of its members. */
@Component({
  selector: 'app-create-group',
  imports: [FormsModule, IonContent, IonFooter, IonInput, SelectFieldComponent, TranslatePipe],
  templateUrl: './create-group.page.html',
  styleUrl: '../../profile/edit-form.scss',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class CreateGroupPage {
  private readonly groups = inject(GROUP_SERVICE);
  private readonly actions = inject(UserActionsService);
  private readonly texts = inject(TextService);
  private readonly toasts = inject(ToastService);
  private readonly header = inject(AppHeaderService);
  private readonly navigation = inject(NavigationService);
  private readonly telemetry = screenTelemetry(PageId.CREATE_GROUP, Environment.USER);

  /** The group as it is stored; absent for a new one. */
  protected readonly group = this.navigation.state<CreateGroupNavState>().groupInfo;
  /**
   * A copy to type into; the stored group isn't touched before the save.
   */
  protected readonly name = signal(this.group?.name ?? '');
  protected readonly studies = new GroupStudies(this.group);

  private readonly isShown = whileShown(() => {
    const title = this.texts.translateMessage(this.group ? 'EDIT_GROUP' : 'CREATE_GROUP');
    this.header.showHeaderWithBackButton([], title);
  });
  private readonly loadChoices = choiceLoader();
  /** False from a board whose classes couldn't be loaded until those of one could. */
  private isFormValid = true;

  constructor() {
    onBack(() => this.actions.leave());
    this.loadTelemetry();
    void this.getSyllabusDetails();
  }

  /**
   * The choice goes through the same loader as the first load, so a failure here also bars the way
   * to the members.
   */
  protected chooseBoard(syllabus: string[]): Promise<void> {
    return this.loadClasses(() => this.studies.chooseBoard(syllabus));
  }

  /**
   * Stores nothing: name, board and class travel on as a draft, and the next screen receives them
   * as its group.
   */
  protected readonly navigateToUsersList = oneAtATime(async () => {
    if (!this.isFormValid) return this.toasts.showToast('NEED_INTERNET_TO_CHANGE');
    const group = { name: this.name(), ...this.studies.chosen() };
    await this.navigation.open('user-and-groups/group-members', { group });
  });

  /**
   * The order of the spreads matters: the stored group comes first and gives its gid and other
   * fields, then the name and the studies replace theirs. The form's validity isn't asked, as a
   * failed choice of board has already fallen back to the former board with its classes.
   */
  protected readonly updateGroup = oneAtATime(async (stored: Group) => {
    const group = { ...stored, name: this.name(), ...this.studies.chosen() };
    // After a failure the form stays open with what was typed.
    if (!(await this.actions.attempt(firstValueFrom(this.groups.updateGroup(group))))) return;
    this.telemetry.interact(InteractType.OTHER, InteractSubtype.EDIT_GROUP_SUCCESS);
    this.toasts.showToast('GROUP_UPDATE_SUCCESS');
    // If the user has left during the write, there is nothing more to close.
    if (this.isShown()) await this.actions.leave();
  });

  /**
   * The view is reported under a page id of its own, other than the one the telemetry was made
   * with. For a new group the object is undefined, as there is no gid yet.
   */
  private loadTelemetry(): void {
    const object = this.group && new TelemetryObject(this.group.gid, ObjectType.GROUP, '');
    this.telemetry.viewed({ pageId: PageId.CREATE_GROUP_SYLLABUS_CLASS, object });
    this.telemetry.touched(this.group ? InteractSubtype.EDIT_GROUP_INITIATED : InteractSubtype.CREATE_GROUP_INITIATED);
  }

  /**
   * One after the other within one piece of work: if the boards fail, the classes aren't asked
   * for. For a new group the second step ends at once, as no board is chosen.
   */
  private async getSyllabusDetails(): Promise<void> {
    await this.loadClasses(async () => {
      await this.studies.getSyllabusDetails();
      await this.studies.getClassList();
    });
  }

  /**
   * chooseBoard rethrows after undoing a choice, so the loader learns of the failure; its boolean
   * answer is what navigateToUsersList checks.
   */
  private async loadClasses(work: () => Promise<void>): Promise<void> {
    this.isFormValid = await this.loadChoices(work);
  }
}
