/*
 * Fills a form from the navigation state, lets the user change it and writes the result as a local
 * profile. The state decides between making a user, where an earlier profile serves as a template,
 * and editing one. The cascade holds the chosen categories and the signals hold name and role;
 * onSubmit puts them together. Lists are loaded through loadLists, whose outcome decides whether
 * saving is allowed. After an edit of the current user the role, the tabs and other listeners are
 * brought up to date as well.
 */
import { ChangeDetectionStrategy, Component, inject, signal } from '@angular/core';
import { FormsModule } from '@angular/forms';
import { IonContent } from '@ionic/angular/ion-content';
import { IonFooter } from '@ionic/angular/ion-footer';
import { IonInput } from '@ionic/angular/ion-input';
import { type NewProfile, type Profile, ProfileSource, ProfileType } from '@sdk';
import { RadioListComponent } from '@src/app/components/radio-list/radio-list.component';
import { PreferenceKey } from '@src/app/constants';
import { FullStorageService } from '@src/app/start-up/full-storage.service';
import { PROFILE_SERVICE, SHARED_PREFERENCES } from '@src/config/sdk-tokens';
import { TranslatePipe } from '@src/pipes/translate.pipe';
import { AppGlobalService } from '@src/services/app-global.service';
import { AppHeaderService } from '@src/services/app-header.service';
import { ContainerService, guestTabsOf, initTabs } from '@src/services/container.service';
import { Events } from '@src/services/events.service';
import { LoaderService } from '@src/services/loader.service';
import { NavigationService } from '@src/services/navigation.service';
import { PushTopicsService } from '@src/services/push-topics.service';
import { QuestionService } from '@src/services/question.service';
import { TextService } from '@src/services/text.service';
import { ToastService } from '@src/services/toast.service';
import type { TextKey } from '@src/texts';
import { choiceLoader } from '@src/util/choice-loader';
import type { CascadeLevel } from '@src/util/framework-cascade';
import { onBack } from '@src/util/on-back';
import { oneAtATime } from '@src/util/one-at-a-time';
import { whileShown } from '@src/util/while-shown';
import { firstValueFrom } from 'rxjs';
import { frameworkCascade, missingCategory } from '../category-selects/category-form';
import { type CategoryChoice, CategorySelectsComponent } from '../category-selects/category-selects.component';
import { USER_TYPE_LABELS } from '../user-type-labels';
import { GuestEditTelemetry } from './guest-edit-telemetry';
import type { GuestEditNavState } from './nav-state';

/** Makes or edits a user of this device: name, role, board, medium, classes and subjects. */
@Component({
  selector: 'app-guest-edit',
  imports: [CategorySelectsComponent, FormsModule, IonContent, IonFooter, IonInput, RadioListComponent, TranslatePipe],
  templateUrl: './guest-edit.page.html',
  styleUrl: '../edit-form.scss',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class GuestEditPage {
  private readonly profiles = inject(PROFILE_SERVICE);
  private readonly preferences = inject(SHARED_PREFERENCES);
  private readonly loaders = inject(LoaderService);
  private readonly pushTopics = inject(PushTopicsService);
  private readonly texts = inject(TextService);
  private readonly toasts = inject(ToastService);
  private readonly fullStorage = inject(FullStorageService);
  private readonly container = inject(ContainerService);
  private readonly events = inject(Events);
  private readonly header = inject(AppHeaderService);
  private readonly navigation = inject(NavigationService);
  private readonly questions = inject(QuestionService);

  private readonly navParams = this.navigation.state<GuestEditNavState>();
  private readonly isNewUser = !!this.navParams.isNewUser;
  /**
   * For a new user this is only a template: its choices are taken over, but its uid and name are
   * not. Without either profile it is an empty object, which canBeFilled tells by the missing uid.
   */
  private readonly profile: Partial<Profile> =
    (this.isNewUser ? this.navParams.lastCreatedProfile : this.navParams.profile) ?? {};
  private readonly telemetry = new GuestEditTelemetry(this.isNewUser, this.profile);
  private readonly isShown = whileShown(() => this.enter());
  /** False from a framework that couldn't be loaded until one could. */
  private isFormValid = true;
  private readonly loadChoices = choiceLoader('NEED_INTERNET_TO_CHANGE');
  /** A quick tap on "Save" waits for the lists that are on their way. */
  private loading = Promise.resolve();

  protected readonly userTypes = [ProfileType.STUDENT, ProfileType.TEACHER, ProfileType.OTHER].map((value) => ({
    value,
    label: USER_TYPE_LABELS[value],
  }));
  /**
   * Where the selects are hidden, the form neither checks nor changes the categories and saves the
   * stored ones.
   */
  protected readonly showCategories = inject(AppGlobalService).DISPLAY_FRAMEWORK_CATEGORIES_IN_PROFILE;
  protected readonly name = signal(this.isNewUser ? '' : (this.profile.handle ?? ''));
  /**
   * A profile without a role starts as a student.
   */
  protected readonly profileType = signal(this.profile.profileType ?? ProfileType.STUDENT);
  protected readonly cascade = frameworkCascade();

  constructor() {
    onBack(() => this.navigation.back());
    // Skips the loading when there is nothing to edit; enter then leads back.
    if (this.canBeFilled()) void this.fillIn();
  }

  protected onProfileTypeChange(type: ProfileType): void {
    // Tapping the role that is already chosen must not empty the selects.
    if (type !== this.profileType()) this.startAnew(type);
  }

  private startAnew(type: ProfileType): void {
    this.profileType.set(type);
    // Without the selects, what is emptied here could never be chosen again.
    if (!this.showCategories()) return;
    this.cascade.reset();
    // Reported after the reset, so each level that had a value shows up as changed to empty.
    this.telemetry.changed(this.cascade.selection());
  }

  protected async choose({ level, codes }: CategoryChoice): Promise<void> {
    // The selection is read only after the cascade has finished, so the event also covers the
    // levels that the choice has changed further down.
    await this.loadLists(() => this.cascade.choose(level, codes));
    this.telemetry.changed(this.cascade.selection());
  }

  protected readonly onSubmit = oneAtATime(async () => {
    // Until the restore has ended, the cascade may still lack the stored choices, and isFormValid
    // doesn't yet say whether they could be loaded.
    await this.loading;
    const hasSelects = this.showCategories();
    if (hasSelects && !this.isFormValid) return this.toasts.showToast('NEED_INTERNET_TO_CHANGE');
    const handle = this.name().trim();
    if (!handle) return this.askFor('FULL_NAME');
    const choices = {
      ...(hasSelects ? this.cascade.selection() : this.storedChoices()),
      profileType: this.profileType(),
    };
    const missing = hasSelects ? missingCategory(this.cascade) : undefined;
    // Comes before the check stops the save, so an attempt with a missing select is reported as
    // failed. One without a name or without a loaded framework has returned earlier and is not
    // reported.
    this.telemetry.saveClicked(choices, !missing);
    if (missing) return this.askFor(missing);

    // Holds names by code, such as class6 with "Class 6". It has to come from the same source as
    // the grades, or the names would not match the codes.
    const gradeValue = hasSelects ? this.cascade.namesOf('grade') : this.profile.gradeValue;
    const record = { ...choices, handle, gradeValue, source: ProfileSource.LOCAL };
    try {
      await this.loaders.withLoader(this.isNewUser ? this.submitNewUserForm(record) : this.submitEditForm(record));
    } catch (error) {
      console.error('The profile was not written', error);
      // Returns here, so neither the toast nor the event for success can follow a failed write,
      // and the form stays open with its contents.
      return this.fullStorage.explain(error, this.isNewUser ? 'FILL_THE_MANDATORY_FIELDS' : 'PROFILE_UPDATE_FAILED');
    }
    this.toasts.showToast(this.isNewUser ? 'USER_CREATED_SUCCESSFULLY' : 'PROFILE_UPDATE_SUCCESS');
    this.telemetry.saved();
    // The user may have left while it was saved; going back then would close the screen she is on
    // now.
    if (this.isShown()) await this.navigation.back();
  });

  private storedChoices(): Pick<Profile, CascadeLevel> {
    // Picks just the five levels, so that the uid and the other fields of a template never get
    // into a new profile.
    const { syllabus, board, medium, grade, subject } = this.profile;
    return { syllabus, board, medium, grade, subject };
  }

  private enter(): void {
    const title = this.texts.translateMessage(this.isNewUser ? 'CREATE_USER' : 'EDIT_PROFILE');
    this.header.showHeaderWithBackButton([], title);
    // Going back waits until the page is entered, whereas the constructor merely leaves the form
    // unfilled.
    if (this.canBeFilled()) this.telemetry.opened();
    else void this.navigation.back();
  }

  private canBeFilled(): boolean {
    return this.isNewUser || !!this.profile.uid;
  }

  /** Once: when the user comes back from what a link has opened, the form is as she has left it. */
  private async fillIn(): Promise<void> {
    // The promise is kept before it is awaited, so that a save tapped meanwhile can wait for the
    // same work.
    this.loading = this.loadLists(() => this.cascade.restore(this.profile));
    await this.loading;
    // Asks only about choices taken from an earlier user, and not when the page was left while the
    // lists were loading.
    if (this.isNewUser && this.profile.handle && this.isShown()) await this.showAutoFillAlert();
  }

  private async loadLists(work: () => Promise<void>): Promise<void> {
    // Restoring and choosing both pass through here, so a choice that loads makes the form valid
    // again after a failure.
    this.isFormValid = await this.loadChoices(work);
  }

  private async showAutoFillAlert(): Promise<void> {
    const question = { heading: 'ALERT', title: 'PREVIOUS_USER_SETTINGS', yes: 'OKAY', no: 'CANCEL' } as const;
    // Only a plain no discards the choices; any other outcome, such as an answer that is
    // undefined, keeps them.
    if ((await this.questions.ask(question)) !== false) return;
    this.name.set('');
    // Called directly, because onProfileTypeChange would do nothing for a template whose role is
    // student already, and its selects would stay filled.
    this.startAnew(ProfileType.STUDENT);
  }

  private askFor(field: TextKey): void {
    // The field's own label is translated first and then put into the sentence, as in "Please fill
    // in: Full name".
    const text = this.texts.translateMessage('PLEASE_SELECT', this.texts.translateMessage(field));
    this.toasts.showToast(text, { cssClass: 'red-toast' });
  }

  private async submitNewUserForm(record: NewProfile): Promise<void> {
    await firstValueFrom(this.profiles.createProfile(record, ProfileSource.LOCAL));
  }

  private async submitEditForm(record: NewProfile): Promise<void> {
    const { uid = '', createdAt, source = record.source } = this.profile;
    // The fields after the spread win over the record: identity and date of creation stay those of
    // the stored profile, and so does its source if it has one.
    await firstValueFrom(this.profiles.updateProfile({ ...record, uid, createdAt, source }));
    // The role, topics and events belong to the user who is active on the device, so editing
    // another one must not touch them.
    if (this.navParams.isCurrentUser) await this.publishProfileEvents(record);
  }

  private async publishProfileEvents({ profileType, subject }: NewProfile): Promise<void> {
    // Before the topics: those who hear them read the role again.
    if (profileType !== this.profile.profileType) {
      // Awaited, so that the new role is stored before the tabs are built and the others are told.
      await firstValueFrom(this.preferences.putString(PreferenceKey.SELECTED_USER_TYPE, profileType));
      initTabs(this.container, guestTabsOf(profileType));
    }
    this.pushTopics.follow();
    // At least one subject counts as completed; an empty or absent list gives false.
    this.events.publish('onboarding-card:completed', { isOnBoardingCardCompleted: !!subject?.length });
    this.events.publish('refresh:profile');
    this.events.publish('refresh:onboardingcard');
  }
}
