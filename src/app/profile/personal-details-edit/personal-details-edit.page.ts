/*
 * Edits the profile that the previous screen hands over, and sends only what the user changed or
 * what is known to be loaded. The states and districts live in a LocationChooser: getStates fills
 * it from the profile, selectState from the user's choice, and both go through getDistrict. Since
 * these loads take time, flags record whether the user has picked a state and whether her own
 * place has arrived. onSubmit reads them to build the request.
 */
import { ChangeDetectionStrategy, Component, computed, inject, signal } from '@angular/core';
import { FormsModule } from '@angular/forms';
import { IonContent } from '@ionic/angular/ion-content';
import { IonFooter } from '@ionic/angular/ion-footer';
import { IonInput } from '@ionic/angular/ion-input';
import { fullName } from '@sdk/profile/full-name';
import { SelectFieldComponent } from '@src/app/components/select-field/select-field.component';
import { RouterLinks } from '@src/app/constants';
import { PROFILE_SERVICE } from '@src/config/sdk-tokens';
import { TranslatePipe } from '@src/pipes/translate.pipe';
import { AppHeaderService } from '@src/services/app-header.service';
import { Events } from '@src/services/events.service';
import { LoaderService } from '@src/services/loader.service';
import { NavigationService } from '@src/services/navigation.service';
import { ToastService } from '@src/services/toast.service';
import { choiceLoader } from '@src/util/choice-loader';
import { LocationChooser } from '@src/util/location-chooser';
import { onBack } from '@src/util/on-back';
import { oneAtATime } from '@src/util/one-at-a-time';
import { saveServerProfile } from '@src/util/save-server-profile';
import { whileShown } from '@src/util/while-shown';
import type { PersonalDetailsEditNavState } from './nav-state';

/** Name, state and district of a signed-in user. */
@Component({
  selector: 'app-personal-details-edit',
  imports: [FormsModule, IonContent, IonFooter, IonInput, SelectFieldComponent, TranslatePipe],
  templateUrl: './personal-details-edit.page.html',
  styleUrl: '../edit-form.scss',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class PersonalDetailsEditPage {
  private readonly profiles = inject(PROFILE_SERVICE);
  private readonly loaders = inject(LoaderService);
  private readonly toasts = inject(ToastService);
  private readonly events = inject(Events);
  private readonly header = inject(AppHeaderService);
  private readonly navigation = inject(NavigationService);
  /**
   * Undefined when the screen is opened by a link, without navigation state, whatever the type
   * says. Then nothing is loaded, and enter leads back at once.
   */
  private readonly profile = this.navigation.state<PersonalDetailsEditNavState>().profile;
  private readonly isShown = whileShown(() => this.enter());
  private readonly loadChoices = choiceLoader();

  protected readonly name = signal(fullName(this.profile));
  /**
   * Spaces at the ends are no edit: 'Suresh Pillai ' still equals the name in the profile.
   */
  protected readonly isNameEdited = computed(() => this.name().trim() !== fullName(this.profile));
  protected readonly locations = new LocationChooser(this.profiles);
  /** A state that the user picks needs a district; the one of the profile can do without. */
  private readonly isStatePicked = signal(false);
  protected readonly disableSubmitFlag = computed(() => this.isStatePicked() && !this.locations.district());
  /**
   * Turns true only after states, districts and the user's own choice are in place. If a step
   * throws, it stays false.
   */
  private isPlaceLoaded = false;

  constructor() {
    onBack(() => this.goBack());
    if (this.profile) void this.loadChoices(() => this.getStates());
  }

  protected async selectState([id]: string[]): Promise<void> {
    // Set before the wait, so that getStates, if it is still running, doesn't put the profile's
    // old district into the newly picked state.
    this.isStatePicked.set(true);
    await this.loadChoices(() => this.getDistrict(id));
  }

  protected readonly onSubmit = oneAtATime(async () => {
    const firstName = this.name().trim();
    if (!firstName) return this.toasts.showToast('ERROR_NAME_INVALID', { cssClass: 'redErrorToast' });
    const place = [this.locations.state(), this.locations.district()];
    // An edited name goes as a whole into firstName, with a single space as lastName: 'Suresh K'
    // is not split. Of the place, state and district give one code each, such as 21 and 2102, and
    // a missing district simply adds none.
    const request = {
      userId: this.profile?.userId ?? '',
      ...(this.isNameEdited() && { firstName, lastName: ' ' }),
      // Lists that didn't come are no reason to take the user's place away.
      ...((this.isPlaceLoaded || this.isStatePicked()) && { locationCodes: place.flatMap((each) => each?.code ?? []) }),
    };
    try {
      await this.loaders.withLoader(saveServerProfile(this.profiles, request));
    } catch (error) {
      console.error("The user's details were not saved", error);
      return this.toasts.showToast('PROFILE_UPDATE_FAILED');
    }
    this.toasts.showToast('PROFILE_UPDATE_SUCCESS');
    this.events.publish('loggedInProfile:update', request);
    // The user may have moved on while the request ran. Going back then would take her off another
    // screen.
    if (this.isShown()) await this.goBack();
  });

  private enter(): void {
    this.header.showHeaderWithBackButton();
    if (!this.profile) void this.goBack();
  }

  private goBack(): Promise<void> {
    return this.navigation.back(1, RouterLinks.PROFILE_TAB);
  }

  private async getStates(): Promise<void> {
    const own = (type: string) => this.profile?.userLocations?.find((location) => location.type === type)?.id;
    // The order matters: getDistrict looks the state up in the loaded list, and the district can
    // be chosen only from the list of that state.
    await this.locations.loadStates();
    await this.getDistrict(own('state'));
    if (!this.isStatePicked()) this.locations.chooseDistrict(own('district'));
    this.isPlaceLoaded = true;
  }

  private async getDistrict(stateId?: string): Promise<void> {
    // An id that is missing or not in the list gives undefined. This is passed on as no state, and
    // no toast follows.
    const state = this.locations.stateList().find(({ id }) => id === stateId);
    await this.locations.chooseState(state);
    // Another state may have been chosen during the wait. An empty list is reported only if it
    // belongs to the state asked for here.
    const isEmpty = state && this.locations.state() === state && !this.locations.districtList().length;
    if (isEmpty && this.isShown()) this.toasts.showToast('NO_DATA_FOUND');
  }
}
