/*
 * Lets a signed-in user edit board, medium, classes and subjects and sends them to the platform.
 * On opening, the stored categories are put into the cascade, and each later choice loads what
 * depends on it. A submit first looks for gaps, then saves names in place of codes, publishes what
 * was saved and goes back. When saving fails, the user stays on the page with the choice as it
 * was.
 */
import { ChangeDetectionStrategy, Component, computed, inject, signal } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { IonFooter } from '@ionic/angular/ion-footer';
import type { ServerProfile } from '@sdk';
import { RouterLinks } from '@src/app/constants';
import { PROFILE_SERVICE } from '@src/config/sdk-tokens';
import { TranslatePipe } from '@src/pipes/translate.pipe';
import { AppGlobalService } from '@src/services/app-global.service';
import { AppHeaderService } from '@src/services/app-header.service';
import { Events } from '@src/services/events.service';
import { LoaderService } from '@src/services/loader.service';
import { NavigationService } from '@src/services/navigation.service';
import { TextService } from '@src/services/text.service';
import { ToastService } from '@src/services/toast.service';
import type { TextKey } from '@src/texts';
import { activeProfile } from '@src/util/active-profile';
import { choiceLoader } from '@src/util/choice-loader';
import { hasBoards } from '@src/util/framework-cascade';
import { onBack } from '@src/util/on-back';
import { oneAtATime } from '@src/util/one-at-a-time';
import { saveServerProfile } from '@src/util/save-server-profile';
import { whileShown } from '@src/util/while-shown';
import { frameworkCascade, missingCategory } from '../category-selects/category-form';
import { type CategoryChoice, CategorySelectsComponent } from '../category-selects/category-selects.component';

type Categories = NonNullable<ServerProfile['framework']>;

/** Board, medium, classes and subjects of a signed-in user, which the platform keeps. */
@Component({
  selector: 'app-categories-edit',
  imports: [CategorySelectsComponent, IonContent, IonFooter, TranslatePipe],
  templateUrl: './categories-edit.page.html',
  styleUrls: ['../edit-form.scss', './categories-edit.page.scss'],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class CategoriesEditPage {
  private readonly profiles = inject(PROFILE_SERVICE);
  private readonly loaders = inject(LoaderService);
  private readonly texts = inject(TextService);
  private readonly toasts = inject(ToastService);
  private readonly events = inject(Events);
  private readonly header = inject(AppHeaderService);
  private readonly navigation = inject(NavigationService);
  private readonly isShown = whileShown(() =>
    this.header.showHeaderWithBackButton([], this.texts.translateMessage('EDIT_PROFILE')),
  );

  private readonly loadChoices = choiceLoader();

  protected readonly cascade = frameworkCascade();
  /**
   * True until the default framework has been read, which decides whether the board is asked for.
   */
  protected readonly isBoardAvailable = signal(true);
  /**
   * The class stands for the whole form here; `onSubmit` still checks for itself which category is
   * missing.
   */
  protected readonly isComplete = computed(() => !!this.cascade.chosen.grade().length);

  constructor() {
    void inject(AppGlobalService).closeSigninOnboardingLoader();
    onBack(() => this.goBack());
    void this.loadChoices(() => this.getLoggedInFrameworkCategory());
  }

  protected choose({ level, codes }: CategoryChoice): Promise<boolean> {
    return this.loadChoices(() => this.cascade.choose(level, codes));
  }

  protected readonly onSubmit = oneAtATime(async () => {
    // Without boards the board doesn't count as missing; otherwise such a form could never be
    // saved.
    const missing = missingCategory(this.cascade, this.isBoardAvailable());
    if (missing) return this.showErrorToastMessage(missing);
    try {
      // Published only once the update has succeeded, since a rejected `submitForm` jumps to the
      // `catch`. Listeners receive the names that were sent, without the empty categories.
      this.events.publish('loggedInProfile:update', await this.loaders.withLoader(this.submitForm()));
    } catch (error) {
      console.error("The user's categories were not saved", error);
      return this.toasts.showToast('PROFILE_UPDATE_FAILED');
    }
    this.toasts.showToast('PROFILE_UPDATE_SUCCESS');
    // The toast appears in any case, but a user who has already left must not be taken back one
    // more page from wherever they are now.
    if (this.isShown()) await this.goBack();
  });

  private goBack(): Promise<void> {
    return this.navigation.back(1, RouterLinks.PROFILE_TAB);
  }

  /** A channel whose framework has no boards offers no other framework. */
  private async getLoggedInFrameworkCategory(): Promise<void> {
    // Neither read needs the other, so they run side by side.
    const [profile, framework] = await Promise.all([activeProfile(this.profiles), this.cascade.defaultFramework()]);
    // Has to be set before the next line, which uses it to decide whether the framework is handed
    // over. Without a board select the user has no way to pick a framework, so the default one is
    // passed in.
    this.isBoardAvailable.set(hasBoards(framework));
    await this.cascade.restore(profile, this.isBoardAvailable() ? undefined : framework);
  }

  private showErrorToastMessage(field: TextKey): void {
    // The name of the field is translated first and then put into the sentence, which gives
    // "Please fill in: Class", for example.
    const text = this.texts.translateMessage('PLEASE_SELECT', this.texts.translateMessage(field));
    this.toasts.showToast(text, { cssClass: 'redErrorToast' });
  }

  /** Answers what was saved. */
  private async submitForm(): Promise<Categories> {
    const { uid: userId } = await activeProfile(this.profiles);
    // The framework is sent by its code, copied out of the read-only list. The other categories go
    // out under their stored names, whatever language the user sees.
    const names = {
      id: [...this.cascade.chosen.syllabus()],
      board: await this.cascade.storedNamesOf('board'),
      medium: await this.cascade.storedNamesOf('medium'),
      gradeLevel: await this.cascade.storedNamesOf('grade'),
      subject: await this.cascade.storedNamesOf('subject'),
    };
    // Drops empty categories: a framework without boards and with no subject chosen leaves `id`,
    // `medium` and `gradeLevel`.
    const framework = Object.fromEntries(Object.entries(names).filter(([, list]) => list.length));
    // A failure here is passed on to `onSubmit`, so the categories are returned only after the
    // platform has taken them.
    await saveServerProfile(this.profiles, { userId, framework });
    return framework;
  }
}
