/*
 * Lets a user choose a state and then one of its districts, starting from a suggested place where
 * one is known, and stores the pair. Entering the page runs fillIn, which finds the suggestion,
 * loads the states and, if the suggested name is among them, goes on to the districts through the
 * same getDistricts that a choice by hand uses. The navigation state, read once at construction,
 * tells first-time setup from editing as a guest and from editing a signed-in user's profile. The
 * submit handler then branches on whether someone is logged in, since guests and users are stored
 * in different places and leave the page differently.
 */
import { ChangeDetectionStrategy, Component, computed, inject, signal, viewChild } from '@angular/core';
import { toSignal } from '@angular/core/rxjs-interop';
import { FormsModule } from '@angular/forms';
import { IonContent } from '@ionic/angular/ion-content';
import { IonFooter } from '@ionic/angular/ion-footer';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonInput } from '@ionic/angular/ion-input';
import type { Location, UpdateServerProfileInfoRequest } from '@sdk';
import { fullName } from '@sdk/profile/full-name';
import { SelectFieldComponent } from '@src/app/components/select-field/select-field.component';
import { LocationConfig, PageId, PreferenceKey, RouterLinks } from '@src/app/constants';
import { DEVICE_INFO, PROFILE_SERVICE, SHARED_PREFERENCES } from '@src/config/sdk-tokens';
import { TranslatePipe } from '@src/pipes/translate.pipe';
import { AppGlobalService } from '@src/services/app-global.service';
import { AppHeaderService } from '@src/services/app-header.service';
import { DeclaredLocationService } from '@src/services/declared-location.service';
import { Events } from '@src/services/events.service';
import { ExternalIdVerificationService } from '@src/services/externalid-verification.service';
import { FormAndFrameworkUtilService } from '@src/services/form-and-framework-util.service';
import { LoaderService } from '@src/services/loader.service';
import { NavigationService } from '@src/services/navigation.service';
import { NetworkService } from '@src/services/network.service';
import { ToastService } from '@src/services/toast.service';
import { choiceLoader } from '@src/util/choice-loader';
import { LocationChooser } from '@src/util/location-chooser';
import { onBack } from '@src/util/on-back';
import { oneAtATime } from '@src/util/one-at-a-time';
import { saveServerProfile } from '@src/util/save-server-profile';
import { getUserLocation } from '@src/util/user-places';
import { whileShown } from '@src/util/while-shown';
import { addIcons } from 'ionicons';
import { arrowBack } from 'ionicons/icons';
import { firstValueFrom } from 'rxjs';
import { DistrictMappingTelemetry, type Place } from './district-mapping-telemetry';
import type { DistrictMappingNavState } from './nav-state';

// Registers the icon under its name, so that the template can refer to it by that name.
addIcons({ arrowBack });

/** The list of districts opens by itself after this time, when the list of states is gone. */
const OPENS_AFTER = 500;

/** State and district: stored on the device for a guest, and on the platform for a signed-in user. */
@Component({
  selector: 'app-district-mapping',
  imports: [FormsModule, IonContent, IonFooter, IonIcon, IonInput, SelectFieldComponent, TranslatePipe],
  templateUrl: './district-mapping.page.html',
  styleUrls: ['../profile/edit-form.scss', './district-mapping.page.scss'],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class DistrictMappingPage {
  private readonly preferences = inject(SHARED_PREFERENCES);
  private readonly profiles = inject(PROFILE_SERVICE);
  private readonly appGlobal = inject(AppGlobalService);
  private readonly header = inject(AppHeaderService);
  private readonly loaders = inject(LoaderService);
  private readonly network = inject(NetworkService);
  private readonly toasts = inject(ToastService);
  private readonly declaredLocation = inject(DeclaredLocationService);
  private readonly events = inject(Events);
  private readonly externalId = inject(ExternalIdVerificationService);
  private readonly forms = inject(FormAndFrameworkUtilService);
  private readonly navigation = inject(NavigationService);

  /**
   * Must stay above the fields that read it: initializers run from top to bottom, and the edit
   * flags, the telemetry, the profile and the stored name are derived from it.
   */
  private readonly navParams = this.navigation.state<DistrictMappingNavState>();
  private readonly isGuestEdit = this.navParams.source === PageId.GUEST_PROFILE;
  /**
   * False only during first-time setup, when neither a guest edit nor a profile was asked for. The
   * ways to skip the page depend on this.
   */
  private readonly isEdit = this.isGuestEdit || !!this.navParams.profile;
  private readonly isShown = whileShown();
  private readonly loadChoices = choiceLoader();
  private readonly telemetry = new DistrictMappingTelemetry(this.isGuestEdit);
  protected readonly profile = this.navParams.profile;
  protected readonly isShowBackButton = this.navParams.isShowBackButton !== false;

  /**
   * Kept beside the editable signal so that saving can tell whether the name was changed.
   */
  private readonly storedName = fullName(this.profile);
  protected readonly name = signal(this.storedName);
  /** The platform says who may do without a location. */
  private readonly isOptional = signal(false);
  /** Also where the user's state has no districts to choose from: she couldn't go on. */
  protected readonly showNotNowFlag = computed(() => this.isOptional() || (!this.isEdit && this.lacksDistricts()));
  private readonly lacksDistricts = signal(false);
  protected readonly isKeyboardShown = toSignal(inject(DEVICE_INFO).isKeyboardShown());
  protected readonly locations = new LocationChooser(this.profiles);

  /**
   * A required query throws when it is read before the view exists. It is read in the delayed
   * opening of the list, not during construction.
   */
  private readonly districtSelect = viewChild.required<SelectFieldComponent>('districtSelect');
  /** Our best guess of where the user lives. */
  private suggestion?: Place;
  private isPopulatedLocationChanged = false;
  private openingDistricts?: ReturnType<typeof setTimeout>;
  /**
   * The latest run of fillIn. A later entry waits for it before looking at the list of states, so
   * two runs don't load the form at the same time.
   */
  private filling?: Promise<void>;

  constructor() {
    void this.appGlobal.closeSigninOnboardingLoader();
    if (this.isShowBackButton) onBack((isNavBack) => this.goBack(isNavBack));
  }

  /**
   * On the first entry there is nothing to wait for, the list of states is empty and fillIn
   * starts. On a return the list is normally there and the choices stay untouched; if it is still
   * empty, the loading is tried again.
   */
  async ionViewWillEnter(): Promise<void> {
    this.header.hideHeader();
    this.telemetry.viewed();
    void this.checkLocationMandatory();
    // Once it is filled in: when the user comes back from what a link has opened, the form is as she has left it.
    await this.filling;
    if (!this.locations.stateList().length) this.filling = this.fillIn();
  }

  /**
   * Stops the delayed opening, which would otherwise bring up the list of districts after the user
   * has left.
   */
  ionViewWillLeave(): void {
    clearTimeout(this.openingDistricts);
  }

  /**
   * Takes the first id of the selection. With an empty selection no state is found, and
   * getDistricts gets undefined, which clears the way without looking for districts.
   */
  protected async selectState([id]: string[]): Promise<void> {
    // A district suggested for the former state must not be looked up in the new one. With the
    // suggestion { state: 'A', district: 'B' }, choosing by hand leaves just the state 'A', so
    // getDistricts finds no district name and opens the list instead.
    if (this.suggestion) {
      this.isPopulatedLocationChanged = true;
      this.suggestion = { ...this.suggestion, district: undefined };
    }
    const state = this.locations.stateList().find((each) => each.id === id);
    await this.loadChoices(() => this.getDistricts(state));
  }

  protected selectDistrict([id]: string[]): void {
    if (this.suggestion?.district) this.isPopulatedLocationChanged = true;
    this.locations.chooseDistrict(id);
  }

  /**
   * Replaces this page rather than stacking the tabs on it. For a logged-in user the pending
   * external id step resumes after the tabs have opened.
   */
  protected async skipLocation(): Promise<void> {
    await this.navigation.open(RouterLinks.TABS, undefined, { replace: true });
    if (this.appGlobal.isUserLoggedIn()) await this.externalId.resumePending();
  }

  protected goBack(isNavBack: boolean): void {
    this.telemetry.back(isNavBack);
    void this.navigation.back();
  }

  /**
   * Does nothing until both a state and a district are chosen. The telemetry is sent before the
   * saving, so it is recorded even if the saving fails.
   */
  protected readonly submit = oneAtATime(async () => {
    const state = this.locations.state();
    const district = this.locations.district();
    if (!state || !district) return;
    const chosen = { state: state.name, district: district.name };
    this.telemetry.submitted(chosen, this.suggestion ?? {}, this.isPopulatedLocationChanged);
    if (this.appGlobal.isUserLoggedIn()) await this.saveUserLocation(state, district);
    else await this.saveGuestLocation(state, district);
  });

  private async saveGuestLocation(state: Location, district: Location): Promise<void> {
    if (this.isGuestEdit) this.telemetry.captured(!!this.suggestion, true);
    try {
      // The order matters: onboarding counts as completed only once the location is stored. If
      // either step fails, the user gets a message and stays on the page to try again.
      await this.declaredLocation.declare(state, district);
      if (this.isGuestEdit) this.events.publish('refresh:profile');
      else await this.appGlobal.setOnBoardingCompleted();
    } catch (error) {
      console.error("The device's location was not stored", error);
      return this.toasts.showToast('PROFILE_UPDATE_FAILED');
    }
    // Storing takes time, and the user may have left meanwhile; navigating then would move her
    // away from another page.
    if (!this.isShown()) return;
    if (this.isGuestEdit) await this.navigation.back();
    else await this.navigation.open(RouterLinks.TABS, { loginMode: 'guest' }, { replace: true });
  }

  /**
   * Checks the connection first and the name second, and sends nothing if either check fails. An
   * empty name is refused only when a profile is edited, since first-time setup comes without one.
   */
  private async saveUserLocation(state: Location, district: Location): Promise<void> {
    if (this.network.refusesOffline('INTERNET_CONNECTIVITY_NEEDED')) return;
    const name = this.name().trim();
    if (this.profile && !name) return this.toasts.showToast('ERROR_NAME_INVALID', { cssClass: 'redErrorToast' });
    // The codes go in the order state, district. The name fields are added only after a change: 'A
    // B' left alone sends neither, while 'A C' sends firstName 'A C' and an empty lastName, which
    // clears the old one.
    const request = {
      userId: this.appGlobal.getCurrentUser()?.uid || this.profile?.uid || '',
      locationCodes: [state.code, district.code],
      // One field holds both names: sending it unchanged would make one of them.
      ...(name !== this.storedName && { firstName: name, lastName: '' }),
    };
    const isSaved = await this.saveProfile(request, state, district);
    // The joining flow is asked about only after a successful save; then the user goes back to
    // where she came from instead of to the tabs.
    const returnsToCourse = isSaved && this.appGlobal.isJoinTraningOnboardingFlow();
    if (this.isShown()) {
      if (this.profile || returnsToCourse) await this.navigation.back();
      else await this.navigation.open(RouterLinks.TABS, undefined, { replace: true });
    }
    // Belongs to first-time setup, and so is left out when a profile was edited. It doesn't depend
    // on the page still being shown.
    if (!this.profile) await this.externalId.showExternalIdVerificationPopup();
  }

  /** Answers whether that worked; the user is told either way. */
  private async saveProfile(
    request: UpdateServerProfileInfoRequest,
    state: Location,
    district: Location,
  ): Promise<boolean> {
    // One try covers the platform and the device, so true means that both went through. A location
    // already declared on the device is kept: the chosen one is stored there only if there is
    // none.
    try {
      await this.loaders.withLoader(saveServerProfile(this.profiles, request));
      if (!(await this.declaredLocation.isDeviceLocationAvailable()))
        await this.declaredLocation.declare(state, district);
      this.telemetry.captured(!!this.suggestion, false);
      this.toasts.showToast('PROFILE_UPDATE_SUCCESS');
      // Subscribers get the request as it was sent, with the location codes and perhaps a name,
      // not a complete profile.
      this.events.publish('loggedInProfile:update', request);
      return true;
    } catch (error) {
      console.error("The user's location was not saved", error);
      this.toasts.showToast('PROFILE_UPDATE_FAILED');
      return false;
    }
  }

  /**
   * The suggestion has to be known before the states are loaded, because getStates and
   * getDistricts both read it.
   */
  private async fillIn(): Promise<void> {
    this.suggestion = await this.checkLocationAvailability();
    await this.loadChoices(() => this.getStates());
  }

  /**
   * A suggestion holds names, not ids, so the state is matched by its exact name. Without a match
   * the states are listed and none is chosen.
   */
  private async getStates(): Promise<void> {
    await this.locations.loadStates();
    const { state: name } = this.suggestion ?? {};
    if (!name) return;
    this.telemetry.suggested();
    const state = this.locations.stateList().find((each) => each.name === name);
    if (state) await this.getDistricts(state);
  }

  private async getDistricts(state?: Location): Promise<void> {
    // Cleared before the wait, so that the answer for the former state doesn't linger while the
    // new one loads.
    this.lacksDistricts.set(false);
    await this.locations.chooseState(state);
    // Another state may have been chosen during the wait. Its own call deals with its districts,
    // and this one must not act on them.
    if (!state || this.locations.state() !== state) return;
    const districts = this.locations.districtList();
    this.lacksDistricts.set(!districts.length);
    const { district: name } = this.suggestion ?? {};
    // A suggested district found in the list is chosen. Otherwise a page still shown reports an
    // empty list, or opens the list if no district was suggested. A suggested name that isn't in
    // the list leads to neither: the field just stays open to choice.
    const suggested = name && districts.find((each) => each.name === name);
    if (suggested) this.selectDistrict([suggested.id]);
    else if (!this.isShown()) return;
    else if (!districts.length) this.toasts.showToast('NO_DATA_FOUND');
    else if (!name) this.openingDistricts = setTimeout(() => this.districtSelect().open(), OPENS_AFTER);
  }

  /**
   * The profile's own location comes first, then the place stored for the device, then the one
   * derived from the IP address. The first stored text ends the search, even if readPlace can make
   * nothing of it and returns an empty place.
   */
  private async checkLocationAvailability(): Promise<Place | undefined> {
    if (this.profile) {
      const { state, district } = getUserLocation(this.profile);
      return { state: state.name, district: district.name };
    }
    for (const key of [PreferenceKey.DEVICE_LOCATION, PreferenceKey.IP_LOCATION]) {
      const stored = await firstValueFrom(this.preferences.getString(key));
      if (stored) return readPlace(stored);
    }
    return undefined;
  }

  /**
   * Skipping is allowed if the configured values name the current kind of user, logged in or not.
   * A missing field or a value that isn't an array means no, and so does editing.
   */
  private async checkLocationMandatory(): Promise<void> {
    const fields = await this.forms.getLocationConfig();
    const values = fields.find(({ code }) => code === LocationConfig.CODE_SKIP)?.values;
    const user = this.appGlobal.isUserLoggedIn() ? LocationConfig.SKIP_USER : LocationConfig.SKIP_DEVICE;
    this.isOptional.set(!this.isEdit && Array.isArray(values) && values.includes(user));
  }
}

/**
 * Text that isn't valid JSON gives an empty place, and so does the JSON value null, so callers can
 * read state and district without a check.
 */
function readPlace(json: string): Place {
  try {
    return JSON.parse(json) ?? {};
  } catch {
    return {};
  }
}
